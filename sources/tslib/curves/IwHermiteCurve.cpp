#include "sources/tslib/curves/IwHermiteCurve.h"

#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

IwVector3d Flat(const IwVector2d& v) { return {v.x, v.y, 0}; }

}  // namespace

IwHermiteCurve::IwHermiteCurve(IwContext* context, const IwCurveSample& start,
                               const IwCurveSample& end, std::uint32_t dimension)
    : IwCurve(context, dimension),
      m_start(start),
      m_end(end),
      m_quadratic(3 * (end.point - start.point) - 2 * start.derivative - end.derivative),
      m_cubic(2 * (start.point - end.point) + start.derivative + end.derivative) {}

IwHermiteCurve::IwHermiteCurve(IwContext* context, const IwVector2d& start,
                               const IwVector2d& startTangent, const IwVector2d& end,
                               const IwVector2d& endTangent, std::uint32_t dimension)
    : IwHermiteCurve(context, {Flat(start), Flat(startTangent)}, {Flat(end), Flat(endTangent)},
                     dimension) {}

IwHermiteCurve IwHermiteCurve::OverSpan(const IwCurveSample& start, const IwCurveSample& end,
                                        double length) {
  return {nullptr, {start.point, length * start.derivative}, {end.point, length * end.derivative}};
}

std::array<IwVector3d, 4> IwHermiteCurve::GetBezierPoints() const {
  return {m_start.point, m_start.point + m_start.derivative / 3, m_end.point - m_end.derivative / 3,
          m_end.point};
}

double IwHermiteCurve::GetDeviationBound() const {
  const auto [a, b, c, d] = GetBezierPoints();
  if ((d - a).IsZero()) return a.DistanceTo(b) + b.DistanceTo(c) + c.DistanceTo(d);
  return std::max(IwPointSegmentDistance({a, d}, b)->distance,
                  IwPointSegmentDistance({a, d}, c)->distance);
}

IwResult<IwVector3d> IwHermiteCurve::EvaluatePoint(double t) const {
  return {kSuccess, m_start.point + t * (m_start.derivative + t * (m_quadratic + t * m_cubic))};
}

IwStatus IwHermiteCurve::Evaluate(double t, IwSide, std::span<IwVector3d> out) const {
  const std::array values{*EvaluatePoint(t),
                          m_start.derivative + t * (2 * m_quadratic + 3 * t * m_cubic),
                          2 * m_quadratic + 6 * t * m_cubic, 6 * m_cubic};
  for (size_t k = 0; k < out.size(); ++k) out[k] = k < values.size() ? values[k] : IwVector3d{};
  return kSuccess;
}

IwResult<IwCurveBoxes> IwHermiteCurve::CalculateBoundingBox(IwExtent1d, IwBoxKinds kinds) const {
  return {kSuccess, IwBoxesOfPoints(GetBezierPoints(), m_start.derivative, kinds)};
}

void IwHermiteCurve::Dump() const { IwDumpLine("IwHermiteCurve Dump\n"); }
