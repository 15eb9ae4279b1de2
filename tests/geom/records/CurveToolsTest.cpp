/*
 * Holds the everyday operations on curve records against values that can be worked out by hand:
 * placing and combining transformations, crossing lines, finding parameters, converting to
 * B-splines and sampling to polylines. Each test builds small records, calls the operation and
 * compares the points, the status or an empty result. Some operations change their record in
 * place, so the order of calls within a test matters. Others may hand back the very record they
 * were given, and the tests pin down which ones do.
 */
#include "geom/records/conversion/ConicToBSpline.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/conversion/Matrices.h"
#include "geom/records/curves/CurveEnds.h"
#include "geom/records/curves/CurveToPolyline.h"
#include "geom/records/curves/LineIntersection.h"
#include "geom/records/curves/ParameterRange.h"
#include "geom/records/curves/PointParameter.h"
#include "geom/records/curves/StraightCurve.h"
#include "geom/records/motion/Operator.h"
#include "geom/records/surfaces/SweptToBSpline.h"
#include "tests/geom/records/HandmadeRecords.h"

namespace records::handmade {
namespace {

using testing::ElementsAre;

TEST(Placements, GiveFramesAndCompose) {
  // Neither direction is of unit length and the second is not square to the first: only its part
  // across z counts, (1, 0, 0), and y is z crossed with that.
  EXPECT_THAT(build_axes(3, Dtk_dir(0, 0, 2), Dtk_dir(2, 0, 1)).y, IsAt(Dtk_pnt{0, 1, 0}));
  EXPECT_THAT(build_axes(3, Dtk_dir(-1, 0, 0), {}).x, IsAt(Dtk_pnt{0, 1, 0}));
  const auto mirror = Shift({1, 2, 3}), inner = Shift({5, 0, 0});
  // A pure shift counts as identity here, so this answer says nothing about the translation.
  EXPECT_TRUE(is_identity_transformation(*mirror));
  mirror->axis1 = {-1, 0, 0};
  mirror->scale = 2;
  // The result goes into the second operator, which then acts first and the mirror after it: (1,
  // 1, 1) shifts to (6, 1, 1), becomes (-12, 2, 2) by flip and scale, and ends at (-11, 4, 5).
  compose_transformations(*mirror, *inner);
  EXPECT_THAT(transform_point_coordinates(*inner, {1, 1, 1}), IsAt(Dtk_pnt{-11, 4, 5}));
  std::array<Dtk_pnt, 3> corners{{{0, 0}, {1, 0}, {0, 1}}};
  EXPECT_FALSE(transform_keeps_orientation(*mirror, corners));
}

TEST(Lines, MeetWhereTheyCross) {
  const line x = *new_line_from_points({0, 0, 0}, {1, 0, 0}),
             skew = *new_line_from_points({3, 1, 1}, {3, 2, 1});
  const line slanted = *new_line_from_points({4, 1, 0}, {5, 2, 0}),
             beside = *new_line_from_points({0, 1, 0}, {1, 1, 0});
  EXPECT_EQ(intersect_line_entities(x, skew).status, 1);
  // The lines pass each other at a distance of 1, which the wider tolerance accepts. The point
  // reported is the one on the second line, at z = 1.
  EXPECT_THAT(intersect_line_entities_tol(x, skew, 1.5).value, IsAt(Dtk_pnt{3, 0, 1}));
  for (const auto intersect : {intersect_line_entities, intersect_lines_3d}) {
    EXPECT_THAT(intersect(x, slanted).value, IsAt(Dtk_pnt{3, 0, 0}));
    EXPECT_EQ(intersect(x, beside).status, 1);
  }
  const point_pair diagonal{{{0, 0}, {1, 1}}};
  EXPECT_THAT(intersect_lines_2d({{{2, 0}, {2, 7}}}, diagonal).value, IsAt(Dtk_pnt{2, 2}));
  EXPECT_THAT(intersect_lines_2d({{{0, 6}, {6, 0}}}, diagonal).value, IsAt(Dtk_pnt{3, 3}));
  EXPECT_EQ(intersect_lines_2d({{{0, 1}, {1, 2.000001}}}, diagonal).status, -1);
}

TEST(ParameterRanges, AreThoseOfTheEvaluatorsAndCanBeMoved) {
  const std::vector<Dtk_pnt> seven(7);
  // The splines and polyline have all their points at the origin, since only counts, degree and
  // knots decide the range: seven points give a polyline 0 to 6 and a uniform cubic 0 to 7 - 3 =
  // 4. In the last row the second trim is only a point, and the range ends with the basis curve at
  // 5.
  const std::pair<std::shared_ptr<record>, Dtk_Range> rows[] = {
      {new_circle_xy(0, 0, 1), {0, 2 * kPi}},
      {Polyline(seven), {0, 6}},
      {Spline<uniform_curve>(3, seven), {0, 4}},
      {Spline<quasi_uniform_curve>(3, seven), {0, 2}},
      {QuarterCircle(), {2, 5}},
      {Trimmed(QuarterCircle(), 3.0, Dtk_pnt{}), {3, 5}}};
  for (const auto& [curve, range] : rows)
    EXPECT_EQ(curve_parameter_range(*Curve(curve)).value, range);
  EXPECT_EQ(curve_parameter_range(*Curve(new_ellipse())).status, -1000);
  EXPECT_EQ(surface_parameter_range(*Surface(new_surface_of_revolution())).status, -1001);

  const auto part = Curve(Trimmed(QuarterCircle(), 2.0, 3.5)),
             arc = Curve(Trimmed(new_circle_xy(0, 0, 1), 1.0, 2.0));
  // The basis range 2 to 5 becomes 0 to 1 and the trims follow it: 3.5 turns into (3.5 - 2) / 3 =
  // 0.5, so the part keeps its length.
  ASSERT_EQ(reparametrize_curve(*part), 0);
  EXPECT_EQ(part->as<trimmed_curve>()->trim_2.parameter(), 0.5);
  EXPECT_NEAR(curve_entity_length(*part, 200), kPi / 4, 1e-5);
  EXPECT_EQ(reparametrize_curve(*arc), 1);
  EXPECT_FALSE(is_closed_curve(*arc));
  EXPECT_TRUE(is_closed_curve(*Curve(Trimmed(new_circle_xy(0, 0, 1), 1.0, 1.0005))));
}

TEST(PointParameters, AreFoundAllRoundACircle) {
  const auto big = new_circle_xy(0, 0, 1000);
  EXPECT_NEAR(circle_point_parameter(*big, {1000, 0.1}).value, 1e-4, 1e-12);
  // The exact start is answered with a marker, which callers must tell apart from an ordinary
  // angle.
  EXPECT_EQ(circle_point_parameter(*big, {1000, 0}).value, kStartMarker);
  const nurbs_curve_ptr form = circle_to_b_spline(*big);
  for (double t = 0.01; t < 6.28; t += 0.05)
    EXPECT_NEAR(b_spline_point_parameter(evaluate_b_spline_curve(*form, t)->point, *form).value, t,
                1e-6);

  toroidal_surface torus;
  torus.position = new_placement_from_values(kTilted);
  torus.major_radius = 10;
  torus.minor_radius = 2;
  // The point lies below the tube's centre circle. In the revolution form that is v = pi / 2,
  // where the usual torus formula z = r sin v would give 3 pi / 2.
  const auto found = revolution_point_parameters(InFrame(kTilted, 0, -10, -2),
                                                 toroidal_surface_to_revolution(torus),
                                                 revolution_frame::recompute, 1e-9);
  EXPECT_NEAR(found->angle, 1.5 * kPi, 1e-9);
  EXPECT_NEAR(found->v, kPi / 2, 1e-9);
}

TEST(ClosedSplines, HaveAPointAtAnUnclampedSeam) {
  // The last two control points repeat the first two, and with simple knots the curve proper runs
  // from 2 to 5. Both ends are the middle of (0, 0) and (2, 0), and parameters beyond them, 0 and
  // 7, are held at that seam. The three knot spans between give three polylines.
  const auto ring = Spline<general_curve>(2, {{0, 0}, {2, 0}, {2, 2}, {0, 0}, {2, 0}},
                                          {0, 1, 2, 3, 4, 5, 6, 7}, std::vector<int>(8, 1));
  ring->closed_curve = 1;
  for (const double t : {0, 2, 5, 7})
    EXPECT_THAT(evaluate_b_spline_curve(*ring, t)->point, IsAt(Dtk_pnt{1, 0}));
  EXPECT_EQ(b_spline_curve_to_polylines(*ring).size(), 3u);
}

TEST(Conversions, ShareOnlyWhatTheyLeaveAlone) {
  const auto own = QuarterCircle();
  EXPECT_EQ(curve_to_b_spline(*Curve(own)).status, 1);
  EXPECT_EQ(curve_to_b_spline(*Curve(own)).form, own);
  EXPECT_NE(convert_curve_to_b_spline_tol(*Curve(own)), own);
  const auto replica = new_curve_replica();
  replica->parent_curve = Curve(own);
  replica->transformation = holding<cartesian_transformation_operator>(Shift({0, 0, 1}));
  EXPECT_EQ(curve_to_b_spline(*Curve(replica)).form->control_points_list[0].z, 1);
  EXPECT_EQ(own->control_points_list[0].z, 0);

  // ref_direction has length 5 but only its direction counts: at the quarter circle's end the
  // offset is 2 along y, from (0, 1, 0) to (0, 3, 0).
  const auto offset = Made<offset_curve_3d>([&](auto& c) {
    c.basis_curve = Curve(own);
    c.distance = 2;
    c.ref_direction = {0, 0, 5};
  });
  EXPECT_THAT(curve_end_point(*Curve(offset)).value, IsAt(Dtk_pnt{0, 3, 0}));
}

TEST(Conversions, OfAChainGiveAnElementForEachSegment) {
  const auto own = QuarterCircle();
  const auto chain = new_composite_curve_with_segments(3);
  chain->segments[0]->parent_curve = Curve(own);
  chain->segments[2]->parent_curve = Curve(new_line_from_points({0, 1, 0}, {1, 0, 0}));
  const auto set = composite_curve_to_b_spline_set(*Curve(chain));
  ASSERT_EQ(set->elements.size(), 3u);
  EXPECT_EQ(set->elements[0]->member(), own.get());
  // The middle segment was given no curve, yet it keeps an empty element so that elements and
  // segments share their indices.
  EXPECT_EQ(set->elements[1]->member(), nullptr);
  EXPECT_THAT(set->elements[2]->as<nurbs_curve>()->control_points_list.back(), IsAt({1, 0, 0}));
}

TEST(SmallMatrices, InvertMultiplyAndRefuse) {
  const matrix m{{0, 2}, {4, 0}};
  const inversion found = Pdtk_InverseMatrix(m);
  EXPECT_EQ(found.determinant, -8);
  EXPECT_EQ(multiply_matrices(m, found.inverse), (matrix{{1, 0}, {0, 1}}));
  EXPECT_FALSE(Pdtk_InverseMatrixWithStatus({{1, 0}, {0, 5e-11}}));
  EXPECT_FALSE(multiply_matrices({{1, 2, 3}}, m));
  // The true angle falls short of pi by about 3e-7 and is expected to come back as exactly pi.
  EXPECT_EQ(vector_angle({1, 0, 0}, {-3, 1e-6, 0}), kPi);
  EXPECT_FALSE(vector_angle({}, {1, 0, 0}));
}

TEST(StraightCurves, LoseInnerPointsButNoOvershoot) {
  const auto run = Polyline({{0}, {1}, {2}, {3}, {4}}), back = Polyline({{0}, {5}, {2}});
  for (const auto& curve : {run, back}) remove_collinear_polyline_points(*curve, 1e-6);
  // Point 2 survives because dropping a point makes its successor the next one kept. In the other
  // polyline 5 lies on the same straight line but is where the path turns back, so it must stay.
  EXPECT_THAT(run->points, ElementsAre(Dtk_pnt{0}, Dtk_pnt{2}, Dtk_pnt{4}));
  EXPECT_EQ(back->points.size(), 3u);
  EXPECT_FALSE(straighten_b_spline_curve(*Curve(polyline_to_b_spline(*back)), 1e-6));
  const nurbs_curve_ptr form = polyline_to_b_spline(*run);
  EXPECT_TRUE(straighten_b_spline_curve(*Curve(form), 1e-6));
  EXPECT_THAT(form->knots, ElementsAre(0, 2));

  // Simplification sets in only above 5000 control points. The points sit at i * i, so parameter
  // 20 means x = 400; once the basis is a plain two-point line, the trims must be worked out anew
  // to keep that end.
  for (const size_t count : {5000, 5001}) {
    polyline dense;
    for (double i = 0; dense.points.size() < count; ++i) dense.points.push_back({i * i});
    const auto part = Trimmed(polyline_to_b_spline(dense), 10.0, 20.0);
    simplify_straight_b_spline(*Curve(part));
    EXPECT_EQ(part->basis_curve->as<nurbs_curve>()->control_points_list.size(),
              count == 5000 ? count : 2);
    EXPECT_THAT(curve_end_point(*Curve(part)).value, IsAt(Dtk_pnt{400}, 1e-6));
  }
}

TEST(Polylines, OfCirclesLieInTheirPlane) {
  const auto tilted = new_circle_with_placement(kTilted, 10);
  const auto on = [](double degrees) {
    return InFrame(kTilted, 10 * std::cos(degrees * kPi / 180), 10 * std::sin(degrees * kPi / 180));
  };
  // The false flag lists the arc from its second point to its first, in steps of 30 degrees, and
  // the arc still passes through 0 instead of going the long way round.
  EXPECT_THAT(circle_arc_to_polyline(*tilted, on(320), on(50), false)->points,
              ElementsAre(IsAt(on(50)), IsAt(on(20)), IsAt(on(350)), IsAt(on(320))));
  const auto level =
      curve_to_polyline(*Curve(new_circle_with_placement({{}, {0, 1, 0}, {0, 0, 1}}, 2)));
  EXPECT_EQ(level->points.size(), 13u);
  EXPECT_THAT(level->points[0], IsAt(Dtk_pnt{2, 0}));

  const auto falling =
      curve_to_polyline_with_parameters(*Curve(tilted), {kPi, 0}, 0.01, kByChordDeviation);
  const std::vector<Dtk_pnt>& p = falling->chain.points;
  // Half a turn in 36 steps of 5 degrees strays by 10 * (1 - cos 2.5 degrees) = 0.0095; 35 steps
  // would exceed the 0.01 allowed.
  ASSERT_EQ(p.size(), 37u);
  for (size_t i = 0; i < p.size(); ++i)
    EXPECT_THAT(p[i], IsAt(on(falling->parameters[i] * 180 / kPi)));
  EXPECT_LE(
      sample_curve_to_polyline_tol(*Curve(tilted), {0, 1}, 0, kByChordDeviation)->points.size(),
      5000u);
  EXPECT_EQ(sample_curve_to_polyline(*Curve(new_pcurve()), {0, 1}).status, dtkTypeNotSupported);
}

TEST(Polylines, FollowAnS) {
  const Session session;
  Dtk_API::GetAPI()->EditConfiguration().BASE_DISCRETISATION = 2;
  // The height is 9t(1 - t)(1 - 2t), which is 0 at the middle as at both ends. A check of the
  // midpoint alone would take the S for a straight line and miss its peak of sqrt(0.75).
  const auto bend = Curve(Spline<bezier_curve>(3, {{0, 0}, {1, 3}, {2, -3}, {3, 0}}));
  for (const auto& [tolerance, mode] : {std::pair(0.01, kByChordDeviation), {1e-5, 0}})
    EXPECT_NEAR(box_around(curve_to_polyline_tol(*bend, tolerance, mode)->points).max.y,
                std::sqrt(0.75), 0.01);
}

}  // namespace
}  // namespace records::handmade
