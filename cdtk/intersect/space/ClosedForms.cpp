#include "cdtk/intersect/space/ClosedForms.h"

#include <algorithm>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CDtk3d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"
#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"
#include "cdtk/intersect/CurveSearch.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

namespace cdtk::in_space {
namespace {

using Hit = CDtkIntCv_Result;
using Outcome = CDtkIntCv_CurveCurve::Outcome;
using Status = CDtkIntCv_Status;
using enum CDtk3d_Kind;

Outcome Found(std::vector<Hit> hits) { return {Status::kDone, std::move(hits), true}; }

// For the curves in the other order.
Outcome Swapped(Outcome outcome) {
  for (Hit& hit : outcome.hits) std::swap(hit.t1, hit.t2);
  for (Hit& hit : outcome.closest) std::swap(hit.t1, hit.t2);
  std::swap(outcome.closest[0], outcome.closest[1]);
  return outcome;
}

Dtk_Plane PlaneOf(const CDtk3d_Conic& conic) {
  return {conic.Position().origin, conic.Position().Z};
}

// --- In a common plane ---

// Up to these a line or a conic runs along the plane of a circle or an ellipse, and lies in it.
constexpr double kFlatSlope = 1e-5, kFlatHeight = 1e-4;

// The curve in the X and Y of a frame, with its parameters.
std::unique_ptr<CDtk2d_Curve> CarrierIn(const CDtk3d_Axis3& frame, const CDtk3d_Curve& curve) {
  const auto point = [&](const Dtk_pnt& p) -> Dtk_2dpnt { return InPlane(frame.ToLocal(p)); };
  const auto vector = [&](const Dtk_dir& v) {
    return Dtk_2ddir(v.DotProduct(frame.X), v.DotProduct(frame.Y));
  };
  if (const auto* line = curve.As<CDtk3d_Line>())
    return std::make_unique<CDtk2d_Line>(point(line->PointAt(0)), vector(line->Direction()));

  const auto& conic = static_cast<const CDtk3d_Conic&>(curve);
  const ConicShape& shape = conic.Shape();
  const Dtk_2dpnt origin = point(conic.Position().origin);
  const Dtk_2ddir x = vector(conic.Position().X), y = vector(conic.Position().Y);
  if (const auto* circle = curve.As<CDtk3d_Circle>())
    return std::make_unique<CDtk2d_Circle>(circle->GetEffectiveRadius(), origin, x, y);
  if (curve.Kind() == kEllipse)
    return std::make_unique<CDtk2d_Ellipse>(shape.b, shape.a, origin, x, y, shape.phase);
  if (curve.Kind() == kHyperbola)
    return std::make_unique<CDtk2d_Hyperbola>(shape.b, shape.a, origin, x, y);
  return std::make_unique<CDtk2d_Parabola>(shape.a, origin, x, y);
}

// Found, with or without hits. A curve without length has none. Along large curves even a flat
// slope may part them: then they only pass each other.
Outcome IntersectInPlane(const CDtk3d_Axis3& frame, const CDtk3d_Curve& a, const CDtk3d_Curve& b,
                         const Rules& rules, double toleranceInPlane = kTolerance) {
  const auto flatA = CarrierIn(frame, a), flatB = CarrierIn(frame, b);
  if (!rules.unbounded) {
    if (std::min(a.Range().Length(), b.Range().Length()) < kTolerance) return Found({});
    flatA->SetRange(a.Start(), a.End());
    flatB->SetRange(b.Start(), b.End());
  }
  const CDtkIntCv2d_CurveCurve common(*flatA, *flatB, toleranceInPlane);
  std::vector<Hit> hits;
  for (const CDtkIntCv2d_Result& hit : common.Results()) {
    if (Distance(a.PointAt(hit.t1), b.PointAt(hit.t2)) > rules.tolerance + kFlatHeight) continue;
    hits.push_back(
        {frame.FromLocal(InSpace(hit.point)), NextToRange(a, hit.t1), NextToRange(b, hit.t2)});
  }
  return Found(std::move(hits));
}

// --- A line against a line or a conic ---

Outcome IntersectLineLine(const CDtk3d_Line& a, const CDtk3d_Line& b, double tolerance) {
  const auto closest =
      CDtkTools_LineLineClosestPoints({a.PointAt(0), a.Direction()}, {b.PointAt(0), b.Direction()});
  if (closest.parallel) return {.status = Status::kParallel, .gap = closest.distance};

  const double t1 = a.FootParameter(closest.onFirst), t2 = b.FootParameter(closest.onSecond);
  Outcome outcome;
  if (closest.distance < tolerance)
    outcome = Found({{closest.onFirst.ScaleAbout(closest.onSecond, 0.5), t1, t2}});
  outcome.nearest = true;
  outcome.closest = {{{closest.onFirst, t1, t2}, {closest.onSecond, t1, t2}}};
  outcome.gap = closest.distance;
  return outcome;
}

Outcome IntersectThroughPlane(const CDtk3d_Line& line, const CDtk3d_Conic& conic,
                              const Rules& rules) {
  const Dtk_pnt point = line.PointAt(0).ProjectOnPlaneAlong(PlaneOf(conic), line.Direction()).point;
  const double foot = conic.ParamOfPoint(point);
  const double t = rules.unbounded ? foot : std::clamp(foot, conic.Start(), conic.End());
  const Dtk_pnt onConic = conic.PointAt(t);
  if (!(Distance(onConic, point) <= rules.tolerance)) return {};  // also beyond an end
  return Found({{conic.Kind() == kCircle ? onConic : point, line.ParamOfPoint(point), t}});
}

// Of a line along the circle's plane, unless its shadow cuts the circle. The circle's point comes
// first.
Outcome ClosestApproach(Status status, const CDtk3d_Line& line, const CDtk3d_Circle& circle,
                        const Rules& rules) {
  const Dtk_pnt shadow = line.PointAt(0).ProjectOnPlane(PlaneOf(circle)).point;
  const Dtk_pnt foot = circle.Centre().ProjectOnLine({shadow, line.Direction()});
  Dtk_dir outwards = foot - circle.Centre();
  const double radius = std::abs(circle.GetEffectiveRadius());
  if (outwards.Normalize() <= radius - kTolerance) return {status};

  const Dtk_pnt onCircle = circle.Centre() + radius * outwards;
  const double t1 = (foot - shadow).DotProduct(line.Direction()),
               t2 = circle.ParamOfPoint(onCircle);
  const auto holds = [](const CDtk3d_Curve& curve, double t) {
    return curve.Start() - kTolerance < t && t < curve.End() + kTolerance;
  };
  const bool counts = rules.unbounded || (holds(line, t1) && holds(circle, t2));
  return {status, {}, counts, counts, {{{onCircle, t1, t2}, {line.PointAt(t1), t1, t2}}}};
}

Outcome IntersectLineConic(const CDtk3d_Line& line, const CDtk3d_Conic& conic, const Rules& rules) {
  const bool isRound = conic.Kind() == kCircle || conic.Kind() == kEllipse;
  const CDtk3d_Axis3& frame = conic.Position();
  if (std::abs(line.Direction().DotProduct(frame.Z)) >= (isRound ? kFlatSlope : kTolerance))
    return IntersectThroughPlane(line, conic, rules);

  const auto* circle = conic.As<CDtk3d_Circle>();
  // Not where the line's parameters start, which may be far away.
  const Dtk_pnt besideConic = line.PointAt(line.FootParameter(frame.origin));
  if (std::abs(frame.ToLocal(besideConic).z) > (isRound ? kFlatHeight : kTolerance))
    return circle ? ClosestApproach(Status::kParallel, line, *circle, rules)
                  : Outcome{Status::kParallel};
  if (!circle) return IntersectInPlane(frame, line, conic, rules, rules.tolerance);
  const Outcome outcome = IntersectInPlane(frame, line, conic, rules);
  return outcome.hits.empty() ? ClosestApproach(Status::kNone, line, *circle, rules) : outcome;
}

// --- Two conics ---

// Both carriers are cut by the common line of their planes; the hits come in the order of the
// first's. The cuts are exact, or else a flat one would lie far from its place; the tolerance is
// for what lies between the two conics, and beyond their ends.
Outcome IntersectOnCommonLine(const CDtk3d_Conic& first, const CDtk3d_Conic& second,
                              const Rules& rules) {
  const auto axis = CDtkTools_PlanePlaneIntersection(PlaneOf(first), PlaneOf(second));
  if (!axis) return {};
  const CDtk3d_Line line(axis->point, axis->direction);
  const double onePoint = std::max(rules.tolerance, kTolerance);
  const auto cutsOf = [&](const CDtk3d_Conic& conic) {
    std::vector<Hit> cuts;
    for (const Hit& cut : IntersectLineConic(line, conic, {kTolerance, true}).hits) {
      const auto t = rules.unbounded ? std::optional(cut.t2) : WithinRange(conic, cut.t2, onePoint);
      if (t) cuts.push_back({cut.point, cut.t1, *t});
    }
    return cuts;
  };
  const std::vector<Hit> onFirst = cutsOf(first), onSecond = cutsOf(second);
  if (onSecond.empty()) return {};

  std::vector<Hit> hits;
  for (const Hit& h : onFirst) {
    const auto apart = [&](const Hit& k) { return std::abs(k.t1 - h.t1); };
    const Hit& nearest = *std::ranges::min_element(onSecond, {}, apart);
    const Dtk_pnt point = line.PointAt(h.t1);
    const auto isThere = [&](const Hit& hit) { return Distance(hit.point, point) < onePoint; };
    if (apart(nearest) < onePoint && std::ranges::none_of(hits, isThere))
      hits.push_back({point, h.t2, nearest.t2});
  }
  return hits.empty() ? Outcome{} : Found(std::move(hits));
}

// The kind of `low` isn't the higher one, and it is a circle only when both are.
Outcome IntersectConics(const CDtk3d_Conic& low, const CDtk3d_Conic& high, const Rules& rules) {
  const bool sameKind = low.Kind() == high.Kind();
  const double slope = CrossNorm(low.Position().Z, high.Position().Z);
  const Dtk_dir apart = high.Position().ToLocal(low.Position().origin);
  const bool isSloping = slope >= kTolerance;
  if (!isSloping && std::abs(apart.z) > kTolerance + slope * apart.Norm())
    return {Status::kParallel};

  // Frames that came with rounded numbers slope against each other in their common plane.
  if (slope < kFlatSlope) {
    const CDtk3d_Conic& reference = !sameKind && high.Kind() == kParabola ? low : high;
    Outcome outcome = IntersectInPlane(reference.Position(), low, high, rules);
    if (!isSloping || !outcome.hits.empty()) return outcome;
  }
  return sameKind ? IntersectOnCommonLine(low, high, rules)
                  : Swapped(IntersectOnCommonLine(high, low, rules));
}

Outcome IntersectCircleConic(const CDtk3d_Circle& circle, const CDtk3d_Conic& conic,
                             const Rules& rules) {
  const double radius = circle.GetEffectiveRadius();
  CDtk3d_Ellipse ellipse(radius, radius, circle.Centre(), circle.Position().X, circle.Position().Y);
  if (!rules.unbounded) ellipse.SetRange(circle.Start(), circle.End());
  Outcome outcome = IntersectConics(ellipse, conic, rules);
  for (Hit& hit : outcome.hits) hit.t1 = NextToRange(circle, hit.t1 + ellipse.Phase());
  outcome.found = !outcome.hits.empty();
  return outcome;
}

const CDtk3d_Conic* AsConic(const CDtk3d_Curve& curve) {
  const auto* conic = dynamic_cast<const CDtk3d_Conic*>(&curve);
  return curve.Kind() == kCircle || !curve.HasOffset() ? conic : nullptr;
}

std::optional<Outcome> IntersectByKinds(const CDtk3d_Curve& low, const CDtk3d_Curve& high,
                                        const Rules& rules) {
  const CDtk3d_Conic *first = AsConic(low), *second = AsConic(high);
  if (const auto* line = low.As<CDtk3d_Line>()) {
    if (const auto* other = high.As<CDtk3d_Line>())
      return IntersectLineLine(*line, *other, rules.tolerance);
    if (second) return IntersectLineConic(*line, *second, rules);
  }
  if (!first || !second || low.Kind() == kHyperbola) return std::nullopt;
  if (const auto* circle = low.As<CDtk3d_Circle>(); circle && high.Kind() != kCircle)
    return IntersectCircleConic(*circle, *second, rules);
  return IntersectConics(*first, *second, rules);
}

}  // namespace

std::optional<Outcome> IntersectInClosedForm(const CDtk3d_Curve& curve1, const CDtk3d_Curve& curve2,
                                             const Rules& rules) {
  if (curve1.Kind() <= curve2.Kind()) return IntersectByKinds(curve1, curve2, rules);
  const auto outcome = IntersectByKinds(curve2, curve1, rules);
  return outcome ? std::optional(Swapped(*outcome)) : std::nullopt;
}

Outcome IntersectHyperbolaHyperbola(const CDtk3d_Hyperbola& a, const CDtk3d_Hyperbola& b,
                                    const Rules& rules) {
  return IntersectConics(a, b, rules);
}

}  // namespace cdtk::in_space
