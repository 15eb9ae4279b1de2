// Curves for the solvers, and the dense sampling that their answers are held against.
#pragma once

#include "tests/sources/tslib/curves/CurveTable.h"

namespace solver_shapes {

using namespace curve_table;
using enum IwSolveMode;

inline constexpr double kTolerance = 1e-6;

class Shapes : public testing::Test {
 protected:
  // Uniform knots from 0 to 1.
  IwBSplinePtr Spline(int degree, std::vector<V> poles) {
    IwBSplineData data{3, degree, {std::move(poles)}};
    // The end knots repeat degree + 1 times, so the curve starts and ends on its outer poles.
    // Eight poles of degree 3 give 5 spans and multiplicities 4, 1, 1, 1, 1, 4, whose sum is poles
    // + degree + 1 = 12. There must be more poles than the degree, because spans is unsigned and a
    // divisor.
    const size_t spans = data.poles.points.size() - degree;
    for (size_t i = 0; i <= spans; ++i) {
      data.knots.values.push_back(1.0 * i / spans);
      data.knots.multiplicities.push_back(i % spans == 0 ? degree + 1 : 1);
    }
    return Must(IwBSplineCurve::CreateFromData(&context, data));
  }
  IwBSplinePtr Bezier(const std::vector<V>& poles) { return Spline(poles.size() - 1, poles); }
  IwBSplinePtr Arc(V centre, double radius, double start = 0, double end = 360) {
    IwArc arc{{}, radius, start, end};
    arc.placement.SetOrigin(centre);
    return Must(IwBSplineCurve::CreateArc(&context, 3, arc));
  }

  double Number() { return std::uniform_real_distribution(0.0, kSize)(random); }
  V Point(bool plane = false) { return {Number(), Number(), plane ? 0 : Number()}; }
  IwBSplinePtr Random(int index, bool plane) {
    std::vector<V> poles(8);
    for (V& pole : poles) pole = Point(plane);
    return Spline(index % 2 ? 3 : 5, poles);
  }

  IwContext context;
  // The seed is fixed and each draw moves the generator on, so adding or reordering calls of
  // Number, Point or Random within a test changes all its later curves.
  std::mt19937 random{18};
};

inline constexpr IwExtent1d kWhole{0, 1};

inline V Tangent(const IwCurve& curve, double t) {
  return Must(curve.EvaluateSample(t)).derivative;
}

// Each cell whose ends differ in sign is bisected, with zero itself counted as not negative. Two
// zeros within one cell, or a touch without a change of sign, go unseen, so count must suit the
// function.
inline std::vector<double> SampledZeros(const std::function<double(double)>& f, int count = 600) {
  std::vector<double> zeros;
  for (int i = 0; i < count; ++i) {
    double low = 1.0 * i / count, high = (i + 1.0) / count;
    const bool rises = f(low) < 0;
    if (rises == (f(high) < 0)) continue;
    for (int k = 0; k < 45; ++k)
      ((f((low + high) / 2) < 0) == rises ? low : high) = (low + high) / 2;
    zeros.push_back(low);
  }
  return zeros;
}

inline std::vector<double> Parameters(const IwSolutions& solutions, size_t index = 0) {
  EXPECT_TRUE(solutions);
  std::vector<double> parameters;
  for (const IwSolution& s : *solutions) parameters.push_back(s.start.parameters[index]);
  std::ranges::sort(parameters);
  return parameters;
}

inline void ExpectSame(const std::vector<double>& found, const std::vector<double>& wanted,
                       double within = 1e-7) {
  ASSERT_EQ(found.size(), wanted.size())
      << testing::PrintToString(found) << " for " << testing::PrintToString(wanted);
  for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], wanted[i], within);
}

// Reads the first solution. Without one it gives NaN, which fails every ordered comparison, so a
// missing answer cannot pass a test of a bound.
inline double Best(const IwSolutions& solutions) {
  return solutions && !solutions->empty() ? (*solutions)[0].start.value : std::nan("");
}

}  // namespace solver_shapes
