// Where the text and the leader of a callout lie in its plane.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "ugw/writer/annotations/AnnotationSettings.h"

namespace Dtk_Ugw {

struct AnnotationLayout {
  explicit AnnotationLayout(const AnnotationSettings& settings);

  double textWidth, textHeight;  // of the block of lines; 0 without a line
  Dtk_pnt textPoint;             // where the alignment position says
  // The stub begins beside the text. From its end on the leader goes to the arrow. Not set without
  // a leader.
  Dtk_pnt stubStart, stubEnd;
  Dtk_Box box;  // around all of it
};

}  // namespace Dtk_Ugw
