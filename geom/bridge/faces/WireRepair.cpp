#include "geom/bridge/faces/WireRepair.h"

using cdtk::Coordinate;
using cdtk::Distance;

WireRepair::WireRepair(WalkedLoop& walked) : loop(walked) {
  constexpr double kLeast = 0.001, kPartWithSeam = 0.1, kPartWithout = 0.002;
  constexpr double kHugeRange = 1000, kOfOwnWidth = 1.5;
  const CDtk2d_Box box = Wire().GetUVBox();
  for (const Along along : kBothDirections) {
    const bool hasSeam = Surface().Range(along).HasSeam();
    double& period = Coordinate(m_periods, along);
    period = Surface().GetPeriod(along).length;
    if (!hasSeam && period > kHugeRange)
      period = kOfOwnWidth * (Coordinate(box.max, along) - Coordinate(box.min, along));
    Coordinate(m_tolerances, along) =
        std::max(kLeast, (hasSeam ? kPartWithSeam : kPartWithout) * period);
    Coordinate(m_steps[along], along) = period;
  }
}

double WireRepair::DistanceInSpace(const Dtk_2dpnt& a, const Dtk_2dpnt& b) const {
  return Distance(Surface().PointAt(a), Surface().PointAt(b));
}

bool WireRepair::MeetOnlyInSpace(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const {
  constexpr double kMeets = 0.1, kStaysNear = 3;  // times the gap
  const Dtk_2ddir gap(from, to);
  const double inSpace = DistanceInSpace(from, to);
  return inSpace < kMeets && SpansHalfOfRange(Surface(), gap) &&
         DistanceInSpace(from + gap / 2, to) > kStaysNear * inSpace;
}

bool WireRepair::GoesRound(const Dtk_2dpnt& a, const Dtk_2dpnt& b) const {
  constexpr double kMostOfPeriod = 0.75;
  for (const Along along : kBothDirections) {
    if (Surface().Range(along).HasSeam() &&
        std::abs(Coordinate(a, along) - Coordinate(b, along)) >= kMostOfPeriod * Period(along))
      return true;
  }
  return false;
}

WireRepair::PeriodMatch WireRepair::MatchPeriods(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const {
  PeriodMatch match{{}, 0, true};
  for (const Along along : kBothDirections) {
    const double way = Coordinate(to, along) - Coordinate(from, along), period = Period(along);
    const double shift = Surface().Range(along).HasSeam()
                             ? period * PeriodsToCover(std::abs(way) - period / 2, period)
                             : 0;
    match.isClose &= std::abs(std::abs(way) - shift) < ClosureTolerance(along);
    Coordinate(match.shift, along) = std::copysign(shift, way);
  }
  match.distance = Distance(from + match.shift, to);
  return match;
}
