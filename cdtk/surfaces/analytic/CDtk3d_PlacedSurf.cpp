/*
 * Does the work that surfaces with a formula in a frame have in common: moves, ranges of angles,
 * results of inversion and curves about the axis. A move changes m_position first. Translations,
 * rotations and rigid transforms then carry the sample grid along; the others go through
 * FollowFrame, which clears the grid and calls the kind's TurnOver and ScaleShape. ScaleRange,
 * ReverseRange and SampleAsCircle help those overrides to fit the parameters to the new frame.
 * SetAngleRange keeps the ends, interval count, step and closure of a range consistent. The curve
 * helpers build lines and arcs from evaluated points, so they need no formula of their own.
 */
#include "cdtk/surfaces/analytic/CDtk3d_PlacedSurf.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"

using namespace cdtk;

// Moves

void CDtk3d_PlacedSurf::Scale(const Dtk_pnt& centre, double factor) {
  m_position.Scale(centre, factor);
  if (factor < 0) {
    // A negative factor maps each direction to its opposite. Three reversals leave the frame
    // left-handed, which TurnOver then puts right.
    for (Dtk_dir* direction : {&m_position.X, &m_position.Y, &m_position.Z}) direction->Reverse();
  }
  FollowFrame(std::abs(factor), factor < 0);
  RenewSampleCounts();
}

void CDtk3d_PlacedSurf::Translate(const Dtk_dir& vector) {
  m_position.Translate(vector);
  TranslateSampleGrid(vector);
}

void CDtk3d_PlacedSurf::Rotate(const Dtk_Axis& axis, double angle) {
  m_position.Rotate(axis, angle);
  RotateSampleGrid(axis, angle);
}

void CDtk3d_PlacedSurf::Mirror(const Dtk_Plane& plane) {
  m_position.Mirror(plane);
  FollowFrame(1, true);
}

void CDtk3d_PlacedSurf::Transform(const CDtk3d_Matrix& matrix) {
  const double determinant = matrix.Determinant();
  const bool keepsSize = std::abs(std::abs(determinant) - 1) <= kTolerance;
  m_position.Transform(matrix);
  if (keepsSize && determinant > 0) return TransformSampleGrid(matrix);
  // The determinant measures volume, so its cube root is the factor for lengths: -8 means twice
  // the size and a mirror.
  FollowFrame(keepsSize ? 1 : std::cbrt(std::abs(determinant)), determinant < 0);
}

void CDtk3d_PlacedSurf::FollowFrame(double factor, bool isMirrored) {
  ClearSampleGrid();
  if (isMirrored) TurnOver();
  if (factor == 1) return;
  // The offset is scaled before ScaleShape, because an override may read the total radius, as the
  // cylinder's does.
  m_offset *= factor;
  ScaleShape(factor);
}

void CDtk3d_PlacedSurf::ScaleRange(Along along, double factor) {
  const auto scale = [factor](double& end, double missing) {
    // An end at or beyond the limit stands for no end at all and must keep its value, or it would
    // pass for a real one after shrinking.
    if (std::abs(end) < missing) end *= factor;
  };
  CDtk3d_ParamRange& range = m_ranges[along];
  for (double* end : {&range.min, &range.max}) scale(*end, kUnbounded);
  for (double* end : {&range.boundMin, &range.boundMax}) scale(*end, CDtk3d_ParamRange().boundMax);
  range.period *= factor;
  range.step *= factor;
}

void CDtk3d_PlacedSurf::ReverseRange(Along along, double sum) {
  CDtk3d_ParamRange& range = m_ranges[along];
  // The exchange stores the new upper end and hands back the old one, so neither is lost. With sum
  // 10, a range of 2 to 4 becomes 6 to 8.
  range.min = sum - std::exchange(range.max, sum - range.min);
  range.boundMin = sum - std::exchange(range.boundMax, sum - range.boundMin);
  std::swap(range.startIsPoint, range.endIsPoint);
}

void CDtk3d_PlacedSurf::SampleAsCircle(Along along, double radius, double turn) {
  CDtk3d_ParamRange& range = m_ranges[along];
  range.step = turn / CDtkTools_CircleSegmentCount(std::abs(radius));
  // Setting the same ends again lets the kind derive its interval count from the step just stored.
  SetRange(along, range.min, range.max);
}

// Angles

Dtk_Range CDtk3d_PlacedSurf::IntoFirstTurn(double from, double to, double turn) {
  const bool isOutside =
      std::min(from, to) >= turn - kTolerance || std::max(from, to) <= kTolerance;
  // The middle decides how many turns to go back. In degrees, 400 to 500 has the middle 450 and
  // becomes 40 to 140, and -90 to -30 becomes 270 to 330. A range that overlaps the first turn
  // isn't moved, and SetAngleRange cuts it off.
  const double shift = isOutside && turn > 0 ? turn * std::floor((from + to) / 2 / turn) : 0;
  return {from - shift, to - shift};
}

void CDtk3d_PlacedSurf::SetAngleRange(Along along, double from, double to, const AngleRule& rule) {
  const Dtk_Range asked =
      std::abs(to - from) >= kTolerance ? IntoFirstTurn(from, to, rule.turn) : rule.allowed;
  const Dtk_Range held{std::max(asked.start, rule.allowed.start),
                       std::min(asked.end, rule.allowed.end)};
  if (asked.Length() > 0 && held.Length() < 0) return;  // the surface has nothing there

  CDtk3d_ParamRange& range = m_ranges[along];
  const CDtk3d_ParamRange old = range;
  range.min = held.start;
  range.max = held.end;
  // The old step sets the density, so half the range gets about half the intervals. A step of no
  // length on the radius can't tell a count, and the old count stays.
  if (std::abs(old.step * rule.radius) > kTolerance)
    range.intervals = CountOf(std::abs(held.Length() / old.step) + 0.5, rule.fewestIntervals);
  range.intervals = std::min(range.intervals, rule.mostIntervals);
  // The count is whole, so the step is fitted again to fill the range exactly.
  range.step = held.Length() / range.intervals;
  // Closure is judged by the distance of the end points in space, with the new ends already
  // stored.
  range.closed = rule.turn > 0 && Distance(PointAt(Uv(along, range.min, rule.across)),
                                           PointAt(Uv(along, range.max, rule.across))) < kTolerance;
  const double moved = std::max(std::abs(range.min - old.min), std::abs(range.max - old.max));
  // The grid survives only if the count is the same and neither end has moved noticeably, as an
  // angle or as a length on the radius.
  if (range.intervals != old.intervals || moved * std::max(1.0, std::abs(rule.radius)) > kTolerance)
    ClearSampleGrid();
}

void CDtk3d_PlacedSurf::InitWholeTurn(Along along, int intervals, double turn) {
  m_ranges[along] = {.min = 0,
                     .max = turn,
                     .boundMin = 0,
                     .boundMax = turn,
                     .closed = true,
                     .intervals = intervals,
                     .step = turn / intervals};
  // Comes after the assignment, which resets the fields it doesn't name, the period among them.
  SetPeriodic(along, turn);
}

void CDtk3d_PlacedSurf::ExtendAngle(Along along, const CDtk3d_Margins& margins, double radius,
                                    double turn) {
  const Dtk_Range grown = Dtk_Range{Range(along).min - Coordinate(margins.before, along) / radius,
                                    Range(along).max + Coordinate(margins.after, along) / radius}
                              .Rising();
  // A range without length asks SetRange for all there is, which is how a full turn is passed on.
  SetRange(along, grown.start, grown.Length() > turn - kTolerance ? grown.start : grown.end);
}

Dtk_Range CDtk3d_PlacedSurf::TowardsWholeTurn(Along along) const {
  const double middle = Range(along).Middle();
  return {std::max(0.0, middle - kPi), std::min(kTwoPi, middle + kPi)};
}

CDtk3d_SampleCounts CDtk3d_PlacedSurf::CountsOnCircles(const Dtk_2ddir& radii,
                                                       const CDtk3d_SampleRequest& request) const {
  const double u = Range(kU).Length(), v = Range(kV).Length();
  return {{ArcCount(u, radii.x, request), ArcCount(v, radii.y, request)},
          {u * radii.x, v * radii.y}};
}

int CDtk3d_PlacedSurf::ArcCount(double span, double radius, const CDtk3d_SampleRequest& request) {
  return CDtkTools_ArcSegmentCount(span, radius,
                                   {request.perQuarterTurn, request.maxCount, request.tolerance});
}

// Around the axis

CDtk3d_PlacedSurf::Spokes CDtk3d_PlacedSurf::SpokesAt(double angle) const {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  // The second vector is the derivative of the first by the angle, so it points the way the angle
  // grows.
  return {cosine * m_position.X + sine * m_position.Y, cosine * m_position.Y - sine * m_position.X};
}

double CDtk3d_PlacedSurf::AngleTo(const CDtk3d_Axis3& other) const {
  constexpr double kNoAngle = 1e-8;
  return AngleAroundAxis({.from = m_position.X, .to = other.X, .axis = m_position.Z}, kNoAngle);
}

double CDtk3d_PlacedSurf::SenseOf(const CDtk3d_Axis3& other) const {
  return m_position.Z.DotProduct(other.Z) < 0 ? -1 : 1;
}

double CDtk3d_PlacedSurf::Reach(double tolerance) const {
  // Without a finite v range, or with a tiny tolerance, the factor 1 leaves the bare sine of the
  // tilt to be compared.
  return Range(kV).IsFinite() && tolerance > 2 * kTolerance ? Range(kV).Length() : 1;
}

// The fold moves a value onto the end of the range that it almost meets. On a large radius that
// would be a way in space, so the value stays beside the end.
double CDtk3d_PlacedSurf::NearStart(Along along, double angle, double radius,
                                    const std::optional<Dtk_2dpnt>& start) const {
  constexpr double kNoWay = 1e-5;
  const double folded = FoldParamIntoRange(
      along, angle, start ? std::optional(Coordinate(*start, along)) : std::nullopt, kTolerance);
  // The remainder drops the whole turns that the fold added and leaves the snap to the end. A snap
  // of 1e-7 makes 1e-4 on radius 1000, which is too far and is undone, but 1e-6 on radius 10,
  // which stays.
  const double moved = std::remainder(angle - folded, kTwoPi);
  const bool isFar = std::abs(moved) <= kTolerance && std::abs(moved * radius) > kNoWay;
  return isFar ? folded + moved : folded;
}

CDtk3d_Inversion CDtk3d_PlacedSurf::Refused(const std::optional<Dtk_2dpnt>& start) {
  CDtk3d_Inversion inversion;
  inversion.at.uv = start.value_or(Dtk_2dpnt());
  return inversion;
}

CDtk3d_Inversion CDtk3d_PlacedSurf::Accepted(const Dtk_2dpnt& uv, int order) const {
  CDtk3d_Inversion inversion;
  inversion.accepted = Evaluate(inversion.at, uv, order);
  return inversion;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_PlacedSurf::StraightIsoCurve(Along fixed, double value,
                                                                  double from, double to) const {
  return CDtk3d_Line::Through(PointAt(Uv(fixed, value, from)), PointAt(Uv(fixed, value, to)));
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_PlacedSurf::Parallel(Along fixed, double value, double from,
                                                          double to, double leastRadius) const {
  const Dtk_pnt start = PointAt(Uv(fixed, value, from)), centre = start.ProjectOnLine(Axis());
  // Written as a negation so that a distance that is not a number is refused too.
  if (!(Distance(centre, start) >= leastRadius)) return nullptr;
  // An arc that runs down in the parameter needs the reversed axis. From 90 to 0 degrees about Z
  // it would go the long way of 270.
  return std::make_unique<CDtk3d_Circle>(CDtk3d_Circle::Arc{
      centre, start, PointAt(Uv(fixed, value, to)), from > to ? -m_position.Z : m_position.Z});
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_PlacedSurf::Meridian(const Dtk_pnt& centre, double v,
                                                          double from, double to) const {
  const Dtk_pnt start = PointAt({from, v});
  if (!(Distance(centre, start) >= kTolerance)) return nullptr;
  // Here v is the angle about the axis, so this vector stands across the meridian's plane and
  // serves as the arc's axis.
  const Dtk_dir ahead = SpokesAt(v).ahead;
  return std::make_unique<CDtk3d_Circle>(
      CDtk3d_Circle::Arc{centre, start, PointAt({to, v}), from > to ? -ahead : ahead});
}

CDtk3d_Box CDtk3d_PlacedSurf::BoxOfRims() const {
  const auto& [u, v] = m_ranges;
  CDtk3d_Box box;
  if (!v.IsFinite()) return box;
  for (const double end : {v.min, v.max}) {
    // A rim that shrinks to a point has no curve, so its point is added by itself. An unbounded v
    // leaves the box empty.
    box.AddPoint(PointAt({u.min, end}));
    if (const auto rim = IsoCurve(kV, end, u.min, u.max)) {
      box.AddPoint(rim->GetBoundingBox().min);
      box.AddPoint(rim->GetBoundingBox().max);
    }
  }
  return box;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_PlacedSurf::OutlineCircle(
    const Dtk_Plane& plane, double radius, const std::optional<Dtk_Range>& angles) const {
  auto circle = std::make_unique<CDtk3d_Circle>(
      radius, m_position.origin.ProjectOnPlane(plane).point, m_position.X, m_position.Y);
  if (angles) circle->SetRange(angles->start, angles->end);
  // The range is set before this, as its angles are counted about Z, and the reversal then turns
  // the circle together with them.
  if (plane.normal.DotProduct(m_position.Z) < 0) circle->Reverse();
  return circle;
}

void CDtk3d_PlacedSurf::WriteRecord(CDtkTools_BrepFile& file, int owners,
                                    std::initializer_list<double> sizes) const {
  CDtk3d_Surf::Write(file, owners);
  file.WriteDoubles(sizes);
  m_position.Write(file);
}
