// What the repairs of one wire share: how its loop's ends and joints are to be judged on a surface
// with seams and poles. The repairs run in the order in which they stand here.
#pragma once

#include <array>

#include "geom/bridge/faces/CoedgeChain.h"
#include "geom/bridge/faces/ParamPlaces.h"
#include "geom/bridge/faces/WireCompletion.h"

class WireRepair {
 public:
  explicit WireRepair(WalkedLoop& walked);

  WalkedLoop& loop;
  // The ends are known not to meet, or the sense was settled: nobody looks at them again.
  bool isSettled = false;
  bool removedPairs = false;

  CDtkTopo_Wire& Wire() const { return *loop.wire; }
  const CDtk3d_Surf& Surface() const { return loop.Surface(); }
  bool IsPlain() const { return !Surface().HasSeam() && !Surface().HasDegenerateBoundary(); }
  double DistanceInSpace(const Dtk_2dpnt& a, const Dtk_2dpnt& b) const;
  // Ends that lie on each other, but more than half of a range apart, and not on the same side of
  // a fold: the surface has a seam there that it doesn't know of.
  bool MeetOnlyInSpace(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const;

  // In a direction with a seam
  double Period(Along along) const { return cdtk::Coordinate(m_periods, along); }
  double ClosureTolerance(Along along) const { return cdtk::Coordinate(m_tolerances, along); }
  // One period; the way that helped last.
  Dtk_2ddir Step(Along along) const { return m_steps[along]; }
  void TurnStep(Along along) { m_steps[along].Reverse(); }
  // Whether a stretch is nearly as long as a period.
  bool GoesRound(const Dtk_2dpnt& a, const Dtk_2dpnt& b) const;

  struct PeriodMatch {
    Dtk_2ddir shift;  // whole periods that bring `from` next to `to`
    double distance;  // that is left
    bool isClose;     // within the tolerances
  };
  PeriodMatch MatchPeriods(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const;

 private:
  Dtk_2ddir m_periods, m_tolerances;
  std::array<Dtk_2ddir, 2> m_steps;
};

// Finds out which ends of the first and the last chain meet, and moves or turns these. Returns the
// last chain.
CoedgeChain MatchWireEnds(WireRepair& repair);
// The other chains, from the last to the first, each by the one that follows it.
void AlignChains(WireRepair& repair, CoedgeChain last);
// The loop's sense, and pairs of coedges that cancel each other. False when the wire was taken
// back.
bool OrientWire(WireRepair& repair);
// Tiny coedges that run back at a pole.
void RemoveCusps(CDtkTopo_Wire& wire);
// The sense once more, of a loop that nobody has judged yet.
void CheckWireSense(WireRepair& repair);
