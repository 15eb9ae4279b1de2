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

TEST(Recognize, FramesSnapToTheWorld) {
  const CDtk3d_Axis3 frame({4, 5, 0.0005}, Dtk_dir(0, -1, 4e-6), Dtk_dir(-1, 0, -3e-6));
  const CDtk3d_Axis3 snapped = CDtkTools_SnapFrameToAxes(frame, 1e-5, 0.001);
  EXPECT_TRUE(
      snapped.IsEqual(CDtk3d_Axis3({4, 5, 0}, Dtk_dir(0, -1, 0), Dtk_dir(-1, 0, 0)), 1e-12));
  EXPECT_TRUE(CDtkTools_SnapFrameToAxes(frame, 1e-6, 1e-4).IsEqual(frame, 1e-12));
}

}  // namespace
