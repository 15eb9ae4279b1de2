#include <gtest/gtest.h>

#include "ugw/om/display/COLOR_table.h"

namespace Dtk_Ugw::UGS {
namespace {

TEST(ColorTable, FindsTheNearestColor) {
  COLOR_table table;
  for (const auto& [red, green, blue] :
       {std::array{1.0, 0.0, 0.0}, std::array{0.0, 0.0, 0.0}, std::array{0.8, 0.0, 0.2},
        std::array{1.0, 1.0, 1.0}, std::array{0.8, 0.0, 0.2}}) {
    const auto entry = MakeShared<CLRDEF>();
    entry->doubles = {red, green, blue};
    table.GetOptPointerValue().AddComplexRecord(entry, OM::OptPointerValue::kJoin);
  }
  const struct {
    Dtk_RGB color;
    uint16_t index;
  } cases[] = {
      {{255, 0, 0}, 2},  // not 0, which has that very colour
      {{255, 0, 0, 128}, 2}, {{60, 60, 60}, 1}, {{160, 160, 160}, 3}, {{255, 0, 0}, 2},
  };
  for (const auto& [color, index] : cases) EXPECT_EQ(table.FindNearestColor(color), index);

  // Behind the palette nothing changes; in it, what was found before is forgotten.
  EXPECT_FALSE(table.SetPaletteColor(5, {255, 0, 0}, "Red"));
  EXPECT_FALSE(table.GetColor(5));
  EXPECT_TRUE(table.SetPaletteColor(4, {255, 0, 0}, "Red"));
  EXPECT_EQ(table.FindNearestColor({255, 0, 0}), 4);

  EXPECT_EQ(COLOR_table().FindNearestColor({255, 0, 0}), 1);  // without a palette
}

}  // namespace
}  // namespace Dtk_Ugw::UGS
