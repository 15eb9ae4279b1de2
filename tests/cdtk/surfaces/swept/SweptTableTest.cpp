// Swept and NURBS surfaces against the equations of their shapes.
#include "cdtk/surfaces/RecognizeSurface.h"
#include "tests/cdtk/surfaces/swept/SweptRows.h"

namespace {

using namespace table;

std::vector<SurfaceRow> BareRows() {
  std::vector<SurfaceRow> rows = SweptRows();
  for (const SurfaceRow& row : NurbsRows()) rows.push_back(row);
  return rows;
}

bool Has(const SurfaceRow& row, const char* word) { return row.name.find(word) != row.name.npos; }

// Beside its tips a spindle's outer offset crosses the axis, where a search can't start.
SurfaceRow WithoutTips(const SurfaceRow& row) {
  return Changed(row, "", [](CDtk3d_Surf& surface) {
    surface.SetRange(kU, Place(surface, 0.1, 0).x, Place(surface, 0.9, 0).x);
  });
}

// An offset doesn't depend on where a net came from.
std::vector<SurfaceRow> AllRows() {
  std::vector<SurfaceRow> rows = WithOffsets(SweptRows());
  for (const SurfaceRow& row : NurbsRows()) {
    const bool isOfSwept = Has(row, "Extruded") || Has(row, "Turned") || Has(row, "Ruled");
    for (const SurfaceRow& each : isOfSwept ? std::vector{row} : WithOffsets({row}))
      rows.push_back(Has(each, "Spindle") && Has(each, "Ahead") ? WithoutTips(each) : each);
  }
  return rows;
}

using SweptTable = testing::TestWithParam<SurfaceRow>;
INSTANTIATE_TEST_SUITE_P(, SweptTable, testing::ValuesIn(AllRows()), RowName);

TEST_P(SweptTable, PointsLieOnTheShape) { ExpectPointsOnShape(GetParam()); }
TEST_P(SweptTable, PointsAreFoundAgain) { ExpectPointsFoundAgain(GetParam()); }
TEST_P(SweptTable, CurvesGoThereAndBack) { ExpectCurves(GetParam()); }

TEST_P(SweptTable, DerivativesAreThoseOfThePoints) {
  const auto surface = GetParam().make();
  // The derivatives of a ruled surface give an apex 1e-5 of the other rail's speed.
  const bool hasApex =
      surface->Kind() == CDtk3d_Kind::kSRuled && surface->Range(kU).HasPointBoundary();
  const bool hasThird = surface->Kind() < CDtk3d_Kind::kSRuled && surface->OffsetDistance() == 0;
  ExpectDerivatives(GetParam(), hasThird ? 3 : 2, hasApex ? 1e-3 : 1e-5);
}

TEST_P(SweptTable, MovesCarryThePoints) {
  std::vector<Motion> motions = Motions();
  motions.push_back({"through a point", [](CDtk3d_Abs& s) { s.Scale({1, 0, 2}, -2); }});
  ExpectMoves(GetParam(), motions);
}

TEST_P(SweptTable, ParametersFollowScalingAndMirrors) { ExpectParametersFollow(GetParam()); }

TEST(SweptMaps, MapsBetweenRowsOfOneShapeCarryThePointsOrAreZero) {
  const std::vector<SurfaceRow> rows = SweptRows();
  for (const SurfaceRow& a : rows) {
    for (const SurfaceRow& b : rows) {
      SCOPED_TRACE(a.name + " from " + b.name);
      const auto first = a.make(), second = b.make();
      if (first->Kind() != second->Kind() || a.meridian(7, 2) != b.meridian(7, 2)) continue;
      EXPECT_TRUE(ExpectMapCarriesPoints(*first, *second) || a.name != b.name);
    }
  }
}

using RecognizedTable = testing::TestWithParam<SurfaceRow>;
INSTANTIATE_TEST_SUITE_P(, RecognizedTable, testing::ValuesIn(BareRows()), RowName);

TEST_P(RecognizedTable, IsItsShapeAndNoOther) {
  const SurfaceRow& row = GetParam();
  const auto surface = row.make();
  const auto plane = surface->IsPlanar(1e-6);
  const auto cylinder = surface->IsCylindrical(1e-6), cone = surface->IsConical(1e-6);
  const auto round = surface->IsSphericalOrToroidal(1e-6);
  // A net with a point for an edge is never a sphere or torus; nor is a ruling to an apex a cone.
  const bool isBeyondReach =
      surface->Kind() == CDtk3d_Kind::kSNurbs
          ? !Has(row, "Cone") && surface->HasDegenerateBoundary()
          : surface->Kind() == CDtk3d_Kind::kSRuled && surface->Range(kU).HasPointBoundary();
  const bool isTorus = Has(row, "Torus"), isSpindle = Has(row, "Spindle") || Has(row, "Lemon");
  ASSERT_EQ(plane.has_value(), Has(row, "Plane"));
  ASSERT_EQ(cylinder.has_value(), Has(row, "Cylinder"));
  ASSERT_EQ(cone.has_value(), Has(row, "Cone") && !isBeyondReach);
  ASSERT_EQ(round.has_value(), (Has(row, "Sphere") || isTorus || isSpindle) && !isBeyondReach);
  if (plane) {
    EXPECT_NEAR(kFrame.ToLocal(plane->origin).z, 0, kExact);
    EXPECT_NEAR(plane->Z.DotProduct(surface->Normal(Place(*surface, 0.3, 0.6))), 1, kExact);
  }
  const auto shape = cylinder ? cylinder : cone ? cone : round;
  if (!shape) return;
  EXPECT_LT(cdtk::CrossNorm(shape->frame.Z, kFrame.Z), kExact);
  EXPECT_LT(cdtk::CrossNorm(shape->frame.origin - kFrame.origin, kFrame.Z), kExact);
  EXPECT_NEAR(shape->halfAngle, cone ? cdtk::kPi / 6 : 0, kExact);
  EXPECT_NEAR(shape->radius, cone ? 0 : isTorus ? 3 : isSpindle ? 5 : 10, kExact);
  EXPECT_NEAR(shape->majorRadius,
              isTorus             ? 10
              : !isSpindle        ? 0
              : Has(row, "Lemon") ? -3
                                  : 3,
              kExact);
}

TEST(Recognize, TheOffsetOfASweptSurfaceIsPartOfItsShape) {
  for (const SurfaceRow& row : SweptRows()) {
    if (Has(row, "Cone")) continue;
    const auto surface = row.make();
    surface->SetOffset(0.3);
    EXPECT_TRUE(surface->IsPlanar(1e-6) || surface->IsCylindrical(1e-6) ||
                surface->IsSphericalOrToroidal(1e-6))
        << row.name;
  }
}

TEST(Recognize, TheSeamOfATubeLiesOppositeThePartInUse) {
  for (const CDtk3d_Circle& tube : {Tube(3, 10, {0.5, 2}), Backwards(Tube(5, 3, {2.35, 3.8}))}) {
    const auto shape = CDtk3d_SRevol(tube, kAxis).IsSphericalOrToroidal(1e-6);
    ASSERT_TRUE(shape);
    const CDtk3d_Torus torus(shape->radius, shape->majorRadius, shape->frame);
    const Dtk_pnt middle = torus.PointAt({shape->phase - torus.Phase() + cdtk::kPi, 0});
    const Dtk_dir found = kFrame.ToLocal(middle), used = kFrame.ToLocal(tube.GetMidPoint());
    EXPECT_NEAR(found.z, used.z, kExact);
    EXPECT_NEAR(std::abs(found.x), std::abs(used.x), kExact);
  }
}

TEST(Recognize, WhatOnlyAFewCurvesSuggestIsRefused) {
  const CDtk3d_SRevol leaning(Segment(At(10, 0, 0), At(10.9, 0, 1000)), kAxis);
  EXPECT_FALSE(leaning.IsCylindrical(0.01));
  EXPECT_TRUE(leaning.IsCylindrical(0.5));
  const auto twisted =
      CDtk3d_SRuled::Make(Segment({0, 0, 0}, {1000, 0, 0}), Segment({0, 1, 0}, {1000, 1, 0.5}));
  EXPECT_FALSE(twisted->GetPlane(0.001));
}

TEST(Recognize, FramesOfLargeShapesSnapOnlyWhereTheyStayOnThem) {
  const Dtk_dir up(9e-6, 0, 1);
  for (const auto& [size, snaps] : {std::pair(100.0, true), {3000.0, false}}) {
    SCOPED_TRACE(size);
    CDtk3d_Plan floor(CDtk3d_Axis3({5, 6, 7}, up));
    CDtk3d_Cone pin(0.02, CDtk3d_Axis3({5, 6, 7}, up), size / 50);  // its apex is far away
    for (const Along along : kBothDirections) floor.SetRange(along, 0, size);
    pin.SetRange(kV, 0, 5);
    const auto plane = CDtk3d_SNurbs::FromSurface(floor)->IsPlanar(0.001);
    const auto cone = CDtk3d_SNurbs::FromSurface(pin)->IsConical(0.001);
    ASSERT_TRUE(plane && cone);
    EXPECT_EQ(plane->Z.x == 0, snaps);
    EXPECT_EQ(cone->frame.Z.x == 0, snaps);
    EXPECT_LT(std::abs((floor.PointAt({size, size}) - plane->origin).DotProduct(plane->Z)), 0.002);
  }
}

// As files hold it that give six digits after the point.
TEST(Recognize, ASphereOfRoundedDataIsNoTorus) {
  const CDtk3d_Axis1 axis(kFrame.origin, (kFrame.Z + 1e-6 * kFrame.Y).GetNormalized());
  const CDtk3d_SRevol turned(Tube(10, 2e-6, {-0.5, 1}), axis);
  EXPECT_TRUE(CDtk3d_SRevol(Tube(3, 10), axis).IsSphericalOrToroidal(0.001));
  CDtk3d_Sphere sphere(10, {1, 0, 2}, {1, 0, 0}, {0, 1, 0});
  sphere.SetRange(kU, -1, 0.3);
  sphere.SetRange(kV, 0, 2);
  CDtk3d_NetData data = CDtk3d_SNurbs::FromSurface(sphere)->Net().Tables();
  for (Dtk_pnt& pole : data.poles) {
    for (double* number : {&pole.x, &pole.y, &pole.z}) *number = std::round(*number * 1e6) / 1e6;
  }
  for (const auto& shape : {turned.IsSphericalOrToroidal(0.001),
                            CDtk3d_SNurbs::Make(data)->IsSphericalOrToroidal(0.001)}) {
    ASSERT_TRUE(shape);
    EXPECT_EQ(shape->majorRadius, 0);
    EXPECT_NEAR(shape->radius, 10, 1e-5);
  }
}

TEST(Recognize, ADentIsSeenWhereverItLies) {
  CDtk3d_Cylinder cylinder(10, kFrame, 50);
  cylinder.SetRange(kU, 0, 15);
  const auto whole = CDtk3d_SNurbs::FromSurface(cylinder);
  CDtk3d_NurbsNet net = whole->Net();
  for (const Along along : kBothDirections) {
    const auto [start, end] = net.Domain(along);
    for (const double share : {0.35, 0.39, 0.43})
      net = net.RefinePoles(along, std::lerp(start, end, share), net.Order(along) - 1);
  }
  const Dtk_2dpnt spot = Place(*whole, 0.39, 0.39);
  CDtk3d_NetData data = net.Tables();
  Dtk_pnt& pole = *std::ranges::min_element(
      data.poles, {}, [&](const Dtk_pnt& p) { return Distance(p, whole->PointAt(spot)); });
  for (const bool isDented : {false, true}) {
    if (isDented) pole += 0.1 * whole->Normal(spot);
    const auto surface = CDtk3d_SNurbs::Make(data);
    EXPECT_EQ(surface->IsCylindrical(0.001).has_value(), !isDented);
    EXPECT_EQ(surface->RecognizeRuled(kFrame.Z, 0.001) != nullptr, !isDented);
  }
}

TEST(Recognize, FramesSnapToTheWorld) {
  const CDtk3d_Axis3 frame({4, 5, 0.0005}, Dtk_dir(0, -1, 4e-6), Dtk_dir(-1, 0, -3e-6));
  const CDtk3d_Axis3 snapped = CDtkTools_SnapFrameToAxes(frame, 1e-5, 0.001);
  EXPECT_TRUE(
      snapped.IsEqual(CDtk3d_Axis3({4, 5, 0}, Dtk_dir(0, -1, 0), Dtk_dir(-1, 0, 0)), 1e-12));
  EXPECT_TRUE(CDtkTools_SnapFrameToAxes(frame, 1e-6, 1e-4).IsEqual(frame, 1e-12));
}

}  // namespace
