#include "sources/util/surfaces/SurfaceInterpolation.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using Numbers = std::vector<double>;

const Numbers kU{-1, 0, 0.5, 2}, kV{1, 1.5, 3, 3.2, 4};

// Of (u, v, u^3 v^3 / 100), at most once by each.
Dtk_dir Shape(double u, double v, bool byU = false, bool byV = false) {
  const double height = (byU ? 3 : u) * u * u * (byV ? 3 : v) * v * v / 100;
  return {byV ? 0 : byU ? 1 : u, byU ? 0 : byV ? 1 : v, height};
}

Numbers Table(const Numbers& us, const Numbers& vs, bool byU, bool byV) {
  Numbers table;
  for (const double u : us) {
    for (const double v : vs) {
      const Dtk_dir entry = Shape(u, v, byU, byV);
      table.insert(table.end(), {entry.x, entry.y, entry.z});
    }
  }
  return table;
}

void ExpectShape(const Dtk_Result<Dtk_NurbsSurfacePtr>& fit, const Dtk_Domain& box) {
  ASSERT_TRUE(fit);
  EXPECT_EQ(fit.value->GetDomain(), box);
  EXPECT_EQ(fit.value->GetPoints().Count(), 10u * 13u);
  for (int i = 0; i < 144; ++i) {
    const double u = std::lerp(box.uMin, box.uMax, i / 12 / 11.0);
    const double v = std::lerp(box.vMin, box.vMax, i % 12 / 11.0);
    EXPECT_LT((fit.value->EvaluatePoint(u, v).value - Shape(u, v)).Norm(), 1e-9);
  }
}

}  // namespace

TEST(SurfaceInterpolation, GivesABicubicBack) {
  const Numbers points = Table(kU, kV, false, false);
  const Numbers byU = Table(kU, kV, true, false), byV = Table(kU, kV, false, true);
  const Numbers twists = Table(kU, kV, true, true);
  const auto whole = interpolate_nurbs_surface({kU, kV, points, byU, byV, twists}, DTK_TYPE_PLANE);
  ExpectShape(whole, {-1, 2, 1, 4});
  EXPECT_EQ(whole.value->GetTypeBeforeConversion(), DTK_TYPE_PLANE);

  const Numbers uEnds = Table({-1, 2}, kV, true, false);
  const Numbers vEnds = transpose_point_grid(Table(kU, {1, 4}, false, true), 4, 2);
  const Numbers corners = Table({-1, 2}, {1, 4}, true, true);
  const GridSamples rim{kU, kV, points, uEnds, vEnds, corners};
  ExpectShape(bicubic_spline_to_nurbs_surface(rim, {0, 1, 2, 3}), {-1, 2, 1, 4});
  ExpectShape(bicubic_spline_to_nurbs_surface(rim, {-2, 3, 0, 5}), {-2, 3, 0, 5});
}

TEST(SurfaceInterpolation, APeriodicDirectionIsSmoothAndClosedWhereItsEndsMeet) {
  Numbers points;
  for (const double angle : {0.0, 2.0, 4.0, 0.0})
    for (const double v : kV)
      points.insert(points.end(), {v * v * std::cos(angle), std::sin(angle), v});
  const GridSamples tube{kU, kV, points, {}, {}, {}, true, true};
  const Dtk_NurbsSurfacePtr surface = bicubic_spline_to_nurbs_surface(tube, {}).value;
  EXPECT_TRUE(surface->IsUClosed());
  EXPECT_FALSE(surface->IsVClosed());
  EXPECT_EQ(surface->EvaluateUDerivative(-1, 2).value, surface->EvaluateUDerivative(2, 2).value);
  EXPECT_FALSE(bicubic_spline_to_nurbs_surface(tube, {-1, 2.5, 1, 4}).value->IsUClosed());
}

TEST(SurfaceInterpolation, RefusesWhatIsNoGrid) {
  const Numbers points = Table(kU, kV, false, false), three{0, 0, 0}, stalling{-1, 0, 0, 2};
  const Numbers one{0}, row = Table(one, kV, false, false);
  for (const GridSamples& samples : {GridSamples{},
                                     {one, kV, row},
                                     {stalling, kV, points},
                                     {kU, kV, row},
                                     {kU, kV, points, three},
                                     {kU, kV, points, {}, {}, three}}) {
    const auto result = bicubic_spline_to_nurbs_surface(samples, {});
    EXPECT_EQ(result.status, -1);
    EXPECT_FALSE(result.value);
  }
}
