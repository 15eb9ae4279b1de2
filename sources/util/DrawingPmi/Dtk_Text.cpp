/*
 * Keeps the parts of a text in step: its two boxes, the lengths of its style and the geometries of
 * its frame are transformed together, and a copied frame gets entities of its own.
 */
#include "sources/util/DrawingPmi/Dtk_Text.h"

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/AnnotationTools.h"
#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/entities/Dtk_Info.h"

Dtk_Frame::Dtk_Frame(Dtk_frame_type frameType, Dtk_tab<Dtk_EntityPtr> frameGeometries)
    : type(frameType), geometries(std::move(frameGeometries)) {}

Dtk_Frame::Dtk_Frame(const Dtk_Frame& other)
    : type(other.type), geometries(CloneEntities(other.geometries)) {}

// The argument is already a copy or a moved frame, so a swap is enough, and the old geometries go
// when other is destroyed.
Dtk_Frame& Dtk_Frame::operator=(Dtk_Frame other) noexcept {
  type = other.type;
  std::swap(geometries, other.geometries);
  return *this;
}

Dtk_Frame::~Dtk_Frame() = default;

Dtk_Text::Dtk_Text() : m_info(Dtk_Info::Create()) {}

Dtk_Text::Dtk_Text(const Content& content, const Dtk_InfoPtr& info)
    : text(content.text),
      style(content.style),
      inner_box(content.inner),
      outer_box(content.outer),
      type(content.type),
      m_info(info ? info->Clone() : Dtk_Info::Create()),
      m_lengthsSwapped(content.lengthsSwapped) {}

void Dtk_Text::SetLengthsSwapped(bool swapped) {
  if (swapped == m_lengthsSwapped) return;
  m_lengthsSwapped = swapped;
  for (Dtk_Oriented2dBBox* box : {&inner_box, &outer_box}) {
    // SetXLength overwrites x_length, so it is saved first: a box of 4 by 2 becomes 2 by 4.
    const double width = box->x_length;
    box->SetXLength(box->y_length);
    box->SetYLength(width);
  }
}

void Dtk_Text::Translate(const Dtk_dir& v) {
  inner_box.Translate(v);
  outer_box.Translate(v);
  Dtk_transfo translation;
  translation.SetOrigin(v);
  TransformEntities(frame.geometries, translation);
}

void Dtk_Text::Transform(const Dtk_transfo& transform) {
  if (transform.IsIdentity()) return;
  inner_box.Transform(transform);
  outer_box.Transform(transform);
  // Plain numbers, which no box carries along; slant and ratio aren't lengths and stay.
  for (double* length :
       {&style.char_height, &style.char_spacing, &style.char_width, &style.line_spacing})
    *length *= LengthScale(transform);
  TransformEntities(frame.geometries, transform);
}
