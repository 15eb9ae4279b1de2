// Callouts: notes, and labels with a leader.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "sources/util/Handles.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

namespace UGS {
struct ANN_TEXT_dim_or_main_text;
struct UGFONT_table;
}  // namespace UGS

// Adds the records at once. dtkErrorCannotCompute, and no change, for an annotation that can't be
// stored (see ReadAnnotationSettings) or whose placement spans no plane.
int WriteAnnotation(NewPart& part, const Dtk_FdtPtr& annotation);

// The place of a font in the table, counted from 1. An unknown one is added; without a name it is
// the first.
int32_t FindOrAddFont(UGS::UGFONT_table& table, std::string_view name, int format);

struct AnnotationTextLine {
  std::string text;
  int32_t width;  // about 64 for the height of a character
};
std::vector<AnnotationTextLine> GetTextLines(const UGS::ANN_TEXT_dim_or_main_text& text);

}  // namespace Dtk_Ugw
