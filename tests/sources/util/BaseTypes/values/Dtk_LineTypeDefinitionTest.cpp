/*
 * Builds a line pattern from dashes, gaps and dots and reads it back by index, on the original and
 * on a longer clone.
 */
#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"

#include <gtest/gtest.h>

namespace {

TEST(Dtk_LineTypeDefinition, KnowsItsPattern) {
  const auto definition = Dtk_LineTypeDefinition::Create("chain");
  EXPECT_EQ(definition->GetClosestFontLineType(), DTK_SOLIDLINE);
  EXPECT_FALSE(definition->GetBoldSegments());
  definition->AddDash(2);
  definition->AddGap(1);
  definition->AddDot();
  // The clone must own its pattern: the dash added to it may not show up in the original, whose
  // length stays 3.
  const auto longer = definition->Clone();
  longer->AddDash(0.5);
  EXPECT_EQ(definition->GetPatternLength(), 3u);
  EXPECT_EQ(longer->GetName(), "chain");

  // One status covers two cases: an index behind the end, and a length asked of an element of
  // another kind, such as the gap length of a dash. The value is then 0.
  constexpr int kNone = dtkErrorOutOfRange;
  const struct {
    int typeStatus;
    uint32_t type;
    int dashStatus;
    double dash;
    int gapStatus;
    double gap;
  } expected[] = {
      {0, Dtk_LineTypeDefinition::kDash, 0, 2, kNone, 0},
      {0, Dtk_LineTypeDefinition::kGap, kNone, 0, 0, 1},
      {0, Dtk_LineTypeDefinition::kDot, kNone, 0, kNone, 0},
      {0, Dtk_LineTypeDefinition::kDash, 0, 0.5, kNone, 0},
      {kNone, 0, kNone, 0, kNone, 0},
  };
  for (size_t i = 0; i < std::size(expected); ++i) {
    EXPECT_EQ(longer->GetPatternType(i).status, expected[i].typeStatus) << i;
    EXPECT_EQ(longer->GetPatternType(i).value, expected[i].type) << i;
    EXPECT_EQ(longer->GetDashLength(i).status, expected[i].dashStatus) << i;
    EXPECT_EQ(longer->GetDashLength(i).value, expected[i].dash) << i;
    EXPECT_EQ(longer->GetGapLength(i).status, expected[i].gapStatus) << i;
    EXPECT_EQ(longer->GetGapLength(i).value, expected[i].gap) << i;
  }
}

}  // namespace
