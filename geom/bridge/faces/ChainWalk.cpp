// The chains of a loop, from the last to the first. Each has to end where the one behind it starts.
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/Winding.h"
#include "cdtk/tools/CDtkTools_CurveDeviation.h"
#include "geom/bridge/faces/WireRepair.h"

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::kCoarseTolerance;

namespace {

constexpr double kMeets = 0.001;  // ends in (u, v) that are nearer meet
constexpr double kBetter = 1e-8;  // a smaller gain is none
constexpr double kOpen = 0.1;

class ChainWalk {
 public:
  ChainWalk(WireRepair& repair, const CoedgeChain& last) : m_repair(repair), m_wire(repair.Wire()) {
    Settle(last, IsClosedInSpace(last));
  }

  void Run() {
    for (int left = m_wire.CountCoEdges(); left > 0 && m_next != m_wire.GetFirstCoEdge(); --left)
      Align(CoedgeChain::EndingWith(m_wire.GetPreviousCoEdge(*m_next)));
  }

 private:
  struct Fit {
    double gap = 0;  // to the start of what follows
    bool isTurned = false;
  };

  const CDtk3d_Surf& Surface() const { return m_repair.Surface(); }
  CDtkTopo_Face& Face() const { return m_repair.loop.Face(); }
  bool IsClosedInSpace(const CoedgeChain& chain) const;
  void Settle(const CoedgeChain& chain, bool isClosed);

  void Align(CoedgeChain chain);
  void MoveByPeriods(CoedgeChain& chain, Fit& fit);
  void TryStep(CoedgeChain& chain, Fit& fit, Along along);
  std::optional<Fit> FitToHead(const CoedgeChain& chain, const Dtk_2ddir& step) const;
  bool ReportGap(CoedgeChain& chain, Fit& fit, bool isClosed);
  void ReportUnseenGap(const CoedgeChain& chain);
  bool ReportWideGap(CoedgeChain& chain, Fit& fit);
  void SeparateVertices(const CoedgeChain& chain);
  bool ClosesAcrossSeam(const CoedgeChain& chain) const;
  bool FitsPredecessors(const CoedgeChain& chain) const;
  void CloseSmallGap(CoedgeChain& chain);

  WireRepair& m_repair;
  CDtkTopo_Wire& m_wire;
  // The chain behind the one that is looked at: its first coedge, and where it starts.
  CDtkTopo_CoEdge* m_next = nullptr;
  Dtk_2dpnt m_nextStart;
  bool m_nextIsClosed = false;
};

bool ChainWalk::IsClosedInSpace(const CoedgeChain& chain) const {
  constexpr double kMeetsInSpace = 0.01, kShortest = 0.02;
  const CDtk3d_Curve* curve = chain.First().Curve();
  return !HasTwoSeams(Surface()) && curve && curve->GetLength(kCoarseTolerance) > kShortest &&
         m_repair.DistanceInSpace(chain.start, chain.end) < kMeetsInSpace;
}

// A closed chain leaves the place to be met as it was.
void ChainWalk::Settle(const CoedgeChain& chain, bool isClosed) {
  for (CDtkTopo_CoEdge* coedge : chain.coedges) coedge->Clear(CoEdgeFlag::kPiece);
  if (!m_next || !isClosed) m_nextStart = chain.First().GetStartPoint2d();
  m_next = &chain.First();
  m_nextIsClosed = isClosed;
}

void ChainWalk::Align(CoedgeChain chain) {
  const bool isClosed = IsClosedInSpace(chain);
  Fit fit;
  if (!isClosed && !m_nextIsClosed) {
    const double fromEnd = Distance(m_nextStart, chain.end);
    const double fromStart = Distance(m_nextStart, chain.start);
    fit.isTurned = fromEnd - kMeets > fromStart;
    fit.gap = fit.isTurned ? fromStart : fromEnd;
  }
  if (Surface().HasSeam() && (fit.isTurned || fit.gap > kMeets)) MoveByPeriods(chain, fit);
  for (const Along along : kBothDirections) TryStep(chain, fit, along);
  const bool mayTurn = ReportGap(chain, fit, isClosed);
  if (fit.isTurned && mayTurn && !ClosesAcrossSeam(chain) && !chain.IsClosedConic()) {
    chain.UpdateEnds();
    if (fit.gap > kMeets && FitsPredecessors(chain))
      CloseSmallGap(chain);
    else
      chain.Reverse(m_repair.loop.Solid(), SameSensePartner::kDeleteInLoop);
  }
  Settle(chain, isClosed);
}

// Across seams

void ChainWalk::MoveByPeriods(CoedgeChain& chain, Fit& fit) {
  const auto byEnd = m_repair.MatchPeriods(chain.end, m_nextStart);
  if (byEnd.isClose && byEnd.distance < fit.gap - kBetter) {
    chain.Shift(byEnd.shift);
    const double fromStart = Distance(chain.start, m_nextStart);
    fit.isTurned = fromStart < byEnd.distance - kMeets;
    fit.gap = fit.isTurned ? fromStart : byEnd.distance;
    return;
  }
  const auto byStart = m_repair.MatchPeriods(chain.start, m_nextStart);
  if (!byStart.isClose || byStart.distance >= fit.gap - kBetter) return;
  chain.Shift(byStart.shift);
  fit = {byStart.distance, true};
}

void ChainWalk::TryStep(CoedgeChain& chain, Fit& fit, Along along) {
  if (!Surface().Range(along).HasSeam() || fit.gap <= kMeets) return;
  const auto fitAfter = [&](const Dtk_2ddir& step) -> std::optional<Fit> {
    const Dtk_2ddir fromEnd(chain.end + step, m_nextStart),
        fromStart(chain.start + step, m_nextStart);
    const double atEnd = std::abs(Coordinate(fromEnd, along));
    const double atStart = std::abs(Coordinate(fromStart, along));
    const bool isTurned = fromStart.Norm() < fromEnd.Norm() - kMeets && atStart < atEnd + kBetter;
    const double gap = isTurned ? fromStart.Norm() : fromEnd.Norm();
    if (gap >= m_repair.ClosureTolerance(along) || gap >= fit.gap - kBetter ||
        atStart >= atEnd + kBetter)
      return std::nullopt;
    return Fit{gap, isTurned};
  };
  for (const bool turns : {false, true}) {
    const Dtk_2ddir step = turns ? -m_repair.Step(along) : m_repair.Step(along);
    auto after = fitAfter(step);
    if (!after && along == kU) after = FitToHead(chain, step);
    if (!after) continue;
    chain.Shift(step);
    fit = *after;
    if (turns) m_repair.TurnStep(along);
    return;
  }
}

// A coedge beside a pole may only fit the loop's first one.
std::optional<ChainWalk::Fit> ChainWalk::FitToHead(const CoedgeChain& chain,
                                                   const Dtk_2ddir& step) const {
  constexpr int kFewCoedges = 2;
  const CDtkTopo_CoEdge& before = m_wire.GetPreviousCoEdge(chain.First());
  if (m_wire.CountCoEdges() <= kFewCoedges || &before != m_wire.GetFirstCoEdge() ||
      !Surface().HasDegenerateBoundary())
    return std::nullopt;
  const double gap = Distance(before.GetEndPoint2d(), chain.start + step);
  if (gap >= m_repair.ClosureTolerance(kU)) return std::nullopt;
  return Fit{gap, false};
}

// Gaps

// False when the chain had better stay as it runs.
bool ChainWalk::ReportGap(CoedgeChain& chain, Fit& fit, bool isClosed) {
  if (m_nextIsClosed && !isClosed && m_repair.IsPlain()) ReportUnseenGap(chain);
  return fit.gap <= kOpen || ReportWideGap(chain, fit);
}

// Behind a closed chain nothing was measured.
void ChainWalk::ReportUnseenGap(const CoedgeChain& chain) {
  constexpr double kWide = 0.9;
  const double gap = Distance(m_nextStart, chain.end);
  if (gap > kOpen) m_repair.isSettled = true;
  if (gap <= kWide) return;
  Face().Set(FaceFlag::kInvalidLoops | FaceFlag::kToRework);
  if (m_repair.DistanceInSpace(chain.end, m_nextStart) > kOpen) Face().Set(FaceFlag::kBrokenLoop);
}

bool ChainWalk::ReportWideGap(CoedgeChain& chain, Fit& fit) {
  constexpr double kWide = 1, kMeetsInSpace = 0.01;
  m_repair.isSettled = true;
  double inSpace = m_repair.DistanceInSpace(chain.end, m_nextStart);
  bool isTurnedInSpace = false;
  if (fit.gap <= kWide) {
    if (m_repair.loop.Has(kRepairingLoops)) Face().Set(FaceFlag::kToRework);
  } else if (!m_repair.IsPlain()) {
    const double fromStart = m_repair.DistanceInSpace(chain.start, m_nextStart);
    if (Surface().HasDegenerateBoundary() && inSpace > kOpen && fromStart < kMeetsInSpace) {
      isTurnedInSpace = true;
      fit = {Distance(m_nextStart, chain.start), true};
      inSpace = fromStart;
    }
    m_wire.Set(WireFlag::kOpen);
    Face().Set(FaceFlag::kToRework);
  } else if (chain.Last().Curve() && m_repair.MeetOnlyInSpace(chain.end, m_nextStart)) {
    chain.Shift({chain.end, m_nextStart});
  } else {
    Face().Set(FaceFlag::kToRework);
  }
  Face().Set(FaceFlag::kInvalidLoops);
  if (inSpace > kOpen) {
    SeparateVertices(chain);
    Face().Set(FaceFlag::kBrokenLoop);
  }
  return isTurnedInSpace || m_repair.IsPlain();
}

// A vertex far from its coedge belongs to another place.
void ChainWalk::SeparateVertices(const CoedgeChain& chain) {
  constexpr double kFar = 10;
  CDtkTopo_CoEdge& last = chain.Last();
  if (m_next->GetStartVertex() == last.GetEndVertex()) return;
  const auto separate = [&](CDtkTopo_CoEdge& coedge, EdgeEnd end, const Dtk_2dpnt& uv) {
    const CDtkTopo_Vertex* vertex = coedge.GetVertex(end);
    const Dtk_pnt place = Surface().PointAt(uv);
    if (vertex && Distance(vertex->Point(), place) > kFar)
      coedge.SetVertex(end, &m_repair.loop.Solid().MakeVertex(place));
  };
  separate(*m_next, EdgeEnd::kStart, m_nextStart);
  separate(last, EdgeEnd::kEnd, chain.end);
}

// Turning

bool ChainWalk::ClosesAcrossSeam(const CoedgeChain& chain) const {
  const Dtk_2ddir way(chain.start, chain.end);
  return chain.IsSingle() && std::ranges::any_of(kBothDirections, [&](Along along) {
           return Surface().Range(along).HasSeam() &&
                  std::abs(std::abs(Coordinate(way, along)) - m_repair.Period(along)) <
                      m_repair.ClosureTolerance(along) &&
                  std::abs(Coordinate(way, Across(along))) <
                      m_repair.ClosureTolerance(Across(along));
         });
}

// As it runs now.
bool ChainWalk::FitsPredecessors(const CoedgeChain& chain) const {
  if (m_repair.GoesRound(chain.start, chain.end)) return false;
  const auto before = CoedgeChain::EndingWith(m_wire.GetPreviousCoEdge(chain.First()));
  return Distance(chain.start, before.end) + kMeets < Distance(chain.end, before.end) &&
         Distance(chain.start, before.start) <= Distance(chain.end, before.start);
}

// By a straight pcurve, or without the coedge when its neighbours meet.
void ChainWalk::CloseSmallGap(CoedgeChain& chain) {
  constexpr double kNeighboursMeet = 1e-6, kLargestMiss = 0.05, kPartOfLength = 0.1;
  CDtkTopo_CoEdge& coedge = chain.First();
  const Dtk_2dpnt from = m_wire.GetPreviousCoEdge(coedge).GetEndPoint2d();
  if (!chain.IsSingle() || !m_repair.IsPlain() || Distance(chain.start, from) >= kMeets) return;
  CDtkTopo_CoEdge& after = m_wire.GetNextCoEdge(coedge);
  const Dtk_2dpnt to = after.GetStartPoint2d();
  if (Distance(from, to) <= kNeighboursMeet) {
    m_wire.RemoveCoEdge(coedge);
    chain.coedges = {&after};
    return chain.UpdateEnds();
  }
  const CDtk3d_Curve* curve = coedge.Curve();
  std::shared_ptr<CDtk2d_Line> line = CDtk2d_Line::Through(from, to);
  if (!curve || !line) return;
  if (coedge.IsReversed()) line->Reverse();
  const double tolerance =
      std::min(kLargestMiss, kPartOfLength * curve->GetLength(kCoarseTolerance));
  if (CDtkTools_MaxPCurveDeviation(*line, Surface(), *curve, 5) < tolerance)
    coedge.SetPCurve(std::move(line));
}

}  // namespace

void AlignChains(WireRepair& repair, CoedgeChain last) { ChainWalk(repair, last).Run(); }
