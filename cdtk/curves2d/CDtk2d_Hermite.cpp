#include "cdtk/curves2d/CDtk2d_Hermite.h"

#include <algorithm>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"

using cdtk::kTolerance;

// Making

void CDtk2d_Hermite::CompleteTangents(std::span<Node> nodes) {
  for (size_t k = 0; k < nodes.size(); ++k) {
    if (nodes[k].tangent.Normalize() >= kTolerance) continue;
    const Node &before = nodes[k > 0 ? k - 1 : 0],
               &after = nodes[std::min(k + 1, nodes.size() - 1)];
    nodes[k].tangent = (after.point - before.point).Normalized();
  }
}

void CDtk2d_Hermite::CloseSeam(const Dtk_2ddir& atStart, const Dtk_2ddir& atEnd) {
  constexpr double kSmoothSeam = 0.05;  // the sine of the angle between the end tangents
  Node &first = m_nodes.front(), &last = m_nodes.back();
  last.point = first.point;
  first.tangent = atStart.Normalized();
  last.tangent = atEnd.Normalized();
  m_periodic = cdtk::CrossNorm(first.tangent, last.tangent) < kSmoothSeam &&
               first.tangent.DotProduct(last.tangent) > 0;
  if (m_periodic) first.tangent = last.tangent = (atStart + atEnd).Normalized();
}

std::unique_ptr<CDtk2d_Hermite> CDtk2d_Hermite::Through(std::span<const Node> nodes) {
  const std::vector<Node> given = Distinct(nodes);
  if (given.empty()) return nullptr;
  CDtk2d_Hermite curve;
  curve.SetNodes(given);
  CompleteTangents(curve.m_nodes);
  if (curve.m_closed) curve.CloseSeam(given.front().tangent, given.back().tangent);
  curve.ComputeParameters();
  return std::make_unique<CDtk2d_Hermite>(std::move(curve));
}

std::unique_ptr<CDtk2d_Hermite> CDtk2d_Hermite::Make(std::span<const Dtk_2dpnt> points,
                                                     std::span<const Dtk_2ddir> tangents) {
  if (tangents.size() < points.size()) return nullptr;
  std::vector<Node> nodes = NodesAt(points);
  for (size_t k = 0; k < nodes.size(); ++k) nodes[k].tangent = tangents[k];
  return Through(nodes);
}

std::unique_ptr<CDtk2d_Hermite> CDtk2d_Hermite::Resample(const CDtk2d_Curve& curve) {
  constexpr int kSamples = 50;
  std::vector<Node> nodes =
      Distinct(NodesAt(curve.SamplePoints(curve.Start(), curve.End(), kSamples)));
  CompleteTangents(nodes);
  auto resampled = Through(nodes);
  if (resampled) resampled->SetPeriods(curve.Periods());
  return resampled;
}

std::unique_ptr<CDtk2d_Hermite> CDtk2d_Hermite::MakeChord(const CDtk2d_Curve& curve) {
  if (!curve.IsBounded()) return nullptr;
  auto chord = Through(NodesAt(std::array{curve.StartPoint(), curve.EndPoint()}));
  if (chord) chord->SetPeriods(curve.Periods());
  return chord;
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Hermite::MakeOfNodes(std::span<const Node> nodes, bool) const {
  return Through(nodes);
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Hermite::Clone() const {
  return std::make_unique<CDtk2d_Hermite>(*this);
}

// Parameters

void CDtk2d_Hermite::ComputeParameters() {
  m_nodes[0].t = 0;
  for (size_t k = 1; k < m_nodes.size(); ++k)
    m_nodes[k].t = m_nodes[k - 1].t + cdtk::Distance(m_nodes[k - 1].point, m_nodes[k].point);
  const double spans = GetPointCount() - 1, meanChord = m_nodes.back().t / spans;
  if (meanChord > 0) {
    for (Node& node : m_nodes) node.t /= meanChord;
    m_nodes.back().t = spans;
  } else {
    NumberNodes();
  }
  m_numbered = false;
  FitRangeToNodes();
}

void CDtk2d_Hermite::ScaleAxes(double sx, double sy) {
  CDtk2d_NodeCurve::ScaleAxes(sx, sy);
  ComputeParameters();
}

void CDtk2d_Hermite::Restrict(double t1, const Dtk_2dpnt& first, double t2, const Dtk_2dpnt& last) {
  constexpr double kShortestCut = 1e-5;
  if (Cut({first, t1}, {last, t2}, kShortestCut)) ComputeParameters();
}

// Spans

std::array<Dtk_2ddir, 4> CDtk2d_Hermite::GetSpanCoefficients(int span) const {
  const Node &from = GetNode(span), &to = GetNode(span + 1);
  const Dtk_2ddir chord = to.point - from.point;
  const Dtk_2ddir leaving = chord.Norm() * from.tangent, arriving = chord.Norm() * to.tangent;
  return {Dtk_2ddir(from.point), leaving, 3 * chord - 2 * leaving - arriving,
          leaving + arriving - 2 * chord};
}

std::array<Dtk_2dpnt, 4> CDtk2d_Hermite::GetSpanBezier(int span) const {
  const Node &from = GetNode(span), &to = GetNode(span + 1);
  const Dtk_2ddir chord = to.point - from.point;
  const auto leg = [&](const Dtk_2ddir& tangent) {
    constexpr double kNoLeg = 1e-8, kLegAcrossChord = 0.1;
    const double length = std::abs(chord.DotProduct(tangent)) / 3;
    return (length < kNoLeg ? kLegAcrossChord * chord.Norm() : length) * tangent;
  };
  return {from.point, from.point + leg(from.tangent), to.point - leg(to.tangent), to.point};
}

// Evaluation

bool CDtk2d_Hermite::EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int, Beyond) const {
  const int span = std::min(FindSpan(t), GetPointCount() - 2);
  const double u = ShareOfSpan(t, span);
  at.t = t;
  EvaluateSpan(at, span, u, u < kTolerance ? 0 : u > 1 - kTolerance ? 1 : u);
  return true;
}

bool CDtk2d_Hermite::Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond) const {
  constexpr double kPastEnds = 0.01, kOverSeam = 0.1;  // as parts of the range
  const double reach = (m_closed ? kOverSeam : kPastEnds) * Range().Length();
  const bool outside = t < m_start || t > m_end;
  t = std::clamp(t, m_start - reach, m_end + reach);
  if (outside && m_closed) t += t < m_start ? Range().Length() : -Range().Length();
  const bool evaluated = CDtk2d_Curve::Evaluate(at, t, order, beyond);
  if (outside && !m_closed) at.D2 = at.D3 = {};
  return evaluated;
}

double CDtk2d_Hermite::ApproxParamOfPoint(const Dtk_2dpnt& point) const {
  if (m_periods.IsNull(kTolerance)) return ParamOnChords(point, {});
  const CDtk2d_Box box = ComputeBoundingBox();
  const bool isNear = box.ContainsPoint(point, kTolerance);
  return ParamOnChords(isNear ? point : point.FoldNearPoint(box.Center(), m_periods, 0.5), {});
}

std::unique_ptr<CDtk3d_Curve> CDtk2d_Hermite::Make3d() const {
  const auto nurbs = CDtk2d_CNurbs::FromCurve(*this);
  return nurbs ? nurbs->Make3d() : nullptr;
}
