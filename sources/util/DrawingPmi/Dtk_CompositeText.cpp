/*
 * Treats several texts as one block: they are joined, moved and measured together. The set width
 * takes part only in the bounding box, as a lower limit, and follows the scale of a transform.
 */
#include "sources/util/DrawingPmi/Dtk_CompositeText.h"

#include <algorithm>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/AnnotationTools.h"
#include "sources/util/entities/Dtk_Info.h"

Dtk_CompositeText::Dtk_CompositeText() : m_info(Dtk_Info::Create()) {}

Dtk_CompositeText::Dtk_CompositeText(Dtk_tab<Dtk_Text> texts)
    : m_info(Dtk_Info::Create()), m_texts(std::move(texts)) {}

Dtk_CompositeText::Dtk_CompositeText(Dtk_CompositeText first, const Dtk_CompositeText& second)
    : m_info(second.m_info), m_texts(std::move(first.m_texts)), m_width(second.m_width) {
  AddTexts(second);
}

// The first text gives the directions and a provisional origin. The corners of all the texts are
// measured from there, and then the box is moved and sized to hold them.
Dtk_Oriented2dBBox Dtk_CompositeText::GetBoundingBox() const {
  if (m_texts.IsEmpty()) return {.bottom_left{}, .x_length = m_width};
  Dtk_Oriented2dBBox box = m_texts[0].outer_box;

  // The corners in the directions of the box.
  Dtk_Box extent;
  for (const Dtk_Text& text : m_texts) {
    const Dtk_Oriented2dBBox& outer = text.outer_box;
    const Dtk_dir width = outer.x_length * outer.x_local_vector;
    const Dtk_dir height = outer.y_length * outer.y_local_vector;
    for (const Dtk_dir& corner : {Dtk_dir(), width, height, width + height}) {
      // The dot products are distances along the box only if its local vectors have length 1.
      const Dtk_dir offset = outer.bottom_left + corner - box.bottom_left;
      extent.Merge(
          Dtk_pnt{offset.DotProduct(box.x_local_vector), offset.DotProduct(box.y_local_vector)});
    }
  }
  // Moves the origin to the lowest corner found. With a first text 10 wide and 2 high and an equal
  // one 3 below it, min.y is -3 and max.y is 2: the origin goes down by 3 and the height becomes
  // 5.
  box.Translate(extent.min.x * box.x_local_vector + extent.min.y * box.y_local_vector);
  box.x_length = std::max(extent.max.x - extent.min.x, m_width);
  box.y_length = extent.max.y - extent.min.y;
  return box;
}

void Dtk_CompositeText::Translate(const Dtk_dir& v) {
  for (Dtk_Text& text : m_texts) text.Translate(v);
}

void Dtk_CompositeText::Transform(const Dtk_transfo& transform) {
  for (Dtk_Text& text : m_texts) text.Transform(transform);
  m_width *= LengthScale(transform);
}
