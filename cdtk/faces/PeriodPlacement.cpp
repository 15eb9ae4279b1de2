#include "cdtk/faces/PeriodPlacement.h"

#include <cmath>
#include <ranges>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/faces/CoEdgeSplitting.h"
#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"

using cdtk::Coordinate;
using cdtk::SideOf;

namespace {

Dtk_2ddir Step(Along along, double length) { return Dtk_2ddir(cdtk::Uv(along, length, 0)); }

// Aligning

bool MeetInSpace(const CDtkTopo_CoEdge& before, const CDtkTopo_CoEdge& after, double tolerance) {
  const CDtkTopo_Vertex *end = before.GetEndVertex(), *start = after.GetStartVertex();
  return end && start && end->Point().IsEqual(start->Point(), tolerance);
}

// The whole periods that a gap is, or nearly is; else 0.
double WholePeriodsIn(double gap, double period) {
  constexpr double kMostMissing = 0.25;  // of a period
  if (!(period > 0)) return 0;
  const double whole = period * std::round(gap / period);
  return std::abs(gap - whole) < kMostMissing * period ? whole : 0;
}

// The coedge that runs last stays, and each one before it follows the next.
void AlignNeighbours(const CDtkTopo_Wire& wire, const CDtk3d_Surf& surface, double tolerance,
                     AtPoles atPoles) {
  const Dtk_2ddir periods = surface.GetPeriods();
  const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
  for (size_t i = loop.size(); i-- > 1;) {
    CDtkTopo_CoEdge &previous = *loop[i - 1], &current = *loop[i];
    if (!previous.PCurve() || !current.PCurve() || !MeetInSpace(previous, current, tolerance))
      continue;
    const Dtk_2dpnt start = current.GetStartPoint2d();
    const Dtk_2ddir gap = start - previous.GetEndPoint2d();
    const Dtk_2ddir move(WholePeriodsIn(gap.x, periods.x), WholePeriodsIn(gap.y, periods.y));
    if (move.SquareNorm() == 0 ||
        (atPoles == AtPoles::kLeave && surface.IsSingular(start, tolerance)))
      continue;
    previous.EditPCurve()->Translate(move);
  }
}

// How far a loop over that range has to move to lie in the period from 0.
double MoveIntoFirstPeriod(const Dtk_Range& range, double period) {
  const double margin = 0.001 * period;
  if (!(period > 0) || (range.start <= period - margin && range.end >= margin)) return 0;
  double periods = 0;
  if (range.Middle() > -margin) {
    periods = -std::trunc((range.end - margin) / period);
    if (periods * period + range.start > period + margin) --periods;
  } else {
    periods = -std::trunc(range.start / period);
    if (periods * period + range.end < margin) ++periods;
  }
  return periods * period;
}

// Fitting

// How many periods a whole loop over that range has to move.
double PeriodsForLoop(Along along, const Dtk_Range& range, const Dtk_Range& window,
                      double tolerance) {
  const double period = window.Length(), middle = window.Middle();
  const Dtk_Range wider = cdtk::Grown(window, tolerance);
  double periods = -std::trunc((range.Middle() - window.start - tolerance) / period);
  double end = range.end + periods * period;
  if (range.start + periods * period < wider.start && end + period < window.end) {
    ++periods;
    end += period;
  } else if (end > wider.end && end - period > middle) {
    --periods;
    end -= period;
  }

  const double centre = range.Middle() + periods * period;
  const double lowest = (along == kU ? window.start : window.end) + tolerance;
  if (centre < wider.start && end + period < wider.end) return periods + 1;
  if ((centre > lowest && end - period > middle) ||
      (centre > wider.end && end - period > middle - tolerance))
    return periods - 1;
  return periods;
}

// A pcurve that gets no farther along the direction runs across it.
constexpr double kRunsAcross = 0.01;

double ExtentBetweenEnds(const CDtk2d_Curve& pcurve, Along along) {
  return std::abs(Coordinate(pcurve.EndPoint() - pcurve.StartPoint(), along));
}

double MiddleOf(const CDtk2d_Curve& pcurve, Along along) {
  if (ExtentBetweenEnds(pcurve, along) < kRunsAcross)
    return SideOf(pcurve.ComputeBoundingBox(), along).Middle();
  return (Coordinate(pcurve.StartPoint(), along) + Coordinate(pcurve.EndPoint(), along)) / 2;
}

// The slack is how far below the window's start a value may stay.
double PeriodsForValue(double value, const Dtk_Range& window, double tolerance, double slack) {
  return (value < window.start - slack) -
         std::trunc((value - window.start - tolerance) / window.Length());
}

double PeriodsForPCurve(const CDtk2d_Curve& pcurve, Along along, const Dtk_Range& window,
                        double tolerance) {
  constexpr double kSeamWidth = 1e-5, kLeastExtent = 1e-8, kBesideWindow = 0.01;
  const double extent = ExtentBetweenEnds(pcurve, along), middle = MiddleOf(pcurve, along);
  if (extent >= kRunsAcross) return PeriodsForValue(middle, window, tolerance, tolerance);

  // On a window that starts elsewhere than at 0, a seam may stay at either end.
  if (SideOf(pcurve.ComputeBoundingBox(), along).Length() < kSeamWidth &&
      std::abs(window.start) > tolerance && middle > window.start - kBesideWindow &&
      middle < window.end + kBesideWindow)
    return 0;
  const bool isSlanted = extent > kLeastExtent && extent < 4 * tolerance;
  return PeriodsForValue(middle, window, tolerance, isSlanted ? extent / 4 : tolerance);
}

bool IsInside(const Dtk_Range& range, const Dtk_Range& window, double margin) {
  return range.start > window.start - margin && range.end < window.end + margin;
}

double TurnBetweenPoles(const CDtk3d_Surf& surface, Along along) {
  if (surface.Kind() == CDtk3d_Kind::kSphere || surface.Kind() == CDtk3d_Kind::kTorus)
    return cdtk::kTwoPi;
  const auto* revolution = surface.As<CDtk3d_SRevol>();
  return revolution && along == kV ? revolution->Profile().Period() : 0;
}

// Snapping

// A line is aimed anew; any other curve is bent where an end was snapped.
struct NewEnds {
  Dtk_2dpnt start, end;
  bool startSnapped = false, endSnapped = false;

  void GiveTo(CDtkTopo_CoEdge& coedge) const {
    if (coedge.PCurve()->Kind() != CDtk2d_Kind::kLine) {
      if (endSnapped) ReshapeTo(coedge, EdgeEnd::kEnd, end);
      if (startSnapped) ReshapeTo(coedge, EdgeEnd::kStart, start);
      return;
    }
    auto line =
        coedge.IsReversed() ? CDtk2d_Line::Through(end, start) : CDtk2d_Line::Through(start, end);
    if (!line) return;
    line->SetPeriods(coedge.PCurve()->Periods());
    coedge.SetPCurve(std::move(line));
  }
};

}  // namespace

void AlignPCurvePeriods(CDtkTopo_Wire& wire, double tolerance, AtPoles atPoles) {
  const CDtk3d_Surf* surface = wire.Face() ? wire.Face()->Surface() : nullptr;
  if (!surface || !surface->HasSeam()) return;
  AlignNeighbours(wire, *surface, tolerance, atPoles);

  const CDtk2d_Box box = wire.GetUVBox();
  if (!box.valid) return;
  Dtk_2ddir move;
  for (const Along along : kBothDirections) {
    const auto [from, to] = SideOf(box, along);
    const double start = surface->GetParamBounds(along).start;
    Coordinate(move, along) =
        MoveIntoFirstPeriod({from - start, to - start}, surface->Range(along).WrapLength());
  }
  if (move.SquareNorm() > 0) wire.TranslatePCurves(move);
}

int FitIntoPeriod(CDtkTopo_Wire& wire, Along along, const Dtk_Range& window, double tolerance) {
  constexpr double kWideLoop = 1.5;    // periods
  constexpr double kExactlyIn = 1e-8;  // in v a loop has to lie inside as closely as that
  const CDtk2d_Box box = wire.GetUVBox();
  const Dtk_Range range = SideOf(box, along);
  if (!box.valid || !(window.Length() > 0 && window.Length() < kUnbounded) ||
      IsInside(range, window, along == kU ? tolerance : kExactlyIn))
    return 0;

  constexpr uint32_t kByPCurve = WireFlag::kAcrossUSeam | WireFlag::kAcrossVSeam | WireFlag::kOpen;
  if (!wire.Has(kByPCurve) && range.Length() < kWideLoop * window.Length()) {
    const double periods = PeriodsForLoop(along, range, window, tolerance);
    if (periods != 0) wire.TranslatePCurves(Step(along, periods * window.Length()));
    return periods != 0;
  }
  int moves = 0;
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (!coedge.PCurve()) continue;
    const double periods = PeriodsForPCurve(*coedge.PCurve(), along, window, tolerance);
    if (periods == 0) continue;
    coedge.EditPCurve()->Translate(Step(along, periods * window.Length()));
    ++moves;
  }
  return moves;
}

int FoldWiresIntoPeriod(CDtkTopo_Face& face, Along along, double start, double tolerance) {
  const double period = face.Surface() ? face.Surface()->Range(along).WrapLength() : 0;
  int moves = 0;
  if (!(period > 0)) return moves;
  for (CDtkTopo_Wire& wire : face.Wires())
    moves += FitIntoPeriod(wire, along, {start, start + period}, tolerance);
  return moves;
}

void FoldPCurvesBetweenPoles(CDtkTopo_Face& face, Along along, const Dtk_Range& window,
                             double tolerance) {
  const double turn = face.Surface() ? TurnBetweenPoles(*face.Surface(), along) : 0;
  if (turn < cdtk::kTolerance) return;
  const Dtk_Range oneTurn{window.start, window.start + turn};
  for (CDtkTopo_Wire& wire : face.Wires()) {
    const CDtk2d_Box box = wire.GetUVBox();
    if (!box.valid || IsInside(SideOf(box, along), window, tolerance)) continue;
    for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
      if (!coedge.PCurve()) continue;
      const double middle = MiddleOf(*coedge.PCurve(), along);
      const double turns = PeriodsForValue(middle, oneTurn, tolerance, tolerance);
      if (turns != 0) coedge.EditPCurve()->Translate(Step(along, turns * turn));
    }
  }
}

std::optional<Dtk_2dpnt> SnapToPeriodBounds(const Dtk_2dpnt& uv, const CDtk3d_Surf* surface,
                                            const Dtk_2ddir& periods, double tolerance,
                                            double reach) {
  std::optional<Dtk_2dpnt> snapped;
  for (const Along along : kBothDirections) {
    const Dtk_2dpnt from = snapped.value_or(uv);
    const double period = Coordinate(periods, along), value = Coordinate(from, along);
    const auto isBeside = [&](double bound) {
      const double gap = std::abs(std::abs(value) - bound);
      return cdtk::kTolerance < gap && gap < tolerance;
    };
    if (!isBeside(0) && !isBeside(period)) continue;
    const double bound = isBeside(0) ? 0 : std::copysign(period, value);
    const Dtk_2dpnt to = cdtk::Uv(along, bound, Coordinate(from, Across(along)));
    if (!surface || cdtk::Distance(surface->PointAt(from), surface->PointAt(to)) < reach)
      snapped = to;
  }
  return snapped;
}

void SnapPCurvesToPeriodBounds(CDtkTopo_Wire& wire, const Dtk_2ddir& periods, double tolerance) {
  constexpr double kSamePlace = 0.001;
  const CDtk3d_Surf* surface = wire.Face() ? wire.Face()->Surface() : nullptr;
  const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
  std::optional<Dtk_2dpnt> joint;  // where the coedge that runs next starts
  for (CDtkTopo_CoEdge* coedge : loop | std::views::reverse) {
    if (!coedge->PCurve()) continue;
    const Dtk_2dpnt oldStart = coedge->GetStartPoint2d(), oldEnd = coedge->GetEndPoint2d();
    const auto start = SnapToPeriodBounds(oldStart, surface, periods, tolerance, kSamePlace);
    const auto end = SnapToPeriodBounds(oldEnd, surface, periods, tolerance, kSamePlace);
    NewEnds ends{start.value_or(oldStart), end.value_or(oldEnd), start.has_value(),
                 end.has_value()};
    if (joint && wire.GetUVDistance(ends.end, *joint) <= kSamePlace) ends.end = *joint;
    joint = ends.start;
    if (!start && !end) continue;
    if (cdtk::Distance(ends.start, ends.end) > tolerance)
      ends.GiveTo(*coedge);
    else
      joint = oldStart;
  }
}

void SnapPCurvesToPeriodBounds(CDtkTopo_Face& face, double tolerance) {
  if (!face.Surface() || !face.Surface()->HasSeam()) return;
  const Dtk_2ddir periods = face.Surface()->GetPeriods();
  for (CDtkTopo_Wire& wire : face.Wires()) SnapPCurvesToPeriodBounds(wire, periods, tolerance);
}
