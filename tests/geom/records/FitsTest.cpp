/*
 * Checks how B-splines are fitted to circles, piecewise cubics, polylines and lists of points,
 * along with the knots, parameters, sample counts and small matrices that such fits rest on. Many
 * cases use the curve (t, t^2, t^3), which a spline of degree 3 or more can hold exactly, so a
 * result can be compared with the formula at any parameter in its range. Control point counts and
 * knot multiplicities are compared as well, because they reveal the degree and smoothness chosen.
 * Input that cannot be fitted has to give an empty result or a status.
 */
#include "geom/records/conversion/ConicToBSpline.h"
#include "geom/records/conversion/ParametricToBSpline.h"
#include "geom/records/conversion/Polynomials.h"
#include "geom/records/curves/StraightCurve.h"
#include "geom/records/fits/ConicFit.h"
#include "geom/records/fits/CurvesThroughPoints.h"
#include "geom/records/fits/ParametricFit.h"
#include "geom/records/fits/RailCircles.h"
#include "tests/geom/records/HandmadeRecords.h"

namespace records::handmade {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

Dtk_pnt At(const nurbs_curve_ptr& form, double t) {
  return evaluate_b_spline_curve(*form, t)->point;
}
Dtk_pnt OnCubic(double t) { return {t, t * t, t * t * t}; }

TEST(Fits, OfCirclesHaveTheKnownSizesAndErrors) {
  // The errors are relative to the radius. Each step doubles the segments, from 4 to 8 to 16, and
  // cuts the error by roughly 2^6, as expected of degree 5. Three points are added per segment: 3
  // * 4 + 3 = 15.
  for (const auto& [radius, count, error] :
       {std::tuple(5.0, 15u, 4.6e-5), {50, 27, 6.2e-7}, {500, 51, 9.3e-9}}) {
    const fitted_curve fit =
        circle_to_b_spline_approx(*new_circle_xy(0, 0, radius), {}, {.scale = 2});
    EXPECT_EQ(fit.form->control_points_list.size(), count);
    EXPECT_EQ(3 * fit.segments + 3, count);
    EXPECT_EQ(fit.form->closed_curve, 1);
    double worst = 0;
    for (double t = 0; t < 2 * kPi; t += 0.003)
      worst = std::max(worst,
                       (At(fit.form, 2 * t) / radius - Dtk_pnt{std::cos(t), std::sin(t)}).Norm());
    EXPECT_NEAR(worst, error, 0.2 * error);
  }
}

TEST(Fits, OfSmoothCurvesHaveContinuousCurvature) {
  const auto cubic = TwistedCubic({0, 0.5, 2, 3});
  const nurbs_curve_ptr whole = parametric_curve_to_b_spline(*cubic);
  EXPECT_THAT(whole->knots, ElementsAre(0, 0.5, 2, 3));
  EXPECT_THAT(whole->knot_multiplicities, ElementsAre(4, 1, 1, 4));
  // The range is given falling and is put in order. The refit has degree 5, shown by end
  // multiplicities of 6, and its inner knots of multiplicity 3 leave 5 - 3 = 2 continuous
  // derivatives, enough for curvature.
  const nurbs_curve_ptr part = restrict_b_spline_curve(*whole, {2.5, 0.2});
  EXPECT_THAT(part->knots, ElementsAre(0.2, 0.5, 2, 2.5));
  EXPECT_THAT(part->knot_multiplicities, ElementsAre(6, 3, 3, 6));
  EXPECT_THAT(At(part, 1.1), IsAt(OnCubic(1.1)));
  EXPECT_THAT(refit_parameters_and_knots(*whole, {0.5, 1.1}, knot_span_range(*whole, {0.5, 1.1}))
                  .parameters,
              Pointwise(DoubleNear(1e-12), {0.5, 0.6, 0.7, 0.9, 1.0, 1.1}));
  // Two cubic segments joined at a simple knot have 2 + 3 = 5 control points and so need five
  // parameters: the two ends, the middle of each segment, and one more at 0.25.
  EXPECT_THAT(parametric_curve_fit_parameters(*TwistedCubic({0, 1, 3})),
              ElementsAre(0, 0.25, 0.5, 2, 3));
  EXPECT_EQ(refit_parameters_and_knots(*whole, 2).parameters.size(), 21u);
  EXPECT_EQ(b_spline_to_polyline(*whole)->points.size(), 12u);
}

TEST(Fits, TakeUpTo4000Segments) {
  const double ends[] = {0, 2};
  const nurbs_curve_ptr fit = parametric_curve_to_b_spline(*TwistedCubic(Subdivided(ends, 4000)));
  EXPECT_EQ(fit->control_points_list.size(), 4003u);
  EXPECT_THAT(At(fit, 1.2345), IsAt(OnCubic(1.2345)));
  // One segment above the limit gives an empty result and not a coarser fit.
  EXPECT_FALSE(parametric_curve_to_b_spline(*TwistedCubic(Subdivided(ends, 4001))));
}

TEST(Fits, GiveWayToTheExactFormWhereTheyMiss) {
  const nurbs_curve_ptr round =
      restrict_b_spline_curve(*circle_to_b_spline(*new_circle_xy(0, 0, 10)), {0.3, 6});
  EXPECT_EQ(round->degree, 2);
  EXPECT_NEAR(At(round, 1.7).Norm(), 10, 1e-12);

  // A smooth curve cannot follow the corner within a restricted range, so the exact form of degree
  // 1 is kept; polyline_to_smooth_b_spline rounds the same corner at degree 5.
  const auto corner = Polyline({{0, 0}, {10, 0}, {10, 10}});
  EXPECT_EQ(restrict_b_spline_curve(*polyline_to_b_spline(*corner), {0.5, 1.5})->degree, 1);
  EXPECT_EQ(polyline_to_smooth_b_spline(*corner)->degree, 5);
  // Knots count the points, and the repeated one loses its knot: 0, 1, 2, 3 becomes 0, 2, 3.
  EXPECT_THAT(polyline_to_smooth_b_spline(*Polyline({{0, 0}, {0, 0}, {5, 0}, {9, 1}}))->knots,
              ElementsAre(0, 2, 3));
}

TEST(Fits, OfPairsShareTheirKnots) {
  const auto smooth = TwistedCubic({0, 1, 2, 3}), kinked = TwistedCubic({0, 1, 2, 3});
  // From t = 2 on this curve leaves the common formula, so its expected point is read from its own
  // segment. The smooth partner must still take on whatever knots this one needs.
  kinked->segments[2].y[1] += 5;
  for (const auto& companion : {smooth, kinked})
    for (const Dtk_Range range : {Dtk_Range{0, 3}, {0.5, 2.7}, {2.2, 2.7}})
      for (const auto fit : {parametric_curve_pair_to_b_splines, refit_curve_pair_on_range}) {
        const auto [first, second] = fit(*smooth, *companion, range);
        ASSERT_TRUE(first && second);
        EXPECT_EQ(first->knots, second->knots);
        EXPECT_EQ(first->knot_multiplicities, second->knot_multiplicities);
        EXPECT_EQ((Dtk_Range{first->knots.front(), first->knots.back()}), range);
        EXPECT_THAT(At(first, 2.4), IsAt(OnCubic(2.4)));
        EXPECT_THAT(At(second, 2.4), IsAt(segment_point(companion->segments[2], 2.4)));
      }
}

TEST(CurvesThroughPoints, PassThemAndReachBeyond) {
  // Three points and two end tangents, (1, 2t, 3t^2) at 0 and 3, are enough to pin the cubic down,
  // so the curve also agrees with it at -1 and 4, outside the points.
  const std::vector<double> parameters{0, 1, 3}, points{0, 0, 0, 1, 1, 1, 3, 9, 27},
      tangents{1, 0, 0, 1, 6, 27};
  const auto form = interpolate_b_spline_curve_xyz({3, points, tangents, parameters}, {-1, 4});
  for (const double t : {-1.0, 0.5, 4.0}) EXPECT_THAT(At(*form, t), IsAt(OnCubic(t)));
  EXPECT_THAT(interpolate_dtk_curve_xyz({3, points, tangents, parameters}, {0, 3})
                  .value->EvaluatePoint(2)
                  .value,
              IsAt(OnCubic(2)));

  const std::vector<cartesian_point> held{*new_cartesian_point_xyz(0, 0, 0),
                                          *new_cartesian_point_xyz(1, 1, 1),
                                          *new_cartesian_point_xyz(3, 9, 27)};
  // Tangents come for both ends or not at all; a single one is refused, with a different status
  // from each function.
  const std::vector<direction> one{*new_direction_xyz(1, 0, 0)};
  EXPECT_THAT(At(*interpolate_b_spline_curve_entities({held, {}, parameters}, {0, 3}), 1),
              IsAt(OnCubic(1)));
  EXPECT_EQ(interpolate_parametric_curve_entities({held, one, parameters}, {0, 3}).status, -1);
  EXPECT_EQ(interpolate_dtk_curve_entities({held, one, parameters}, {0, 3}).status, 13000);
  EXPECT_THAT(interpolate_b_spline_curve_uniform(
                  {{OnCubic(0), OnCubic(1), OnCubic(3)}, {}, {0, 1, 3}}, {0, 3})
                  .value->knots,
              ElementsAre(0, 0.5, 1));
}

TEST(ParametricCurves, ComeBackFromTheirPieces) {
  const auto cubic = TwistedCubic({2, 5, 6});
  const auto back = b_spline_to_parametric_curve(*fill_b_spline_from_parametric_curve(*cubic));
  EXPECT_THAT(*parametric_curve_point(*back, 1, 1.5), IsAt(OnCubic(5.5)));
  cubic->t_start = 3;
  EXPECT_THAT(*parametric_curve_to_trimmed_curve(*cubic)->trim_1.point(), IsAt(OnCubic(3)));
  const auto withoutRange = clone_of(*cubic);
  // Equal start and end mean that no range is set, and the segments' own end applies. The clone
  // keeps the range of cubic for the check further down.
  withoutRange->t_start = withoutRange->t_end = 0;
  const Dtk_pnt end = OnCubic(cubic->segments.back().t_end);
  EXPECT_THAT(*parametric_curve_to_trimmed_curve(*withoutRange)->trim_2.point(), IsAt(end));
  // Read from t - i, the first segment's polynomial is taken from 2 to 5.
  EXPECT_THAT(parametric_curve_bezier_points(*cubic).points[3], IsAt(OnCubic(7)));

  const auto net = Made<b_spline_surface_with_knots>([](auto& s) {
    s.u_knots = s.v_knots = {0, 10, 30};
  });
  const auto unit = TwistedCubic({0, 1});
  // Three knots make two cells each way. Cell 1 in u spans 10 to 30 and cell 0 in v spans 0 to 10,
  // so the end (1, 1) of the unit curve lands on (30, 10). There is no cell 2.
  EXPECT_THAT(
      parametric_pcurve_to_quasi_uniform_curve(*unit, std::array{knot_cell{1, 0}}, *Surface(net))
          ->control_points_list.back(),
      IsAt(Dtk_pnt{30, 10, 1}));
  EXPECT_FALSE(
      parametric_pcurve_to_quasi_uniform_curve(*unit, std::array{knot_cell{2, 0}}, *Surface(net)));
}

TEST(Fits, OfDegree11BeginBehindASliver) {
  // The range starts 0.0005 before the knot at 1. Degree 11 passes over that sliver and begins
  // with span 1, while degree 9 still takes span 0.
  for (const auto& [degree, first] : {std::pair(11, 1), {9, 0}}) {
    const auto curve = Spline<general_curve>(degree, {}, {0, 1, 2, 3});
    EXPECT_EQ(knot_span_range(*curve, {0.9995, 2.5}).first, first);
  }
}

TEST(SegmentCounts, FollowSweepAndSize) {
  const auto rail = [](double y, double z, double bend = 0) {
    auto made = TwistedCubic({0, 200});
    made->segments[0].x = {0, 1};
    made->segments[0].y = {y, 0, bend};
    made->segments[0].z = {z};
    return *made;
  };
  EXPECT_EQ(rail_circle_segment_count({rail(5, 0), rail(0, 5), rail(0, 0)}), 1);
  EXPECT_EQ(rail_circle_segment_count({rail(20, 0), rail(-20, 1), rail(0, 0)}), 4);
  EXPECT_EQ(rail_circle_segment_count({rail(20, 0), rail(-20, 1), rail(0, 0)}, {0, 1, 4}), 2);
  EXPECT_EQ(rail_circle_segment_count({rail(0, 0), rail(0, 0), rail(0, 0)}), 1);
  // The tightest radius of y = b x^2 is 1 / (2 b).
  EXPECT_EQ(parametric_curve_sample_count(rail(0, 0, 1e-4)), 1);
  EXPECT_EQ(parametric_curve_sample_count(rail(0, 0, 0.002)), 8);
  // The tightest radius is 0.5 here, and the answer is -1, not a count, so callers must test for
  // it.
  EXPECT_EQ(parametric_curve_sample_count(rail(0, 0, 1)), -1);
}

TEST(FitKernel, ServesCallersWithSystemsOfTheirOwn) {
  const std::vector<double> knots{0, 0, 1, 1};
  EXPECT_DOUBLE_EQ(basis_function_value(0, 0.3, 1, knots), 0.7);
  EXPECT_EQ(basis_function_value(1, 1, 1, knots), 1);
  const std::vector<Dtk_pnt> points{{0, 0}, {1, 0}, {1, 3}};
  EXPECT_THAT(chord_length_parameters_open(points), ElementsAre(0, 0.25, 1));
  // The total length is taken from the argument: 1 / 8 and 4 / 8, with 1 added for the closing
  // point.
  EXPECT_THAT(chord_length_parameters(points, 8, true), ElementsAre(0, 0.125, 0.5, 1));
  // Coincident points have no length to divide by, so the parameters are spaced evenly.
  EXPECT_THAT(chord_length_parameters_open(std::vector<Dtk_pnt>(3)), ElementsAre(0, 0.5, 1));
  EXPECT_THAT(averaged_knot_vector(std::array{0.0, 1.0, 2.0, 4.0}, 2),
              ElementsAre(0, 0, 0, 1.5, 4, 4, 4));
  // All three parameters fall in the first knot span, where the last basis function is 0. The
  // system is singular and the fit has to come back empty.
  EXPECT_FALSE(fit_through({1, {0, 0.1, 0.2}, {0, 0, 1, 2, 2}}, points));

  init_matrix_workspace(3);
  matrix &system = workspace_system_matrix(2), &inverse = workspace_inverse_matrix(2);
  EXPECT_FALSE(invert_matrix_gauss_jordan(system, 2, inverse));
  // Only the leading 2 by 2 block takes part; the rest of the larger workspace stays 0.
  system = {{2, 1, 0}, {1, 1, 0}, {0, 0, 0}};
  ASSERT_TRUE(invert_matrix_gauss_jordan(system, 2, inverse));
  EXPECT_EQ(inverse, (matrix{{1, -1, 0}, {-1, 2, 0}, {0, 0, 0}}));
  EXPECT_EQ(Pdtk_InverseMatrix({{0, 1}, {1, 0}}).determinant, -1);
  EXPECT_FALSE(Pdtk_InverseMatrixWithStatus({{5e-11}}));
  EXPECT_EQ(multiply_matrices({{1, 2}}, {{1, 0, 3}, {1, 1, 0}}), (matrix{{3, 2, 3}}));
  EXPECT_FALSE(multiply_matrices({{1, 2, 3}}, {{1}, {1}}));
  // Row i turns power coefficients into Bezier point i. Row 1 reads 1, 1/2, 0: the constant in
  // full and half the linear term.
  EXPECT_EQ(bernstein_conversion_matrix(2), (matrix{{1, 0, 0}, {1, 0.5, 0}, {1, 1, 1}}));
}

}  // namespace
}  // namespace records::handmade
