#include "geom/records/boundary/CurveChain.h"
#include "geom/records/boundary/Pcurves.h"
#include "geom/records/boundary/PlaneFace.h"
#include "geom/records/curves/CurveToPolyline.h"
#include "geom/records/motion/RecordMotion.h"
#include "geom/records/surfaces/PlanePatches.h"
#include "geom/records/surfaces/SurfaceEdits.h"
#include "geom/records/surfaces/SurfaceToBSpline.h"
#include "tests/geom/records/HandmadeRecords.h"

namespace records::handmade {
namespace {

composite_ptr Chain(std::initializer_list<std::shared_ptr<record>> curves) {
  auto chain = new_composite_curve();
  for (const auto& curve : curves)
    chain->segments.push_back(new_segment_of(curve ? Curve(curve) : nullptr));
  return chain;
}

std::shared_ptr<record> Side(const Dtk_pnt& from, const Dtk_pnt& to) {
  return new_line_from_points(from, to);
}

composite_ptr Square() {
  return Chain(
      {Side({0, 0}, {1, 0}), Side({1, 0}, {1, 1}), Side({1, 1}, {0, 1}), Side({0, 1}, {0, 0})});
}

std::shared_ptr<plane> TiltedPlane() {
  return Made<plane>([](auto& s) { s.position = new_placement_from_values(kTilted); });
}

std::shared_ptr<curve_bounded_surface> Face(std::shared_ptr<record> basis,
                                            std::initializer_list<composite_ptr> loops) {
  auto face = new_curve_bounded_surface();
  face->basis_surface = Surface(std::move(basis));
  face->boundaries.resize(loops.size());
  size_t index = 0;
  for (const composite_ptr& loop : loops)
    EXPECT_EQ(set_boundary_from_curves(*face, index++, *loop, 1e-6), 0);
  return face;
}

// Where a boundary's curves begin in space.
std::vector<Dtk_pnt> Corners(const curve_bounded_surface& face, const composite_ptr& loop) {
  const BSplineSurface spline = to_spline(*surface_to_b_spline(*face.basis_surface).form).value();
  std::vector<Dtk_pnt> corners;
  for (const auto& segment : loop->segments) {
    const Dtk_pnt uv = curve_start_point(*segment->parent_curve).value;
    corners.push_back(point_on_spline(spline, uv.x, uv.y));
  }
  return corners;
}

TEST(Chains, WindByTheirArea) {
  EXPECT_DOUBLE_EQ(*composite_curve_winding(*Square()), -1);
  EXPECT_DOUBLE_EQ(
      *composite_curve_winding(*Chain({Polyline({{0, 0}, {0, 1}, {1, 1}, {1, 0}, {0, 0}})})), 1);
  EXPECT_NEAR(*composite_curve_winding(*Chain({new_circle_xy(3, 4, 2)})), -4 * kPi, 0.04 * kPi);
  EXPECT_NEAR(*composite_curve_winding(
                  *Chain({Trimmed(QuarterCircle(), 5.0, 2.0), Polyline({{1, 0}, {0, 0}, {0, 1}})})),
              kPi / 4, 0.01);
  EXPECT_FALSE(composite_curve_winding(*Chain({new_circle()})));
}

TEST(Chains, CloseOverAGapAnEmptySegmentAndAReversedPart) {
  const composite_ptr chain =
      Chain({Side({0, 0}, {1, 0}), nullptr, Side({1, 1}, {1, 0.01}), Side({1, 1}, {0, 0})});
  chain->segments[2]->same_sense = false;
  EXPECT_EQ(curve_to_polyline(*Curve(chain))->points.size(), 5u);
  remove_empty_segments(*chain);
  EXPECT_FALSE(chain->segments[1]->same_sense);
  orient_chain_segments(*chain, 0.001);
  EXPECT_FALSE(is_closed_chain(*chain, 0.001));
  ASSERT_EQ(close_composite_curve_gaps(*chain, 0.001), 0);
  EXPECT_EQ(chain->segments.size(), 4u);
  EXPECT_TRUE(is_closed_chain(*chain, 1e-12));
  EXPECT_DOUBLE_EQ(*composite_curve_winding(*chain), -0.5);
}

TEST(Chains, AcrossASeamGetTheSenseOfTheirBound) {
  for (const auto& [kind, area] :
       {std::pair(code::face_outer_bound, -2.0), {code::face_bound, 4.0}}) {
    const composite_ptr chain = Chain(
        {Side({4, 0}, {6, 0}), Side({0, 0}, {0, 1}), Side({6, 1}, {4, 1}), Side({4, 1}, {4, 0})});
    ASSERT_EQ(snap_composite_curve_seam(*chain, kind, {Along::kU, 0, 6}, 1e-6), 0);
    EXPECT_TRUE(is_closed_chain(*chain, 1e-12));
    EXPECT_DOUBLE_EQ(*composite_curve_winding(*chain), area);
  }
  EXPECT_EQ(
      snap_composite_curve_seam(*Chain({Polyline({{0, 0}, {1, 0}})}), code::face_bound, {}, 1e-6),
      1);
}

TEST(Boundaries, WithGapsAreClosedAndTurnedAsTheyMust) {
  const composite_ptr open =
      Chain({Side({0, 50}, {0, 51}), Spline<bezier_curve>(1, {{0, 51}, {1, 51}})});
  const auto face = Face(TiltedPlane(), {open, open});
  EXPECT_DOUBLE_EQ(*composite_curve_winding(*outer_boundary_curve_2d(*face)), -0.5);
  EXPECT_DOUBLE_EQ(*composite_curve_winding(*inner_boundary_curve_2d(*face, 0)), 0.5);
  EXPECT_EQ(inner_boundary_count(*face), 1);
  EXPECT_FALSE(inner_boundary_curve_2d(*face, 1) || outer_boundary_curve_3d(*face));
  EXPECT_NE(set_boundary_from_curves(*face, 2, *open, 1e-6), 0);

  init_pcurve_segments(1, *face->boundaries[1]);
  EXPECT_FALSE(set_segment_pcurve(*face, {1, 1}, Side({}, {1})));
  EXPECT_FALSE(set_segment_pcurve(*face, {1, 0}, Polyline({{}, {1}})));
  EXPECT_TRUE(
      set_segment_pcurve(*face, {1, 0}, Spline<quasi_uniform_curve>(3, std::vector<Dtk_pnt>(10))));
  const Session session;
  Dtk_API::GetAPI()->EditConfiguration().QUASIC_TO_BSPLINE = 1;
  EXPECT_EQ(inner_boundary_curve_2d(*face, 0)->segments.size(), 3u);
}

TEST(Boundaries, StayOnACylinderThatChangesItsParametersOrMoves) {
  const auto cylinder = Made<cylindrical_surface>([](auto& s) {
    s.position = new_placement_from_values(kTilted);
    s.radius = 5;
  });
  const auto face = Face(surface_to_b_spline_in_domain(*Surface(cylinder), Dtk_Domain{0, 4, 0, 2}),
                         {Square(), Chain({new_circle_xy(0.5, 0.5, 0.25)})});
  std::vector<Dtk_pnt> before = Corners(*face, outer_boundary_curve_2d(*face));
  ASSERT_EQ(reparametrize_curve_bounded_surface(*face), 0);
  EXPECT_EQ(Corners(*face, outer_boundary_curve_2d(*face)), before);
  EXPECT_NEAR(*composite_curve_winding(*inner_boundary_curve_2d(*face, 0)), -kPi / 16 / 8, 0.002);
  transform_curve_bounded_surface(*Shift({1, 0, 0}), *face);
  for (Dtk_pnt& p : before) ++p.x;
  EXPECT_EQ(Corners(*face, outer_boundary_curve_2d(*face)), before);

  const auto refusing = Face(cylinder, {Square()});
  EXPECT_EQ(reparametrize_curve_bounded_surface(*refusing, {0, 2, 0, 2}), 1);
  EXPECT_FALSE(build_surface_boundary_pcurves(*refusing));
  EXPECT_TRUE(refusing->basis_surface->as<cylindrical_surface>());
  EXPECT_DOUBLE_EQ(*composite_curve_winding(*outer_boundary_curve_2d(*refusing)), -1);
  ASSERT_TRUE(build_surface_boundary_pcurves(*face));
  EXPECT_NEAR(*composite_curve_winding(*outer_boundary_curve_2d(*face)), -1, 1e-12);
  EXPECT_EQ(boundary_count(*face), 1);
}

TEST(Boundaries, ChainsOfArcsAndLinesFollowTheirPlane) {
  const struct {
    Dtk_Domain to;
    double areas;
    Dtk_pnt start;  // of the arc, at (1, 0) before
  } cases[] = {{{1, 3, 0, 2}, 4, {3, 0}}, {{0, 2, 0, 3}, 6, {2, 0}}, {{1, 0, 0, 1}, -1, {0, 0}}};
  for (const auto& [to, areas, start] : cases) {
    const auto arc = Trimmed(new_circle_xy(0, 0, 1), Dtk_pnt{1, 0}, Dtk_pnt{-1, 0});
    const auto half = Curve(Chain({arc, Side({-1, 0}, {1, 0})}));
    ASSERT_EQ(reparametrize_parameter_curve(*half, kUnitSquare, to), 0);
    const auto& chain = *half->as<composite_curve>();
    EXPECT_NEAR(*composite_curve_winding(chain), -areas * kPi / 2, 0.02 * std::abs(areas));
    EXPECT_THAT(curve_start_point(*chain.segments[0]->parent_curve).value, IsAt(start));
    EXPECT_EQ(std::get<Dtk_pnt>(arc->trim_1.slots[0]), Dtk_pnt(1, 0)) << "the caller's own arc";
  }
}

const std::vector<Dtk_pnt> kSquareInSpace{InFrame(kTilted, 0, 0), InFrame(kTilted, 1, 0),
                                          InFrame(kTilted, 1, 1), InFrame(kTilted, 0, 1)};

TEST(PlaneFaces, GetAUnitPatchWithAMargin) {
  const auto face = Face(TiltedPlane(), {Square()});
  ASSERT_EQ(plane_face_to_uniform_surface(*face), 0);
  EXPECT_THAT(curve_start_point(*Curve(outer_boundary_curve_2d(*face))).value,
              IsAt(Dtk_pnt{1. / 12, 1. / 12}));
  EXPECT_EQ(Corners(*face, outer_boundary_curve_2d(*face)), kSquareInSpace);
  const auto flat = Face(TiltedPlane(), {Chain({Side({0, 0}, {1, 0}), Side({1, 0}, {0, 0})})});
  EXPECT_EQ(plane_face_to_uniform_surface(*flat), 2);
  EXPECT_TRUE(flat->basis_surface->as<plane>());
}

TEST(PlaneFaces, WithCurvesInSpaceGetPcurves) {
  const auto& p = kSquareInSpace;
  const auto onSurface =
      Made<surface_curve>([&](auto& c) { c.curve_3d = Curve(Side(p[3], p[0])); });
  const auto face = Face(plane_to_b_spline_surface(*TiltedPlane(), {-5, 5}), {});
  face->boundaries.push_back(new_outer_boundary_of(
      Chain({Side(p[0], p[1]), Chain({Side(p[1], p[2]), Side(p[2], p[2]), Side(p[2], p[3])}),
             onSurface})
          ->segments));
  face->boundaries.push_back(Made<boundary_curve>(
      [&](auto& b) { b.segments.push_back(new_segment_of(Curve(Side(p[0], p[2])), false)); }));
  EXPECT_FALSE(inner_boundary_curve_3d(*face, 0)->segments[0]->same_sense);
  const auto made = plane_bounded_surface_to_b_spline(face);
  ASSERT_TRUE(made);
  EXPECT_EQ(Corners(*made, outer_boundary_curve_2d(*made)), p);
  EXPECT_EQ(plane_bounded_surface_to_b_spline(made), made);
}

}  // namespace
}  // namespace records::handmade
