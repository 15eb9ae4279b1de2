/*
 * Runs the Newton solver on equations in one unknown, given as functions that return value and
 * slope. Solve() calls back into Equation: FillDatas() supplies the function and its derivative
 * for an iterate, while IsSolution() and CorrectIterate() return whatever the test has set.
 * Afterwards the tests read the best iterate, the iteration count and the returned code.
 */
#include "numeric/Dtk_NewtonRaphson3.h"

#include <gtest/gtest.h>

#include <functional>

#include "numeric/BracketedRoot.h"

namespace {

using Frame = Dtk_MathematicalTools::Dtk_NewtonRaphson3<int, 1, 21>;

struct Equation : Frame {
  using Frame::Verdict;

  Equation(double start, std::function<ValueAndSlope(double)> f) : Frame({start}, 1), function(f) {}

  int FillDatas(Datas& iterate) override {
    const auto [value, slope] = function(iterate.X[0]);
    iterate.F = {value};
    iterate.J = {slope};
    // A result other than 0 tells the solver that the equation couldn't be evaluated, which
    // Solve() reports as kFillFailed.
    return std::isnan(value);
  }
  Verdict IsSolution(const Datas&) override { return verdict; }
  int CorrectIterate(Datas&) override { return correction; }

  std::function<ValueAndSlope(double)> function;
  Verdict verdict = Verdict::kNoOpinion;
  int correction = 0;
};

ValueAndSlope SquareIsTwo(double x) { return {x * x - 2, 2 * x}; }
ValueAndSlope CubeRoot(double x) { return {3 * x, 1}; }  // each step is twice the one before

}  // namespace

TEST(NewtonRaphson, FindsTheRootOfTwo) {
  Equation equation(1, SquareIsTwo);
  // From 1 the iterates are 1.5, 1.41667, 1.4142157 and then one about 1.6e-12 off the root. That
  // passes the check with 1e-7 but not the one with 1e-13.
  EXPECT_EQ(equation.Solve(20, 20), 4);
  EXPECT_NEAR(equation.Best().X[0], std::sqrt(2), 1e-11);
  EXPECT_EQ(equation.CheckBest(1e-7), 0);
  EXPECT_EQ(equation.CheckBest(1e-13), 216);
}

TEST(NewtonRaphson, EndsWithoutSuccess) {
  // At 0 the slope 2x is 0 as well, so there is no Newton step to take.
  Equation singular(0, SquareIsTwo);
  EXPECT_EQ(singular.Solve(20, 20), 0);
  EXPECT_EQ(singular.CheckBest(1e50), 216);

  // The steps double from the start: x goes from 1 to -2 to 4. A divergence start of 3 ends this
  // at iteration 4, one of 20 lets it run to 20.
  for (const auto& [divergenceStart, last] : {std::pair{3, 4}, {20, 20}}) {
    Equation growing(1, CubeRoot);
    EXPECT_EQ(growing.Solve(100, divergenceStart), 0);
    EXPECT_EQ(growing.m_Iter, last);
  }

  EXPECT_EQ(Equation(NAN, SquareIsTwo).Solve(20, 20), Frame::kFillFailed);
  Equation refusing(1, SquareIsTwo);
  refusing.correction = -7;
  EXPECT_EQ(refusing.Solve(20, 20), -7);
}

TEST(NewtonRaphson, TheProblemHasASayInWhenToStop) {
  using enum Equation::Verdict;
  for (const auto& [verdict, last, norm] : {std::tuple{kNoOpinion, 0, 5e-9},
                                            {kRejected, 10, 5e-9},
                                            {kUnfinished, 20, 5e-9},
                                            {kAccepted, 0, 1e-7}}) {
    // The value is the same everywhere, so x creeps on by 5e-9 per step and the verdict alone
    // makes the difference between the cases.
    Equation creeping(0, [](double) { return ValueAndSlope{5e-9, 1}; });
    creeping.verdict = verdict;
    EXPECT_EQ(creeping.Solve(20, 20), 0);
    EXPECT_EQ(creeping.m_Iter, last);
    EXPECT_DOUBLE_EQ(creeping.Best().StepNorm, norm);
  }
}
