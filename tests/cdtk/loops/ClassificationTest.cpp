#include <gtest/gtest.h>

#include "cdtk/loops/LoopClassification.h"
#include "tests/cdtk/topology/SolidBuilder.h"

TEST(LoopClassification, TheSideOfACylinderCloses) {
  SolidBuilder builder;
  CDtkTopo_Face& side = *builder.Turned(5, 5, 20).Faces().First();
  EXPECT_EQ(ClassifyLoops(side, 0.01, 1e-4), LoopEnds::kClosed);
  EXPECT_FALSE(side.Wires().First()->Has(WireFlag::kNotClosedInUV));
}
