#include "cdtk/faces/PointInFace.h"

#include <gtest/gtest.h>

#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "tests/cdtk/topology/SolidBuilder.h"

namespace {

using enum PointPlace;

struct PointInFace : testing::Test, SolidBuilder {};

PointPlace ByWindingNumber(const std::vector<SolidBuilder::Polygon>& polygons, const Dtk_2dpnt& p) {
  double angle = 0;
  for (const auto& polygon : polygons) {
    for (size_t i = 0; i < polygon.size(); ++i) {
      const Dtk_2ddir a = polygon[i] - p, b = polygon[(i + 1) % polygon.size()] - p;
      if (a.CrossProduct(b) == 0 && a.DotProduct(b) <= 0) return kOnEdge;
      angle += std::atan2(a.CrossProduct(b), a.DotProduct(b));
    }
  }
  return angle > 1 ? kInside : kOutside;
}

// On a grid, so that rays run through corners and along edges.
TEST_F(PointInFace, AgreesWithTheWindingNumber) {
  const std::vector<Polygon> polygons{
      {{0, 1}, {4, 0}, {8, 1}, {8, 7}, {6, 7}, {5, 4}, {3, 8}, {1, 5}}, {{2, 2}, {3, 4}, {6, 2}}};
  const CDtkTopo_Face& face = Face(Plane(0), {Outline(polygons[0], 0), Outline(polygons[1], 0)});
  for (const bool splines : {false, true}) {
    for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
      if (splines) coedge->SetPCurve(CDtk2d_CNurbs::FromCurve(*coedge->PCurve()));
    }
    for (double x = -0.5; x < 9; x += 0.5) {
      for (double y = -0.5; y < 9; y += 0.5) {
        const PointPlace place = ClassifyPoint(face, {x, y}, 1e-7).place;
        EXPECT_EQ(place == kOnVertex ? kOnEdge : place, ByWindingNumber(polygons, {x, y}))
            << x << " " << y << " " << splines;
      }
    }
  }
  EXPECT_EQ(ClassifyPoint(face, {8, 3}, 1e-7).side.inwards, Dtk_dir(-1, 0, 0));
  EXPECT_EQ(ClassifyPoint(face, {4, 0}, 1e-7).side.inwards, Dtk_dir(0, 1, 0));
}

TEST_F(PointInFace, ADiscHasNothingBesideItsTop) {
  CDtkTopo_Face& face = Face(Plane(0), {Loop{{Circle({}, 2)}}});
  for (const bool spline : {false, true}) {
    CDtkTopo_CoEdge& rim = *face.CoEdges().front();
    if (spline) rim.SetPCurve(CDtk2d_CNurbs::FromCurve(*rim.PCurve()));
    const std::pair<Dtk_2dpnt, PointPlace> rows[] = {
        {{5, 2}, kOutside}, {{5, 0}, kOutside}, {{0, 0}, kInside}, {{2, 0}, kOnVertex}};
    for (const auto& [uv, place] : rows)
      EXPECT_EQ(ClassifyPoint(face, uv, 1e-7).place, place) << uv << spline;
  }
}

TEST_F(PointInFace, WholePeriodsDontMatter) {
  CDtkTopo_Face& side = *Turned(1, 1, 4).Faces().First();
  side.Wires().First()->TranslatePCurves({-15, 0});
  for (const double u : {-20.0, -1.0, 2.0, 9.0}) {
    EXPECT_EQ(ClassifyPoint(side, {u, 2}, 1e-7).place, kInside) << u;
    EXPECT_EQ(ClassifyPoint(side, {u, 5}, 1e-7).place, kOutside) << u;
  }
}

}  // namespace
