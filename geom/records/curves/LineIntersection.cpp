/*
 * Finds where two lines meet, in space by two methods and in the xy plane by slopes. The tolerant
 * search in space first tries zero-length lines and shared end points, then takes the nearest
 * point on each line, using line_pair_placement as a cutting plane, and compares the two. The
 * strict one solves directly with cross products and has no such shortcuts. No state is kept
 * between calls.
 */
#include "geom/records/curves/LineIntersection.h"

#include "geom/records/VectorRoutines.h"

namespace records {
namespace {

constexpr double kZero = 1e-8;

Dtk_dir UnitDirection(const line& curve) { return line_vector(curve).GetNormalized(); }

bool IsPointOn(const line& degenerate, const line& other) {
  return degenerate.start_point == line_end_point(degenerate) &&
         point_line_distance(other.start_point, degenerate.start_point, line_end_point(other)) <
             kZero;
}

std::optional<Dtk_pnt> ObviousMeeting(const line& a, const line& b) {
  if (IsPointOn(a, b)) return a.start_point;
  if (IsPointOn(b, a)) return b.start_point;
  for (const Dtk_pnt& end : {a.start_point, line_end_point(a)})
    if (end == b.start_point || end == line_end_point(b)) return end;
  return std::nullopt;
}

// The point of the curve that is nearest to the other one.
std::optional<Dtk_pnt> NearestTo(const line& curve, const line& other) {
  constexpr double kParallel = 1e-6;  // the squared sine of the angle between them
  // The plane through the other line that holds the common perpendicular cuts this curve at its
  // nearest point. For the x axis and a line along y through (3, 0, 1) the axis is (-1, 0, 0) and
  // approach is -1, so -3 / -1 = 3 gives (3, 0, 0).
  const axis2_placement_3d across = line_pair_placement(other, curve);
  const Dtk_dir along = UnitDirection(curve);
  const double approach = along.DotProduct(across.axis);
  // Negated so that a NaN counts as parallel too.
  if (!(std::abs(approach) >= kParallel)) return std::nullopt;
  return curve.start_point +
         (across.location - curve.start_point).DotProduct(across.axis) / approach * along;
}

// y = slope x + intercept; without a slope, x = intercept.
struct PlaneLine {
  std::optional<double> slope;
  double intercept = 0;
};

PlaneLine Through(const point_pair& points) {
  constexpr double kSameCoordinate = 1e-10;
  const Dtk_dir d = points[0] - points[1];
  if (std::abs(d.x) < kSameCoordinate) return {std::nullopt, points[0].x};
  // A slope of exactly 0 marks a level line for intersect_lines_2d.
  const double slope = std::abs(d.y) < kSameCoordinate ? 0 : d.y / d.x;
  return {slope, points[0].y - slope * points[0].x};
}

}  // namespace

axis2_placement_3d line_pair_placement(const line& a, const line& b) {
  axis2_placement_3d position;
  position.location = a.start_point;
  position.ref_direction = UnitDirection(a);
  // Not normalised: its length is the sine of the angle between the lines, and its product with
  // b's direction is minus the squared sine that NearestTo tests.
  position.axis =
      position.ref_direction.CrossProduct(position.ref_direction.CrossProduct(UnitDirection(b)));
  return position;
}

Dtk_Result<Dtk_pnt> intersect_line_entities_tol(const line& a, const line& b, double tolerance) {
  if (const auto obvious = ObviousMeeting(a, b)) return {dtkNoError, *obvious};
  const auto onA = NearestTo(a, b), onB = NearestTo(b, a);
  if (!onA || !onB || !onA->IsEqual(*onB, tolerance)) return {kLinesDontMeet};
  return {dtkNoError, *onB};
}

Dtk_Result<Dtk_pnt> intersect_line_entities(const line& a, const line& b) {
  constexpr double kMeeting = 1e-6;
  return intersect_line_entities_tol(a, b, kMeeting);
}

Dtk_Result<Dtk_pnt> intersect_lines_3d(const line& a, const line& b) {
  const Dtk_dir normal = UnitDirection(a).CrossProduct(UnitDirection(b)),
                apart = b.start_point - a.start_point;
  if (!(normal.Norm() > kZero && std::abs(apart.DotProduct(normal)) < kZero))
    return {kLinesDontMeet};
  const double along =
      Dtk_dir::TripleProduct(apart, UnitDirection(b), normal) / normal.SquareNorm();
  return {dtkNoError, a.start_point + along * UnitDirection(a)};
}

Dtk_Result<Dtk_pnt> intersect_lines_2d(const point_pair& a, const point_pair& b) {
  constexpr double kSameSlope = 1e-5;
  PlaneLine first = Through(a), second = Through(b);
  // After this the first line has a slope unless both are upright, so y can be computed from it.
  if (!first.slope) std::swap(first, second);
  if (!first.slope) return {kParallelInPlane};
  double x = second.intercept;
  if (second.slope) {
    const double difference = *first.slope - *second.slope;
    const bool isLevel = *first.slope == 0 || *second.slope == 0;
    // Against a level line even a slope of 1e-6 still gives a point. For y = 2x + 1 and y = -x + 4
    // the difference is 3, so x = (4 - 1) / 3 = 1 and y = 3.
    if (isLevel ? difference == 0 : std::abs(difference) < kSameSlope) return {kParallelInPlane};
    x = (second.intercept - first.intercept) / difference;
  }
  return {dtkNoError, {x, *first.slope * x + first.intercept, 0}};
}

}  // namespace records
