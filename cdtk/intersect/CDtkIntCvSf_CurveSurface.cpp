// Three searches in turn: for a crossing, for the least distance, and for a point of contact.
#include "cdtk/intersect/CDtkIntCvSf_CurveSurface.h"

#include <algorithm>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"
#include "cdtk/intersect/CDtkIntCv_CurveCurve.h"
#include "cdtk/intersect/CDtkIntSf_Intersection.h"
#include "cdtk/intersect/CDtkIntSf_LineSurface.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"

using cdtk::kTolerance;

namespace {

using Outcome = CDtkIntCvSf_CurveSurface::Outcome;

// A curve whose angle with the surface has a smaller sine grazes it.
constexpr double kGrazing = 0.01;
// Points that move less have stopped.
constexpr double kStalled = 1e-10;

// The two points at one place of the search.
struct Approach {
  CDtk3d_SurfPoint s;
  CDtk3d_CurvePoint c;
  Dtk_dir gap;      // from the curve to the surface, which may have been lifted
  double lift = 0;  // along its normal

  double Slope() const { return std::abs(s.UnitNormal().DotProduct(c.D1.GetNormalized())); }
  Outcome Place() const { return {s.uv, c.t, (gap - lift * s.UnitNormal()).Norm()}; }
  double MoveFrom(const Approach& before) const {
    return std::max(cdtk::Distance(s.P, before.s.P), cdtk::Distance(c.P, before.c.P));
  }
};

// The steps that are to be taken off (u, v, t).

std::optional<Dtk_dir> CrossingStep(const Approach& at) {
  return dtk_Solve3x3Columns({at.s.Du, at.s.Dv, -at.c.D1}, at.gap);
}

std::optional<Dtk_dir> LeastDistanceStep(const Approach& at) {
  const auto& [s, c, w, lift] = at;
  const auto form = [&](Along a, Along b) {
    return s.D1(a).DotProduct(s.D1(b)) + w.DotProduct(s.D2(a, b));
  };
  const double ut = -s.Du.DotProduct(c.D1), vt = -s.Dv.DotProduct(c.D1);
  const CDtk3d_Matrix hessian({form(kU, kU), form(kU, kV), ut}, {form(kU, kV), form(kV, kV), vt},
                              {ut, vt, c.D1.SquareNorm() - w.DotProduct(c.D2)});
  return dtk_Solve3x3(hessian, {w.DotProduct(s.Du), w.DotProduct(s.Dv), -w.DotProduct(c.D1)});
}

// The gap is square to the curve and to a tangent of the surface, and the curve to the normal.
std::optional<Dtk_dir> ContactStep(const Approach& at) {
  const auto& [s, c, w, lift] = at;
  const Dtk_dir normal = s.Du.CrossProduct(s.Dv), tangent = s.Du + s.Dv;
  const auto column = [&](Along along) {
    const Dtk_dir &withU = s.D2(along, kU), &withV = s.D2(along, kV);
    return Dtk_dir(s.D1(along).DotProduct(tangent) + w.DotProduct(withU + withV),
                   s.D1(along).DotProduct(c.D1),
                   c.D1.DotProduct(s.Du.CrossProduct(withV) + withU.CrossProduct(s.Dv)));
  };
  const Dtk_dir alongCurve(-c.D1.DotProduct(tangent), w.DotProduct(c.D2) - c.D1.SquareNorm(),
                           c.D2.DotProduct(normal));
  return dtk_Solve3x3Columns({column(kU), column(kV), alongCurve},
                             {w.DotProduct(tangent), w.DotProduct(c.D1), c.D1.DotProduct(normal)});
}

class Search {
 public:
  Search(const CDtkIntCv_Operand& curve, const CDtk3d_Surf& target, double tolerance)
      : m_curve(curve), m_target(target), m_tolerance(tolerance) {}

  Outcome Run(const Outcome& given, const CDtk_CurveState& range) const {
    const Outcome start = SnapToCurveEnds(given, range);
    if (const Outcome crossing = FindCrossing(start); crossing.found) return crossing;
    Outcome best = FindLeastDistance(start);
    if (!best.found) best = FindContact(best);
    return best.distance < kUnbounded ? OnSideOfStart(best, given.uv) : given;
  }

 private:
  struct Method {
    std::optional<Dtk_dir> (*step)(const Approach&);
    int order, mostSteps;
    double goal;
    double grazing;  // at a smaller slope, a first-order search ends and others lift the surface
  };
  struct Trail {
    Outcome best;
    double lastDistance = kUnbounded, lastMove = kUnbounded;
  };

  Outcome SnapToCurveEnds(const Outcome& start, const CDtk_CurveState& range) const {
    constexpr double kNearEnd = 1e-5;  // of the range
    if (!range.HasFiniteRange()) return start;
    for (const double end : {range.Start(), range.End()}) {
      const double apart = std::abs(start.t - end);
      if (apart >= kNearEnd * range.Range().Length()) continue;
      const auto point = apart > kTolerance ? m_curve.EvaluatePoint(end) : std::nullopt;
      return point ? Outcome{m_target.ParamOfPointNear(*point, start.uv), end} : start;
    }
    return start;
  }

  std::optional<Approach> Evaluate(const Outcome& place, int order, double lift) const {
    Approach at{.s = {}, .c = {}, .gap = {}, .lift = lift};
    const auto onCurve = m_curve.EvaluateD2(place.t);
    if (!onCurve || !m_target.Evaluate(at.s, place.uv, order, lift)) return std::nullopt;
    at.c = *onCurve;
    at.c.t = place.t;
    at.gap = at.s.P - at.c.P;
    return at;
  }

  // Where the points coincide and the curve grazes, the equations vanish. With a gap they don't.
  void LiftIfTouching(Approach& at, double grazing) const {
    constexpr double kCoincide = 1e-5, kLift = 1;
    if (at.Slope() >= grazing || at.gap.Norm() >= kCoincide) return;
    const bool bears = m_target.CanOffset(m_target.OffsetDistance() + at.lift + kLift);
    const double lift = bears ? kLift : -kLift;
    at.gap += lift * at.s.UnitNormal();
    at.lift += lift;
  }

  Trail Follow(const Method& method, Outcome place) const {
    constexpr double kRunAway = 1e10;
    Trail trail{place};
    std::optional<Approach> before;
    for (int steps = 0; steps < method.mostSteps; ++steps) {
      auto at = Evaluate(place, method.order, before ? before->lift : 0);
      if (!at || !(at->gap.Norm() <= kRunAway)) return {trail.best};
      if (method.order > 1) LiftIfTouching(*at, method.grazing);
      place = at->Place();
      trail.lastDistance = place.distance;
      if (place.distance < trail.best.distance) trail.best = place;
      if (place.distance < method.goal || (method.order == 1 && at->Slope() < method.grazing))
        break;
      if (before) trail.lastMove = at->MoveFrom(*before);
      const auto step = trail.lastMove < kStalled ? std::nullopt : method.step(*at);
      if (!step) break;
      place = {place.uv - cdtk::InPlane(*step), place.t - step->z};
      before = at;
    }
    return trail;
  }

  double Goal() const { return std::min(m_tolerance, kTolerance); }

  Outcome FindCrossing(const Outcome& start) const {
    Trail trail = Follow({CrossingStep, 1, 10, Goal(), kGrazing}, start);
    const auto at = Evaluate(trail.best, 1, 0);
    const bool grazes = at && at->Slope() < kGrazing;
    trail.best.found = trail.lastDistance < std::max(m_tolerance, grazes ? kTolerance : 0);
    return trail.best;
  }

  Outcome FindLeastDistance(const Outcome& start) const {
    Outcome best = Follow({LeastDistanceStep, 2, 20, Goal(), kGrazing}, start).best;
    best.found = best.distance < m_tolerance;
    return best;
  }

  Outcome FindContact(const Outcome& start) const {
    constexpr double kTouching = 0.001, kNearlyThere = 100;
    const double tolerance = std::max(m_tolerance, kTolerance);
    const Trail trail = Follow({ContactStep, 2, 50, kTolerance, kTouching}, start);
    Outcome best = trail.best;
    best.found = best.distance < tolerance;
    const auto point = m_curve.EvaluatePoint(best.t);
    if (best.found || trail.lastMove >= tolerance || !point) return best;

    best.uv = m_target.ParamOfPointNear(*point, best.uv);
    best.distance = cdtk::Distance(m_target.PointAt(best.uv), *point);
    best.found = best.distance < kNearlyThere * tolerance;
    return best;
  }

  // A point on the seam is given at the end of the period when the search began there.
  Outcome OnSideOfStart(Outcome outcome, const Dtk_2dpnt& start) const {
    for (const Along along : kBothDirections) {
      const double period = m_target.Range(along).period;
      double& value = cdtk::Coordinate(outcome.uv, along);
      if (period > 0 && std::abs(value) < kTolerance && cdtk::Coordinate(start, along) > period / 2)
        value = period;
    }
    return outcome;
  }

  CDtkIntCv_Operand m_curve;
  const CDtk3d_Surf& m_target;
  double m_tolerance;
};

// Where the circle meets the lines and circles in which its plane cuts the target.
std::vector<Dtk_pnt> PointsInPlaneOf(const CDtk3d_Circle& circle, const CDtk3d_Surf& target) {
  CDtk3d_Plan plane(circle.Position());
  const double reach = 2 * std::abs(circle.GetEffectiveRadius());
  for (const Along along : kBothDirections) plane.SetRange(along, -reach, reach);
  const auto inPlane = [&](const CDtk3d_Curve& curve) {
    return plane.ProjectCurve(curve, cdtk::kCoarseTolerance, kTolerance);
  };
  const auto image = inPlane(circle);
  if (!image) return {};
  std::vector<Dtk_pnt> points;
  const CDtkIntSf_Intersection section({.surfaces = {&plane, &target}, .fullSurfaces = true});
  for (const CDtkIntSf_Result& branch : section.Results()) {
    const auto cut =
        branch.curve->Kind() == CDtk3d_Kind::kCNurbs ? nullptr : inPlane(*branch.curve);
    if (!cut) continue;
    const CDtkIntCv2d_CurveCurve meeting(*image, *cut, kTolerance);
    for (const CDtkIntCv2d_Result& hit : meeting.Results()) {
      if (!(hit.flags & kOverlap)) points.push_back(plane.PointAt(hit.point));
    }
  }
  return points;
}

// The common point that is nearest to the start.
std::optional<Outcome> CircleShortcut(const CDtk3d_Circle& circle, const CDtk3d_Surf& target,
                                      const Outcome& start, double tolerance) {
  if (target.Kind() == CDtk3d_Kind::kSphere || target.Kind() == CDtk3d_Kind::kSRevol)
    return std::nullopt;
  const std::vector<Dtk_pnt> points = PointsInPlaneOf(circle, target);
  if (points.empty()) return std::nullopt;
  const Dtk_pnt from = circle.PointAt(start.t);
  const Dtk_pnt nearest = std::ranges::min(
      points, {}, [&](const Dtk_pnt& point) { return cdtk::Distance(from, point); });
  const Dtk_2dpnt uv = target.ParamOfPointNear(nearest, start.uv);
  // The cut may have been fitted, or made for a plane that is only nearly square to an axis.
  if (cdtk::Distance(target.PointAt(uv), nearest) > std::max(tolerance, kTolerance))
    return std::nullopt;
  return Outcome{uv, circle.ParamOfPoint(nearest), 0, true};
}

}  // namespace

CDtkIntCvSf_CurveSurface::CDtkIntCvSf_CurveSurface(const CDtk3d_Curve& curve,
                                                   const CDtk3d_Surf& target,
                                                   const Dtk_2dpnt& startUV, double startParam,
                                                   double tolerance)
    : m_outcome{startUV, startParam} {
  const auto* line = curve.As<CDtk3d_Line>();
  if (!line) {
    const auto* circle = curve.As<CDtk3d_Circle>();
    const auto exact =
        circle ? CircleShortcut(*circle, target, m_outcome, tolerance) : std::nullopt;
    m_outcome = exact ? *exact : Search(curve, target, tolerance).Run(m_outcome, curve);
    return;
  }
  const CDtkIntSf_LineSurface hits(target, {line->PointAt(0), line->Direction()},
                                   {startUV, startParam}, tolerance);
  if (hits.Count() > 0) m_outcome = {hits.Records().front().uv, hits.Records().front().t, 0, true};
}

CDtkIntCvSf_CurveSurface::CDtkIntCvSf_CurveSurface(const CDtk2d_Curve& pcurve,
                                                   const CDtk3d_Surf& carrier,
                                                   const CDtk3d_Surf& target,
                                                   const Dtk_2dpnt& startUV, double startParam,
                                                   double tolerance)
    : m_outcome(Search({pcurve, carrier}, target, tolerance).Run({startUV, startParam}, pcurve)) {}
