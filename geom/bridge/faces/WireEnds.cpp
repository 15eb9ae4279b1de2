// Which ends of a loop's first and last chain belong together.
#include "geom/bridge/faces/WireRepair.h"

using cdtk::Coordinate;
using cdtk::Distance;

namespace {

constexpr double kMeets = 0.001;  // ends in (u, v) that are nearer meet
constexpr double kBetter = 1e-8;  // a smaller gain is none
constexpr double kOpen = 0.1, kWideOpen = 1;

// Which chains have to be turned. The order is that in which the possibilities are tried.
enum Pairing { kAsStored, kHeadTurned, kBothTurned, kTailTurned };
constexpr std::array kTurnedPairings{kHeadTurned, kBothTurned, kTailTurned};

class WireEnds {
 public:
  explicit WireEnds(WireRepair& repair)
      : m_repair(repair),
        m_wire(repair.Wire()),
        m_count(m_wire.CountCoEdges()),
        m_tail(CoedgeChain::EndingWith(*m_wire.GetLastCoEdge())),
        m_head(CoedgeChain::StartingWith(*m_wire.GetFirstCoEdge())) {}

  CoedgeChain Match() {
    ChoosePairing();
    const CDtk3d_Surf& surface = m_repair.Surface();
    if (surface.HasSeam() && (m_pairing != kAsStored || m_gap > kMeets)) MoveTailByPeriods();
    for (CoedgeChain* chain : {&m_tail, &m_head})
      for (const Along along : kBothDirections) TryStep(*chain, along);
    if (m_gap <= kOpen || ReportGap()) SettlePairing();
    TurnChains();
    return m_tail;
  }

 private:
  struct Joint {
    Dtk_2dpnt tail, head;

    double Length() const { return Distance(tail, head); }
    double Length(Along along) const {
      return std::abs(Coordinate(tail, along) - Coordinate(head, along));
    }
  };
  Joint JointOf(Pairing pairing) const {
    return {pairing == kAsStored || pairing == kHeadTurned ? m_tail.end : m_tail.start,
            pairing == kAsStored || pairing == kTailTurned ? m_head.start : m_head.end};
  }
  double InSpace(Pairing pairing) const {
    const Joint joint = JointOf(pairing);
    return m_repair.DistanceInSpace(joint.tail, joint.head);
  }
  void Take(Pairing pairing, double gap) { m_pairing = pairing, m_gap = gap; }
  bool HasInnerChains() const { return m_head.Count() + m_tail.Count() < m_count; }
  Dtk_2dpnt EndBeforeTail() const {
    return m_wire.GetPreviousCoEdge(m_tail.First()).GetEndPoint2d();
  }

  void ChoosePairing();
  bool IsPlausible(Pairing pairing) const;
  void MoveTailByPeriods();
  void TryStep(CoedgeChain& chain, Along along);
  bool SelectAfterStep(Along along);
  bool ReportGap();
  void SettlePairing();
  bool TailFitsItsPredecessor() const;
  void TurnChains();

  WireRepair& m_repair;
  CDtkTopo_Wire& m_wire;
  int m_count;
  CoedgeChain m_tail, m_head;
  Pairing m_pairing = kAsStored;
  double m_gap = 0;
};

void WireEnds::ChoosePairing() {
  constexpr double kAlreadyClosed = 0.0001, kFarBetter = 0.0001;
  m_gap = JointOf(kAsStored).Length();
  for (const Pairing pairing : kTurnedPairings) {
    const double gap = JointOf(pairing).Length();
    const bool isBetter =
        gap < m_gap - kMeets || (m_gap > kAlreadyClosed && gap < kFarBetter * m_gap);
    if (isBetter && IsPlausible(pairing)) Take(pairing, gap);
  }
}

// A turn that brings ends together in (u, v) should do so in space.
bool WireEnds::IsPlausible(Pairing pairing) const {
  constexpr double kClearlyNearer = 0.8, kMeetsInSpace = 0.1;
  const double gap = JointOf(pairing).Length();
  const auto isNearerInSpace = [&] {
    return InSpace(pairing) < kClearlyNearer * InSpace(kAsStored);
  };
  if (pairing != kBothTurned) return gap <= kMeets || !m_repair.IsPlain() || isNearerInSpace();

  const CDtk3d_Surf& surface = m_repair.Surface();
  if (surface.HasSeam() && m_head.Count() == m_count - m_tail.Count() && gap <= kMeets) {
    // Two chains that meet at both ends, one of them across the seam, are in order.
    const double stored = JointOf(kAsStored).Length();
    return std::ranges::none_of(kBothDirections, [&](Along along) {
      return surface.Range(along).HasSeam() && std::abs(stored - m_repair.Period(along)) <= kMeets;
    });
  }
  if (gap <= kMeets || !m_repair.IsPlain()) return InSpace(pairing) < kMeetsInSpace;
  return isNearerInSpace();
}

void WireEnds::MoveTailByPeriods() {
  constexpr double kJustMeets = 0.00099999;
  const auto match = [&](Pairing pairing) {
    const Joint joint = JointOf(pairing);
    return m_repair.MatchPeriods(joint.tail, joint.head);
  };
  const auto take = [&](Pairing pairing, const WireRepair::PeriodMatch& by) {
    Take(pairing, by.distance);
    m_tail.Shift(by.shift);
  };
  const WireRepair::PeriodMatch stored = match(kAsStored);
  if ((m_pairing != kAsStored && stored.distance < m_gap + kBetter) ||
      (stored.isClose && stored.distance < kJustMeets))
    return take(kAsStored, stored);

  const auto head = match(kHeadTurned), both = match(kBothTurned), tail = match(kTailTurned);
  const double least = std::min(stored.distance, m_gap - kBetter);
  if (head.distance < std::min({least, tail.distance, both.distance}))
    return take(kHeadTurned, head);
  if (tail.distance < std::min({least, head.distance, both.distance}))
    return take(kTailTurned, tail);
  if (both.isClose && both.distance < least) take(kBothTurned, both);
}

void WireEnds::TryStep(CoedgeChain& chain, Along along) {
  if (!m_repair.Surface().Range(along).HasSeam() || m_gap <= kMeets) return;
  for (const bool turns : {false, true}) {
    const Dtk_2ddir step = turns ? -m_repair.Step(along) : m_repair.Step(along);
    chain.start += step, chain.end += step;
    const bool helps = SelectAfterStep(along);
    chain.start -= step, chain.end -= step;
    if (!helps) continue;
    chain.Shift(step);
    if (turns) m_repair.TurnStep(along);
    return;
  }
}

bool WireEnds::SelectAfterStep(Along along) {
  Pairing best = kAsStored;
  Joint joint = JointOf(best);
  for (const Pairing pairing : kTurnedPairings) {
    const Joint other = JointOf(pairing);
    if (other.Length() >= joint.Length() - kMeets ||
        other.Length(along) >= joint.Length(along) + kBetter)
      continue;
    best = pairing;
    joint = other;
  }
  if (joint.Length(along) >= m_repair.ClosureTolerance(along) || joint.Length() >= m_gap - kBetter)
    return false;
  Take(best, joint.Length());
  return true;
}

// Whether a turn of chains still has to be looked at closely.
bool WireEnds::ReportGap() {
  const CDtk3d_Surf& surface = m_repair.Surface();
  CDtkTopo_Face& face = m_repair.loop.Face();
  m_repair.isSettled = true;
  if (m_repair.IsPlain() && (m_pairing == kAsStored || m_pairing == kHeadTurned) &&
      HasInnerChains()) {
    const auto before = CoedgeChain::EndingWith(m_wire.GetPreviousCoEdge(m_tail.First()));
    if (std::min(Distance(m_tail.end, before.end), Distance(m_tail.end, before.start)) < kMeets)
      m_pairing = kTailTurned;
  }
  if (m_gap > kWideOpen) {
    const Joint joint = JointOf(kAsStored);
    if (!m_repair.IsPlain()) m_wire.Set(WireFlag::kOpen);
    if (!m_repair.IsPlain() || !m_repair.MeetOnlyInSpace(joint.tail, joint.head)) {
      face.Set(FaceFlag::kToRework);
    } else {
      const Dtk_2ddir gap(joint.tail, joint.head);
      CDtk2d_Box ranges = surface.GetExactParamBox();
      ranges.Enlarge(Dtk_2ddir(m_repair.ClosureTolerance(kU), m_repair.ClosureTolerance(kV)));
      if (ranges.ContainsPoint(m_tail.start + gap, 0) && ranges.ContainsPoint(m_tail.end + gap, 0))
        m_tail.Shift(gap);
    }
  }
  if (m_pairing == kAsStored || m_repair.IsPlain()) return true;
  return std::ranges::any_of(kBothDirections, [&](Along along) {
    return !surface.Range(Across(along)).HasSeam() && !surface.Range(along).HasPointBoundary() &&
           m_gap < kOpen * m_repair.Period(along);
  });
}

void WireEnds::SettlePairing() {
  if ((m_pairing == kHeadTurned && m_head.IsClosedConic()) ||
      (m_pairing == kTailTurned && m_tail.IsClosedConic())) {
    m_pairing = kAsStored;
    return;
  }
  if ((m_pairing == kHeadTurned || m_pairing == kTailTurned) && m_gap > kMeets &&
      !m_repair.GoesRound(m_tail.end, m_tail.start)) {
    const Dtk_2dpnt before = EndBeforeTail();
    const double margin = m_repair.Surface().HasSeam() ? kMeets : 0;
    if (Distance(m_tail.start, before) + margin < Distance(m_tail.end, before))
      m_pairing = kAsStored;
  }
  if (m_pairing == kHeadTurned) {
    m_head.Reverse(m_repair.loop.Solid(), SameSensePartner::kTurnInLoop);
    m_pairing = kAsStored;
  }
}

bool WireEnds::TailFitsItsPredecessor() const {
  constexpr double kClosed = 0.0001, kExactlyClosed = 1e-6, kFar = 0.2, kNearPeriod = 0.1;
  const double stored = JointOf(kAsStored).Length();
  if (!HasInnerChains() || stored <= kMeets) return false;
  const CDtk3d_Surf& surface = m_repair.Surface();
  const Dtk_2dpnt before = EndBeforeTail();
  const bool endIsFarther = Distance(m_tail.end, before) > stored;
  if (!surface.HasSeam()) return m_gap > kClosed && endIsFarther;
  double gap = Distance(m_tail.start, before);
  for (const Along along : kBothDirections) {
    const double period = m_repair.Period(along);
    if (gap <= kNearPeriod || !surface.Range(along).HasSeam()) continue;
    if (std::abs(gap - period) < kNearPeriod) gap -= period;
  }
  return m_gap > kExactlyClosed && std::abs(gap) < kMeets && (stored > kFar || endIsFarther);
}

void WireEnds::TurnChains() {
  CDtkTopo_Solid& solid = m_repair.loop.Solid();
  if (m_pairing == kTailTurned) m_tail.Reverse(solid, SameSensePartner::kLeave);
  if (m_pairing != kBothTurned || m_count <= 2 || m_tail.Count() == m_count ||
      TailFitsItsPredecessor())
    return;
  m_head.Reverse(solid, SameSensePartner::kLeave);
  m_tail.Reverse(solid, SameSensePartner::kLeave);
}

}  // namespace

CoedgeChain MatchWireEnds(WireRepair& repair) { return WireEnds(repair).Match(); }
