#include "sources/util/curves/CurveInterpolation.h"

#include <gmock/gmock.h>

#include <cmath>

#include "sources/util/curves/CubicSegment.h"
#include "sources/util/curves/SplineCoefficients.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

using Fit = Dtk_Result<Dtk_NurbsCurvePtr> (*)(const Dtk_CurveSamples&);

// Of the curve (t, t^2 / 2, t^degree / 20).
Dtk_dir Polynomial(int degree, double t, int order = 0) {
  const auto power = [&](int exponent, double factor) {
    for (int k = 0; k < order; ++k) factor *= exponent--;
    return exponent < 0 ? 0 : factor * std::pow(t, exponent);
  };
  return {power(1, 1), power(2, 0.5), power(degree, 0.05)};
}

Dtk_CurveSamples SamplesOf(int degree, const Dtk_tab<double>& parameters) {
  Dtk_CurveSamples samples{.parameters = parameters};
  for (const double t : parameters) {
    samples.points.PushBack(Polynomial(degree, t));
    samples.tangents.PushBack(Polynomial(degree, t, 1));
  }
  return samples;
}

void ExpectPolynomial(const Dtk_Result<Dtk_NurbsCurvePtr>& fit, int degree, Dtk_Range range) {
  ASSERT_TRUE(fit);
  EXPECT_EQ(fit.value->GetDomain().value, range);
  for (int i = 0; i <= 37; ++i) {
    const double t = range.start + range.Length() * i / 37;
    EXPECT_LT((fit.value->EvaluatePoint(t).value - Polynomial(degree, t)).Norm(), 1e-9) << t;
  }
}

void ExpectThroughPoints(const Dtk_NurbsCurve& curve, const Dtk_CurveSamples& samples) {
  for (size_t i = 0; i < samples.points.Count(); ++i)
    EXPECT_LT((curve.EvaluatePoint(samples.parameters[i]).value - samples.points[i]).Norm(), 1e-11);
}

double Jump(const Dtk_NurbsCurve& curve, double before, double behind, int order) {
  return (curve.EvaluateDerivative(before, order, {}).value -
          curve.EvaluateDerivative(behind, order, {}).value)
      .Norm();
}

Dtk_CurveSamples Ring(int count) {
  Dtk_CurveSamples ring{.closed = true};
  for (int i = 0; i < count; ++i) {
    const double angle = 2 * M_PI * (i % (count - 1)) / (count - 1);
    ring.points.PushBack({10 * std::cos(angle), 5 * std::sin(angle), std::sin(3 * angle + 1)});
    ring.parameters.PushBack(i + 0.3 * std::sin(i));
  }
  return ring;
}

const Dtk_tab<double> kUneven{-1, -0.3, 0.2, 1.5, 2, 2.1};

}  // namespace

TEST(CurveInterpolation, GivesPolynomialsBack) {
  const Dtk_CurveSamples hermite = SamplesOf(3, kUneven);
  Dtk_CurveSamples clamped = hermite, bare = hermite;
  clamped.tangents = {hermite.tangents[0], hermite.tangents[5]};
  bare.tangents.Clear();
  for (const Dtk_CurveSamples& samples : {hermite, clamped}) {
    ExpectPolynomial(approximate_curve_points(samples), 3, {-1, 2.1});
    ExpectPolynomial(interpolate_nurbs_curve(samples), 3, {-1, 2.1});
    ExpectPolynomial(interpolate_curve_points_on_range(samples, {0, 1}), 3, {-1, 2.1});
    ExpectPolynomial(interpolate_curve_points_on_range(samples, {-3, 2.5}), 3, {-3, 2.5});
  }
  ExpectPolynomial(interpolate_nurbs_curve(bare), 3, {-1, 2.1});

  Dtk_tab<Dtk_dir> second;
  for (const double t : kUneven) second.PushBack(Polynomial(5, t, 2));
  ExpectPolynomial(interpolate_quintic_hermite_curve(SamplesOf(5, kUneven), second), 5, {-1, 2.1});
  ExpectPolynomial(interpolate_quintic_hermite_curve(hermite, {}), 3, {-1, 2.1});
}

TEST(CurveInterpolation, HasTheKnotsOfItsMethod) {
  const auto knots = [](Fit fit, const Dtk_tab<double>& parameters) {
    Dtk_CurveSamples samples = SamplesOf(3, parameters);
    samples.tangents.Clear();
    const Dtk_NurbsCurvePtr curve = fit(samples).value;
    ExpectThroughPoints(*curve, samples);
    return curve->Spline().knots;
  };
  EXPECT_THAT(knots(approximate_curve_points, {0, 1}), ElementsAre(0, 0, 0, 0, 1, 1, 1, 1));
  EXPECT_THAT(knots(approximate_curve_points, {0, 1, 3}),
              ElementsAre(0, 0, 0, 0, 1, 1, 3, 3, 3, 3));
  EXPECT_THAT(knots(interpolate_nurbs_curve, {0, 1}), ElementsAre(0, 0, 1, 1));
  EXPECT_THAT(knots(interpolate_nurbs_curve, {0, 1, 3}), ElementsAre(0, 0, 0, 3, 3, 3));
  EXPECT_THAT(knots(interpolate_nurbs_curve, {0, 1, 2, 6, 7}),
              ElementsAre(0, 0, 0, 0, 3, 7, 7, 7, 7));
}

TEST(CurveInterpolation, ANaturalSplineEndsStraight) {
  Dtk_CurveSamples samples = Ring(7);
  samples.closed = false;
  samples.kind = DTK_TYPE_INTERSECTION_CURVE;
  const Dtk_NurbsCurvePtr curve = approximate_curve_points(samples).value;
  EXPECT_EQ(curve->GetKind(), DTK_TYPE_INTERSECTION_CURVE);
  for (const size_t i : {0, 6})
    EXPECT_LT(curve->EvaluateDerivative(samples.parameters[i], 2, {})->Norm(), 1e-11);
  EXPECT_LT(Jump(*curve, samples.parameters[2] - 1e-9, samples.parameters[2], 2), 1e-6);
}

// The long list is too much for the determinant of the collocation.
TEST(CurveInterpolation, ClosedListsAreSmoothAtTheSeam) {
  for (const Fit fit : {approximate_curve_points, interpolate_nurbs_curve}) {
    for (const int count : {3, 4, 20, 2000}) {
      const Dtk_CurveSamples ring = Ring(count);
      const Dtk_NurbsCurvePtr curve = fit(ring).value;
      ExpectThroughPoints(*curve, ring);
      for (const int order : {1, 2}) {
        EXPECT_LT(Jump(*curve, ring.parameters[count - 1], 0, order), 1e-9) << count;
        EXPECT_LT(Jump(*curve, ring.parameters[1] - 1e-10, ring.parameters[1], order), 1e-7);
      }
    }
  }
  EXPECT_EQ(interpolate_nurbs_curve(Ring(20)).value->GetNumPoints(), 22u);

  Dtk_CurveSamples withTangents = Ring(3);
  withTangents.tangents = {{0, 4, 0}, {2, 6, 0}};
  const Dtk_NurbsCurvePtr curve = interpolate_nurbs_curve(withTangents).value;
  for (const size_t i : {0, 2})
    EXPECT_EQ(curve->EvaluateTangent(withTangents.parameters[i]).value, Dtk_dir(1, 5, 0));
}

TEST(CurveInterpolation, AnOpenListThatIsCalledClosedKeepsItsLastPoint) {
  Dtk_CurveSamples samples = SamplesOf(3, kUneven);
  samples.closed = true;
  EXPECT_EQ(periodic_spline_coefficients(samples).status, kNoSpline);
  ExpectPolynomial(approximate_curve_points(samples), 3, {-1, 2.1});
}

TEST(CurveInterpolation, ACornerThatTheRepairMakesStaysOnTheCurve) {
  const Dtk_CurveSamples corner{.points = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}},
                                .tangents = Dtk_tab<Dtk_dir>(3),
                                .parameters = {0, 1, 3}};
  const Dtk_NurbsCurvePtr curve = approximate_curve_points(corner).value;
  ExpectThroughPoints(*curve, corner);
  EXPECT_EQ(curve->GetKnotMultiplicity(1), 3);
  EXPECT_EQ(curve->EvaluatePoint(2).value, (Dtk_pnt{10, 5, 0}));
}

TEST(CurveInterpolation, RefusesWhatMakesNoCurve) {
  const Dtk_CurveSamples good = SamplesOf(3, {0, 1, 2});
  Dtk_CurveSamples oneTangent = good, noNumber = good, fewParameters = good;
  oneTangent.tangents.Resize(1);
  noNumber.points[1].y = NAN;
  fewParameters.parameters.PopBack();
  const std::pair<Dtk_CurveSamples, int> cases[] = {
      {{}, -1},          {SamplesOf(3, {0}), -1},         {fewParameters, -1}, {oneTangent, 13000},
      {noNumber, 13000}, {SamplesOf(3, {0, 1, 1}), 13000}};
  for (const auto& [samples, code] : cases) {
    for (const auto& result : {approximate_curve_points(samples), interpolate_nurbs_curve(samples),
                               interpolate_curve_points_on_range(samples, {-1, 3})}) {
      EXPECT_EQ(result.status, code);
      EXPECT_FALSE(result.value);
    }
  }
  EXPECT_EQ(interpolate_quintic_hermite_curve(SamplesOf(3, {0, 2, 1}), good.tangents).status,
            -1002);
}

TEST(SplineCoefficients, OnlyTheModelsFormRepairsTangents) {
  struct Case {
    double start, end;  // tangents of a segment from 0 to 1 along x
    Cubic repaired;
  };
  for (const auto& [start, end, repaired] : {Case{0, 0, {0, 1, 0, 0}},
                                             {0, 0.5, {0, 1, 0.5, -0.5}},       // from the chord
                                             {1.25, 0, {0, 1.25, -0.75, 0.5}},  // copied
                                             {3, 0.5, {0, 0.5, 1.5, -1}}}) {    // shortened
    const Dtk_CurveSamples samples{{{0, 0, 0}, {1, 0, 0}}, {{start, 0, 0}, {end, 0, 0}}, {0, 1}};
    EXPECT_THAT(cubic_spline_coefficients(samples)->At(0, 0),
                Pointwise(DoubleNear(1e-14), repaired));
    EXPECT_EQ(cubic_spline_coefficients_xyz(SampleCoordinates(samples))->At(0, 0)[1], start);
  }
}

TEST(CubicSegment, IsTheCubicOfItsEndsOrOfFourPoints) {
  const Dtk_CubicSegment byEnds = hermite_to_cubic_coefficients(
      {Polynomial(3, 1), Polynomial(3, 7), Polynomial(3, 1, 1), Polynomial(3, 7, 1)}, 6);
  const Dtk_CubicSegment byPoints = cubic_through_four_points(
      {Polynomial(3, 1), Polynomial(3, 3), Polynomial(3, 5), Polynomial(3, 7)}, 6);
  for (const Dtk_CubicSegment& segment : {byEnds, byPoints}) {
    EXPECT_EQ(evaluate_cubic_polynomial_3d(segment, 2.5), Polynomial(3, 3.5));
    EXPECT_EQ(evaluate_cubic_derivative_3d(segment, 2.5), Polynomial(3, 3.5, 1));
    EXPECT_EQ(evaluate_cubic_second_derivative_3d(segment, 2.5), Polynomial(3, 3.5, 2));
  }
}

TEST(CubicSegment, FindsWhereItTurnsSquareToItsStart) {
  const Dtk_CubicSegment zigzag{Cubic{0, 6, -4.5, 1}, {0, 0, 1, 0}, {}};  // x' = 3 (t - 1) (t - 2)
  const auto turns = [&](double h) {
    const LowDegreeRoots roots = cubic_perpendicular_tangent_parameters(zigzag, h);
    return std::vector(roots.begin(), roots.end());
  };
  EXPECT_THAT(turns(3), ElementsAre(1, 2));
  EXPECT_THAT(turns(1.5), ElementsAre(1));
  EXPECT_THAT(turns(0.5), ElementsAre());
}
