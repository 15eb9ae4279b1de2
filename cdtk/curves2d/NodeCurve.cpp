/*
 * Runs curves that are held as an ordered list of nodes, each with a point, a tangent and a
 * parameter. A derived curve supplies the cubic of each span and a first guess for projections;
 * lookup, evaluation, box and area are built on these. A parameter is turned into a span, then
 * into a share of that span, and then put into the cubic. While m_numbered is set, node k has the
 * parameter k and lookup needs no search, so whoever gives nodes other parameters must clear it
 * and fit the range again.
 */
#include "cdtk/curves2d/NodeCurve.h"

#include <algorithm>

#include "cdtk/base/CDtkTools_BrepFile.h"

using cdtk::Distance;
using cdtk::kTolerance;

// The nodes

std::vector<CDtk2d_NodeCurve::Node> CDtk2d_NodeCurve::NodesAt(std::span<const Dtk_2dpnt> points) {
  std::vector<Node> nodes;
  for (const Dtk_2dpnt& point : points) nodes.push_back({point});
  return nodes;
}

std::vector<CDtk2d_NodeCurve::Node> CDtk2d_NodeCurve::Distinct(std::span<const Node> nodes) {
  std::vector<Node> kept;
  for (const Node& node : nodes) {
    // One sum catches a NaN or infinity in any coordinate, and a single bad node empties the whole
    // result.
    if (!std::isfinite(node.point.SquareNorm() + node.tangent.SquareNorm())) return {};
    // The comparison is with the last node kept, not the last one seen, so small steps add up: at
    // 0, 0.6 and 1.2 tolerances the second is dropped and the third stays. A closing point equal
    // to the first stays too, unless it follows it directly.
    if (kept.empty() || Distance(kept.back().point, node.point) > kTolerance) kept.push_back(node);
  }
  if (kept.size() < 2) kept.clear();
  return kept;
}

// The list must not be empty, as its first and last nodes are read at once.
void CDtk2d_NodeCurve::SetNodes(std::vector<Node> nodes) {
  m_nodes = std::move(nodes);
  m_closed = EndsMeet();
  NumberNodes();
}

void CDtk2d_NodeCurve::NumberNodes() {
  for (size_t k = 0; k < m_nodes.size(); ++k) m_nodes[k].t = static_cast<double>(k);
  m_numbered = true;
  FitRangeToNodes();
}

void CDtk2d_NodeCurve::FitRangeToNodes() {
  StoreRange({m_nodes.front().t, m_nodes.back().t});
  // Five numbered nodes give the range [0, 4], four samples and, if periodic, a period of 4.
  m_period = m_periodic ? m_end - m_start : 0;
  m_sampleCount = GetPointCount() - 1;
}

bool CDtk2d_NodeCurve::EndsMeet() const {
  return Distance(m_nodes.front().point, m_nodes.back().point) < kTolerance;
}

void CDtk2d_NodeCurve::SetClosed(bool closed) {
  m_closed = closed;
  if (closed) return;
  // A curve cannot be periodic while open. Closing it again does not bring the period back.
  m_periodic = false;
  m_period = 0;
}

const Dtk_2dpnt& CDtk2d_NodeCurve::GetPoint(int index) const {
  // An index past either end gives the end point itself. The polygon relies on this: a neighbour
  // that coincides with the end of a span counts as none.
  return m_nodes[static_cast<size_t>(std::clamp(index, 0, GetPointCount() - 1))].point;
}

void CDtk2d_NodeCurve::SetPoint(const Dtk_2dpnt& point, int index) {
  const int last = GetPointCount() - 1;
  if (index < 0 || index > last) return;
  m_nodes[static_cast<size_t>(index)].point = point;
  // Only a moved end can open or close the curve, and two nodes are left out because they make a
  // mere segment.
  if (last > 1 && (index == 0 || index == last))
    SetClosed(GetPoint(last).IsEqual(GetPoint(0), kTolerance));
}

// Comparing and writing

bool CDtk2d_NodeCurve::HasSameNodes(const CDtk2d_NodeCurve& other, double tolerance) const {
  // Points may differ by whole periods, tangents may not. Parameters are compared only by whether
  // they are plain numbers.
  return m_numbered == other.m_numbered &&
         std::ranges::equal(m_nodes, other.m_nodes, [&](const Node& a, const Node& b) {
           return a.point.IsEqualPeriodic(b.point, m_periods, tolerance) &&
                  a.tangent.IsEqual(b.tangent, tolerance);
         });
}

bool CDtk2d_NodeCurve::IsEqual(const CDtk2d_Abs& other, double tolerance) const {
  // This must precede the cast below, which takes the other object for a node curve unchecked.
  if (!CDtk2d_Curve::IsEqual(other, tolerance)) return false;
  const auto& curve = static_cast<const CDtk2d_NodeCurve&>(other);
  return HasSameNodes(curve, tolerance) &&
         std::ranges::equal(m_nodes, curve.m_nodes, [&](const Node& a, const Node& b) {
           return std::abs(a.t - b.t) <= tolerance;
         });
}

bool CDtk2d_NodeCurve::IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const {
  return other.Kind() == Kind() && std::abs(m_offset - other.OffsetDistance()) <= tolerance &&
         HasSameNodes(static_cast<const CDtk2d_NodeCurve&>(other), tolerance);
}

void CDtk2d_NodeCurve::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk2d_Curve::Write(file, owners);
  // The second number is 1 when the nodes have parameters of their own.
  file.WriteInt2(GetPointCount(), m_numbered ? 0 : 1);
  for (const Node& node : m_nodes) {
    file.WritePnt2d(node.point);
    file.WriteDouble(node.t);
    // The record's length depends on this, so a reader must know whether the kind has tangents.
    if (HasTangents()) file.WriteDir2d(node.tangent);
  }
}

// Moves

void CDtk2d_NodeCurve::MapNodes(const Dtk_2dpnt& centre, const CDtk2d_Matrix& matrix) {
  for (Node& node : m_nodes) {
    node.point = node.point.TransformAbout(centre, matrix);
    // Tangents are pure directions: the centre does not matter to them, and scaling must not
    // change their length.
    node.tangent = node.tangent.Transformed(matrix).Normalized();
  }
}

void CDtk2d_NodeCurve::Scale(const Dtk_2dpnt& centre, double factor) {
  MapNodes(centre, CDtk2d_Matrix::Scalar(factor));
  ScaleOffsetAndPeriods(factor);
}

void CDtk2d_NodeCurve::Translate(const Dtk_2ddir& vector) {
  for (Node& node : m_nodes) node.point += vector;
}

void CDtk2d_NodeCurve::Rotate(const Dtk_2dpnt& centre, double angle) {
  MapNodes(centre, CDtk2d_Matrix::Rotation(angle));
}

void CDtk2d_NodeCurve::Transform(const CDtk2d_Matrix& matrix) {
  MapNodes({}, matrix);
  TransformOffsetAndPeriods(matrix);
}

void CDtk2d_NodeCurve::ScaleAxes(double sx, double sy) {
  MapNodes({}, {Dtk_2ddir(sx, 0), Dtk_2ddir(0, sy)});
  ScaleOffsetAndPeriods(sx, sy);
}

void CDtk2d_NodeCurve::Reverse() {
  std::ranges::reverse(m_nodes);
  for (Node& node : m_nodes) {
    // Mirroring within the range makes the parameters rise again after the swap: 0, 1, 4 become 0,
    // 3, 4. Plain numbers stay plain numbers.
    node.t = m_start + m_end - node.t;
    node.tangent.Reverse();
  }
  m_offset = -m_offset;
}

// Evaluation

int CDtk2d_NodeCurve::FindSpan(double t) const {
  // The fraction is cut off, so 2.7 lies in span 2. The end of the range gives the last node,
  // where no span starts, and callers have to step back by one.
  if (m_numbered) return t > 0 ? static_cast<int>(std::min(t, m_end)) : 0;
  // A parameter on an inner node belongs to the span before it: with nodes at 0, 1, 4, both 0.5
  // and 1 give span 0, and 2 gives span 1.
  const auto next = std::ranges::lower_bound(m_nodes, t - kTolerance, {}, &Node::t);
  return std::max(static_cast<int>(next - m_nodes.begin()) - 1, 0);
}

double CDtk2d_NodeCurve::ShareOfSpan(double t, int span) const {
  const auto nodes = Nodes().subspan(static_cast<size_t>(span));
  // The share is not clamped, so it leaves [0, 1] for a parameter outside the span. Between nodes
  // at 1 and 4, t = 2 gives 1/3.
  return nodes.size() > 1 && nodes[1].t > nodes[0].t ? (t - nodes[0].t) / (nodes[1].t - nodes[0].t)
                                                     : 0;
}

void CDtk2d_NodeCurve::EvaluateSpan(CDtk2d_CurvePoint& at, int span, double u,
                                    double uOfDerivatives) const {
  const auto [c0, c1, c2, c3] = GetSpanCoefficients(span);
  const auto nodes = Nodes().subspan(static_cast<size_t>(span));
  // The cubic runs over u from 0 to 1, so each derivative by t takes one more factor of this rate:
  // for a span 2 long, 0.5, 0.25 and 0.125. The span must have a node after it.
  const double rate = nodes[1].t > nodes[0].t ? 1 / (nodes[1].t - nodes[0].t) : 0;
  const double w = uOfDerivatives;
  // The point and its derivatives may be taken at different shares, which lets a caller hold one
  // of them at an end.
  at.P = c0 + u * (c1 + u * (c2 + u * c3));
  at.D1 = rate * (c1 + w * (2 * c2 + 3 * w * c3));
  at.D2 = rate * rate * (2 * c2 + 6 * w * c3);
  at.D3 = rate * rate * rate * 6 * c3;
}

// Size

CDtk2d_Box CDtk2d_NodeCurve::ComputeBoundingBox() const {
  CDtk2d_Box box;
  box.AddPoint(GetPoint(0));
  for (int span = 0; span + 1 < GetPointCount(); ++span) {  // each lies within its Bezier points
    const auto c = GetSpanCoefficients(span);
    // The inner Bezier points follow from the power form: a straight span from 0 to 3 has c0 = 0
    // and c1 = 3, which gives 1 and 2.
    box.AddPoint(c[0] + c[1] / 3);
    box.AddPoint(c[0] + (2 * c[1] + c[2]) / 3);
    box.AddPoint(GetPoint(span + 1));
  }
  if (HasOffset()) box.Enlarge(std::abs(m_offset));
  return box;
}

double CDtk2d_NodeCurve::AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const {
  const int chords = GetPointCount() - 1;
  const auto corner = [&](int k) {
    // Nodes do not lie on an offset curve, so that one is sampled at even steps, with as many
    // chords as there are spans.
    return HasOffset() ? PointAt(std::lerp(m_start, m_end, 1.0 * k / chords)) : GetPoint(k);
  };
  double area = 0;
  for (int k = 0; k < chords; ++k)
    area += ChordAreaIntegral(corner(k), corner(k + 1), reference, axis);
  return area;
}

// Points onto the curve

double CDtk2d_NodeCurve::ParamOnChords(Dtk_2dpnt point, const Dtk_2ddir& periods) const {
  double nearest = m_start, smallest = kUnbounded;
  // A chord that meets the point ends the search; among equal distances the first chord wins.
  for (size_t k = 1; k < m_nodes.size() && smallest >= kTolerance; ++k) {
    const Node &from = m_nodes[k - 1], &to = m_nodes[k];
    const Dtk_2ddir chord = to.point - from.point;
    // The point is folded anew for each chord, as a long curve may cross several periods.
    point = point.FoldNearPoint(from.point + chord / 2, periods, 0.5);
    const double along = (point - from.point).DotProduct(chord);
    // A chord of no length gives along = 0 and is never divided by. From (0, 0) to (4, 0) with
    // parameters 1 and 2, the point (1, 3) has the share 4 / 16, so t = 1.25.
    const double share = along > 0 ? std::min(along / chord.SquareNorm(), 1.0) : 0;
    const double distance = Distance(point, from.point + share * chord);
    if (distance < smallest) {
      smallest = distance;
      nearest = std::lerp(from.t, to.t, share);
    }
  }
  return nearest;
}

double CDtk2d_NodeCurve::ParamOfPoint(const Dtk_2dpnt& point) const {
  const double estimate = ApproxParamOfPoint(point);
  const CDtk2d_Foot foot = ProjectPoint(point, estimate);
  // When the search fails, the estimate stands, so the caller gets a parameter either way.
  return foot.found ? foot.t : estimate;
}
