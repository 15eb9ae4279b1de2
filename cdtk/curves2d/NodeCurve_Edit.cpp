// Cutting a curve of nodes, giving it more of them, and joining it to the next curve.
#include <algorithm>
#include <array>

#include "cdtk/curves2d/NodeCurve.h"

using cdtk::Distance;
using cdtk::kTolerance;

namespace {

// A cut replaces the node before it up to this share of its span, and the node after it beyond,
// unless the curve would then miss that node.
constexpr double kReplacesNext = 0.6;
constexpr double kNearNode = 0.1;                               // as a share of the span
constexpr double kFarthestOff = 0.001, kLargestPartOff = 1e-4;  // of the uncut curve

// Whether a join still passes this stretch of one of its parts, which it moves by the shift.
bool Passes(const CDtk2d_Curve& joined, const CDtk2d_Curve& part, const Dtk_Range& stretch,
            const Dtk_2ddir& shift) {
  constexpr double kNegligiblePart = 0.005;
  const double tolerance =
      kNegligiblePart * Distance(part.PointAt(stretch.start), part.PointAt(stretch.end));
  return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double share) {
    const Dtk_2dpnt point = part.PointAt(std::lerp(stretch.start, stretch.end, share)) + shift;
    return Distance(joined.ProjectPoint(point, std::nullopt).P, point) <= tolerance;
  });
}

}  // namespace

// Cutting

void CDtk2d_NodeCurve::SetRange(double t1, double t2) {
  if (!(std::abs(t1 - t2) >= kTolerance)) return;
  if (t2 < t1) std::swap(t1, t2);
  Restrict(t1, PointAt(t1), t2, PointAt(t2));
}

void CDtk2d_NodeCurve::SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) {
  constexpr double kNearlyAtEnd = 1e-4;
  const double t1 = ParamOfPoint(first);
  double t2 = ParamOfPoint(last);
  if (Distance(first, last) < kTolerance) {
    m_closed |= HasTangents() || std::abs(t2 - t1 - Range().Length()) < kTolerance;
    return;
  }

  const double fromEnd = (EndPoint() - last).PeriodicNorm(m_periods);
  if (m_closed && fromEnd < kTolerance) t2 = m_end;
  if (t2 + kTolerance >= t1) return Restrict(t1, first, t2, last);
  if (m_closed) {
    const bool startsAtSeam = std::abs(t1 - m_end) < std::abs(t2 - m_start);
    return startsAtSeam ? Restrict(m_start, first, t2, last) : Restrict(t1, first, m_end, last);
  }
  if (fromEnd < kNearlyAtEnd) t2 = m_end;
  t2 - kTolerance < t1 ? Restrict(t2, last, t1, first) : Restrict(t1, first, t2, last);
}

// The point in this curve's period. Beside an offset the nodes stay on the carrier.
CDtk2d_NodeCurve::Node CDtk2d_NodeCurve::NodeFor(const Dtk_2dpnt& point, double t) const {
  CDtk2d_CurvePoint at;
  Evaluate(at, t, 1);
  if (HasOffset()) EvaluateDerivsRaw(at, at.t, 1);
  return {HasOffset() ? at.P : point.FoldNearPoint(at.P, m_periods, 0.5), t,
          HasTangents() ? at.D1.Normalized() : Dtk_2ddir()};
}

void CDtk2d_NodeCurve::BecomeSegment(const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
  const Dtk_2ddir tangent = HasTangents() ? (to - from).Normalized() : Dtk_2ddir();
  SetClosed(false);
  SetNodes({{from, 0, tangent}, {to, 1, tangent}});
  m_offset = 0;  // the points contain it
}

void CDtk2d_NodeCurve::CutStart(const Node& first, double endParam) {
  if (first.t > m_start + kTolerance) {
    int span = FindSpan(first.t);
    if (ShareOfSpan(first.t, span) > kReplacesNext && span < GetPointCount() - 2 &&
        m_nodes[static_cast<size_t>(span) + 1].t + kTolerance < endParam) {
      ++span;
    }
    m_nodes.erase(m_nodes.begin(), m_nodes.begin() + span);
  }
  if (std::abs(first.t - m_start) > kTolerance) m_numbered = false;
  m_nodes.front() = first;
}

void CDtk2d_NodeCurve::CutEnd(const Node& last) {
  if (last.t < m_end - kTolerance) {
    int span = FindSpan(last.t);
    if (span == 0 || ShareOfSpan(last.t, span) > kReplacesNext) ++span;
    m_nodes.resize(static_cast<size_t>(span) + 1);
  }
  if (std::abs(last.t - m_end) > kTolerance) m_numbered = false;
  m_nodes.back() = last;
}

bool CDtk2d_NodeCurve::Cut(const Node& first, const Node& last, double shortest) {
  if (!std::isfinite(first.t + last.t + (last.point - first.point).SquareNorm())) return false;
  const bool holdsNothing = std::abs(last.t - first.t) < shortest ||
                            std::max(first.t, last.t) < m_start + kTolerance ||
                            std::min(first.t, last.t) > m_end - kTolerance;
  if (Distance(first.point, last.point) < kTolerance && (holdsNothing || !HasTangents())) {
    m_closed |= EndsMeet();
    return false;
  }
  if (holdsNothing) {
    BecomeSegment(first.point, last.point);
    return true;
  }
  if (last.t < first.t) return false;

  const Node start = NodeFor(first.point, first.t), end = NodeFor(last.point, last.t);
  std::vector<Node> allNodes = NodesBetween(start, end);
  const double tolerance = std::min(kFarthestOff, kLargestPartOff * LengthOfChords());
  CutStart(start, end.t);
  CutEnd(end);
  if (!StaysNear(allNodes, tolerance)) m_nodes = std::move(allNodes);
  for (Node& node : m_nodes) node.t -= start.t;
  SetClosed(false);
  FitRangeToNodes();
  return true;
}

double CDtk2d_NodeCurve::LengthOfChords() const {
  double length = 0;
  for (size_t k = 1; k < m_nodes.size(); ++k)
    length += Distance(m_nodes[k - 1].point, m_nodes[k].point);
  return length;
}

// With these two, and without those that are as good as one of them. A part of one span gets a node
// in its middle.
std::vector<CDtk2d_NodeCurve::Node> CDtk2d_NodeCurve::NodesBetween(const Node& start,
                                                                   const Node& end) const {
  const auto marginAt = [&](double t) {
    const auto span = static_cast<size_t>(std::min(FindSpan(t), GetPointCount() - 2));
    return kNearNode * (m_nodes[span + 1].t - m_nodes[span].t);
  };
  const double from = start.t + marginAt(start.t), to = end.t - marginAt(end.t);
  std::vector<Node> nodes{start};
  for (const Node& node : m_nodes) {
    if (from < node.t && node.t < to) nodes.push_back(node);
  }
  if (nodes.size() == 1) {
    const double middle = (start.t + end.t) / 2;
    nodes.push_back(NodeFor(PointAt(middle), middle));
  }
  nodes.push_back(end);
  return nodes;
}

// Whether the curve still passes the nodes that a cut has replaced.
bool CDtk2d_NodeCurve::StaysNear(std::span<const Node> nodes, double tolerance) const {
  if (nodes.size() <= m_nodes.size()) return true;
  return std::ranges::all_of(nodes, [&](const Node& node) {
    CDtk2d_CurvePoint at;
    const int span = std::min(FindSpan(node.t), GetPointCount() - 2);
    const double u = ShareOfSpan(node.t, span);
    EvaluateSpan(at, span, u, u);
    return std::abs(at.D1.Normalized().CrossProduct(node.point - at.P)) <= tolerance;
  });
}

// More nodes

// The index of an inner node that is near enough to be moved, of any node that lies there already,
// or of a new one.
size_t CDtk2d_NodeCurve::MakeRoomFor(const Node& node) {
  const int span = FindSpan(node.t);
  const double u = ShareOfSpan(node.t, span);
  const auto before = static_cast<size_t>(span), after = before + 1;
  const auto liesAt = [&](size_t k) { return Distance(m_nodes[k].point, node.point) < kTolerance; };
  if ((span > 0 && u < kNearNode) || liesAt(before)) return before;
  if ((u > 1 - kNearNode && after + 1 < m_nodes.size()) || liesAt(after)) return after;
  m_nodes.insert(m_nodes.begin() + span + 1, node);
  return after;
}

double CDtk2d_NodeCurve::InsertPoint(const Dtk_2dpnt& point, const Dtk_2ddir& tangent,
                                     double hint) {
  const auto isInside = [&](double t) {
    return m_start + kTolerance <= t && t <= m_end - kTolerance;
  };
  Node node = NodeFor(point, ParamOfPoint(point));
  if (HasTangents() && !HasOffset() && tangent.Norm() > 0) node.tangent = tangent.Normalized();

  size_t k = node.t < m_start + kTolerance ? 0 : m_nodes.size() - 1;
  if (isInside(node.t)) {
    if (isInside(hint)) node.t = hint;
    k = MakeRoomFor(node);
    m_numbered = false;
  }
  if (k == 0 || k + 1 == m_nodes.size()) node.t = m_nodes[k].t;
  m_nodes[k] = node;
  FitRangeToNodes();
  return node.t;
}

void CDtk2d_NodeCurve::SetEndPointAndTangent(const Dtk_2dpnt& point, const Dtk_2ddir& direction,
                                             bool atStart) {
  Node& end = atStart ? m_nodes.front() : m_nodes.back();
  Node& neighbour = m_nodes[atStart ? 1 : m_nodes.size() - 2];
  const Dtk_2ddir chord = neighbour.point - point;
  const double along = chord.DotProduct(direction);
  const Dtk_2ddir inwards = (std::abs(along) < kTolerance ? chord.Norm() : along) * direction;
  end.point = point;
  neighbour.point = point + inwards;
  end.tangent = (atStart ? 1 : -1) * end.tangent.Norm() * inwards.Normalized();
}

// Joining

std::unique_ptr<CDtk2d_Curve> CDtk2d_NodeCurve::Merged(std::span<const Node> next,
                                                       bool nextIsNumbered) const {
  constexpr double kUnevenChords = 10;  // at a higher ratio the joint is left out
  const Node& joint = m_nodes.back();
  const double before = Distance(GetPoint(GetPointCount() - 2), joint.point);
  const double after = Distance(next[0].point, next[1].point);

  std::vector<Node> nodes = m_nodes;
  if (before * kUnevenChords < after || before > kUnevenChords * after) nodes.pop_back();
  for (const Node& node : next.subspan(1)) {
    nodes.push_back(
        {node.point.Moved(next[0].point, joint.point), node.t - next[0].t + joint.t, node.tangent});
  }
  auto merged = MakeOfNodes(nodes, !m_numbered || !nextIsNumbered);
  if (!merged) return nullptr;
  if (HasOffset()) merged->Offset(m_offset);
  merged->SetPeriods(m_periods);
  return merged;
}

// Nodes round a corner off, which shows in the spans beside the joint.
std::unique_ptr<CDtk2d_Curve> CDtk2d_NodeCurve::Join(const CDtk2d_Curve& next) const {
  constexpr double kShortLine = 5;  // in lengths of the last chord
  std::unique_ptr<CDtk2d_Curve> merged;
  Dtk_Range firstOfNext = next.Range();
  const double lastChord = Distance(GetPoint(GetPointCount() - 2), m_nodes.back().point);
  if (next.Kind() == Kind() && std::abs(m_offset - next.OffsetDistance()) <= kTolerance) {
    const auto& curve = static_cast<const CDtk2d_NodeCurve&>(next);
    merged = Merged(curve.m_nodes, curve.m_numbered);
    firstOfNext.end = curve.m_nodes[1].t;
  } else if (next.Kind() == CDtk2d_Kind::kLine && !HasOffset() &&
             next.GetLength(cdtk::kCoarseTolerance) <= kShortLine * lastChord) {
    const Dtk_2ddir tangent = HasTangents() ? next.TangentAt(next.Start()) : Dtk_2ddir();
    const Node chord[] = {{next.StartPoint(), 0, tangent}, {next.EndPoint(), 1, tangent}};
    merged = Merged(chord, true);
  }
  if (merged && Passes(*merged, *this, {m_nodes[m_nodes.size() - 2].t, m_end}, {}) &&
      Passes(*merged, next, firstOfNext, EndPoint() - next.StartPoint()))
    return merged;
  return JoinGeneric(*this, next, false, cdtk::kCoarseTolerance);
}
