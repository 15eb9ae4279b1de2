// The settings that callouts and displays look up in a part, for tests without a seed.
#pragma once

#include "tests/ugw/writer/BarePart.h"
#include "ugw/om/annotation/Fonts.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/view/Views.h"

namespace Dtk_Ugw {

// Behind the background colour a cube of fifths: each red in a green, each blue in a red.
inline uint16_t PaletteIndex(int red, int green, int blue) {
  return static_cast<uint16_t>(1 + 36 * (5 - green) + 6 * (5 - red) + 5 - blue);
}

inline void AddSettingsRecords(NewPart& part) {
  constexpr auto kJoin = UGS::OM::OptPointerValue::kJoin;

  part.colors = std::make_shared<UGS::COLOR_table>();
  for (int i = -1; i < 216; ++i) {
    const int place = std::max(i, 0);
    const auto color = std::make_shared<UGS::CLRDEF>();
    color->doubles = {(5 - place / 6 % 6) / 5.0, (5 - place / 36) / 5.0, (5 - place % 6) / 5.0};
    part.colors->GetOptPointerValue().AddComplexRecord(color, kJoin);
  }
  part.records->AddToPartTab(28, part.colors);

  const auto fonts = std::make_shared<UGS::UGFONT_table>();
  if (part.format() == 45) {
    const auto font = std::make_shared<UGS::FTE>();
    font->strings3[0] = "blockfont";
    fonts->GetOptPointerValue().AddComplexRecord(font);
  } else {
    for (const char* name : {"Arial", "blockfont", "NX ANSI Symbols"}) {
      fonts->entries.push_back(std::make_shared<UGS::UGFONT_entry>(name));
    }
  }
  part.records->AddToPartTab(27, fonts);
  for (int i = 0; i < 2; ++i) part.records->AddToPartTab(60, std::make_shared<UGS::VIEW_base>());
}

}  // namespace Dtk_Ugw
