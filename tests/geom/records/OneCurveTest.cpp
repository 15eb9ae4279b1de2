// One curve, built as every record that can hold it, is the same curve to all who read it.
#include "geom/records/conversion/ConicToBSpline.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/conversion/Polynomials.h"
#include "geom/records/curves/CurveEnds.h"
#include "geom/records/curves/CurveToPolyline.h"
#include "geom/records/curves/PointParameter.h"
#include "numeric/FitPlan.h"
#include "tests/geom/records/HandmadeRecords.h"

namespace records::handmade {
namespace {

using Formula = std::function<Dtk_pnt(double)>;

// Who else takes the kind.
enum Readers { kPoints = 1, kDerivatives = 2, kParameters = 4, kAllReaders = 7 };

struct Row {
  std::string name;
  std::shared_ptr<record> curve;
  Formula at;
  Dtk_Range range;
  int readers = kAllReaders;
  double formTolerance = 1e-10;  // of the size
};

Dtk_pnt Tilted(const Dtk_pnt& p) { return InFrame(kTilted, p.x, p.y, p.z); }

// For a formula that is a polynomial between each two breaks.
std::shared_ptr<parametric_curve> InSegments(const Formula& at, const std::vector<double>& breaks,
                                             int degree) {
  auto made = new_parametric_curve();
  for (size_t i = 0; i + 1 < breaks.size(); ++i) {
    matrix powers;
    std::array<std::vector<double>, 3> values;
    for (const double t : Subdivided(std::span(breaks).subspan(i, 2), degree)) {
      powers.emplace_back();
      for (int k = 0; k <= degree; ++k) powers.back().push_back(std::pow(t - breaks[i], k));
      values[0].push_back(at(t).x);
      values[1].push_back(at(t).y);
      values[2].push_back(at(t).z);
    }
    const matrix inverse = Pdtk_InverseMatrix(powers).inverse;
    parametric_segment& segment = made->segments.emplace_back();
    segment.x = multiply_matrix_vector(inverse, values[0]);
    segment.y = multiply_matrix_vector(inverse, values[1]);
    segment.z = multiply_matrix_vector(inverse, values[2]);
    segment.t_start = breaks[i];
    made->t_end = segment.t_end = breaks[i + 1];
  }
  made->t_start = breaks.front();
  return made;
}

void AddSegments(std::vector<Row>& rows) {
  const Formula at = [](double t) { return Tilted({10 * t, 4 * t, 1}); };
  const std::vector<Dtk_pnt> ends{at(0), at(1)};
  const auto straight = new_line_from_points(at(0), at(1));
  const auto endless = new_line_from_coordinates(at(0), at(1));
  endless->end_point.reset();
  const auto replica = new_curve_replica();
  replica->parent_curve =
      Curve(new_line_from_points(at(0) - Dtk_dir(1, 1, 1), at(1) - Dtk_dir(1, 1, 1)));
  replica->transformation = holding<cartesian_transformation_operator>(Shift({1, 1, 1}));
  const auto composite = new_composite_curve_with_segments(1);
  composite->segments[0]->parent_curve = Curve(straight);
  rows.insert(
      rows.end(),
      {{"Line", straight, at, {0, 1}},
       {"LineWithoutPntAndEnd", endless, at, {0, 1}},
       {"Polyline", Polyline(ends), at, {0, 1}, 0},
       {"Uniform1", Spline<uniform_curve>(1, ends), at, {0, 1}, kDerivatives},
       {"QuasiUniform1", Spline<quasi_uniform_curve>(1, ends), at, {0, 1}, kPoints | kDerivatives},
       {"Bezier1", Spline<bezier_curve>(1, ends), at, {0, 1}, kPoints | kDerivatives},
       {"WithKnots1", Spline<b_spline_curve_with_knots>(1, ends, {0, 1}, {2, 2}), at, {0, 1}},
       {"Rational1",
        Spline<rational_b_spline_curve>(1, ends, {}, {}, {2, 2}),
        at,
        {0, 1},
        kDerivatives},
       {"General1", Spline<general_curve>(1, ends, {0, 1}, {2, 2}), at, {0, 1}},
       {"OutOfLongerLine", Trimmed(straight, 0.2, 0.7), at, {0.2, 0.7}},
       {"OutOfShorterLine", Trimmed(straight, -1.0, at(2.5)), at, {-1, 2.5}},
       {"Replica", replica, at, {0, 1}, kPoints},
       {"Composite", composite, at, {0, 1}, kPoints},
       {"Parametric1", InSegments(at, {-1, 0.5, 1}, 1), at, {-1, 1}, kPoints}});
}

void AddPolynomials(std::vector<Row>& rows) {
  for (const int degree : {3, 5})
    for (const int jump : {degree, 2, 1}) {  // the derivative that jumps at t = 1
      const Formula at = [=](double t) {
        return Tilted(
            {3 * t, 0.3 * std::pow(t, degree), t * t + 2 * std::pow(std::max(t - 1, 0.0), jump)});
      };
      const std::string name = "Degree" + std::to_string(degree) + "Jump" + std::to_string(jump);
      const auto uneven = InSegments(at, {-0.7, 1, 1.5, 2.5}, degree);
      const nurbs_curve_ptr pieces =
          curve_to_b_spline(*Curve(InSegments(at, {0, 1, 2}, degree))).form;
      const std::vector<Dtk_pnt>& points = pieces->control_points_list;
      const std::vector<Dtk_pnt> first(points.begin(), points.begin() + degree + 1);
      rows.insert(
          rows.end(),
          {{name + "Parametric", uneven, at, {-0.7, 2.5}, kPoints},
           {name + "OutOfParametric", Trimmed(uneven, -0.2, 2.0), at, {-0.2, 2}, kPoints},
           {name + "General", pieces, at, {0, 2}},
           {name + "WithKnots",
            Spline<b_spline_curve_with_knots>(degree, points, pieces->knots,
                                              pieces->knot_multiplicities),
            at,
            {0, 2}},
           {name + "QuasiUniform",
            Spline<quasi_uniform_curve>(degree, points),
            at,
            {0, 2},
            kPoints | kDerivatives},
           {name + "Bezier",
            Spline<bezier_curve>(degree, first),
            at,
            {0, 1},
            kPoints | kDerivatives},
           {name + "Uniform", Spline<uniform_curve>(degree, first), at, {0, 1}, kDerivatives},
           {name + "ByPoints",
            Trimmed(pieces, at(0.3), at(1.6)),
            at,
            {0.3, 1.6},
            kAllReaders,
            1e-7},
           {name + "Falling", Trimmed(pieces, 1.6, 0.3, false), at, {0.3, 1.6}}});
    }
  // On whole knots, the control points (i, i^2 - 1/3) make the parabola (t, t^2).
  std::vector<Dtk_pnt> points;
  for (double i = -1; i <= 3; ++i) points.push_back(Tilted({i, i * i - 1. / 3}));
  rows.push_back(
      {"Unclamped",
       Spline<general_curve>(3, points, {-3, -2, -1, 0, 1, 2, 3, 4, 5}, std::vector<int>(9, 1)),
       [](double t) {
         return Tilted({t, t * t});
       },
       {0, 2}});
}

template <class T>
std::shared_ptr<T> Conic(const std::function<void(T&)>& fill) {
  auto made = Made<T>(fill);
  made->position = holding<axis2_placement>(new_placement_from_values(kTilted));
  return made;
}

void AddArcs(std::vector<Row>& rows, const std::string& name, std::shared_ptr<record> conic,
             const Formula& at) {
  const auto both = Trimmed(conic, at(0.5), 5.5);
  both->trim_1.slots[1] = 0.5;
  both->trim_2.slots[0] = at(5.5);
  rows.insert(rows.end(),
              {{name, conic, at, {0, 2 * kPi}},
               {name + "ByParameters", Trimmed(conic, 0.5, 2.0), at, {0.5, 2}},
               {name + "ByPoints", Trimmed(conic, at(4), at(0)), at, {4, 2 * kPi}},
               {name + "ByBoth", both, at, {0.5, 5.5}},
               {name + "FlagClear", Trimmed(conic, 5.5, 0.5, false), at, {0.5, 5.5}},
               {name + "AcrossStart", Trimmed(conic, 5.5, 0.5), at, {5.5, 0.5 + 2 * kPi}},
               {name + "FullTurn", Trimmed(conic, 1.0, 1.0), at, {1, 1 + 2 * kPi}},
               {name + "TrimmedTwice", Trimmed(Trimmed(conic, 0.5, 5.5), 1.0, 2.0), at, {1, 2}}});
}

std::vector<Row> Rows() {
  std::vector<Row> rows;
  AddSegments(rows);
  AddPolynomials(rows);
  AddArcs(rows, "Circle", new_circle_with_placement(kTilted, 7), [](double t) {
    return Tilted({7 * std::cos(t), 7 * std::sin(t)});
  });
  AddArcs(rows, "Ellipse", Conic<ellipse>([](auto& c) {
            c.semi_axis_1 = 8;
            c.semi_axis_2 = 3;
          }),
          [](double t) {
            return Tilted({8 * std::cos(t), 3 * std::sin(t)});
          });
  const Formula onHyperbola = [](double t) { return Tilted({2 * std::cosh(t), 3 * std::sinh(t)}); };
  const Formula onParabola = [](double t) { return Tilted({2 * t * t, 4 * t}); };
  const auto branch = Conic<hyperbola>([](auto& c) {
    c.semi_axis = 2;
    c.semi_imag_axis = 3;
  });
  const auto bow = Conic<parabola>([](auto& c) { c.focal_dist = 2; });
  rows.insert(rows.end(),
              {{"Hyperbola", Trimmed(branch, -1.0, 0.5), onHyperbola, {-1, 0.5}, kAllReaders, 1e-6},
               {"HyperbolaFalling",
                Trimmed(branch, onHyperbola(0.5), onHyperbola(-1), false),
                onHyperbola,
                {-1, 0.5},
                kAllReaders,
                1e-6},
               {"Parabola", Trimmed(bow, -1.0, 2.0), onParabola, {-1, 2}},
               {"ParabolaFalling",
                Trimmed(bow, onParabola(2), onParabola(-1), false),
                onParabola,
                {-1, 2}}});
  return rows;
}

class CurveInEveryRecord : public testing::TestWithParam<Row> {
 protected:
  // The form begins and ends where the curve does, and passes its points in their order.
  void ExpectForm(const nurbs_curve_ptr& form, double tolerance) const {
    ASSERT_TRUE(form);
    const b_spline_evaluator at(*form);
    EXPECT_THAT(at(-1e9)->point, IsAt(points.front(), tolerance * size));
    EXPECT_THAT(at(1e9)->point, IsAt(points.back(), tolerance * size));
    double before = -1e9;
    for (size_t i = 1; i + 1 < points.size(); ++i) {
      const double t = b_spline_point_parameter(points[i], *form).value;
      EXPECT_THAT(at(t)->point, IsAt(points[i], tolerance * size)) << i;
      EXPECT_LT(std::exchange(before, t), t);
    }
  }

  const Session session;
  const Row& row = GetParam();
  const std::shared_ptr<curve_entity> curve = Curve(row.curve);
  const std::vector<double> places = Subdivided(std::array{row.range.start, row.range.end}, 19);
  const std::vector<Dtk_pnt> points = sample_points(
                                          [&](double t) {
                                            return Dtk_Result<Dtk_pnt>{0, row.at(t)};
                                          },
                                          places)
                                          .value;
  const double size = size_of(points);
};

TEST_P(CurveInEveryRecord, HasItsPointsAndDerivatives) {
  const double tolerance = row.formTolerance * size, h = 1e-6;
  EXPECT_THAT(curve_start_point(*curve).value, IsAt(points.front()));
  EXPECT_THAT(curve_end_point(*curve).value, IsAt(points.back()));
  EXPECT_EQ(evaluate_curve_point(*curve, 0).status,
            row.readers & kPoints ? 0 : dtkTypeNotSupported);
  EXPECT_EQ(evaluate_curve(*curve, 0).status, row.readers & kDerivatives ? 0 : 1);
  EXPECT_EQ(curve_point_parameter(points[1], *curve).status, row.readers & kParameters ? 0 : 1);
  for (size_t i = 0; i < places.size(); ++i) {
    const double t = places[i];
    EXPECT_THAT(sampling_function(*curve)(t).value, IsAt(points[i], 1e-10 * size));
    if (const auto p = evaluate_curve_point(*curve, t)) {
      EXPECT_THAT(*p, IsAt(points[i], 1e-10 * size));
    }
    if (const auto value = evaluate_curve(*curve, t)) {
      EXPECT_THAT(value->point, IsAt(points[i], tolerance));
      const double step = i == 0 ? h : -h;  // a corner may follow the end
      EXPECT_THAT(value->derivative, IsAt((row.at(t + step) - points[i]) / step, 1e-4 * size));
    }
    if (const auto found = curve_point_parameter(points[i], *curve)) {
      EXPECT_THAT(row.at(unmarked(*found)), IsAt(points[i], 1e-7 * size));
    }
  }
}

TEST_P(CurveInEveryRecord, IsItsExactForm) {
  ExpectForm(curve_to_b_spline(*curve).form, row.formTolerance);
}

TEST_P(CurveInEveryRecord, IsNearItsFit) {
  ExpectForm(convert_curve_to_b_spline_tol(*curve), 3e-4);
}

TEST_P(CurveInEveryRecord, IsNearItsPolylines) {
  const auto even = curve_to_polyline(*curve),
             refined = curve_to_polyline_tol(*curve, 0.01, kByChordDeviation);
  ASSERT_TRUE(even && refined);
  // Even steps are taken on the fit.
  EXPECT_THAT(even->points.front(), IsAt(points.front(), 3e-4 * size));
  EXPECT_THAT(even->points.back(), IsAt(points.back(), 3e-4 * size));
  const auto form = curve_to_b_spline(*Curve(Polyline(refined->points))).form;
  for (const Dtk_pnt& p : points)  // a corner may lie beside the middle of a step
    EXPECT_THAT(evaluate_b_spline_curve(*form, b_spline_point_parameter(p, *form).value)->point,
                IsAt(p, 0.02));
}

INSTANTIATE_TEST_SUITE_P(Records, CurveInEveryRecord, testing::ValuesIn(Rows()),
                         [](const auto& named) { return named.param.name; });

TEST(OpenConics, HaveExactArcsAndOwnParametersWhenBare) {
  const auto branch = Conic<hyperbola>([](auto& c) {
    c.semi_axis = 2;
    c.semi_imag_axis = 1;
  });
  const auto bow = Conic<parabola>([](auto& c) { c.focal_dist = 1; });
  EXPECT_THAT(evaluate_curve_point(*Curve(branch), 0.75).value, IsAt(Tilted({2.5, 0.75})));
  EXPECT_THAT(evaluate_curve_point(*Curve(bow), -3).value, IsAt(Tilted({1.8, -std::sqrt(7.2)})));

  const Session session;
  Dtk_API::GetAPI()->EditConfiguration().HYPERBOLA_TO_NURBS = -2;
  const nurbs_curve_ptr arc = curve_to_b_spline(*Curve(Trimmed(branch, 1.0, -1.0))).form;
  EXPECT_THAT(arc->control_points_list,
              testing::ElementsAre(IsAt(Tilted({2 * std::cosh(1), -std::sinh(1)})),
                                   IsAt(Tilted({2 / std::cosh(1)})),
                                   IsAt(Tilted({2 * std::cosh(1), std::sinh(1)}))));
  EXPECT_THAT(arc->weights, testing::ElementsAre(1, std::cosh(1), 1));
  EXPECT_THAT(trimmed_parabola_to_b_spline(*bow, trims_at(0, 2))->control_points_list,
              testing::ElementsAre(IsAt(Tilted({})), IsAt(Tilted({0, 2})), IsAt(Tilted({4, 4}))));
}

TEST(BadCurves, GiveNothing) {
  const Session session;
  const std::vector<Dtk_pnt> five(5);
  const auto farAway = Made<curve_replica>([](auto& r) {
    r.parent_curve = Curve(new_line_from_points({}, {1, 0, 0}));
    r.transformation = holding<cartesian_transformation_operator>(Shift({INFINITY, 0, 0}));
  });
  const auto farAside = Made<offset_curve_3d>([](auto& r) {
    r.basis_curve = Curve(Polyline({{}, {1, 0, 0}, {1, 1, 0}}));
    r.distance = INFINITY;
    r.ref_direction = {0, 0, 1};
  });
  const auto branch = Conic<hyperbola>([](auto& c) { c.semi_axis = c.semi_imag_axis = 1; });
  const std::shared_ptr<record> bad[] = {
      nullptr,
      new_circle(),
      new_trimmed_curve(),
      new_curve_replica(),
      farAway,
      farAside,
      new_parametric_curve(),
      Polyline({}),
      new_composite_curve_with_segments(1),
      branch,
      Trimmed(branch, 1.0, {}),
      Trimmed(branch, 0.0, 1e5),
      Spline<bezier_curve>(3, five),
      Spline<quasi_uniform_curve>(3, five),
      Spline<uniform_curve>(0, five),
      Spline<general_curve>(2, five, {0, 1}, {3, 3}),
      Spline<general_curve>(4, five, {1, 0}, {5, 5}),
      Spline<general_curve>(4, five, {0, 1}, {5, 5}, {1, 2}),
      Spline<general_curve>(4, five, {0, 1}, {5, 2'000'000'000})};
  for (const auto& member : bad) {
    SCOPED_TRACE(&member - bad);
    const auto curve = Curve(member);
    EXPECT_EQ(curve_to_b_spline(*curve).status, -1);
    EXPECT_FALSE(convert_curve_to_b_spline_tol(*curve));
    EXPECT_FALSE(evaluate_curve(*curve, 0.5));
    EXPECT_FALSE(curve_end_point(*curve));
    EXPECT_TRUE(curve_to_polyline(*curve).value.points.empty());
  }
}

TEST(BadCurves, WithAMisplacedTrimAreNotLongerOnes) {
  const auto arc = Curve(Trimmed(new_circle_xy(0, 0, 1), Dtk_pnt{std::nan(""), 0, 0}, 1.0));
  EXPECT_EQ(curve_to_b_spline(*arc).status, -1);
  EXPECT_FALSE(convert_curve_to_b_spline_tol(*arc));
}

TEST(ParametricCurves, EndInTheirLastSegment) {
  const Formula corner = [](double t) { return Dtk_pnt{std::min(t, 1.0), std::max(t - 1, 0.0)}; };
  const auto curve = Curve(InSegments(corner, {0, 1, 2}, 1));
  EXPECT_THAT(evaluate_curve_point(*curve, 2 + 1e-12).value, IsAt(corner(2)));
}

}  // namespace
}  // namespace records::handmade
