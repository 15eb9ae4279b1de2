#include <gtest/gtest.h>

#include <functional>

#include "include/tslib/IwGlobalSolver.h"
#include "sources/tslib/solvers/IwLocalSolveNd.h"

namespace {

struct Function : IwEvalFunctionObject, IwEvalNFunctionsObject {
  explicit Function(std::function<IwFunctionValue(double)> formula) : f(std::move(formula)) {}

  IwResult<IwFunctionValue> Evaluate(double t) override { return {.value = f(t)}; }
  IwResult<bool> Evaluate(std::span<const double> x, std::span<double> values,
                          IwMatrix* jacobian) override {
    if (std::isnan(f(x[0]).value)) return {IwStatus::kError};
    values[0] = f(x[0]).value;
    (*jacobian)[0][0] = f(x[0]).derivative;
    return {};
  }

  std::function<IwFunctionValue(double)> f;
};

TEST(LocalSolve1d, FinishesAChangeOfSignFromWhichNewtonRunsAway) {
  Function steep([](double t) {
    return IwFunctionValue{std::atan(50 * (t - 0.3)), 50 / (1 + 2500 * (t - 0.3) * (t - 0.3))};
  });
  const IwLocalSolve1d solver{.function = steep, .interval = {0, 1}, .functionTolerance = 1e-12};
  for (double start : {0.0, 0.45, 1.0}) {
    const auto outcome = solver.Solve(start, 1e-8);
    EXPECT_TRUE(outcome->accepted);
    EXPECT_NEAR(outcome->t, 0.3, 1e-12);
  }
  EXPECT_EQ(solver.Solve(2, 1e-8).status, IwStatus::kDegenerate);
}

TEST(LocalSolve1d, StopsAtAnEndOrGoesRoundIt) {
  Function wave([](double t) { return IwFunctionValue{std::sin(t - 0.2), std::cos(t - 0.2)}; });
  IwLocalSolve1d solver{.function = wave, .interval = {0, 2 * kIwPi}, .functionTolerance = 1e-12};
  EXPECT_EQ(solver.Solve(6, 1e-8)->ending, IwSolveEnding::kAtBoundary);
  solver.periodic = true;
  EXPECT_NEAR(solver.Solve(6, 1e-8)->t, 0.2, 1e-12);
}

TEST(LocalSolveNd, ShortensAStepThatLeavesTheFunctionsDomain) {
  Function logarithm([](double t) { return IwFunctionValue{std::log(t), 1 / t}; });
  IwLocalSolveNd solver{.functions = logarithm, .residualTolerance = 1e-13};
  std::array x{10.0};
  EXPECT_TRUE(solver.Solve(x, 1e-9).Converged());
  EXPECT_NEAR(x[0], 1, 1e-9);

  const std::array box{IwExtent1d{2, 20}};
  solver.domain = {box};
  x = {10};
  EXPECT_EQ(solver.Solve(x, 1e-9).ending, IwSolveEnding::kAtBoundary);
}

TEST(Solutions, RangesTakeInWhatLiesInThemAndTheBestComesFirst) {
  const auto range = [](double a, double b) {
    return IwSolution::Between(IwSolution::At(a, 1), IwSolution::At(b, 1));
  };
  for (auto [t, place] : {std::pair{-0.5, -2}, {0, -1}, {0.5, 0}, {1, 1}, {1.5, 2}}) {
    EXPECT_EQ(static_cast<int>(range(0, 1).LocateEnd(IwSolution::At(t, 1), &IwSolution::start)),
              place);
  }
  IwSolutionArray held;
  IwGlobalSolver recorder;
  recorder.Prepare({.mode = IwSolveMode::kMinimum, .tolerance = 0.1, .keepAll = true}, held);
  for (const IwSolution& solution :
       {IwSolution::At(9, 2), IwSolution::At(5, 1.05), IwSolution::At(0.5, 1), range(1, 2),
        range(0, 1), IwSolution::At(5 + 1e-10, 1.05), IwSolution::At(7, 1.2)}) {
    recorder.AddSolution(solution, IwSolutionOrder::kByValueThenParameters);
  }
  ASSERT_EQ(held.size(), 2u);
  EXPECT_EQ(held[0].start.parameters[0], 0);
  EXPECT_EQ(held[0].end.parameters[0], 2);
  EXPECT_EQ(held[1].start.parameters[0], 5);
}

}  // namespace
