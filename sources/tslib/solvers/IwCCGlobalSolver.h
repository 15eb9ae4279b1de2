// The global solver for distances between two curves, and for all else about two curves that isn't
// an intersection. The trees are those of the curves' caches.
#pragma once

#include "include/tslib/IwGlobalSolver.h"
#include "sources/tslib/solvers/LeafSpan.h"

class IwCCGlobalSolver final : public IwGlobalSolver {
 public:
  IwCCGlobalSolver(const IwTree& first, const IwTree& second, IwExtent1d firstInterval,
                   IwExtent1d secondInterval)
      : IwGlobalSolver(&first, &second), m_intervals{firstInterval, secondInterval} {}

 private:
  struct Pair {
    IwLeafSpan a;
    IwLeafSpan b;
    const IwNodeGroup& group;
  };
  using Seeds = std::vector<IwParameterPair>;

  IwSolveMode GetBoxMode() const override;
  bool IsSolutionPossible(const IwNodeGroup& group) const override;
  IwResult<Leaves> LocalSolve(const IwNodeGroup& group) override;

  void Record(const Pair& pair, IwSolution solution);
  std::array<IwSegment, 2> ChordsOf(const Pair& pair) const;  // as the mode sees them
  IwStatus RecordCrossing(const Pair& pair);
  void RecordEndPairs(const Pair& pair);
  bool HullsAllow(const Pair& pair) const;
  bool ConesAllow(const Pair& pair) const;
  IwStatus SearchFromEnds(const Pair& pair);
  IwResult<Seeds> SeedsFor(const Pair& pair) const;
  IwResult<Seeds> SeedsAtEqualRadii(const Pair& pair) const;
  bool SearchFrom(const Pair& pair, std::span<const IwParameterPair> seeds);  // found any

  std::array<IwExtent1d, 2> m_intervals;
};

// Records the angles, about the reference's direction and from its side, of the lines from a to b
// that touch both curves or start at a corner of one. The least stay.
IwSolutions IwCollectAngleCandidates(IwGlobalSolver& recorder, const IwCurvePart& a,
                                     const IwCurvePart& b, const IwQuestion& question);
