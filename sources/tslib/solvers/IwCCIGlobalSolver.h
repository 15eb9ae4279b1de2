// The global solver for the places where two curves, or two stretches of one, come within the
// tolerance: as points and overlaps, in space or seen along a direction, or summed up in one
// record.
#pragma once

#include "include/tslib/IwGlobalSolver.h"

// How the record of IwSolveMode::kInterference is read. Its nodes are those of the first leaf pair.
struct IwInterference {
  IwExtent3d box;                    // start parameters 0 to 5
  double leafPairs = 0;              // start parameter 6
  std::array<IwExtent1d, 2> ranges;  // end parameters 0 to 3

  static IwInterference From(const IwSolution& record);
  void WriteTo(IwSolution& record) const;
};

class IwCCIGlobalSolver final : public IwGlobalSolver {
 public:
  IwCCIGlobalSolver(const IwTree& first, const IwTree& second, IwExtent1d firstInterval,
                    IwExtent1d secondInterval)
      : IwGlobalSolver(&first, &second), m_intervals{firstInterval, secondInterval} {}

  // Also for one pair of leaves without a walk, after Prepare.
  IwResult<Leaves> LocalSolve(const IwNodeGroup& group) override;

 private:
  class SpanPair;

  void AddToInterference(const IwNodeGroup& group);

  std::array<IwExtent1d, 2> m_intervals;
};
