/*
 * Exercises the curve, surface, knot, line and pole routines against answers known from geometry
 * or from a second way of computing them. Random curves from Wavy go through an operation and
 * Deviation compares the result with the source at equal parameters, while the table tests hold
 * small inputs worked out by hand. Results are tested as booleans before or instead of being
 * dereferenced, whereas the check functions read the other way round, true meaning that something
 * is wrong.
 */
#include <gmock/gmock.h>

#include <random>

#include "sources/tslib/my_nurbs/BasisFunctions.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"
#include "sources/tslib/my_nurbs/gw_line.h"
#include "sources/tslib/my_nurbs/gw_matrix.h"
#include "sources/tslib/my_nurbs/gw_surface.h"
#include "tests/sources/tslib/Listening.h"

using enum IwSide;
using testing::ElementsAre;

namespace {

// At a knot this takes the value of the piece to the right. The result is dereferenced, so t has
// to be a parameter the curve accepts.
gw_vec3 At(const gw_curve& curve, double t) { return *gw_curve_point(curve, t, kFromRight); }

// Over the knots of the first.
double Deviation(const gw_curve& a, const gw_curve& b) {
  double most = 0;
  for (int i = 0; i <= 200; ++i) {
    // Both curves are evaluated at the same t, so a curve of the same shape with other parameters
    // counts as deviating. The second curve must cover the domain of the first, which may be only
    // a part of it.
    const double t = IwExtent1d{DomainStart(a), DomainEnd(a)}.Evaluate(i / 200.0);
    most = std::max(most, At(a, t).DistanceTo(At(b, t)));
  }
  return most;
}

// A wavy curve with single and double knots, whose poles are shaken by the noise.
gw_curve Wavy(unsigned seed, int degree, bool isRational, double noise, double length = 1) {
  // The seed fixes the curve, so a failure can be repeated from its seed alone.
  std::mt19937 random(seed);
  const auto any = [&] { return std::uniform_real_distribution(-1.0, 1.0)(random); };
  gw_curve curve = gw_make_segment({isRational ? 1000.0 : 0, 0, 0}, {30, 0, 0});
  RaiseDegree(curve, degree);
  // The degree is raised first so that there are degree + 1 poles to move. Weights fall between 1
  // and 3, well away from zero.
  for (size_t i = 0; i < PointCount(curve); ++i) {
    curve.SetPole(i, gw_hpoint_from_weighted(curve.Point(i) + gw_vec3{0, 9 * any(), any()},
                                             isRational ? 2 + any() : GW_NO_WEIGHT));
  }
  // Knot i moves by at most a third of a step, so neighbours stay at least 1/36 apart and the
  // order holds. Inserting a knot leaves the shape as it is. Only the noise added afterwards bends
  // the curve in ways that need the new knots.
  for (int i = 1; i < 12; ++i) InsertKnot(curve, (i + any() / 3) / 12, 1 + random() % 2);
  for (size_t i = 0; i < PointCount(curve); ++i)
    curve.SetPoint(i, curve.Point(i) + noise * gw_vec3{any(), any(), any()});
  // The insertions above count on a domain from 0 to 1, so stretching it comes last.
  gw_knots_remap(curve.knots, {0, length});
  return curve;
}

// Splits, trims, elevates and rereads a curve, then holds each form against its source. Degree 31
// raised by one must still succeed, while a segment raised by 32 is refused in the test of
// failures below.
TEST(gw_curve, CutsChangesAndTextKeepThePoints) {
  for (const int degree : {2, 3, 5, 31}) {
    gw_curve curve = Wavy(1, degree, degree != 3, 1);
    // Flattening comes before the forms are made, so that they are compared with the flattened
    // curve and must carry its planar flag on.
    if (degree == 5) gw_curve_make_planar(curve);
    std::vector<gw_curve> forms = gw_curve_decompose(curve);
    EXPECT_EQ(forms.size(), gw_count_spans(curve.knots, degree));
    // The first degree + 1 knots are the clamped start, so this index is the third interior entry
    // and the cut falls on an existing knot.
    const auto [left, right] = *my_N_toocsp(curve, curve.knots[degree + 3]);
    forms.insert(forms.end(),
                 {left, right, *gw_curve_trim(curve, 0.31, 0.32),
                  *gw_curve_elevate_degree(curve, 1), gw_curve_read(gw_curve_text(curve))->curve});
    for (const gw_curve& form : forms) {
      ASSERT_FALSE(gw_curve_check(form));
      EXPECT_EQ(form.planar, curve.planar);
      EXPECT_LT(Deviation(form, curve), 1e-10);
    }
    // A cut at the start would leave nothing on the left, so it is refused.
    EXPECT_FALSE(my_N_toocsp(curve, DomainStart(curve)));
  }
}

TEST(gw_curve, APointFindsItsFoot) {
  const gw_curve circle = *gw_arc_quadratic({}, 10, {});
  const gw_curve half = *gw_arc_quadratic({}, 10, {0, 180});
  // The first point lies 100 from the centre of a circle of radius 10, so its foot is a tenth of
  // it, (8, -6, 0). The half circle has nothing below the x axis, so there the end (10, 0, 0) is
  // nearest. In the last row the height of 5 drops out because the arc lies in z = 0.
  const struct {
    const gw_curve& curve;
    double start;
    gw_vec3 point, foot;
  } rows[] = {{circle, 0.05, {80, -60, 0}, {8, -6, 0}},  // across the seam
              {half, 0.1, {80, -60, 0}, {10, 0, 0}},
              {half, 0.3, {6, 8, 5}, {6, 8, 0}}};
  for (const auto& [curve, start, point, foot] : rows) {
    const auto found = gw_curve_project_point(curve, point, start, 1e-9, 1e-9);
    ASSERT_TRUE(found);
    EXPECT_LT(found->point.DistanceTo(foot), 1e-6);
    // The parameter is checked apart from the point, since the two are returned separately and
    // could disagree.
    EXPECT_LT(At(curve, found->t).DistanceTo(foot), 1e-6);
  }
}

TEST(gw_curve, DerivativesAreThoseOfTheBasisAndOfTheSideAskedFor) {
  const gw_curve curve = Wavy(2, 3, true, 1);
  std::array<gw_vec3, 2> out;
  ASSERT_EQ(gw_curve_derivs(curve, 0.4, kFromRight, out), gw_status::ok);
  // A central difference over 2e-6 serves as an independent slope, which limits the agreement to
  // about 1e-5.
  EXPECT_LT(out[1].DistanceTo((At(curve, 0.4 + 1e-6) - At(curve, 0.4 - 1e-6)) / 2e-6), 1e-5);
  const gw_basis basis = *gw_rat_basis_derivs(curve, 0.4, kFromRight, 1);
  gw_vec3 sum;
  // The rows lie end to end with four entries each for degree 3, so the first derivatives start at
  // index 4. The four poles with influence begin at span - 3. The weights are already in the
  // basis, so it multiplies plain points.
  for (size_t j = 0; j < 4; ++j) sum += basis.rows[4 + j] * curve.Point(basis.span - 3 + j);
  EXPECT_LT(sum.DistanceTo(out[1]), 1e-9);

  // Two unit segments meet at t = 1, so the derivative there is (1, 0, 0) from the left and (0, 1,
  // 0) from the right.
  const gw_curve corner{{1, 3, {0, 0, 1, 2, 2}, {0, 0, 0, 1, 0, 0, 1, 1, 0}}};
  gw_curve_derivs(corner, 1, kFromLeft, out);
  EXPECT_EQ(out[1], (gw_vec3{1, 0, 0}));
  gw_curve_derivs(corner, 1, kFromRight, out);
  EXPECT_EQ(out[1], (gw_vec3{0, 1, 0}));
  // The middle quadratic function on the knots 0, 1, 2, 3 peaks at 1.5 with 0.75.
  const std::vector<double> knots{0, 0, 0, 1, 2, 3, 3, 3};
  EXPECT_NEAR(gw_basis_fun_max({knots, 2, 2}, 1e-9)->value, 0.75, 1e-12);
  // At knot 1 this function of degree 6 is (199/200)^5, about 0.975, and is already falling slowly
  // towards 200. Its peak therefore lies shortly before the knot, and a search that settles for
  // the knot value fails.
  const std::vector<double> uneven{0, 0, 0, 0, 0, 0, 0, 1, 200, 200, 200, 200, 200, 200, 200};
  const gw_basis_fun flatTail{uneven, 6, 1};
  EXPECT_GT(gw_basis_fun_max(flatTail, 1e-7)->value, *gw_one_basis_fun(flatTail, 1, kFromRight));
}

TEST(gw_curve, ArcsRunBetweenTheirAngles) {
  // The axis vectors have lengths 2 and 3, yet the radii must come out as 100 and minor, so the
  // arc may take only directions from them. The ellipse lies in the y-z plane.
  const IwAxes axes{{1, 2, 3}, {0, 2, 0}, {0, 0, 3}};
  for (const gw_arc_degree degree : {gw_arc_degree::quadratic, gw_arc_degree::quintic})
    for (const double minor : {100.0, 50.0, 1e6})
      for (const double start : {-90.0, 0.05, 300.0})
        for (const double sweep : {1.0, 91.0, 180.0, 359.95, 360.0}) {
          SCOPED_TRACE(testing::PrintToString(std::array{minor, start, sweep}));
          const gw_curve arc =
              *gw_make_elliptic_arc(axes, 100, minor, {start, start + sweep}, degree);
          ASSERT_FALSE(gw_curve_check(arc));
          EXPECT_EQ(std::pair(arc.knots.front(), arc.knots.back()), std::pair(0.0, 1.0));
          for (const double t : {0.0, 0.2, 0.5, 1.0}) {
            const gw_vec3 p = At(arc, t) - axes.origin;
            EXPECT_NEAR(std::hypot(p.y / 100, p.z / minor), 1, 1e-13);
            // Dividing by the radii turns the ellipse into a circle before the angle is taken. The
            // remainder below removes whole turns, because atan2 stays within half a turn while
            // start + sweep reaches 660 degrees.
            const double off = std::atan2(p.z / minor, p.y / 100) - IwRadians(start + t * sweep);
            // A rational arc doesn't run evenly through its angles. By symmetry the ends and the
            // middle are exact, but at 0.2 only rough agreement can be asked for.
            EXPECT_NEAR(std::remainder(off, 2 * kIwPi), 0,
                        t == 0.2 ? 0.3 : 1e-6 / std::max(100.0, minor));
          }
        }
}

TEST(gw_curve, AnglesOfArcsWrapAround) {
  // 800 degrees is 80, and the end at 0 is taken as 360, so the arc sweeps 280 degrees and its
  // middle lies at 80 + 140 = 220.
  const gw_curve most = *gw_arc_quadratic({}, 1, {800, 0});
  EXPECT_LT(At(most, 0.5).DistanceTo({std::cos(IwRadians(220)), std::sin(IwRadians(220)), 0}),
            1e-14);
  // The sweep misses a full turn by about 1e-13 and must still give a closed circle, whose ninth
  // pole equals the first exactly.
  const gw_curve turn = *gw_arc_quadratic({}, 1, {0.3, 360 + 0.1 + 0.2 - 1e-13});
  EXPECT_EQ(turn.Pole(0), turn.Pole(8));
}

// Removes knots from a thousand noisy curves and holds the result to the tolerance that was asked
// for. Odd seeds are rational, and seeds divisible by four have a domain of 1000, so that the
// length of the domain can't leak into the tolerance.
TEST(gw_curve, RemovedKnotsKeepTheTolerance) {
  size_t removed = 0;
  for (unsigned seed = 0; seed < 1000; ++seed) {
    const bool isRational = seed % 2;
    // Rational curves reach x = 1000, where a weight off by 2e-5 already moves a point by up to
    // 0.02. Larger noise would leave few knots to remove within 0.05, so only odd multiples of
    // five get it.
    const double noise = isRational && seed % 5 ? 2e-5 : 0.03;
    gw_curve curve = Wavy(seed, 2 + seed % 3, isRational, noise, seed % 4 ? 1 : 1000);
    // Weights that don't fit their points, and are as small as they may be.
    std::mt19937 random(seed);
    // The noise goes into each stored number, weights included. Scaling coordinates and weight
    // alike moves no point, and a weight of at least 1 less 0.03 stays above the least one, as
    // 0.97 * 1.1 is 1.067.
    for (size_t i = 0; isRational && i < curve.points.size(); ++i) {
      curve.points[i] += std::uniform_real_distribution(-noise, noise)(random);
      curve.points[i] *= 1.1 * kGwLeastWeight;
    }
    const gw_curve lean = gw_curve_remove_knots(curve, 0.05);
    ASSERT_FALSE(gw_curve_check(lean));
    EXPECT_LE(Deviation(lean, curve), 0.05) << seed;
    removed += curve.knots.size() - lean.knots.size();
  }
  // Without a lower bound, a routine that removes nothing would pass. The bound asks for more than
  // four knots per curve on average.
  EXPECT_GT(removed, 4000u);
  // With no noise the inserted knots carry no shape, so a cubic must fall back to its four poles.
  EXPECT_EQ(PointCount(gw_curve_remove_knots(Wavy(1, 3, false, 0), 1e-9)), 4u);
}

TEST(gw_curve, ACentralProjectionSeesEveryPointFromTheEye) {
  for (const bool isRational : {false, true}) {
    const gw_curve curve = Wavy(3, 3, isRational, 1);
    const gw_vec3 eye{0, 0, 100};
    const gw_curve image =
        *gw_curve_project_to_plane(curve, {{}, {0, 0, -2}}, eye, gw_projection::central);
    EXPECT_FALSE(gw_curve_check(image));
    for (const double t : {0.0, 0.3, 0.8}) {
      // Following the ray until it has dropped 100 brings it to z = 0, the image plane. The curve
      // stays within 2 of that plane, so ray.z can't be zero.
      const gw_vec3 ray = At(curve, t) - eye;
      EXPECT_LT(At(image, t).DistanceTo(eye - 100 / ray.z * ray), 1e-11);
    }
    // Now the eye is at the height of the curve, where rays can run parallel to the plane z = -9,
    // so no image exists.
    EXPECT_FALSE(
        gw_curve_project_to_plane(curve, {{0, 0, -9}, {0, 0, 1}}, {}, gw_projection::central));
  }
}

TEST(gw_curve, DataAreClampedConnectedOrRefused) {
  struct Row {
    const char* name;
    std::vector<double> knots, x, weights;
    std::vector<double> expected;  // at 0.5 and 1.5; none when refused
  };
  // The 9s are poles that surplus end knots make idle, so they must vanish. A gap of 0.0008 closes
  // at its middle, 1, while one of 0.002 is refused. Where weights jump from 1 to 0.01, scaling
  // the second piece by 100 gives 1 and 200, hence (1 + 200 * 3) / 201 at 1.5.
  const Row rows[] = {{"unclamped", {-1, 0, 1, 2, 3}, {0, 1, 3}, {}, {0.5, 2}},
                      {"ends too often", {0, 0, 0, 2, 2, 2}, {9, 0, 2, 9}, {}, {0.5, 1.5}},
                      {"narrow gap", {0, 0, 1, 1, 2, 2}, {0, 0.9996, 1.0004, 3}, {}, {0.5, 2}},
                      {"weights jump", {0, 0, 1, 1, 2, 2}, {0, 1, 1, 3}, {1, 1, 4, 4}, {0.5, 2}},
                      {"weights jump out of range",
                       {0, 0, 1, 1, 2, 2},
                       {0, 1, 1, 3},
                       {1, 1, 0.01, 2},
                       {0.5, 601.0 / 201}},
                      {"wide gap", {0, 0, 1, 1, 2, 2}, {0, 1, 1.002, 3}, {}, {}},
                      {"ends once too often", {0, 0, 2, 2, 2}, {0, 2, 9}, {3, 3, 3}, {0.5, 1.5}},
                      {"too few knots", {0, 0, 2, 2}, {0, 1, 2}, {}, {}},
                      {"falling knots", {0, 0, 3, 2, 2}, {0, 1, 2}, {}, {}},
                      {"short domain", {0, 0, 1, 1}, {0, 1}, {}, {}},
                      {"light weight", {0, 0, 2, 2}, {0, 1}, {1, 0.0009}, {}},
                      {"no number", {0, 0, 2, 2}, {0, NAN}, {}, {}}};
  for (const Row& row : rows) {
    std::vector<gw_vec3> poles;
    for (const double x : row.x) poles.push_back({x, 0, 0});
    const auto curve = gw_curve_from_data({1, row.knots, row.weights, poles, {0, 2}});
    ASSERT_EQ(bool(curve), !row.expected.empty()) << row.name;
    if (!curve) continue;
    EXPECT_FALSE(gw_curve_check(*curve)) << row.name;
    // Equal weights such as 3, 3, 3 are dropped, so among the accepted rows only those with a
    // weight of 1 stay rational.
    EXPECT_EQ(gw_curve_is_rational(*curve), std::ranges::count(row.weights, 1) > 0) << row.name;
    EXPECT_NEAR(At(*curve, 0.5).x, row.expected[0], 1e-12) << row.name;
    EXPECT_NEAR(At(*curve, 1.5).x, row.expected[1], 1e-12) << row.name;
  }
}

TEST(gw_curve, DamagedTextGivesNoOtherCurve) {
  gw_curve curve = *gw_arc_quadratic({}, 2, {0, 90});
  gw_curve_make_planar(curve);
  // Gives the last knot digits that can be found in the text, which the loop below uses to tell
  // where to stop cutting.
  gw_knots_remap(curve.knots, {0, 12.25});
  const std::string text = gw_curve_text(curve);
  EXPECT_THAT(text, testing::StartsWith(
                        "2\n2\n1\n2\n2.0000000000000000 0.0000000000000000 1.0000000000000000\n"));
  // Each cut up to and including the one before the final 5 of 12.25 must be refused. Later cuts
  // aren't tried, since a number reads the same without its trailing zeros.
  for (size_t size = 0; size < text.rfind("12.25") + 5; ++size)
    EXPECT_FALSE(gw_curve_read(text.substr(0, size))) << size;
  // The added digits run into the leading 2 and make a number far beyond a 32-bit integer.
  EXPECT_FALSE(gw_curve_read("99999999999" + text));
  // A curve of too high a degree can be built and written, but the reader has to refuse it.
  gw_curve steep = gw_make_segment({}, {1, 0, 0});
  RaiseDegree(steep, kGwMostDegree + 1);
  EXPECT_FALSE(gw_curve_read(gw_curve_text(steep)));
  // Linux fails writes to this device for want of space. So short a text waits in the stream's
  // buffer, so the failure shows only when it is flushed.
  std::FILE* full = std::fopen("/dev/full", "a");
  EXPECT_EQ(gw_curve_write_text(curve, full), gw_status::failed);
  std::fclose(full);
}

TEST(gw_curve, FailuresAreReportedWithTheirPlaces) {
  const Listening listening;
  gw_curve segment = gw_make_segment({}, {0, 0, 1});
  EXPECT_FALSE(gw_curve_elevate_degree(segment, 32));
  EXPECT_FALSE(gw_curve_point(segment, 0.5, IwSide{3}));
  EXPECT_FALSE(gw_curve_extract(segment, 1, 1));
  EXPECT_EQ(gw_curve_trim(segment, 1, 1).status, gw_status::empty_range);
  // The eye is level with the end of the segment at z = 1, so the ray through that end never meets
  // the plane z = 0.
  EXPECT_FALSE(
      gw_curve_project_to_plane(segment, {{}, {0, 0, 1}}, {1, 0, 1}, gw_projection::central));
  // The direction lies in the plane but for 1e-13, which has to count as parallel.
  EXPECT_FALSE(
      gw_curve_project_to_plane(segment, {{}, {1, 0, 0}}, {1e-13, 1, 0}, gw_projection::parallel));
  EXPECT_EQ(gw_curve_prepare(segment, 3, 1), gw_status::failed);
  EXPECT_FALSE(gw_curve_cartesian_poles(segment, 1, 2));
  // Moving one of the two end knots leaves the curve unclamped, and elevation has to refuse it.
  segment.knots.back() = 2;
  EXPECT_FALSE(gw_curve_elevate_degree(segment, 1));
  using R = Listening::Report;
  // Nine calls above fail but five reports are expected, so some failures show only in what is
  // returned. The order follows the calls.
  EXPECT_THAT(Listening::reports,
              ElementsAre(R{3, 530}, R{13, 4071}, R{14, 8952}, R{11, 5125}, R{14, 5090}));
}

TEST(gw_surface, AnExtrudedArcKeepsItsPointsWhenClamped) {
  gw_curve arc = *gw_arc_quadratic({}, 2, {0, 200});
  gw_curve_make_planar(arc);
  gw_surface surface = *gw_surface_extrude(arc, {0, 0, 2}, 3, gw_curve_along::u);
  std::vector<gw_vec3> poles;
  std::vector<double> weights;
  // Poles run through v first, so i / 2 is the index along the arc and i % 2 that along the
  // extrusion.
  for (size_t i = 0; i < 2 * surface.UCount(); ++i) {
    poles.push_back(gw_hpoint_to_point(surface.Pole(i / 2, i % 2)));
    weights.push_back(surface.Pole(i / 2, i % 2).w);
  }
  // The domain is narrower than the knots, so both directions must be clamped anew without moving
  // a point. The height is 3 whatever the length of the direction, so v = 0.5 lies at 1.5 and the
  // new edge at 0.25 lies at 0.75.
  surface = *gw_surface_from_data(
      {{2, arc.knots, {0.1, 0.9}}, {1, surface.vKnots, {0.25, 1}}, weights, poles});
  ASSERT_FALSE(gw_surface_check(surface));
  std::array<double, 3> p;
  EvaluateRational(surface, Locate(surface, 0.4, 0.5), {}, p);
  EXPECT_LT((At(arc, 0.4) + gw_vec3{0, 0, 1.5}).DistanceTo({p[0], p[1], p[2]}), 1e-13);
  EXPECT_NEAR(gw_hpoint_to_point(surface.Pole(0, 0)).z, 0.75, 1e-13);
}

TEST(gw_surface, AGapClosesOnlyWhereAllWeightsAgree) {
  const std::array<double, 6> u{0, 0, 1, 1, 2, 2};
  const std::array<double, 4> v{0, 0, 1, 1};
  std::vector<gw_vec3> poles;
  for (const double x : {0, 1, 1, 2}) poles.insert(poles.end(), {{x, 0, 0}, {x, 1, 0}});
  for (const double weight : {2.0, 3.0}) {
    // The second patch can be scaled to the first only by one factor. Weights 2 and 2 against 1
    // and 1 allow it, whereas 2 and 3 do not.
    const std::array<double, 8> weights{1, 1, 1, 1, 2, weight, 2, 2};
    const auto joined = gw_surface_from_data({{1, u, {0, 2}}, {1, v, {0, 1}}, weights, poles});
    EXPECT_EQ(bool(joined), weight == 2);
    // Joining drops one of the two knots at 1, leaving five. A refused result still holds an empty
    // surface whose knots can be read.
    EXPECT_EQ(joined->uKnots.size(), weight == 2 ? 5u : 0u);
  }
}

TEST(my_nurbs, SmallTools) {
  const auto pole = [](double x) { return gw_hpoint{x, 0, GW_NO_Z, GW_NO_WEIGHT}; };
  std::array<gw_hpoint, 2> inner;
  // Raising the degree by one mixes neighbours: 0 and 3 give 2/3 * 3 = 2, and 3 and 9 give 2/3 * 3
  // + 1/3 * 9 = 5. Only these inner poles are written, as the ends don't change.
  ASSERT_EQ(gw_bezier_elevate(std::array{pole(0), pole(3), pole(9)}, 1, {}, 1, inner),
            gw_status::ok);
  EXPECT_THAT(inner, ElementsAre(pole(2), pole(5)));
  // The lines pass each other at (1, 0, 0) and (1, 0, 1), and the meeting point is halfway. The
  // outer result tells whether the input was usable and the inner one whether there is an answer,
  // hence the two stars.
  const gw_meeting meeting = **gw_line_line_intersect({{}, {2, 0, 0}}, {{1, 1, 1}, {0, -1, 0}});
  EXPECT_EQ(std::tuple(meeting.point, meeting.s, meeting.t),
            std::tuple(gw_vec3{1, 0, 0.5}, 0.5, 1.0));
  // With the flag set the line ends at parameter 1, and this foot would lie at 1.5.
  EXPECT_FALSE(*gw_line_project_point({{}, {2, 0, 0}, true}, {3, 4, 0}));
  EXPECT_FALSE(*gw_line_line_intersect({{}, {2, 0, 0}}, {{0, 1, 0}, {1, 1e-9, 0}}));
  EXPECT_FALSE(*gw_line_line_intersect({{}, {2, 0, 0}}, {{0, 3, 0}, {0, -1, 0}, true}));
  // A line without a direction is bad input, so here the outer result itself is false.
  EXPECT_FALSE(gw_line_line_intersect({{}, {2, 0, 0}}, {}));
  EXPECT_FALSE(*gw_line_plane_intersect({{}, {2, 0, 0}}, {{0, 0, 1}, {1e-13, 0, 1}}));

  // Results too small count as well: 1e-400 would silently become zero.
  EXPECT_TRUE(gw_op_overflows(1e-200, 1e-200, gw_op::multiply));
  EXPECT_TRUE(gw_op_overflows(1e-200, 1e200, gw_op::divide));
  EXPECT_TRUE(gw_op_overflows(1e308, 1e308, gw_op::add));
  EXPECT_FALSE(gw_op_overflows(1, 1, gw_op::add));
  EXPECT_FALSE(gw_op_overflows(1e308, -1e308, gw_op::add));

  EXPECT_EQ(gw_hpoint_add(pole(1), {0, 0, 5, GW_NO_WEIGHT}), (gw_hpoint{1, 0, 5, GW_NO_WEIGHT}));
  // The weight is treated as a fourth coordinate, so the distance is that of 3 and 4.
  EXPECT_EQ(gw_hpoint_distance({3, 0, 0, 1}, {0, 0, 0, 5}), 5);
  const IwMatrix4 half{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 2}}};
  // The point (2, 4, 8) shrinks to (1, 2, 4), and the result is scaled back so that it keeps its
  // weight of 2.
  EXPECT_EQ(gw_hpoint_transform({4, 8, 16, 2}, half), (gw_hpoint{2, 4, 8, 2}));
  // Neighbours are equally close, but the third knot is compared with the first of its group,
  // 1.2e-12 away, so small steps can't chain into one knot.
  EXPECT_THAT(gw_knots_distinct(std::array{0.0, 6e-13, 1.2e-12}).multiplicities, ElementsAre(2, 1));

  EXPECT_TRUE(gw_curve_is_closed(gw_make_segment({}, {0, 0, 5e-8})));
  EXPECT_FALSE(gw_curve_is_closed(gw_make_segment({}, {0, 0, 2e-7})));
  gw_curve shrunk = *gw_arc_quadratic({}, 1, {0, 180});
  ASSERT_EQ(gw_curve_prepare(shrunk, 2, 1), gw_status::ok);
  EXPECT_FALSE(gw_curve_check_layout(shrunk));
  // Divided by their weights, the poles lie at x = 0, 3 and 9. Their centroid is 4, which 3 misses
  // by 1.
  const gw_curve line{{1, 4, {0, 0, 1, 2, 2}, {0, 0, 0, 2, 3, 0, 0, 1, 27, 0, 0, 3}}};
  const gw_pole_stats stats = gw_curve_pole_stats(line);
  EXPECT_EQ(std::pair(stats.leastWeight, stats.mostWeight), std::pair(1.0, 3.0));
  EXPECT_DOUBLE_EQ(stats.leastDistanceFromCentroid, 1);
  EXPECT_EQ(stats.mostDistanceFromOrigin, 9);
}

TEST(GwSurface, PatchesMoveAndRecordsTakeTheirSizes) {
  const auto pole = [](double x, double y, double z) { return gw_hpoint{x, y, z, GW_NO_WEIGHT}; };
  gw_surface patch = gw_make_bilinear({}, {1, 0, 0}, {0, 1, 0}, {1, 1, 1});
  EXPECT_EQ(patch.Pole(1, 0), pole(1, 0, 0));
  IwAxis2Placement frame;
  // The frame's x axis points along y and its y axis along -x, so (1, 1, 1) becomes (1, 2, 3) +
  // (0, 1, 0) + (-1, 0, 0) + (0, 0, 1) = (0, 3, 4).
  frame.Set({1, 2, 3}, {0, 1, 0}, {-1, 0, 0});
  gw_surface_transform(patch, frame.GetMatrix());
  EXPECT_EQ(patch.Pole(1, 0), pole(1, 3, 3));
  EXPECT_EQ(patch.Pole(1, 1), pole(0, 3, 4));

  // One pole can't carry degree 1 in v. The refused call must leave the patch as it was, which the
  // next check confirms.
  EXPECT_EQ(gw_surface_prepare(patch, {3, 1}, {2, 1}), gw_status::failed);
  EXPECT_FALSE(gw_surface_check(patch));
  patch.vKnots[1] = 0.5;
  EXPECT_TRUE(gw_surface_check(patch));
  gw_surface fresh;
  EXPECT_EQ(gw_surface_prepare(fresh, {3, 2}, {2, 1}), gw_status::ok);
  EXPECT_EQ(std::tuple(fresh.UCount(), fresh.VCount(), fresh.points.size()),
            std::tuple(3u, 2u, 18u));
}

// At the double knot 1 the side decides between the spans starting at index 2 and index 4. At the
// ends of the domain there is only one span, so the side makes no difference. The multiplicity
// belongs to the value and is 0 between knots.
TEST(GwKnots, ASpanComesWithTheMultiplicityOfItsKnot) {
  const std::array<double, 8> knots{0, 0, 0, 1, 1, 2, 2, 2};
  const struct {
    double t;
    IwSide side;
    size_t span;
    int multiplicity;
  } cases[] = {{0, kFromRight, 2, 3}, {0, kFromLeft, 2, 3}, {0.5, kFromRight, 2, 0},
               {1, kFromRight, 4, 2}, {1, kFromLeft, 2, 2}, {2, kFromRight, 4, 3},
               {2, kFromLeft, 4, 3}};
  for (const auto& c : cases) {
    const gw_span_mult found = *gw_find_span_mult(knots, 2, c.t, c.side);
    EXPECT_EQ(std::pair(found.span, found.multiplicity), std::pair(c.span, c.multiplicity)) << c.t;
  }
}

}  // namespace
