// The global solver for a point and a curve, and the search on one span that it shares with the
// solver for two curves.
#pragma once

#include "include/tslib/IwGlobalSolver.h"
#include "sources/tslib/solvers/Refinements.h"

// A question between a point and one span. A search that fails finds nothing.
struct IwPointSearch {
  const IwLeafSpan& leaf;
  IwVector3d point;
  const IwQuestion& question;
  IwMeasureFrom from = IwMeasureFrom::kPoint;

  IwLocalSolution From(double seed) const;
  // The ends of the span that may be best without a search finding them.
  IwResult<IwFew<IwSolution, 2>> AtSharpEnds() const;

 private:
  IwLocalSolution ByDistance(double seed) const;
  IwResult<IwPropertyQuestion> Property() const;
  IwLocalSolution MeasuredAt(double t) const;
};

class IwCPGlobalSolver final : public IwGlobalSolver {
 public:
  IwCPGlobalSolver(const IwTree& pointTree, const IwTree& curveTree, IwExtent1d interval)
      : IwGlobalSolver(&pointTree, &curveTree), m_interval(interval) {}

 private:
  using Resting = IwFew<IwSolution, 4>;  // solutions that lie at their seeds and have one value

  bool IsSolutionPossible(const IwNodeGroup& group) const override;
  IwResult<Leaves> LocalSolve(const IwNodeGroup& group) override;

  bool MayHoldSolution(const IwLeafSpan& leaf, const IwVector3d& point) const;
  IwStatus SearchFromSeeds(const IwPointSearch& search, const IwNodeGroup& group);
  void RecordResting(const Resting& resting, IwExtent1d range, const IwNodeGroup& group);
  void Record(const IwSolution& solution, const IwNodeGroup& group);

  IwExtent1d m_interval;
};
