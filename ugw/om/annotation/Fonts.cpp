/*
 * Stores the font records in a layout that depends on the format.
 */
#include "ugw/om/annotation/Fonts.h"

namespace Dtk_Ugw::UGS {

void UGFONT_table::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  if (f.format() >= 49) f(entries);
}

void UGFONT_table_parameter::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  if (f.format() < 60 || f.IsReleasing()) return;
  // Reading fills this local copy, so lineFonts changes only once the whole block has been read.
  LineFonts stored = lineFonts ? *lineFonts : LineFonts();
  f(stored);
  if (f.IsReading()) lineFonts = std::make_unique<LineFonts>(std::move(stored));
}

}  // namespace Dtk_Ugw::UGS
