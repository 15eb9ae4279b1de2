/*
 * Keeps one set of counters for the whole process and prints them as totals and as averages per
 * global solve. Printing swaps zeros in, so each report covers the work since the one before.
 */
#include "sources/tslib/solvers/SolverStatistics.h"

#include <algorithm>
#include <utility>

#include "include/tslib/IwStatus.h"

IwSolverStatistics& IwGetSolverStatistics() {
  static IwSolverStatistics statistics;
  return statistics;
}

void IwPrintSolverStatistics(const char* title, double seconds) {
  const IwSolverStatistics counted = std::exchange(IwGetSolverStatistics(), {});
  // At least 1, so that a report without global solves doesn't divide by 0.
  const double solves = std::max(counted.globalSolves, 1u);
  IwDumpFormatted("\n %s - Time = %f # GlobalSolves = %u, Ave. Nodes Visited = %f\n", title,
                  seconds, counted.globalSolves, counted.nodesVisited / solves);
  IwDumpFormatted("                      Ave. Local Solves = %f,  Ave. Newton Solves = %f\n",
                  counted.localSolves / solves, counted.newtonSolves / solves);
  IwDumpFormatted("                      # Evaluations 1 = %u,  # Evaluations 2 = %u\n",
                  counted.evaluations1d, counted.evaluationsNd);
}
