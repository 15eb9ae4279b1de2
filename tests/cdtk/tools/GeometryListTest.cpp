#include "cdtk/tools/CDtkTools_GeometryList.h"

#include <gtest/gtest.h>

#include <optional>

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"

namespace {

TEST(GeometryList, ACopyOutlivesItsSource) {
  CDtkTools_Ref ids;
  ids.AddId(7, 12);
  const auto line = [](double length) {
    return std::shared_ptr<const CDtk3d_Abs>(CDtk3d_Line::Through({}, {length, 0, 0}));
  };
  std::optional<CDtkTools_GeometryList> source(std::in_place,
                                               CDtkTools_GeometryList::Entry{line(1), ids}, 5,
                                               std::make_shared<CDtk3d_Plan>(CDtk3d_Axis3()), 3);
  source->Append({{line(2)}, {line(3), ids}});
  const CDtkTools_GeometryList copy = *source;
  source->Append({{line(4)}});
  source.reset();

  ASSERT_EQ(copy.Entries().size(), 3U);
  for (size_t i = 0; i < 3; ++i) {
    const auto* curve = copy.Entries()[i].geometry->As<CDtk3d_Line>();
    ASSERT_TRUE(curve);
    EXPECT_EQ(curve->EndPoint().x, static_cast<double>(i + 1));
    EXPECT_EQ(copy.Entries()[i].sourceIds.HasIds(), i != 1);
  }
  EXPECT_EQ(copy.Basis()->Kind(), CDtk3d_Kind::kPlan);
  EXPECT_EQ(copy.tag, 3U);
  EXPECT_EQ(copy.value, 5U);
}

}  // namespace
