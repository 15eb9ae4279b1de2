#include "tests/cdtk/surfaces/analytic/AnalyticRows.h"

namespace {

using namespace table;
using AnalyticTable = testing::TestWithParam<SurfaceRow>;

TEST_P(AnalyticTable, PointsLieOnTheShape) { ExpectPointsOnShape(GetParam()); }
TEST_P(AnalyticTable, DerivativesAgreeWithDifferences) { ExpectDerivatives(GetParam(), 3); }
TEST_P(AnalyticTable, PointsAreFoundAgain) { ExpectPointsFoundAgain(GetParam()); }
TEST_P(AnalyticTable, CurvesGoToSpaceAndBack) { ExpectCurves(GetParam(), 0.001); }

TEST_P(AnalyticTable, MovesTakeEveryPointAlong) {
  std::vector<Motion> motions = Motions();
  motions.push_back({"turned inside out", [](CDtk3d_Abs& s) { s.Scale({1, 2, 3}, -2); }});
  ExpectMoves(GetParam(), motions);
}

TEST_P(AnalyticTable, ParametersFollowScalingAndMirrors) { ExpectParametersFollow(GetParam()); }

TEST_P(AnalyticTable, APointAlongTheNormalHasItsFootThere) {
  const auto surface = GetParam().make();
  for (const Dtk_2dpnt& uv : Places(*surface))
    EXPECT_LT(Distance(surface->ParamOfPointNear(surface->PointAt(uv, 0.2), uv), uv), 1e-9);
}

TEST_P(AnalyticTable, AnExactOffsetCoversTheSamePart) {
  const auto surface = GetParam().make();
  const auto moved = surface->OffsetExact(0.5);
  for (const double u : {0.0, 0.3, 1.0})
    for (const double v : {0.0, 0.6, 1.0})
      EXPECT_LT(Distance(moved->PointAt(Place(*moved, u, v)),
                         surface->PointAt(Place(*surface, u, v), 0.5)),
                kExact);
  EXPECT_NEAR(std::abs(surface->IsOffsetOf(*moved, 1e-6).value_or(0)), 0.5, kExact);
  EXPECT_FALSE(surface->IsEqual(*moved, 1e-6));
  EXPECT_TRUE(surface->IsEqual(*surface->Clone(), 1e-6));
}

INSTANTIATE_TEST_SUITE_P(, AnalyticTable, testing::ValuesIn(WithOffsets(AnalyticRows())), RowName);

}  // namespace
