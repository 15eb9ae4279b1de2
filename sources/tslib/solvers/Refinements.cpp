/*
 * Checks and improves what the local solvers find, and supplies measures and starting values for
 * them. Where two crossings lie close together, the curves are replaced by their circles of
 * curvature, or by lines when nearly straight, and the farther crossing of these shows the way to
 * the second one. IwParameterStep turns that way into a change of parameter. The result is an
 * estimate to search from, and an empty one means that there is no usable second crossing.
 */
#include "sources/tslib/solvers/Refinements.h"

#include "sources/tslib/geometry/CircleIntersections.h"
#include "sources/tslib/solvers/FunctionObjects.h"

namespace {

constexpr double kClosestApproachDegrees = 1;  // by which the gap may miss a right angle
constexpr double kFlatCrossingDegrees = 20;    // between two curves
constexpr double kGrazingDegrees = 10;         // between a curve and a plane
constexpr double kNearlyStraight = 1e-4;       // of both curvatures and 1

// 0 to 90; none for a vector of no length.
std::optional<double> DegreesBetweenLines(const IwVector3d& a, const IwVector3d& b) {
  if (a.IsZero() || b.IsZero()) return std::nullopt;
  const double degrees = IwDegrees(*a.AngleBetween(b));
  return std::min(degrees, 180 - degrees);
}

bool ArePerpendicular(const IwVector3d& a, const IwVector3d& b, double withinDegrees) {
  // A vector of no length counts as 0 degrees and so as not perpendicular. Points that coincide
  // therefore need a test of their own.
  return DegreesBetweenLines(a, b).value_or(0) > 90 - withinDegrees;
}

bool IsAtSharpEnd(IwExtent1d range, const IwSpanJoints& joints, double t) {
  return (joints.StartIsSharp() && IwAreEqual(range.min, t)) ||
         (joints.EndIsSharp() && IwAreEqual(range.max, t));
}

struct Osculation {
  IwVector3d point, tangent, curvature;

  IwLine3d Line() const { return {point, IwUnit(tangent)}; }
  // The curvature vector points to the centre and its length is one over the radius. A curvature
  // of (0, 0.5, 0) puts the centre at (0, 2, 0) from the point, with radius 2.
  std::optional<IwCircle3d> Circle() const {
    const IwVector3d normal = tangent.CrossProduct(curvature);
    if (curvature.IsZero() || normal.IsZero()) return std::nullopt;
    return IwCircle3d{point + curvature / curvature.LengthSquared(), IwUnit(normal),
                      1 / curvature.Length()};
  }
};

IwResult<Osculation> OsculationAt(const IwCurve& curve, double t) {
  const IwResult<IwCurveSample> sample = curve.EvaluateSample(t);
  // Where the curve stands still there is no tangent. The result keeps zero vectors with a status
  // of success, and the refinements then find neither an angle nor a circle and return nothing.
  if (!sample || sample->derivative.IsZero()) return {sample.status, {sample->point, {}, {}}};
  std::array<IwVector3d, 3> frame;
  const IwStatus status = curve.EvaluateGeometric(t, IwSide::kFromRight, frame);
  return {status, {frame[0], frame[1], frame[2]}};
}

// From the line's point to the farther of two crossings.
std::optional<IwVector3d> WayToOtherCrossing(const IwLine3d& line,
                                             const std::optional<IwCircle3d>& circle) {
  if (!circle) return std::nullopt;
  const auto crossings = IwLineCircleIntersection(line, *circle, kIwZero);
  // A line that misses or just touches the circle has no other crossing to go to.
  if (!crossings || crossings->size() != 2) return std::nullopt;
  const IwFew<double, 2>& at = *crossings;
  // The line starts at the crossing already found, so one value is near 0: of 0.001 and 0.8, the
  // second leads to the other crossing.
  return (std::abs(at[1]) > std::abs(at[0]) ? at[1] : at[0]) * line.direction;
}

std::optional<IwVector3d> WayToOtherCrossing(const Osculation& a, const Osculation& b) {
  // The limit grows with both curvatures. For 0.5 and 0 it is 1.5e-4, so the second curve is
  // treated as a line, which avoids a circle of enormous radius.
  const double straight = (a.curvature.Length() + 1 + b.curvature.Length()) * kNearlyStraight;
  const bool aIsStraight = a.curvature.Length() < straight;
  const bool bIsStraight = b.curvature.Length() < straight;
  if (aIsStraight && bIsStraight) return std::nullopt;
  if (aIsStraight) return WayToOtherCrossing(a.Line(), b.Circle());
  if (bIsStraight) return WayToOtherCrossing(b.Line(), a.Circle());
  const std::optional<IwCircle3d> first = a.Circle();
  const std::optional<IwCircle3d> second = b.Circle();
  if (!first || !second) return std::nullopt;
  const auto crossings =
      IwCircleCircleIntersection(*first, second->centre, second->radius, kIwZero);
  if (!crossings || crossings->points.size() != 2) return std::nullopt;
  const IwVector3d one = crossings->points[0] - a.point;
  const IwVector3d other = crossings->points[1] - a.point;
  return other.Length() > one.Length() ? other : one;
}

}  // namespace

double IwParameterStep(const IwVector3d& derivative, const IwVector3d& displacement) {
  // Projects the displacement onto the derivative: with a derivative of length 2, moving 1 along
  // it takes a step of 0.5. A zero derivative gives no step rather than a division by zero.
  return derivative.IsZero() ? 0 : derivative.Dot(displacement) / derivative.LengthSquared();
}

IwResult<double> IwSignedDistanceToLine(const IwCurve& curve, double t, const IwVector3d& point,
                                        const IwReference& reference, IwMeasureFrom from,
                                        IwSolveMode mode) {
  const IwResult<IwVector3d> onCurve = curve.EvaluatePoint(t);
  if (!onCurve) return {onCurve.status};
  // Swapping the two points reverses the offset, and with it the sign of a signed distance.
  const IwVector3d way = from == IwMeasureFrom::kPoint ? *onCurve - point : point - *onCurve;
  const IwVector3d offset = IwAcrossAxis(way, reference.direction);
  // Modes from kPlaneNearest to kLineFarthest get a plain distance. The others get a negative one
  // when the offset points against the reference's side, so this depends on the order of the
  // enumerators.
  const bool hasSign = mode < IwSolveMode::kPlaneNearest || mode > IwSolveMode::kLineFarthest;
  return {.value = hasSign && offset.Dot(reference.side) < 0 ? -offset.Length() : offset.Length()};
}

double IwAngleAboutApex(const IwVector3d& a, const IwVector3d& b, const IwReference& axis) {
  const IwVector3d from = a - axis.point;
  const IwVector3d to = b - axis.point;
  // The huge value stands for no angle: a point at the apex has no direction, and the second point
  // must not lie behind the side vector. A failed angle is reported and gives the same value.
  if (from.IsZero() || to.IsZero() || to.Dot(axis.side) < 0) return kIwHuge;
  const IwResult<double> angle = IwSignedAngle(axis.direction, from, to);
  if (!angle) IwReportStatus(angle.status);
  return angle ? *angle : kIwHuge;
}

IwResult<bool> IwValidateIntersection(const IwCurvePart& a, const IwCurvePart& b,
                                      const std::array<IwSpanJoints, 2>& joints,
                                      IwYieldedEnd yielded, const IwSolutionEnd& solution) {
  const auto [u, v] = solution.Pair();
  // Comes before the test for a yielded end, so a true contact is accepted even there.
  if (solution.value < kIwZero) return {.value = true};
  // Applies to the first curve only, whose yielded end is not to be reported from here.
  if (yielded != IwYieldedEnd::kNone &&
      IwAreEqual(yielded == IwYieldedEnd::kStart ? a.interval.min : a.interval.max, u)) {
    return {.value = false};
  }
  const IwResult<IwCurveSample> p = a.curve.EvaluateSample(u);
  if (!p) return {p.status};
  const IwResult<IwCurveSample> q = b.curve.EvaluateSample(v);
  if (!q) return {q.status};
  const IwVector3d gap = p->point - q->point;
  const bool meet = solution.value < IwZeroBeside(p->point.LargestCoordinate());
  // At a local closest approach the gap stands at right angles to both curves. If it does so for
  // one curve only, a search along the other could still get closer.
  const bool comeClosest = ArePerpendicular(gap, p->derivative, kClosestApproachDegrees) &&
                           ArePerpendicular(gap, q->derivative, kClosestApproachDegrees);
  // At a corner or an end of the curve the distance can be least without a right angle, so such a
  // place is accepted too.
  return {.value = meet || comeClosest || IsAtSharpEnd(a.interval, joints[0], u) ||
                   IsAtSharpEnd(b.interval, joints[1], v)};
}

IwResult<std::optional<IwParameterPair>> IwRefineTangentialIntersection(const IwCurvePart& a,
                                                                        const IwCurvePart& b,
                                                                        IwParameterPair at) {
  const IwResult<Osculation> p = OsculationAt(a.curve, at.s);
  if (!p) return {p.status};
  const IwResult<Osculation> q = OsculationAt(b.curve, at.t);
  if (!q) return {q.status};
  // A steep crossing has no second one close by. A missing tangent counts as 90 degrees and ends
  // the attempt as well.
  if (DegreesBetweenLines(p->tangent, q->tangent).value_or(90) >= kFlatCrossingDegrees) return {};
  const std::optional<IwVector3d> way = WayToOtherCrossing(*p, *q);
  if (!way) return {};
  const double u = at.s + IwParameterStep(p->tangent, *way);
  const double v = at.t + IwParameterStep(q->tangent, *way);
  // One parameter may leave its interval and is then clamped: 1.2 on [0, 1] becomes 1. If both
  // leave, the other crossing lies outside and is dropped.
  if (!a.interval.Contains(u) && !b.interval.Contains(v)) return {};
  return {.value = IwParameterPair{a.interval.Clamp(u), b.interval.Clamp(v)}};
}

IwResult<std::optional<double>> IwRefinePerpendicularCrossing(const IwCurvePart& part,
                                                              const IwVector3d& normal, double t) {
  const IwResult<Osculation> p = OsculationAt(part.curve, t);
  if (!p) return {p.status};
  const std::optional<IwCircle3d> circle = p->Circle();
  // Only a curve that runs within 10 degrees of the plane is likely to cross it again nearby, and
  // without a circle there is nothing to predict that from.
  if (!circle || !ArePerpendicular(p->tangent, normal, kGrazingDegrees)) return {};
  // The direction in which the plane cuts the plane of the circle. It is zero when the two are
  // parallel, and then no single line exists.
  const IwVector3d inPlane = normal.CrossProduct(circle->normal);
  if (inPlane.IsZero()) return {};
  const auto way = WayToOtherCrossing({p->point, IwUnit(inPlane)}, circle);
  if (!way) return {};
  const double other = t + IwParameterStep(p->tangent, *way);
  // A crossing outside the part is dropped and not clamped, since the part's end wouldn't lie on
  // the plane.
  return {.value = part.interval.Contains(other) ? std::optional(other) : std::nullopt};
}

// Uses the polygon of the poles in place of the curve. With degree 3 and heights 2, 1, -1 and -3,
// the middle leg changes sign halfway, so the seed is (1 + 0.5) / 3, the middle of the interval.
std::vector<double> IwPlaneCrossingSeeds(const IwCurveSpan& span, double offset,
                                         const IwVector3d& normal) {
  const auto height = [&](size_t i) { return normal.Dot(span.piece.Point(i)) + offset; };
  const auto legs = static_cast<size_t>(span.piece.degree);
  std::vector<double> seeds;
  if (std::abs(height(0)) < kIwZero) seeds.push_back(span.GetInterval().min);
  for (size_t leg = 0; leg < legs; ++leg) {
    const double before = height(leg);
    const double after = height(leg + 1);
    // A product of zero goes on, so a pole on the plane gives a seed from both of its legs, and
    // the list may hold the same seed twice.
    if (before * after > 0) continue;
    // A leg that runs level within the plane has no single crossing; its start is taken, which
    // also avoids dividing by zero.
    const double share = std::abs(before - after) > kIwZero ? before / (before - after) : 0;
    seeds.push_back(span.GetInterval().Evaluate((static_cast<double>(leg) + share) /
                                                static_cast<double>(legs)));
  }
  return seeds;
}
