#include "cdtk/curves2d/CDtk2d_Polygon.h"

#include <algorithm>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"

using cdtk::kTolerance;

namespace {

// The parabola over a chord is its start + u * chord + (u * u - u) * bend. This is the bend of the
// one that runs, by chord length, through a neighbour of either end as well; `outwards` leads from
// that end to the neighbour, and `inwards` to the other end. None for a neighbour on the end.
std::optional<Dtk_2ddir> BendThrough(const Dtk_2ddir& outwards, const Dtk_2ddir& inwards) {
  const double outer = outwards.Norm(), inner = inwards.Norm();
  if (outer < kTolerance) return std::nullopt;
  return inner / (outer + inner) * (inner / outer * outwards + inwards);
}

}  // namespace

std::unique_ptr<CDtk2d_Polygon> CDtk2d_Polygon::Through(std::span<const Node> nodes,
                                                        bool keepParams) {
  const std::vector<Node> distinct = Distinct(nodes);
  if (distinct.empty()) return nullptr;
  CDtk2d_Polygon polygon;
  polygon.SetNodes(distinct);
  if (keepParams) {
    polygon.m_nodes = distinct;
    polygon.m_numbered = false;
    polygon.FitRangeToNodes();
  }
  return std::make_unique<CDtk2d_Polygon>(std::move(polygon));
}

std::unique_ptr<CDtk2d_Polygon> CDtk2d_Polygon::Make(std::span<const Dtk_2dpnt> points) {
  return Through(NodesAt(points), false);
}

std::unique_ptr<CDtk2d_Polygon> CDtk2d_Polygon::MakeChord(const CDtk2d_Curve& curve) {
  auto chord = curve.IsBounded() ? Make(std::array{curve.StartPoint(), curve.EndPoint()}) : nullptr;
  if (chord) chord->SetPeriods(curve.Periods());
  return chord;
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Polygon::MakeOfNodes(std::span<const Node> nodes,
                                                          bool keepParams) const {
  return Through(nodes, keepParams);
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Polygon::Clone() const {
  return std::make_unique<CDtk2d_Polygon>(*this);
}

void CDtk2d_Polygon::Restrict(double t1, const Dtk_2dpnt& first, double t2, const Dtk_2dpnt& last) {
  Cut({first, t1}, {last, t2}, kTolerance);
}

// The bend goes over from that of the parabola through the node before the span to that of the one
// through the node after it.
std::array<Dtk_2ddir, 4> CDtk2d_Polygon::GetSpanCoefficients(int span) const {
  const Dtk_2dpnt &from = GetPoint(span), &to = GetPoint(span + 1);
  const auto backward = BendThrough(GetPoint(span - 1) - from, to - from);
  const auto forward = BendThrough(GetPoint(span + 2) - to, from - to);
  const Dtk_2ddir atStart = backward.value_or(forward.value_or(Dtk_2ddir()));
  const Dtk_2ddir atEnd = forward.value_or(atStart);
  return {Dtk_2ddir(from), (to - from) - atStart, 2 * atStart - atEnd, atEnd - atStart};
}

bool CDtk2d_Polygon::EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int, Beyond) const {
  const int span = std::min(FindSpan(t), GetPointCount() - 2);
  const double u = std::min(ShareOfSpan(t, span), 1.0);
  at.t = t;
  EvaluateSpan(at, span, u, u);
  if (u < kTolerance) at.P = GetPoint(span);
  if (u == 1) at.P = GetPoint(span + 1);
  if (t < m_start || t > m_end) at.D2 = at.D3 = {};
  return true;
}

bool CDtk2d_Polygon::Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond) const {
  return CDtk2d_Curve::Evaluate(at, std::clamp(t, m_start, m_end), order, beyond);
}

double CDtk2d_Polygon::ApproxParamOfPoint(const Dtk_2dpnt& point) const {
  return ParamOnChords(point, m_periods);
}

std::unique_ptr<CDtk3d_Curve> CDtk2d_Polygon::Make3d() const {
  std::vector<Dtk_pnt> poles;
  for (const Node& node : m_nodes) poles.push_back(cdtk::InSpace(node.point));
  auto polyline = CDtk3d_CNurbs::Make({.order = 2, .poles = poles});
  if (polyline && HasOffset()) polyline->Offset(m_offset, {0, 0, 1});
  return polyline;
}
