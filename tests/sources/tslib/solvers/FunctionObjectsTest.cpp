// Newton's method finds many a zero with a wrong derivative too, so these are checked by
// themselves.
#include "sources/tslib/solvers/FunctionObjects.h"

#include "tests/sources/tslib/solvers/SolverShapes.h"

namespace {

using namespace solver_shapes;
using FunctionObjects = Shapes;

// Half the width of the central differences. Their error shrinks with its square, but a much
// smaller step would drown in rounding.
constexpr double kStep = 1e-5;
constexpr double kPrecision = 1e-6;  // of the derivatives around
const IwReference kAxis{{0.6, 0, 0.8}, {20, 30, 40}, {0, 1, 0}};

// Compares the slope each object reports with a difference of its own values, since a solver could
// hide a wrong one by converging anyway.
TEST_F(FunctionObjects, DerivativesOfOneVariableAreThoseOfTheValues) {
  const IwBSplinePtr curve = Random(0, false);
  const V point = Point();
  // The share is the part of the true slope that the object is expected to report. The tolerance
  // grows with slope and value, because rounding in the differences does too.
  const auto expectSlope = [](IwEvalFunctionObject& function, double share, double t) {
    const double slope = Must(function.Evaluate(t)).derivative;
    const double before = Must(function.Evaluate(t - kStep)).value;
    const double after = Must(function.Evaluate(t + kStep)).value;
    EXPECT_NEAR(slope, share * (after - before) / (2 * kStep),
                kPrecision * (std::abs(slope) + std::abs(after)))
        << t;
  };
  for (double t : {0.1, 0.37, 0.71}) {
    // Properties are run through by number, so one added after 23 isn't covered until this limit
    // is raised.
    for (int property = 0; property <= 23; ++property) {
      const IwPropertyQuestion question{IwProperty{property}, 0, 5, kAxis};
      if (question.property == IwProperty::kAbovePlane) continue;  // has ranges, not zeros
      SCOPED_TRACE(property);
      IwCurvePropertyEFO function(*curve, question);
      // For a curve through a point the reported derivative is half that of the value, as with the
      // derivative of a squared distance when its factor 2 is left out.
      expectSlope(function, question.property == IwProperty::kThroughPoint ? 0.5 : 1, t);
    }
    IwFindPCExtremaEFO foot(*curve, point, 0, kStationary);
    expectSlope(foot, 1, t);
  }
}

TEST_F(FunctionObjects, JacobiansAreThoseOfTheValues) {
  const IwBSplinePtr a = Random(0, false), b = Random(1, false);
  const auto expectJacobian = [](IwEvalNFunctionsObject& functions, std::vector<double> x) {
    IwMatrix jacobian(x.size(), x.size());
    // The three arrays must have the full size beforehand, as Evaluate only receives spans of
    // them.
    std::vector<double> values(x.size()), before = values, after = values;
    Must(functions.Evaluate(x, values, &jacobian));
    for (size_t column = 0; column < x.size(); ++column) {
      const double at = x[column];
      x[column] = at - kStep;
      Must(functions.Evaluate(x, before, nullptr));
      x[column] = at + kStep;
      Must(functions.Evaluate(x, after, nullptr));
      // Putting the variable back before the next column keeps each difference to a single
      // variable. x is passed by value, so the caller's copy isn't touched.
      x[column] = at;
      for (size_t row = 0; row < x.size(); ++row) {
        // The added 1 keeps the tolerance above zero where both entry and value vanish.
        EXPECT_NEAR(jacobian[row][column], (after[row] - before[row]) / (2 * kStep),
                    kPrecision * (std::abs(jacobian[row][column]) + std::abs(values[row]) + 1))
            << row << ", " << column;
      }
    }
  };
  for (const std::vector<double>& x : {std::vector{0.1, 0.43}, {0.37, 0.91}, {0.71, 0.23}}) {
    for (IwSolveMode mode : {kStationary, kAtDistance, kPlaneNearest, kLineNearest,
                             kProjectedStationary, kRotationAngle}) {
      SCOPED_TRACE(static_cast<int>(mode));
      IwFindCCNormalENFO normal(*a, *b, {mode, 0, 5, {}, kAxis});
      expectJacobian(normal, x);
    }
    IwCCIntersectENFO crossing(*a, *b, {kAxis.direction, kAxis.side});
    expectJacobian(crossing, x);
    IwCCTangentIntENFO contact(*a, *b, 0.5);
    expectJacobian(contact, x);
    IwCPDistAtENFO atDistance(*a, Point(), 100);
    // There are four unknowns here, so only the first entry of x is used and the other three are
    // given outright.
    expectJacobian(atDistance, {x[0], 30, 30, 40});
  }
}

}  // namespace
