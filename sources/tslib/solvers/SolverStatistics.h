// How much work the solvers have done in this process, since it was last printed.
#pragma once

#include <cstdint>

struct IwSolverStatistics {
  std::uint32_t globalSolves = 0;
  std::uint32_t nodesVisited = 0;
  std::uint32_t localSolves = 0;  // of leaves
  std::uint32_t newtonSolves = 0;
  std::uint32_t evaluations1d = 0;
  std::uint32_t evaluationsNd = 0;
};

IwSolverStatistics& IwGetSolverStatistics();
void IwPrintSolverStatistics(const char* title, double seconds);  // as a dump; clears them
