// The passes that turn what the intersection solver found, span by span, into the answer.
#pragma once

#include "sources/tslib/solvers/LeafSpan.h"

struct IwCurveMeeting {
  IwCurvePart a;
  IwCurvePart b;
  double tolerance = 0;

  // Whether each, from one pair of parameters to the other, stays within the tolerance of the other
  // one.
  IwResult<bool> StayTogether(IwParameterPair from, IwParameterPair to) const;
  IwLocalSolution ClosestPairIn(IwExtent1d onA, IwExtent1d onB) const;  // from their middle

  // Joins the records, which are in order, between which the curves stay together.
  IwStatus MergeNeighbours(IwSolutionArray& records) const;
  // Makes a tiny overlap a point, and splits a short one where the curves come much closer.
  IwStatus CheckOverlaps(IwSolutionArray& records) const;
};

// The stretch of each curve between two pairs of parameters.
inline std::array<IwExtent1d, 2> IwSpansBetween(IwParameterPair from, IwParameterPair to) {
  return {IwExtent1d::Spanning(from.s, to.s), IwExtent1d::Spanning(from.t, to.t)};
}
