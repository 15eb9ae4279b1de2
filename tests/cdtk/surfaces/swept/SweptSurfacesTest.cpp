// What the table of shapes can't see of extrusions, revolutions and ruled surfaces.
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/tools/CDtkTools_DraftRuledSurface.h"
#include "tests/cdtk/surfaces/Records.h"
#include "tests/cdtk/surfaces/swept/SweptRows.h"

namespace {

using namespace table;
using cdtk::kPi;
using cdtk::kTwoPi;

// The plain z axis through the origin, so that expected points can be written down as bare
// coordinates, without At and kFrame.
const CDtk3d_Axis1 kZ({0, 0, 0}, {0, 0, 1});

// In the plane z = height.
CDtk3d_CNurbs Wave(double height = 0, double size = 1) {
  // The seven poles zigzag between y = -size and y = size at steps of 4 * size in x, so size
  // scales the whole curve and not just its swing. The parameters end at 7, which the cases below
  // rely on.
  std::vector<Dtk_pnt> poles;
  for (int i = 0; i < 7; ++i) poles.push_back({4.0 * i * size, i % 2 ? size : -size, height});
  return *CDtk3d_CNurbs::FromPoles(4, poles);
}

// In the plane y = 0, off the z axis.
CDtk3d_CNurbs UprightWave() {
  // The first turn stands the wave up along z, the second brings its swing from y into x, and the
  // shift leaves the poles 8 or 10 away from the axis. A revolution of it therefore stays clear of
  // the axis.
  return Wave()
      .Rotated({{}, {0, 1, 0}}, -kPi / 2)
      .Rotated(kZ.AsLine(), kPi / 2)
      .Translated({9, 0, 0});
}

void ExpectRange(const CDtk3d_Surf& surface, Along along, double start, double end) {
  EXPECT_NEAR(surface.Range(along).min, start, 1e-9);
  EXPECT_NEAR(surface.Range(along).max, end, 1e-9);
}

// Takes each sampled point of the surface to the parameters of the larger one and back. Given the
// same surface twice, it checks that ParamOfPoint inverts PointAt. A failed ASSERT leaves just
// this helper, and the calling test goes on.
void ExpectHolds(const CDtk3d_Surf& larger, const CDtk3d_Surf& surface, double tolerance = 1e-6) {
  for (const Dtk_2dpnt& uv : Places(surface)) {
    const Dtk_pnt point = surface.PointAt(uv);
    ASSERT_LT(Distance(larger.PointAt(larger.ParamOfPoint(point)), point), tolerance) << uv;
  }
}

// IsoCurve takes the direction that is held fixed, hence Across: for the length along U, V stays
// at the value across.
double LengthAlong(const CDtk3d_Surf& surface, Along along, double across) {
  const auto& range = surface.Range(along);
  return surface.IsoCurve(Across(along), across, range.min, range.max)->GetLength(1e-4);
}

// Surfaces that are bounded in both directions and closed in neither, so that they have room to
// grow and to shrink. They carry an empty meridian, since these tests compare a surface with its
// own copies and not with a known shape.
std::vector<SurfaceRow> OpenRows() {
  const auto row = [](const char* name, const auto& surface) { return RowOf(name, surface, {}); };
  const Dtk_dir up(0, 0, 8);
  auto ruled = CDtk3d_SRuled::Make(Wave(), Wave(8));
  auto arcs = CDtk3d_SRuled::Make(Parallel(10, 0, {1, 3}), Parallel(10, 8, {1, 3}));
  // Ruled surfaces reach beyond their rails until their range is set; 0 is the first rail and 1
  // the second.
  for (auto* each : {&ruled, &arcs}) (*each)->SetRange(kU, 0, 1);
  CDtk3d_SRevol turned(UprightWave(), kZ), cylinder(Segment({9, 0, 0}, {9, 0, 9}), kZ);
  // One radian of the turn is kept, as a full turn would close the surface.
  for (auto* each : {&turned, &cylinder}) each->SetRange(kU, 1, 2);
  return {row("ExtrudedWave", CDtk3d_SExtrud(Wave(), up)),
          row("ExtrudedLine", CDtk3d_SExtrud(Segment({}, {9, 0, 0}), up)),
          row("ExtrudedArc", CDtk3d_SExtrud(Parallel(10, 0, {1, 3}), 8 * kFrame.Z)),
          row("TurnedWave", turned),
          row("TurnedLine", cylinder),
          row("RuledWaves", *ruled),
          row("RuledArcs", *arcs),
          row("Nurbs", *CDtk3d_SNurbs::FromSurface(*ruled))};
}

TEST(SweptCopies, GrowAndShrinkByLengths) {
  for (const SurfaceRow& row : OpenRows()) {
    for (const bool rangesOnly : {false, true}) {
      for (const double margin : {1.0, -1.0}) {
        SCOPED_TRACE(row.name + (rangesOnly ? " ranges " : " ") + std::to_string(margin));
        const auto surface = row.make();
        const Dtk_2dpnt middle = Place(*surface, 0.5, 0.5);
        // The start grows by margins and the end by twice as much. In U that adds margin + 2 *
        // margin = 3 * margin, in V half of it, 1.5 * margin. A negative margin cuts the same
        // lengths off.
        const Dtk_2ddir margins(margin, margin / 2);
        const auto clone = surface->CloneExtended({margins, 2 * margins}, middle, rangesOnly);
        // The copy may count its parameters differently, so the middle is looked up again by its
        // point before the lengths through it are compared.
        const Dtk_2dpnt there = clone->ParamOfPoint(surface->PointAt(middle));
        EXPECT_NEAR(LengthAlong(*clone, kU, there.y),
                    LengthAlong(*surface, kU, middle.y) + 3 * margin, 0.1);
        EXPECT_NEAR(LengthAlong(*clone, kV, there.x),
                    LengthAlong(*surface, kV, middle.x) + 1.5 * margin, 0.1);
        // Joining a straight piece smooths the joint.
        margin > 0 ? ExpectHolds(*clone, *surface, rangesOnly ? 0.01 : 1e-6)
                   : ExpectHolds(*surface, *clone);
      }
    }
  }
}

TEST(SweptCopies, OnABoxKeepTheParameters) {
  for (const SurfaceRow& row : OpenRows()) {
    SCOPED_TRACE(row.name);
    const auto surface = row.make();
    CDtk2d_Box box;
    // The shares 0.2 to 0.9 in U lie inside, while 0.3 to 1.1 in V runs a tenth of the range past
    // the end. The copy has to continue the profile there just as the surface itself does.
    box.Set(Place(*surface, 0.2, 0.3), Place(*surface, 0.9, 1.1));
    const auto* ruled = surface->As<CDtk3d_SRuled>();
    const auto clone =
        ruled ? ruled->CloneOnRangeWithRails(box, false) : surface->CloneOnRange(box);
    // The plain box must be the one asked for, whereas the box obtained with true need only
    // contain the exact one.
    EXPECT_TRUE(clone->GetParamBox(false).IsEqual(box, 1e-9));
    EXPECT_TRUE(clone->GetParamBox(true).Contains(clone->GetExactParamBox(), 1e-9));
    for (const Dtk_2dpnt& uv : Places(*clone))
      EXPECT_LT(Distance(clone->PointAt(uv), surface->PointAt(uv)), 1e-8) << uv;
  }
}

TEST(ClosedDirections, LeadOnOverASeamWithACorner) {
  // The curve starts and ends in (10, 0, 0), but it leaves towards (9, 0, -9) and arrives along
  // (-9, 0, -9). It is closed in position and not in tangent, so continuing it straight past the
  // end would miss the other side of the seam.
  const CDtk3d_CNurbs drop = *CDtk3d_CNurbs::Make(
      {4, {{10, 0, 0}, {19, 0, -9}, {19, 0, 9}, {10, 0, 0}}, {}, {0, 0, 0, 0, 1, 1, 1, 1}});
  const CDtk3d_SExtrud wall(drop, Dtk_dir(0, 8, 0));
  const CDtk3d_SRevol ring(drop, kZ);
  const auto nurbs = CDtk3d_SNurbs::FromSurface(wall);
  for (const CDtk3d_Surf* surface :
       std::initializer_list<const CDtk3d_Surf*>{&wall, &ring, &*nurbs}) {
    SCOPED_TRACE(static_cast<int>(surface->Kind()));
    const auto at = [&](double v) { return Place(*surface, 0.4, v); };
    // These shares differ from 0.25 by whole rounds: -2, 1 and 3.
    for (const double v : {-1.75, 1.25, 3.25})
      EXPECT_LT(Distance(surface->PointAt(at(v)), surface->PointAt(at(0.25))), 1e-9) << v;

    // Over the end of the range forwards and backwards, over its start, and wholly beyond its end.
    // Each curve has to run from the first share to the second, also when that means going down.
    for (const auto& [from, to] : {std::pair(0.75, 1.25), {1.25, 0.75}, {-0.5, 0.5}, {1.5, 1.75}}) {
      const auto curve = surface->IsoCurve(kU, at(0).x, at(from).y, at(to).y);
      ASSERT_TRUE(curve);
      for (const double share : {0.0, 0.2, 0.7, 1.0})
        EXPECT_LT(Distance(curve->PointAt(std::lerp(curve->Start(), curve->End(), share)),
                           surface->PointAt(at(std::lerp(from, to, share)))),
                  1e-9)
            << from << ' ' << share;
    }
    CDtk2d_Box overSeam;
    // From share 0.75 to 1.25 the box crosses the seam, and the copy must keep counting past the
    // end instead of jumping back to the start.
    overSeam.Set(at(0.75), Place(*surface, 0.9, 1.25));
    const auto clone = surface->CloneOnRange(overSeam);
    EXPECT_LT(Distance(clone->PointAt(at(1.25)), surface->PointAt(at(1.25))), 1e-9);
    // The margins are 0 in U, and 2 and 3 in V, so just the closed direction grows. What is added
    // must lie on the surface again and not on a straight extension.
    for (const bool rangesOnly : {false, true})
      ExpectHolds(*surface, *surface->CloneExtended({{0, 2}, {0, 3}}, at(0.5), rangesOnly));
  }
}

TEST(SweptRanges, FollowTheirRules) {
  const CDtk3d_SExtrud ring(AsNurbs(Parallel(10, 0), -3, -1), kFrame.Z),
      round(Parallel(10, 0), kFrame.Z);
  const CDtk3d_SRevol torus(Tube(3, 10), kAxis), tip(Segment(At(0, 0, 0), At(0, 1, 0)), kAxis);
  const auto barrel = CDtk3d_SRuled::Make(Parallel(10, 0), Parallel(10, 5));
  // The first rail of the ring runs from -3 to -1, a period of 2, so {0, 0.5} moves down by 2 and
  // {-2.5, 4}, being longer than a round, becomes the whole. For the torus an empty range means a
  // full turn, and an end before its start is raised by a turn. The tip can't go below the axis at
  // 0 but does grow past its end at 1. The barrel takes {7, 8} down by one turn.
  const struct {
    const CDtk3d_Surf& surface;
    Along along;
    Dtk_Range asked, got;
  } cases[] = {
      {ring, kV, {-2.5, -2}, {-2.5, -2}}, {ring, kV, {0, 0.5}, {-2, -1.5}},
      {ring, kV, {-2.5, 4}, {-3, -1}},    {round, kV, {-1, 7}, {0, kTwoPi}},
      {torus, kU, {0, 0}, {0, kTwoPi}},   {torus, kU, {1, 0.5}, {1, 0.5 + kTwoPi}},
      {torus, kU, {-1, 7}, {0, kTwoPi}},  {torus, kV, {5, 1}, {5, 1 + kTwoPi}},
      {tip, kV, {-1, 3}, {0, 3}},         {*barrel, kV, {7, 8}, {7 - kTwoPi, 8 - kTwoPi}},
  };
  for (const auto& [surface, along, asked, got] : cases) {
    SCOPED_TRACE(&asked - &cases[0].asked);
    const auto clone = surface.Clone();
    clone->SetRange(along, asked.start, asked.end);
    ExpectRange(*clone, along, got.start, got.end);
  }
  // The second range lies outside the first, so it can be reached only if narrowing keeps the
  // profile whole.
  CDtk3d_SRevol narrowed = tip;
  narrowed.SetRange(kV, 0.5, 1);
  narrowed.SetRange(kV, 0, 0.5);
  ExpectRange(narrowed, kV, 0, 0.5);
}

TEST(SweptRanges, CutProfilesAndRailsKeepTheirPoints) {
  const CDtk3d_SExtrud extruded(Wave(), Dtk_dir(0, 0, 8));
  const CDtk3d_SRevol turned(UprightWave(), kZ);
  const auto ruled = CDtk3d_SRuled::Make(Wave(), Dtk_pnt{9, 0, 9});
  // SetProfileRange changes the revolution itself and reports success, while the other two classes
  // hand back a new surface. A copy is cut here, so that turned stays whole for the comparison.
  auto cut = std::make_unique<CDtk3d_SRevol>(turned);
  EXPECT_TRUE(cut->SetProfileRange(2, 99));
  const std::pair<const CDtk3d_Surf&, std::unique_ptr<CDtk3d_Surf>> cases[] = {
      {extruded, extruded.CloneWithVRange(2, 99)},
      {turned, std::move(cut)},
      {*ruled, ruled->CloneOnVRange(2, 99)}};
  for (const auto& [whole, part] : cases) {
    // The asked end of 99 stops at the end of the wave, 7. The knots are cut along with the range,
    // yet the parameters that remain lead to the same points as before.
    ExpectRange(*part, kV, 2, 7);
    EXPECT_EQ(part->KnotDomain(kV), (Dtk_Range{2, 7}));
    for (const Dtk_2dpnt& uv : Places(*part))
      EXPECT_LT(Distance(part->PointAt(uv), whole.PointAt(uv)), 1e-9);
  }
}

TEST(SweptRanges, AMarginIsALengthAndUIsClampedIntoItsRange) {
  const CDtk3d_SExtrud wall(Wave(), Dtk_dir(0, 0, 8));
  const CDtk2d_Box box = wall.GetParamBoxWithMargin(2), exact = wall.GetExactParamBox();
  // The extrusion runs at right angles to the plane of the wave, so 2 along each direction moves a
  // corner by the diagonal, 2 * sqrt(2).
  EXPECT_NEAR(Distance(wall.PointAt(box.min), wall.PointAt(exact.min)), 2 * M_SQRT2, 1e-9);
  EXPECT_NEAR(Distance(wall.PointAt(box.max), wall.PointAt(exact.max)), 2 * M_SQRT2, 1e-9);

  CDtk3d_SRevol turned(UprightWave(), kZ);
  // On a full turn -1 goes round to 2π - 1. Once the range is cut to 1..2 nothing goes round any
  // more, and values outside stop at an end: -1 gives 1 and 3 gives 2.
  EXPECT_NEAR(turned.ClampUParam({-1, 1}).x, kTwoPi - 1, 1e-12);
  turned.SetRange(kU, 1, 2);
  for (const auto& [u, clamped] : {std::pair(-1.0, 1.0), {1.5, 1.5}, {3, 2}})
    EXPECT_EQ(turned.ClampUParam({u, 1}).x, clamped);
}

TEST(SweptCopies, AreEqualUntilTheyMove) {
  for (const SurfaceRow& row : OpenRows()) {
    const auto surface = row.make(), copy = surface->Clone();
    EXPECT_TRUE(surface->IsEqual(*copy, 0.001)) << row.name;
    // The shift is ten times the tolerance of the comparison.
    copy->Translate({0.01, 0, 0});
    EXPECT_FALSE(surface->IsEqual(*copy, 0.001)) << row.name;
  }
}

TEST(SweptOffsets, AreMeasuredAlongTheOwnNormal) {
  const Dtk_dir up(0, 0, 8);
  // A shift along the direction of the sweep leaves the extruded wall where it is, so here just
  // the offset of 0.2 within the plane of the profile sets it apart.
  CDtk3d_CNurbs beside = Wave(3), besideUpright = UprightWave();
  beside.SetOffset(0.2, {0, 0, -1});
  besideUpright.SetOffset(0.2, {0, 1, 0});
  const CDtk3d_SExtrud extruded(Wave(), up);
  const CDtk3d_SRevol turned(UprightWave(), kZ);
  // Each other surface is the same wall or an offset of it, described differently: by a profile
  // moved along the sweep, run backwards or turned about the axis, or by an opposite direction or
  // axis. Some of these turn the normal round, so the expected distance can't be read off the
  // offset given to the other surface.
  std::pair<const CDtk3d_Surf&, std::unique_ptr<CDtk3d_Surf>> cases[] = {
      {extruded, extruded.Clone()},
      {extruded, extruded.OffsetExact(0.25)},
      {extruded, CDtk3d_SExtrud(Backwards(Wave(2)), up).Clone()},
      {extruded, CDtk3d_SExtrud(Backwards(beside), -up).Clone()},
      {turned, CDtk3d_SRevol(UprightWave(), kZ.Reversed()).Clone()},
      {turned, CDtk3d_SRevol(Backwards(besideUpright).Rotated(kZ.AsLine(), 2), kZ).Clone()}};
  for (auto& [surface, other] : cases) {
    SCOPED_TRACE(&other - &cases[0].second);
    other->SetOffset(0.1);
    const std::optional<double> distance = surface.IsOffsetOf(*other, 1e-6);
    ASSERT_TRUE(distance);
    // The distance is checked by where it leads: going that far along the normal of the first
    // surface must end on the other one, which settles the sign too.
    const Dtk_pnt point = surface.PointAt(Place(surface, 0.4, 0.4), *distance);
    EXPECT_LT(Distance(other->PointAt(other->ParamOfPoint(point)), point), 1e-6);
    ExpectHolds(*CDtk3d_SNurbs::FromSurface(*other), *other, 0.02);
  }
  EXPECT_FALSE(extruded.IsOffsetOf(CDtk3d_SExtrud(Wave(0, 1.1), up), 1e-6));
  // OffsetExact needs the sweep at right angles to the plane of the profile; with (0, 1, 1) it has
  // no result, while with up it has.
  EXPECT_FALSE(CDtk3d_SExtrud(Wave(), Dtk_dir(0, 1, 1)).OffsetExact(0.25));

  CDtk3d_CNurbs heavier = Wave();
  // The poles are those of Wave() still. One changed weight bends the curve, so comparing poles
  // alone would not be enough.
  heavier.SetWeight(5, 3);
  EXPECT_FALSE(extruded.IsOffsetOf(CDtk3d_SExtrud(heavier, up), 1e-6));
  const CDtk3d_Line rim = Segment({100, 0, 0}, {101, 0, 0});
  // The axis leans by 0.0005 radians, which looks small as an angle but lifts the rim at radius
  // 100 by about 0.05, fifty times the tolerance.
  const CDtk3d_Axis1 tilted({0, 0, 0}, Dtk_dir(0, 5e-4, 1).GetNormalized());
  EXPECT_FALSE(CDtk3d_SRevol(rim, kZ).IsOffsetOf(CDtk3d_SRevol(rim, tilted), 0.001));
}

TEST(SweptCopies, AnExtrusionStandsWhereItsProfileStarts) {
  const CDtk3d_SExtrud extruded(Wave(), Dtk_dir(0, 0, 8));
  const CDtk3d_Axis3 frame = extruded.GetPosition().value();
  // The position stands on the profile's start at u = 0, and its Z is the direction at unit
  // length, without the 8 of the sweep.
  EXPECT_EQ(frame.origin, extruded.PointAt({0, extruded.Range(kV).min}));
  EXPECT_EQ(frame.Z, Dtk_dir(0, 0, 1));
}

TEST(SweptPoints, HaveTheirFootBesideALeaningExtrusion) {
  // The direction leans out of the normal of the wave's plane, so U and V don't meet at right
  // angles. Lifting a point by 0.1 along the surface's normal must still bring the foot back to
  // where it came from.
  const CDtk3d_SExtrud leaning(Wave(), Dtk_dir(6, 6, 3));
  for (const Dtk_2dpnt& uv : Places(leaning)) {
    const auto foot = leaning.ProjectPoint(leaning.PointAt(uv, 0.1), std::nullopt, 1e-7);
    ASSERT_TRUE(foot);
    EXPECT_LT(Distance(foot->P, leaning.PointAt(uv)), 1e-5);
  }
}

TEST(SweptPoints, BeyondTheArcOfAnEllipseAreFound) {
  // The arc covers 0.3 to 2.5 of the ellipse. With the range widened to a full round, the surfaces
  // have to find points on the rest of it as well. The ellipse stays between x = 24 and 36, well
  // away from the z axis.
  CDtk3d_Ellipse arc(6, 10, {30, 0, 0}, {1, 0, 0}, {0, 0, 1});
  arc.SetRange(0.3, 2.5);
  const CDtk3d_SExtrud extruded(arc, Dtk_dir(0, 8, 0));
  const CDtk3d_SRevol turned(arc, kZ);
  for (const CDtk3d_Surf* part : std::initializer_list<const CDtk3d_Surf*>{&extruded, &turned}) {
    const auto whole = part->Clone();
    whole->SetRange(kV, 0, kTwoPi);
    ExpectHolds(*whole, *whole);
  }
}

TEST(SweptOffsets, OfRuledSurfacesAreToldByTheirRails) {
  const auto ruled = CDtk3d_SRuled::Make(Wave(), Segment({0, 9, 0}, {9, 9, 5}));
  const auto other = ruled->Clone();
  other->SetOffset(0.3);
  // Both have the same rails, so the answer is the offset itself. A different second rail, or a
  // surface of another class, gives no distance.
  EXPECT_DOUBLE_EQ(ruled->IsOffsetOf(*other, 1e-6).value(), 0.3);
  EXPECT_FALSE(ruled->IsOffsetOf(*CDtk3d_SRuled::Make(Wave(), Dtk_pnt(0, 9, 0)), 1e-6));
  EXPECT_FALSE(ruled->IsOffsetOf(CDtk3d_SExtrud(Wave(), Dtk_dir(0, 1, 0)), 1e-6));
}

TEST(SweptMaps, FollowProfilesThatWereMovedAndReversed) {
  const Dtk_dir up(0, 0, 8);
  EXPECT_TRUE(ExpectMapCarriesPoints(CDtk3d_SExtrud(Wave(), up),
                                     CDtk3d_SExtrud(Backwards(Wave(3)), -up), 1e-6));
  EXPECT_TRUE(ExpectMapCarriesPoints(
      CDtk3d_SRevol(UprightWave(), kZ),
      CDtk3d_SRevol(Backwards(UprightWave()).Rotated(kZ.AsLine(), 2), kZ.Reversed()), 1e-6));
  // Both walls stand over the same wave and overlap, but their first rails lie at heights 0 and 1,
  // and no map is given between them.
  const auto ruled = CDtk3d_SRuled::Make(Wave(), Wave(8));
  EXPECT_FALSE(ruled->GetParamMapTo(*CDtk3d_SRuled::Make(Wave(1), Wave(8))).Exists());
}

TEST(Revolution, AnEndNextToTheAxisIsOnePoint) {
  // An end 0.003 from the axis is moved onto it and becomes a point, one at 0.006 stays a small
  // circle. Only that end moves: the far one is still (1, 0, 1).
  const CDtk3d_SRevol tip(Segment({0.003, 0, 0}, {1, 0, 1}), kZ),
      ring(Segment({0.006, 0, 0}, {1, 0, 1}), kZ);
  EXPECT_TRUE(tip.Range(kV).startIsPoint);
  EXPECT_FALSE(ring.Range(kV).startIsPoint);
  EXPECT_LT(tip.PointAt({2, tip.Range(kV).min}).Norm(), 1e-12);
  EXPECT_LT(Distance(tip.PointAt({0, tip.Range(kV).max}), {1, 0, 1}), 1e-12);
  // The circle at the tip has shrunk to a point, so there is no curve to return. The derivative
  // along U still has a length of 1e-6 there, which keeps a direction for tangents and normals.
  EXPECT_FALSE(tip.IsoCurve(kV, tip.Range(kV).min, 0, 1));
  EXPECT_NEAR(tip.EvaluateD1({0, tip.Range(kV).min})->Du.y, 1e-6, 1e-12);
  EXPECT_EQ(tip.GetParamBox(true).min.y, tip.Range(kV).min);
  // An end that is a point gets no margin, as beyond it the surface would come out on the far side
  // of the axis. The ring may grow, yet must stop short of the axis even when asked for 5.
  EXPECT_GT(ring.PointAt(ring.GetParamBox(true).min).x, 0);
  EXPECT_GT(ring.PointAt(ring.GetLimitedExtendedParamBox(5).min).x, 0);
}

// Rounding leaves it beside the axis in any direction, also straight ahead. What lies on the
// surface counts on its parameters.
TEST(Revolution, AnEndOfASplineIsMovedOntoTheAxis) {
  // The quarter ends on the axis in (0, 0, 5). The gaps then leave that end short of the axis or
  // carry it past, by 0.0002 in x each time.
  const CDtk3d_Circle quarter = ArcOf(CDtk3d_Circle(5, {}, {1, 0, 0}, {0, 0, 1}), {0, kPi / 2});
  for (const Dtk_dir& gap : {Dtk_dir(2e-4, 1e-4, 0), Dtk_dir(-2e-4, 1e-4, 0)}) {
    const auto spline = CDtk3d_CNurbs::FromCurve(quarter);
    spline->Translate(gap);
    for (const bool isAtEnd : {true, false}) {
      const CDtk3d_SRevol dome(*spline, kZ);
      ExpectRange(dome, kV, spline->Start(), spline->End());
      EXPECT_LT(Distance(dome.PointAt({2, isAtEnd ? spline->End() : spline->Start()}), {0, 0, 5}),
                1e-12);
      // After the first round the end near the axis becomes the start, so both ends of a profile
      // get their turn.
      spline->Reverse();
    }
  }
}

TEST(Revolution, AThinTubeKeepsItsRadius) {
  // This profile runs beside the axis at 0.004 along its whole length. Moving its ends onto the
  // axis would wipe out the wire, and it must not count as singular even at a tolerance above its
  // radius.
  const CDtk3d_SRevol wire(Segment({0.004, 0, 0}, {0.004, 0, 1}), kZ);
  EXPECT_FALSE(wire.HasDegenerateBoundary());
  EXPECT_FALSE(wire.IsSingular({0, wire.Range(kV).max}, 0.01));
  EXPECT_LT(Distance(wire.PointAt({0, wire.Range(kV).max}), {0.004, 0, 1}), 1e-12);
}

// Between the ends of its profile, and where an offset has carried it there.
TEST(Revolution, IsSingularWhereItPassesTheAxis) {
  const double root = std::sqrt(2);
  const CDtk3d_SRevol hourglass(Segment({-3, 0, -3}, {5, 0, 5}), kZ);
  CDtk3d_SRevol shell(Segment({1, 0, 1}, {5, 0, 5}), kZ);
  // The normal that points upwards also points towards the axis on this cone, so the sign is
  // picked by trying which side lifts the point.
  shell.SetOffset(shell.PointAt({0, 1}, 1).z > shell.PointAt({0, 1}).z ? 2 : -2);
  // Lines count by length. The hourglass reaches the axis 3 * sqrt(2) from its start. The offset
  // of 2 carries the shell's profile sqrt(2) closer to the axis, so it meets it where the radius
  // was sqrt(2): from radius 1 that is sqrt(2) * (sqrt(2) - 1) = 2 - sqrt(2) along the line.
  for (const auto& [surface, way] : {std::pair(&hourglass, 3 * root), {&shell, 2 - root}}) {
    const double tip = surface->Range(kV).min + way;
    EXPECT_TRUE(surface->IsSingular({1, tip}, 1e-4));
    EXPECT_FALSE(surface->IsSingular({1, tip + 1}, 1e-4));
  }
}

TEST(Revolution, FindsPointsOfProfilesOutsideAMeridianOrAcrossTheAxis) {
  // The circle leans out of the plane y = 0, so its points don't share one angle about the axis,
  // and a point's V can't be read from a single meridian.
  const CDtk3d_Circle tilted(1, {5, 0, 0}, Dtk_dir(1, 0, 0), Dtk_dir(0, 0.6, 0.8));
  const CDtk3d_SRevol ring(tilted, kZ), hourglass(Segment({-3, 0, -3}, {5, 0, 5}), kZ);
  for (const auto* surface : {&ring, &hourglass}) ExpectHolds(*surface, *surface);

  // The line passes the axis at a distance of 4 without meeting it, and it has no ends to limit
  // the search.
  const CDtk3d_SRevol skew(CDtk3d_Line({4, 0, 0}, {0, 1, 2}), kZ);
  const Dtk_pnt point = skew.PointAt({2, 3});
  EXPECT_LT(Distance(skew.PointAt(skew.ParamOfPoint(point)), point), 1e-6);

  // A profile lying on the axis sweeps no surface, so there are neither derivatives nor a foot to
  // be found.
  const CDtk3d_SRevol needle(CDtk3d_Line({0, 0, 0}, {0, 0, 1}), kZ);
  EXPECT_FALSE(needle.EvaluateD1({0, 1}));
  EXPECT_FALSE(needle.ProjectPoint({1, 0, 0}, std::nullopt, 1e-7));
}

TEST(Revolution, AMeridianThroughThePointOfAHornIsALine) {
  // The distance equals the radius, so the tube touches the axis at the parameter π, where the
  // angle U is undefined. A meridian must still come out as one straight line and not be broken
  // there.
  const CDtk3d_SRevol horn(Tube(3, 3), kAxis);
  const CDtk3d_Circle meridian = Tube(3, 3).Rotated(kAxis.AsLine(), 2);
  for (const CDtk3d_Circle& circle :
       {meridian, Backwards(meridian), ArcOf(meridian, {1, kTwoPi}), ArcOf(meridian, {5, 7.5})}) {
    const auto line = horn.ProjectCurve(circle, 0.01, 1e-6);
    ASSERT_TRUE(line && line->Kind() == CDtk2d_Kind::kLine);
    // Start() + 1 on both sides also checks that the line runs in the direction of the circle and
    // at its speed.
    EXPECT_LT(Distance(horn.PointAt(line->PointAt(line->Start() + 1)),
                       circle.PointAt(circle.Start() + 1)),
              1e-7);
  }
}

TEST(Revolution, KnowsWhenItsOffsetCrossesTheAxis) {
  CDtk3d_SRevol cylinder(Segment({1, 0, 0}, {1, 0, 1}), kZ);
  // The radius is 1 and a negative offset goes inwards: -0.9 leaves a radius of 0.1, while -1.1
  // comes out on the other side of the axis.
  for (const double offset : {-0.9, -1.1}) {
    cylinder.SetOffset(offset);
    EXPECT_EQ(cylinder.IsOffsetSideValid(), offset > -1);
  }
}

TEST(Ruled, GoesRoundItsSeamAndRefusesRailsWithoutEnd) {
  const auto barrel = CDtk3d_SRuled::Make(AsNurbs(Parallel(10, 0), -1, 1), Parallel(8, 5));
  // V follows the first rail, with a period of 2, although the second is a circle of its own
  // range. All three values are whole periods away from -0.5.
  for (const double v : {-4.5, 1.5, 3.5})
    EXPECT_LT(Distance(barrel->PointAt({0.3, v}), barrel->PointAt({0.3, -0.5})), 1e-9);
  EXPECT_FALSE(CDtk3d_SRuled::Make(Wave(), CDtk3d_Line({0, 0, 0}, {0, 0, 1})));

  const auto fan = CDtk3d_SRuled::Make(Wave(), Dtk_pnt{9, 0, 9});
  // At u = 1 every ruling ends in the same point, so V makes no progress there. The derivative
  // must still give the direction of the first rail.
  EXPECT_GT(fan->EvaluateD1({1, 3})->Dv.GetNormalized().DotProduct(
                Wave().DerivativeAt(3).GetNormalized()),
            0.9999);
  EXPECT_FALSE(fan->GetPlane(0.001));
  EXPECT_TRUE(CDtk3d_SRuled::Make(Wave(), Dtk_pnt{9, 20, 0})->GetPlane(0.001));
  // The point is just 0.5 above the plane of the wave but 2000 away. The slope is tiny, so
  // flatness has to be judged by distance and not by angle.
  EXPECT_FALSE(CDtk3d_SRuled::Make(Wave(), Dtk_pnt{9, 2000, 0.5})->GetPlane(0.001));
}

// The double knot at 1 makes the curve pass through (1, 1). Both pieces run along y there, but the
// speed jumps from 2 to 6, as their polygons measure 1 + 1 = 2 and 3 + 3 = 6.
CDtk3d_CNurbs TwoPieces(double height) {
  return *CDtk3d_CNurbs::Make(
      {3,
       {{0, 0, height}, {1, 0, height}, {1, 1, height}, {1, 4, height}, {4, 4, height}},
       {},
       {0, 0, 0, 1, 1, 2, 2, 2}});
}

TEST(Ruled, RailsAreSpacedByTheirPolygonAndLevelled) {
  const auto wall = CDtk3d_SRuled::Make(TwoPieces(0), TwoPieces(5));
  const auto spaced = wall->Copy();
  ASSERT_TRUE(spaced->NormalizeRails(false));
  // Spaced by the polygon, the first piece takes 2 / (2 + 6) = 1/4 of the range, so (1, 1) is
  // found there. The height is 0.4 * 5 = 2.
  EXPECT_LT(Distance(spaced->PointAt({0.4, spaced->Range(kV).max / 4}), {1, 1, 2}), 1e-12);
  ExpectHolds(*spaced, *wall);
  EXPECT_FALSE(CDtk3d_SRuled::Make(Parallel(10, 0), Parallel(10, 5))->NormalizeRails(true));

  const auto rail = [](double a, double b, double c, double d) {
    return *CDtk3d_CNurbs::FromPoles(4, {{0, 0, a}, {0, 0, b}, {3, 1, c}, {5, 0, d}});
  };
  const auto uneven = CDtk3d_SRuled::Make(rail(0, 0.2, 0.1, 0.3), rail(5, 5.5, 5.2, 5.1));
  ASSERT_TRUE(uneven->NormalizeRails(true));
  // The first rail is levelled at 0, the lowest height among its poles, and the second at 5.5, the
  // highest among its own.
  EXPECT_NEAR(uneven->FirstRail().GetMidPoint().z, 0, 1e-12);
  EXPECT_NEAR(uneven->SecondRail().GetMidPoint().z, 5.5, 1e-12);
}

// It reaches beyond the rails, and they are spaced anew, so neither weights nor a part must count.
TEST(Ruled, TheNurbsFormHasTheSameCornersAndPoints) {
  CDtk3d_Ellipse arc(6, 12, {0, 0, 20}, {1, 0, 0}, {0, 1, 0});
  arc.SetRange(0.3, 2.5);
  const auto chain =
      CDtk3d_CNurbs::Make({.order = 3,
                           .poles = {{10, 0, 0}, {9, 5, 0}, {8, 8, 0}, {3, 14, 0}, {-9, 4, 0}},
                           .knots = {0, 0, 0, 0.2, 0.2, 1, 1, 1}});
  for (const Dtk_Range& part : {Dtk_Range{0, 1}, {0.3, 0.8}}) {
    SCOPED_TRACE(part.end);
    const auto ruled = CDtk3d_SRuled::Make(*chain, arc);
    ruled->SetRange(kV, part.start, part.end);
    const auto nurbs = CDtk3d_SNurbs::FromSurface(*ruled);
    ASSERT_TRUE(nurbs);
    ExpectHolds(*nurbs, *ruled, 0.01);
    // Holding the points is not enough, as a surface laid out the other way round would pass too.
    // The corners fix which end of each direction is which.
    for (const auto& [u, v] : {std::pair{0, 0}, {0, 1}, {1, 0}, {1, 1}})
      EXPECT_LT(Distance(nurbs->PointAt(Place(*nurbs, u, v)), ruled->PointAt(Place(*ruled, u, v))),
                0.01);
  }
}

TEST(ProfileSurfaces, TellWhereTheirProfileBreaks) {
  CDtk3d_SExtrud wall(TwoPieces(0), Dtk_dir(0, 0, 5));
  EXPECT_EQ(wall.FindVSplitParameters({0, 2}, 0, false, 0), std::vector{1.0});
  EXPECT_TRUE(wall.FindVSplitParameters({0, 2}, 0, false, 2).empty());
  ASSERT_TRUE(wall.ReparametrizeProfile());
  // After reparametrizing, the break sits at a quarter of the range, the share of the first piece
  // in the polygon's length.
  EXPECT_EQ(wall.FindVSplitParameters({0, 9}, 0, false, 2), std::vector{wall.Range(kV).max / 4});
}

TEST(SweptRecords, HoldTheOwnDataAndThenTheCurves) {
  const size_t curve = RecordOf(Wave()).size();
  const auto barrel = CDtk3d_SNurbs::MakeRevolution(UprightWave(), kZ, 0);  // 9 x 7 poles
  const struct {
    std::string record;
    size_t size, position;
    double number;
  } cases[] = {
      {RecordOf(CDtk3d_SExtrud(Wave(), Dtk_dir(0, 0, 5))), 24 + curve, 16, 1},
      {RecordOf(CDtk3d_SRevol(Wave(), {{7, 8, 9}, {0, 0, 1}})), 48 + curve, 8, 8},
      {RecordOf(*CDtk3d_SRuled::Make(Wave(), Wave(8))), 2 * curve, 2 * curve - 8, 7},
      {RecordOf(*barrel), 28 + 8 * (63 * 4 + 12 + 11), 28 + 8 * (63 * 3 + 1), std::sqrt(0.5)}};
  for (const auto& [record, size, position, number] : cases) {
    ASSERT_EQ(record.size(), kBaseRecord + size);
    EXPECT_NEAR(NumberAt<double>(record, kBaseRecord + position), number, 1e-12);
  }
}

TEST(SweptSamples, MeasureACylinderAlikeInEveryClass) {
  const CDtk3d_SExtrud extruded(Parallel(10, 0), 15 * kFrame.Z);
  const CDtk3d_SRevol turned(Segment(At(10, 0, 0), At(10, 0, 15)), kAxis);
  const auto ruled = CDtk3d_SRuled::Make(Parallel(10, 0), Parallel(10, 15));
  ruled->SetRange(kU, 0, 1);
  const auto nurbs = CDtk3d_SNurbs::FromSurface(turned);
  const std::pair<const CDtk3d_Surf&, Along> cases[] = {
      {extruded, kV}, {turned, kU}, {*ruled, kV}, {*nurbs, kU}};
  for (const auto& [surface, round] : cases) {
    const auto [counts, lengths, measured] = surface.GetSampleCounts({3, 500, 0.01});
    EXPECT_NEAR(lengths[round], 10 * kTwoPi, 0.05);
    EXPECT_NEAR(lengths[Across(round)], 15, 1e-9);
    // A chord strays from a circle of radius 10 by 10 * (1 - cos(a)), with a as half its angle.
    // For 0.01 that gives cos(a) = 0.999 and about 70 chords in a round.
    EXPECT_NEAR(counts[round], kPi / std::acos(0.999), 2);
    EXPECT_LE(counts[Across(round)], 3);
  }
  // The ratio is the length of a step in U over that of a step in V. The extrusion has 1 against
  // 10, since V is the angle on the circle; on the revolution the two change places.
  EXPECT_NEAR(extruded.GetParamAspectRatio({1, 1}), 0.1, 1e-5);
  EXPECT_NEAR(turned.GetParamAspectRatio({1, 15}), 10, 1e-9);
}

TEST(Draft, WallsLeanByTheAngleAlongTheWholeProfile) {
  constexpr double kAngle = 0.1;
  const CDtk3d_Circle circle(10, {0, 0, 0}, Dtk_dir(1, 0, 0), Dtk_dir(0, 1, 0));
  // With the slanted pull the walls are not at right angles to the plane of the circle, so the
  // angle to the pull varies along the profile unless the rulings correct for it.
  const Dtk_dir slant = Dtk_dir(0, 0.6, 0.8);
  for (const Dtk_dir& pull : {kZ.direction, slant}) {
    for (const CDtk3d_Circle& profile : {circle, ArcOf(circle, {1, 3})}) {
      const auto wall =
          CDtk3d_SExtrud(profile, 8 * pull).MakeDraftSurface({{0, 0, 0}, pull}, kAngle);
      ASSERT_TRUE(wall);
      ExpectRange(*wall, kU, 0, 1);
      for (const Dtk_2dpnt& uv : Places(*wall)) {
        // Turning the pull about the tangent, right-handed, opens the wall.
        EXPECT_NEAR(wall->Normal(uv).DotProduct(pull), std::sin(kAngle), 0.003) << uv;
        // The rail at u = 0 has to remain on the profile, the circle of radius 10.
        EXPECT_NEAR(wall->PointAt({0, uv.y}).Norm(), 10, 0.01);
      }
    }
  }
  // An extrusion along z gives no wall when it is asked to lean against a pull of another
  // direction.
  EXPECT_FALSE(CDtk3d_SExtrud(circle, kZ.direction).MakeDraftSurface({{}, slant}, kAngle));
}

TEST(Draft, TheAngleStaysOnAProfileOfUnevenSpeed) {
  constexpr double kAngle = 0.3;
  const Dtk_dir up = kZ.direction;
  const auto profile = CDtk3d_CNurbs::FromPoles(
      4, {{0, 0, 0}, {10, 12, 0}, {22, 15, 0}, {30, -4, 0}, {41, -9, 0}, {50, 6, 0}});
  // The direction of a ruling is the pull turned about the tangent. Only those of the two ends are
  // handed over, and in between the angle must hold although the poles are unevenly spaced.
  const auto sideAt = [&](double t) {
    return up.Rotate(profile->DerivativeAt(t).GetNormalized(), kAngle);
  };
  const auto wall = CDtkTools_MakeDraftRuledSurface(
      *profile, {up, kAngle, sideAt(profile->Start()), sideAt(profile->End()), 8});
  ASSERT_TRUE(wall);
  for (const Dtk_2dpnt& uv : Places(*wall))
    EXPECT_NEAR(wall->Normal(uv).DotProduct(up), std::sin(kAngle), 0.003) << uv;
}

TEST(Draft, RulingsEndAtTheFirstPlaneAhead) {
  const Dtk_dir up = kZ.direction;
  // The plane at -1 lies behind the profile and must be passed over. The one at 2 comes before the
  // full length of 8, so the rulings end there.
  const Dtk_Plane limits[] = {{{0, 0, -1}, up}, {{0, 0, 2}, up}};
  const auto wall = CDtkTools_MakeDraftRuledSurface(Wave(), {up, 0, up, up, 8, limits});
  EXPECT_NEAR(wall->PointAt(Place(*wall, 1, 0.3)).z, 2, 1e-9);
  // This profile runs along the pull itself, so no wall can rise from it.
  EXPECT_FALSE(CDtkTools_MakeDraftRuledSurface(Segment({}, {0, 0, 1}), {up, 0, up, up, 8}));
}

}  // namespace
