// Nearest points of circles, and where they meet lines and each other.
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/IwEllipse.h"

using enum IwStatus;

namespace {

constexpr double kNearSeam = 10;                        // degrees
constexpr double kSine10Degrees = 0.17364817766693036;  // flatter crossings are badly conditioned
constexpr double kCandidateReach = 10;  // tolerances within which a candidate may still come true
constexpr double kGoodEnough = 0.01;    // tolerances; a pair that close isn't refined

// Points near which two curves may meet.
struct Candidates {
  std::vector<IwVector3d> points;
  // Set when the points may lie beside the true meeting, so that MeetingNear refines the pairs
  // found there.
  bool areRough = false;
};

// Turns candidate points into meetings of the two curves. Each point is looked up on both curves,
// and the pairs of parameters found are then measured against each other, so a candidate may be
// wrong without harm to the result. The curves are held by reference and must outlive the pair.
struct CurvePair {
  const IwCurve& first;
  IwExtent1d firstInterval;
  const IwCurve& second;
  IwExtent1d secondInterval;
  double tolerance;

  // For a tolerance of 0.001, a rough pair with a gap up to 0.00001 is kept as it is, one below
  // 0.01 is refined, and a wider one is refused. A refined place replaces the first one if it is
  // within tolerance. No meeting is a success without a value.
  IwLocalSolution MeetingNear(IwParameterPair at, bool isRough) const {
    const double gap = first.EvaluatePoint(at.s)->DistanceTo(*second.EvaluatePoint(at.t));
    IwSolution meeting = IwSolutionOfPair(at, gap);
    if (isRough && kGoodEnough * tolerance < gap && gap < kCandidateReach * tolerance) {
      const auto nearest = first.LocalCurveSolve(firstInterval, second, secondInterval,
                                                 {IwSolveMode::kMinimum, tolerance}, at);
      if (!nearest) return nearest;
      if (*nearest && (*nearest)->start.value < tolerance) meeting.start = (*nearest)->start;
    }
    if (meeting.start.value >= tolerance) return {};
    meeting.referenceCount = 2;
    meeting.references = {&first, &second};
    return {kSuccess, meeting};
  }

  IwStatus AddMeetingsAt(const IwVector3d& point, bool isRough, IwSolutionArray& meetings) const {
    // The reach is ten tolerances because the candidate itself may be off. All places are kept,
    // since a closed curve passes its seam at two parameters, and each place on one curve is
    // paired with each on the other.
    const IwQuestion onCurve{.mode = IwSolveMode::kWithinTolerance,
                             .tolerance = kCandidateReach * tolerance,
                             .keepAll = true};
    const auto onSecond = second.GlobalPointSolve(secondInterval, point, onCurve);
    if (!onSecond || onSecond->empty()) return onSecond.status;
    const auto onFirst = first.GlobalPointSolve(firstInterval, point, onCurve);
    if (!onFirst) return onFirst.status;
    for (const IwSolution& a : *onFirst) {
      for (const IwSolution& b : *onSecond) {
        const auto meeting = MeetingNear({a.start.parameters[0], b.start.parameters[0]}, isRough);
        if (!meeting) return meeting.status;
        if (*meeting) meetings.Add(**meeting);
      }
    }
    return kSuccess;
  }

  IwClosedForm Meetings(const std::optional<Candidates>& candidates) const {
    // Missing candidates mean that there is no closed form. Candidates without points, or with
    // points that all fail the test, give a success with no meetings.
    if (!candidates) return {};
    IwSolutionArray meetings;
    for (const IwVector3d& point : candidates->points) {
      const IwStatus status = AddMeetingsAt(point, candidates->areRough, meetings);
      if (IwFailed(status)) return {status};
    }
    return {kSuccess, std::move(meetings)};
  }
};

// The line must lie in the plane of the circle. The wider tolerance lets in a line that just
// misses the circle; MeetingNear decides later whether it is near enough.
std::optional<Candidates> CrossingsInPlane(const IwLine3d& line, const IwCircle3d& circle,
                                           double tolerance, bool areRough) {
  const auto crossings = IwLineCircleIntersection(line, circle, kCandidateReach * tolerance);
  if (!crossings) return std::nullopt;
  Candidates candidates{{}, areRough};
  for (const double t : *crossings) candidates.points.push_back(line.At(t));
  return candidates;
}

std::optional<Candidates> CandidatesWith(const IwLine3d& line, const IwCircle3d& circle,
                                         double tolerance) {
  const double length = line.direction.Length();
  if (length < IwZeroAt(line.point)) return std::nullopt;
  // The sine of the angle between the line and the circle's plane. Direction (1, 0, 0.1) against a
  // horizontal circle gives 0.0995, so the line's shadow is used; (1, 0, 1) gives 0.707, and the
  // line is cut with the plane.
  const double slope = std::abs(circle.normal.Dot(line.direction)) / length;
  if (slope <= kSine10Degrees) {
    // The point where a flat line pierces the plane moves far with a small change of slope, so the
    // line is laid into the plane and crossed with the circle there. The crossings belong to the
    // shadow, and the pair still checks them against the real line. They are rough unless the line
    // is parallel to the plane.
    const IwLine3d shadow{IwProjectPointOnPlane(line.point, circle.Plane()),
                          IwPerpendicularComponent(line.direction, circle.normal)};
    return CrossingsInPlane(shadow, circle, tolerance, slope > kIwZeroAngle);
  }
  const auto piercing = IwLinePlaneIntersection(line, circle.Plane());
  if (!piercing) return std::nullopt;
  // The line meets the plane in one point, which needn't be on the circle; AddMeetingsAt finds
  // out.
  return Candidates{{line.At(*piercing)}, true};
}

IwPointOnCurve PlaceAt(const IwCurve& curve, double t, const IwVector3d& point) {
  return {t, curve.EvaluatePoint(t)->DistanceTo(point)};
}

}  // namespace

// Takes the X radius for both, so callers have to check IsCircular first.
IwCircle3d IwEllipse::AsCircle() const {
  return {GetPlacement().GetOrigin(), GetPlacement().GetZAxis(), GetXSize()};
}

// Points.

IwFew<double, 2> IwEllipse::NearestCircleAngles(const IwVector3d& point) const {
  const IwVector2d local = GetPlacement().MapPointToLocalUV(point);
  // On the axis all points of the circle are equally far away, and no angle is better than
  // another.
  if (local.Length() < IwZeroAt(point)) return {};
  const double angle = IwDegreesOf(local);
  if (kNearSeam <= angle && angle <= 360 - kNearSeam) return {angle};

  const IwExtent1d arc = GetAnalyticInterval();
  // Near the seam of a full circle the nearest point may belong to either end of the interval, so
  // both angles are offered: 5 gives 5 and 360, 355 gives 355 and 0.
  if (std::abs(arc.GetLength() - 360) < kNearSeam) return {angle, angle < kNearSeam ? 360.0 : 0.0};
  // Moves the angle by whole turns to the one nearest the arc's middle, as an arc may run past
  // 360. For 300 to 400, an angle of 5 becomes 365 and lies inside; for 20 to 100 it stays 5, lies
  // outside and is clamped to 20.
  const double inTurnOfArc = arc.GetMid() + std::remainder(angle - arc.GetMid(), 360);
  return {arc.Contains(inTurnOfArc) ? angle : arc.Clamp(inTurnOfArc)};
}

// The point at this angle, or else the nearer end of the interval.
IwResult<IwPointOnCurve> IwEllipse::NearestAtAngle(IwExtent1d interval, const IwVector3d& point,
                                                   double degrees) const {
  // If the map knows no parameter for the angle, the start of the interval stands in, and the
  // comparison with the ends below settles the place.
  double t = interval.min;
  if (const auto mapped = m_angleMap.AngleToParameter(degrees)) {
    t = interval.Clamp(mapped->value);
    // An inexact parameter serves as the start of a local search for the point of the circle at
    // that angle.
    if (!mapped->isExact) {
      const IwPropertyQuestion through{.property = IwProperty::kThroughPoint,
                                       .reference = {.point = FromUnit(UnitSample(degrees).point)}};
      const auto exact = LocalPropertySolve(interval, through, t);
      if (!exact || !*exact) return {exact ? kError : exact.status};  // a search has to find it
      t = interval.Clamp((*exact)->start.parameters[0]);
    }
  }
  IwPointOnCurve nearest = PlaceAt(*this, t, point);
  // On a trimmed arc the clamped parameter may be at the wrong end: for an arc from 0 to 90 and a
  // point towards 200, the end at 90 is nearer than the one at 0. An end has to win by more than
  // rounding, so that equal distances don't displace the place found.
  for (const double end : {interval.min, interval.max}) {
    const IwPointOnCurve place = PlaceAt(*this, end, point);
    if (place.distance < nearest.distance - IwZeroAt(point)) nearest = place;
  }
  return {kSuccess, nearest};
}

IwResult<std::vector<IwPointOnCurve>> IwEllipse::NearestPoints(IwExtent1d interval,
                                                               const IwVector3d& point,
                                                               const IwQuestion& question) const {
  const IwFew<double, 2> angles = NearestCircleAngles(point);
  if (angles.empty()) {
    // The ends stand for the whole arc here, as each of its points is equally near.
    return {kSuccess, {PlaceAt(*this, interval.min, point), PlaceAt(*this, interval.max, point)}};
  }
  const auto first = NearestAtAngle(interval, point, angles[0]);
  if (!first || angles.size() == 1) return {first.status, {*first}};
  const auto second = NearestAtAngle(interval, point, angles[1]);
  if (!second) return {second.status};
  // The other angle counts if it leads to a different parameter that is as near within the
  // tolerance; far from an end of the interval it would just add a worse place.
  if (second->parameter == first->parameter ||
      second->distance > first->distance + question.tolerance) {
    return {kSuccess, {*first}};
  }
  // On the seam a direction tells which side is meant.
  const double side =
      question.reference ? GetPlacement().GetYAxis().Dot(question.reference->direction) : 0;
  // Without a reference direction, or with one that is square to the Y axis, the sides can't be
  // told apart and both places are returned.
  if (std::abs(side) <= kIwZeroAngle) return {kSuccess, {*first, *second}};
  return {kSuccess, {side > 0 ? *first : *second}};
}

IwSolutions IwEllipse::AnalyticPointSolve(IwExtent1d interval, const IwVector3d& point,
                                          const IwQuestion& question) const {
  // An error, and not an empty list, says that the closed form doesn't apply: the map has to be
  // valid, the radii equal and the question of a fitting kind.
  if (!m_angleMap.IsValid() || !IsCircular() || !IwHasClosedForm(question.mode)) return {kError};
  const IwExtent1d whole = GetNaturalInterval();
  const auto places =
      NearestPoints({whole.Clamp(interval.min), whole.Clamp(interval.max)}, point, question);
  if (!places) return {places.status};
  IwSolutions solutions;
  for (const IwPointOnCurve& place : *places) {
    // Places that don't answer the question are passed over before the stop below, so without
    // keepAll the first one that does is returned.
    if (!IwAnswersQuestion(place.distance, question)) continue;
    solutions.value.Add(IwSolutionOn(*this, place));
    if (!question.keepAll) break;
  }
  return solutions;
}

// Takes and returns angles, whereas the search works in the record's parameters. The curve itself
// is trimmed to the angles first and stays so afterwards.
IwSolutions IwEllipse::PointSolve(IwExtent1d angles, const IwVector3d& point,
                                  const IwQuestion& question) {
  if (const IwStatus status = TrimWithinBounds(angles); IwFailed(status)) return {status};
  const IwExtent1d whole = GetNaturalInterval();
  auto solutions = GlobalPointSolve(whole, point,
                                    {.mode = question.mode,
                                     .tolerance = question.tolerance,
                                     .value = question.value,
                                     .keepAll = question.keepAll});
  for (IwSolution& solution : solutions.value) {
    double& t = solution.start.parameters[0];
    const auto angle = GetParameterOfPoint(*EvaluatePoint(t));
    if (!angle) return {angle.status};
    // At the ends the caller's own angles are used, because the point can't tell 0 from 360 on a
    // full circle. Elsewhere the angle is moved by whole turns towards the middle of the range:
    // for 300 to 420, an angle of 20 becomes 380.
    t = std::abs(t - whole.min) < kIwZero ? angles.min
        : std::abs(t - whole.max) < kIwZero
            ? angles.max
            : angles.GetMid() + std::remainder(*angle - angles.GetMid(), 360);
  }
  return solutions;
}

// Intersections.

IwClosedForm IwEllipse::IntersectWithLine(IwExtent1d interval, const IwCurve& line,
                                          IwExtent1d lineInterval, double tolerance) const {
  const auto start = line.EvaluatePoint(lineInterval.min);
  const auto end = line.EvaluatePoint(lineInterval.max);
  if (!IsCircular() || !start || !end) return {};
  const CurvePair pair{*this, interval, line, lineInterval, tolerance};
  return pair.Meetings(CandidatesWith({*start, *end - *start}, AsCircle(), tolerance));
}

IwClosedForm IwEllipse::IntersectWithEllipse(IwExtent1d interval, const IwCurve& ellipse,
                                             IwExtent1d ellipseInterval, double tolerance) const {
  const auto* other = dynamic_cast<const IwEllipse*>(&ellipse);
  if (!other || !IsCircular() || !other->IsCircular()) return {};
  // A curve lies on itself everywhere; this is answered as a success without meetings.
  if (other == this) return {kSuccess, IwSolutionArray()};
  const CurvePair pair{*this, interval, ellipse, ellipseInterval, tolerance};
  const IwCircle3d a = AsCircle();
  const IwCircle3d b = other->AsCircle();

  // This is 0 for planes that are parallel, whichever way the normals point. Planes that are
  // neither parallel nor clearly tilted get no closed form, since their common line is badly
  // determined.
  const double tilt = std::abs(std::abs(a.normal.Dot(b.normal)) - 1);
  if (tilt > kIwZero) {
    if (tilt < kSine10Degrees) return {};
    const auto common = IwIntersectTwoPlanes(a.Plane(), b.Plane());
    if (!common) return {};
    // A meeting has to lie in both planes, hence on their common line. Crossing that line with the
    // first circle is enough, as the pair checks each point on the second curve too.
    return pair.Meetings(CrossingsInPlane(*common, a, tolerance, true));
  }
  const IwVector3d centre = IwProjectPointOnPlane(b.centre, a.Plane());
  if (centre.DistanceTo(b.centre) > tolerance) return {};
  const auto common = IwCircleCircleIntersection(a, centre, b.radius, tolerance);
  if (!common) return {};
  if (!common->everywhere)
    return pair.Meetings(Candidates{{common->points.begin(), common->points.end()}});
  // The circles coincide, so the arcs share stretches and not points, and the contacts at their
  // ends show where those begin and stop.
  auto overlaps = FindEndContactsAndOverlaps(interval, ellipse, ellipseInterval, tolerance);
  // The ends tell of one overlap. Arcs that are together longer than the circle may have two.
  const double length =
      *GetLength(interval, tolerance) + *ellipse.GetLength(ellipseInterval, tolerance);
  // With radius 1 the circle is 6.283 long. Two arcs of 200 degrees measure 6.98 together and can
  // overlap at both ends, so an unsettled result is given up; two arcs of 100 degrees measure 3.49
  // and can't.
  if (!overlaps || (overlaps->needsSearch && length > 2 * kIwPi * a.radius)) return {};
  return {kSuccess, std::move(overlaps.value.solutions)};
}
