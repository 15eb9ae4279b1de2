#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"

#include <algorithm>
#include <tuple>

#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/intersect/plane/Routines.h"

namespace {

using namespace cdtk::in_plane;
using enum CDtk2d_Kind;

const CDtk2d_Conic* AsConic(const CDtk2d_Curve& curve) {
  const CDtk2d_Kind kind = curve.Kind();
  const bool isOval = kind == kEllipse || kind == kHyperbola || kind == kParabola;
  const bool isConic = kind == kCircle || (isOval && !curve.HasOffset());
  return isConic ? static_cast<const CDtk2d_Conic*>(&curve) : nullptr;
}

// The kind of `low` isn't the higher one. None for a pair without a closed form.
std::optional<Outcome> IntersectInClosedForm(const CurvePair& pair, const CDtk2d_Curve& low,
                                             const CDtk2d_Curve& high) {
  const CDtk2d_Conic *first = AsConic(low), *second = AsConic(high);
  if (const auto* line = low.As<CDtk2d_Line>()) {
    if (const auto* other = high.As<CDtk2d_Line>()) return IntersectLineLine(pair, *line, *other);
    if (const auto* circle = high.As<CDtk2d_Circle>())
      return IntersectLineCircle(pair, *line, *circle);
    if (second) return IntersectLineConic(pair, *line, *second);
  }
  if (!first || !second) return std::nullopt;
  if (const auto* circle = high.As<CDtk2d_Circle>())
    return IntersectCircleCircle(pair, *low.As<CDtk2d_Circle>(), *circle);
  if (high.Kind() != kEllipse) return IntersectWithOpenConic(pair, *first, *second);
  if (low.Kind() == kEllipse) return IntersectEllipseEllipse(pair, *first, *second);
  return std::nullopt;
}

Outcome Compute(const CurvePair& pair) {
  const CDtk2d_Curve &low = pair.LowerKind(), &high = pair.HigherKind();
  if (const auto* polygon = high.As<CDtk2d_Polygon>(); polygon && !high.HasOffset()) {
    if (const auto* line = low.As<CDtk2d_Line>())
      return IntersectLinePolygon(pair, *line, *polygon);
    if (const auto* circle = low.As<CDtk2d_Circle>())
      return IntersectPolygonCircle(pair, *circle, *polygon);
  }
  std::optional<Outcome> outcome = IntersectInClosedForm(pair, low, high);
  if (!outcome) return IntersectGeneral(pair);
  pair.PutInCallersOrder(outcome->hits);
  return *outcome;
}

// Only the first end that the curve has is looked at.
uint32_t PlaceOfLocalResult(const CurvePair& pair, const CDtk2d_Curve& curve,
                            const Dtk_2dpnt& point) {
  const bool hasStart = curve.Start() > -kUnbounded;
  if (!hasStart && curve.End() >= kUnbounded) return kInside1;
  const Dtk_2dpnt end = hasStart ? curve.StartPoint() : curve.EndPoint();
  if (pair.Distance(point, end) >= pair.tolerance) return 0;
  return hasStart ? kStart1 : kEnd1;
}

}  // namespace

CDtkIntCv2d_Result CDtkIntCv2d_Result::Swapped() const {
  return {point, t2, t1, OnOtherCurve(flags) | (flags & kOverlap)};
}

CDtkIntCv2d_CurveCurve::CDtkIntCv2d_CurveCurve(const CDtk2d_Curve& curve1,
                                               const CDtk2d_Curve& curve2, double tolerance,
                                               const CDtk3d_Surf* surface)
    : m_outcome(Compute({curve1, curve2, tolerance, surface})) {}

CDtkIntCv2d_CurveCurve::CDtkIntCv2d_CurveCurve(const CDtk2d_Curve& curve1, double start1,
                                               const CDtk2d_Curve& curve2, double start2,
                                               double tolerance, const CDtk3d_Surf* surface) {
  const CurvePair pair{curve1, curve2, tolerance, surface};
  const Approach reached = pair.NewtonPair(start1, start2);
  m_outcome.residual = reached.distance;
  if (!(reached.distance < tolerance)) return;
  const uint32_t flags = PlaceOfLocalResult(pair, curve1, reached.P1) |
                         OnOtherCurve(PlaceOfLocalResult(pair, curve2, reached.P1));
  m_outcome.hits = {{reached.P1, reached.t1, reached.t2, flags}};
  m_outcome.status = CDtkIntCv_Status::kDone;
}

void CDtkIntCv2d_CurveCurve::SortResults() {
  std::ranges::stable_sort(m_outcome.hits, [](const Hit& a, const Hit& b) {
    return std::tie(a.t1, b.flags) < std::tie(b.t1, a.flags);
  });
}
