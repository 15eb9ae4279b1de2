/*
 * Tests the local solvers on formulas with known zeros, then the bookkeeping that gathers, orders
 * and prints solutions and counts the work. The formulas enter through one adapter that serves
 * both the solver of one variable and that of many. The solver statistics are shared by the whole
 * program, so the test that counts them resets them first.
 */
#include <gtest/gtest.h>

#include <functional>

#include "include/tslib/IwBSplineCurve.h"
#include "include/tslib/IwContext.h"
#include "include/tslib/IwGlobalSolver.h"
#include "sources/tslib/solvers/IwLocalSolveNd.h"
#include "sources/tslib/solvers/SolverStatistics.h"
#include "tests/sources/tslib/Listening.h"

namespace {

// Offers one formula through both interfaces, the second as a system of one equation in one
// unknown. A formula that yields NaN becomes an error, which is how the solver learns that it has
// left the domain.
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
  // From 0 the value is about -1.50 and the slope 0.22, so a plain Newton step would go 6.8 to the
  // right, far out of the interval. The values at 0 and 1 differ in sign, which still pins the
  // zero down.
  Function steep([](double t) {
    return IwFunctionValue{std::atan(50 * (t - 0.3)), 50 / (1 + 2500 * (t - 0.3) * (t - 0.3))};
  });
  const IwLocalSolve1d solver{.function = steep, .interval = {0, 1}, .functionTolerance = 1e-12};
  for (double start : {0.0, 0.45, 1.0}) {
    const auto outcome = solver.Solve(start, 1e-8);
    EXPECT_TRUE(outcome->accepted);
    EXPECT_NEAR(outcome->t, 0.3, 1e-12);
  }
  // A start outside the interval is refused instead of being moved inside.
  EXPECT_EQ(solver.Solve(2, 1e-8).status, IwStatus::kDegenerate);
}

TEST(LocalSolve1d, StopsAtAnEndOrGoesRoundIt) {
  // From 6 the first Newton step leads to about 6.52, past the end at 6.28. A periodic solver
  // carries on at 0.24 and reaches the zero at 0.2, while the other stops at the end.
  Function wave([](double t) { return IwFunctionValue{std::sin(t - 0.2), std::cos(t - 0.2)}; });
  IwLocalSolve1d solver{.function = wave, .interval = {0, 2 * kIwPi}, .functionTolerance = 1e-12};
  EXPECT_EQ(solver.Solve(6, 1e-8)->ending, IwSolveEnding::kAtBoundary);
  solver.periodic = true;
  EXPECT_NEAR(solver.Solve(6, 1e-8)->t, 0.2, 1e-12);
}

TEST(LocalSolveNd, ShortensAStepThatLeavesTheFunctionsDomain) {
  // The first step from 10 is -10 * ln 10, about -23, and lands where the logarithm is NaN, so it
  // must be shortened to get to 1.
  Function logarithm([](double t) { return IwFunctionValue{std::log(t), 1 / t}; });
  IwLocalSolveNd solver{.functions = logarithm, .residualTolerance = 1e-13};
  std::array x{10.0};
  EXPECT_TRUE(solver.Solve(x, 1e-9).Converged());
  EXPECT_NEAR(x[0], 1, 1e-9);

  const std::array box{IwExtent1d{2, 20}};
  solver.domain = {box};
  // Solve works on x in place, so the start has to be set again. The zero at 1 lies outside the
  // box from 2 to 20, and the solver can only stop at its edge.
  x = {10};
  EXPECT_EQ(solver.Solve(x, 1e-9).ending, IwSolveEnding::kAtBoundary);
}

TEST(Solutions, RangesTakeInWhatLiesInThemAndTheBestComesFirst) {
  const auto range = [](double a, double b) {
    return IwSolution::Between(IwSolution::At(a, 1), IwSolution::At(b, 1));
  };
  // The places run from -2 to 2: before the range, at its start, inside, at its end and after it.
  for (auto [t, place] : {std::pair{-0.5, -2}, {0, -1}, {0.5, 0}, {1, 1}, {1.5, 2}}) {
    EXPECT_EQ(static_cast<int>(range(0, 1).LocateEnd(IwSolution::At(t, 1), &IwSolution::start)),
              place);
  }
  IwSolutionArray held;
  IwGlobalSolver recorder;
  // The best value is 1, so with a tolerance of 0.1 the values 2 and 1.2 drop out and 1.05 stays.
  // The ranges 1 to 2 and 0 to 1 join into one that takes in the single at 0.5, and the second
  // solution near 5 counts as a repeat. Two remain, the better one first.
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

TEST(Solutions, NoRangeIsShortenedByOneInsideIt) {
  const auto whole = IwSolution::Between(IwSolution::At(0, 1), IwSolution::At(1, 1));
  // Its parameters lie inside the whole range although its end value differs, so there is nothing
  // to merge.
  const auto inner = IwSolution::Between(IwSolution::At(0.2, 1), IwSolution::At(0.8, 2));
  EXPECT_FALSE(IwGlobalSolver::MergeSolutions(IwSolveMode::kWithinTolerance, whole, inner));
}

// A smaller or larger first parameter decides at once. If the first parameters agree, the rest and
// the value must agree as well, otherwise the two can't be compared.
TEST(Solutions, TwoSinglesCompareByTheirFirstParameter) {
  const IwSolution single = IwSolution::At({2, 5}, 1);
  const auto place = [&](const IwSolution& other) {
    return single.LocateEnd(other, &IwSolution::start);
  };
  EXPECT_EQ(place(IwSolution::At({2, 5}, 1)), IwSolutionPlace::kInside);
  EXPECT_EQ(place(IwSolution::At({1, 5}, 1)), IwSolutionPlace::kBefore);
  EXPECT_EQ(place(IwSolution::At({3, 5}, 1)), IwSolutionPlace::kAfter);
  EXPECT_EQ(place(IwSolution::At({2, 6}, 1)), IwSolutionPlace::kNotComparable);
  EXPECT_EQ(place(IwSolution::At({2, 5}, 1.1)), IwSolutionPlace::kNotComparable);
}

TEST(Solutions, ArraysJoinAndDump) {
  const Listening listening;
  IwSolutionArray solutions;
  solutions.Add(IwSolution::At(0.5, 2));
  // Source and target are the same array here, so appending must cope with a source that grows
  // while it is read.
  EXPECT_EQ(solutions.Append(solutions), 1u);
  solutions[1] = IwSolution::Between(solutions[0], IwSolution::At(0.75, 2));
  solutions.Dump();
  // Whatever Dump prints ahead of the first entry is left out of the comparison.
  const size_t first = Listening::dump.find("\t[0] = ");
  ASSERT_NE(first, std::string::npos);
  EXPECT_EQ(Listening::dump.substr(first),
            "\t[0] = Type - IW_ST_SINGLE_VALUE, Value - 2.0000000000000000\n"
            "\t       Parameters - [0] = 0.5000000000000000, \n"
            "            Nodes = 0, 0\n"
            "\t[1] = Type - IW_ST_RANGE_OF_VALUES, Start Value - 2.0000000000000000,  "
            "End Value - 2.0000000000000000\n"
            "\t        Start Parameters -[0] = 0.5000000000000000, \n"
            "\t        End   Parameters -[0] = 0.7500000000000000, \n"
            "            Nodes = 0, 0\n");
}

TEST(SolverStatistics, CountTheWorkUntilTheyArePrinted) {
  const Listening listening;
  // The counters are shared, so work done by earlier tests has to be cleared before counting.
  IwGetSolverStatistics() = {};
  IwContext context;
  const std::vector<IwVector3d> poles{{0, 0, 0}, {1, 3, 0}, {2, 3, 0}, {3, 0, 0}};
  const auto arch = IwBSplineCurve::CreateUniform(&context, 3, 3, {poles}, IwClosure::kOpen);
  ASSERT_TRUE((*arch)->GlobalPointSolve({0, 1}, {1.5, 9, 0}, {IwSolveMode::kMinimum, 1e-6}));
  // A copy is taken so that the checks below don't depend on the live counters.
  const IwSolverStatistics counted = IwGetSolverStatistics();
  EXPECT_EQ(counted.globalSolves, 1u);
  EXPECT_GE(counted.nodesVisited, counted.localSolves);
  EXPECT_GE(counted.localSolves, 1u);
  EXPECT_GE(counted.newtonSolves, 1u);
  EXPECT_GE(counted.evaluations1d, counted.newtonSolves);

  // The averages are per global solve: 6 / 2 = 3 nodes, 5 / 2 = 2.5 local solves and 3 / 2 = 1.5
  // Newton solves, while the evaluations are printed as totals.
  IwGetSolverStatistics() = {2, 6, 5, 3, 10, 20};
  IwPrintSolverStatistics("Feet", 1.5);
  EXPECT_EQ(Listening::dump,
            "\n Feet - Time = 1.500000 # GlobalSolves = 2, Ave. Nodes Visited = 3.000000\n"
            "                      Ave. Local Solves = 2.500000,  Ave. Newton Solves = 1.500000\n"
            "                      # Evaluations 1 = 10,  # Evaluations 2 = 20\n");
  // Printing also sets the counters back, so each report covers only the work since the last one.
  EXPECT_EQ(IwGetSolverStatistics().globalSolves, 0u);
}

}  // namespace
