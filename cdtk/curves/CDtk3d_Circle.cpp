/*
 * Keeps a circle or arc as a frame, a radius, an offset and a range of angles counted from the
 * frame's X, and answers most questions by arithmetic on those angles. Turning the frame renumbers
 * the points, so whoever does it must also bring the range into line. The radius may be negative,
 * which puts the points opposite the frame's X; Reach serves where a length is needed. Moves read
 * what the offset adds to the radius, let the conic do the work, and then restore that sign.
 */
#include "cdtk/curves/CDtk3d_Circle.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CurveRules.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

using cdtk::Distance;
using cdtk::kPi;
using cdtk::kTolerance;
using cdtk::kTwoPi;

namespace {

CDtk3d_Axis3 FrameOf(const CDtk3d_Circle::Arc& arc) {
  // X points at the start, which therefore has parameter 0, and parameters grow counter-clockwise
  // about the normal.
  const Dtk_dir x = arc.start - arc.centre;
  return {arc.centre, x, arc.normal.CrossProduct(x)};
}

}  // namespace

int CDtkTools_ArcSegmentCount(double span, double radius, const CDtk_ArcDivision& division) {
  // The upper limit keeps the later casts within the range of int.
  constexpr double kFewest = 2, kLargestCount = 1e9;
  const double quarters = std::max(1.0, span / (kPi / 2));
  const double even = std::min(kLargestCount, std::trunc(division.perQuarterTurn * quarters));
  const double share = division.tolerance / std::abs(radius);
  // A tolerance as large as the radius, or a radius of 0, gives no usable angle for acos, so the
  // even division stands alone.
  if (!(share < 1)) return static_cast<int>(even);
  // A chord over twice acos(1 - share) strays from the arc by just the tolerance; adding 0.5
  // before rounding makes the count go up. A whole turn of radius 10 with tolerance 0.1 gives
  // 6.283 / 0.283 = 22.2, hence 23. A tolerance of 0 gives infinity, which `most` cuts down.
  const double byTolerance = std::round(span / (2 * std::acos(1 - share)) + 0.5);
  return static_cast<int>(
      std::max(std::min<double>(division.most, std::max(even, byTolerance)), kFewest));
}

// Making

CDtk3d_Circle::CDtk3d_Circle(double radius, const CDtk3d_Axis3& position)
    : CDtk3d_Conic(position, {ConicShape::kEllipse, radius, radius}) {}

CDtk3d_Circle::CDtk3d_Circle(const Arc& arc)
    : CDtk3d_Circle(Distance(arc.centre, arc.start), FrameOf(arc)) {
  // Ends that coincide skip the cut; Through relies on this for an uncut circle by passing p1
  // twice.
  if (Distance(arc.start, arc.end) >= kTolerance) SetRange(0, ParamOfPoint(arc.end));
}

std::unique_ptr<CDtk3d_Circle> CDtk3d_Circle::Through(const Dtk_pnt& p1, const Dtk_pnt& p2,
                                                      const Dtk_pnt& p3, bool arc) {
  const auto plane = CDtkTools_CircleThrough3Points(p1, p2, p3);
  if (!plane) return nullptr;
  // The arc runs counter-clockwise about the plane's normal, so the sense of that normal decides
  // whether p2 lies on it.
  return std::make_unique<CDtk3d_Circle>(Arc{plane->point, p1, arc ? p3 : p1, plane->normal});
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Circle::Clone() const {
  return std::make_unique<CDtk3d_Circle>(*this);
}

// Questions

int CDtk3d_Circle::GetSegmentCount(const CDtk_ArcDivision& division) const {
  return CDtkTools_ArcSegmentCount(m_end - m_start, Radius(), division);
}

bool CDtk3d_Circle::IsAxisAlong(const Dtk_dir& direction, double tolerance) const {
  // Multiplied by the radius, the tilt becomes a distance at the rim: with radius 100 and a unit
  // direction, a tilt of 0.001 towards X counts as 0.1.
  return std::abs(Radius() * direction.DotProduct(m_position.X)) < tolerance &&
         std::abs(Radius() * direction.DotProduct(m_position.Y)) < tolerance;
}

std::optional<std::array<double, 2>> CDtk3d_Circle::GetTangentParams(
    const Dtk_dir& direction) const {
  if (std::abs(m_position.Z.DotProduct(direction)) > kTolerance) return std::nullopt;
  // The tangent is square to the spoke, so both ends of this diameter have it along the direction.
  // ParamOfPoint takes just the angle of each point.
  const Dtk_dir spoke = GetEffectiveRadius() * m_position.Z.CrossProduct(direction);
  return std::array{ParamOfPoint(Centre() + spoke), ParamOfPoint(Centre() - spoke)};
}

bool CDtk3d_Circle::IsSameGeometry(const CDtk3d_Curve& other, double tolerance) const {
  const auto* circle = other.As<CDtk3d_Circle>();
  // Ranges and the place of X are not compared, so two different arcs of one circle match;
  // opposite normals do not.
  return circle && cdtk::CrossNorm(m_position.Z, circle->m_position.Z) * Reach() <= tolerance &&
         m_position.Z.DotProduct(circle->m_position.Z) >= 0 &&
         std::abs(Reach() - circle->Reach()) <= tolerance &&
         Centre().IsEqual(circle->Centre(), tolerance);
}

void CDtk3d_Circle::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Curve::Write(file, owners);
  file.WriteDouble(Radius());
  m_position.Write(file);
}

// The offset. One whose direction lies in the circle's plane would change sides with the smallest
// turn of either, so every move says anew what it adds to the radius.

double CDtk3d_Circle::Widening() const {
  if (!HasOffset()) return 0;
  return m_offsetDirection.DotProduct(m_position.Z) >= 0 ? -m_offset : m_offset;
}

void CDtk3d_Circle::SetWidening(double widening) {
  // Corrects the sign alone; the size is whatever the move has left. A widening of 3 that has
  // become -3 gives a negative product, and m_offset is flipped.
  if (widening * Widening() < 0) m_offset = -m_offset;
}

void CDtk3d_Circle::Scale(const Dtk_pnt& centre, double factor) {
  const double widening = Widening();
  CDtk3d_Conic::Scale(centre, factor);
  // A negative factor asks for the opposite sign of the old widening.
  SetWidening(factor * widening);
}

void CDtk3d_Circle::Rotate(const Dtk_Axis& axis, double angle) {
  // Has to be read first: the move may change both the normal and the offset direction it is
  // computed from.
  const double widening = Widening();
  CDtk3d_Conic::Rotate(axis, angle);
  SetWidening(widening);
}

void CDtk3d_Circle::Mirror(const Dtk_Plane& plane) {
  const double widening = Widening();
  CDtk3d_Conic::Mirror(plane);
  SetWidening(widening);
}

void CDtk3d_Circle::Transform(const CDtk3d_Matrix& matrix) {
  const double widening = Widening();
  CDtk3d_Conic::Transform(matrix);
  SetWidening(widening);
}

void CDtk3d_Circle::Offset(double distance, const Dtk_dir& direction) {
  constexpr double kAlongAxis = 0.001;
  if (!(direction.Norm() > kTolerance)) return;
  MakeRadiusPositive();
  if (cdtk::CrossNorm(direction.GetNormalized(), m_position.Z) >= kAlongAxis) {
    SetOffset(distance, direction);
    return;
  }
  // Along the axis, to within a sine of kAlongAxis, the radius itself changes and no offset is
  // stored. That may carry it below 0, hence the second MakeRadiusPositive.
  m_shape = m_shape.WithOffsetRadii(direction.DotProduct(m_position.Z) >= 0 ? distance : -distance);
  MakeRadiusPositive();
  DropCaches();
}

void CDtk3d_Circle::MakeRadiusPositive() {
  if (Radius() > -kTolerance) return;
  // Negating the radius and both axes leaves each point at its parameter, and Z keeps its sense.
  // The offset has to change sign with them to go on widening or narrowing as before.
  m_shape.Scale(-1);
  m_position.X.Reverse();
  m_position.Y.Reverse();
  m_offset = -m_offset;
}

// The range

void CDtk3d_Circle::TurnFrame(double angle) {
  const Dtk_2ddir x(std::cos(angle), std::sin(angle));
  // The pair holds both new axes before either is assigned; otherwise Y would be computed from the
  // turned X.
  std::tie(m_position.X, m_position.Y) = std::pair(FromLocal(x), FromLocal(x.Normal()));
}

void CDtk3d_Circle::SetRange(double t1, double t2) {
  DropCaches();
  // Equal parameters, or NaN, mean a whole turn. The frame is turned first so that it begins at
  // the point that had parameter t1.
  if (!(Reach() * std::abs(t1 - t2) >= kTolerance)) {
    if (std::abs(std::remainder(t1, kTwoPi)) > kTolerance) TurnFrame(t1);
    MakeWholeTurn();
    return;
  }
  m_start = t1;
  m_end = t2 > t1 ? t2 : t1 + cdtk::SweepBetween(t1, t2);
  m_closed = Distance(StartPoint(), EndPoint()) < kTolerance;
  m_sampleCount = cdtk::ArcSampleCount(m_end - m_start);
}

void CDtk3d_Circle::Reverse() {
  const double widening = Widening();
  // An open arc gets its old end at parameter 0: from 0.5 to 2 it becomes 0 to 1.5. Turning a
  // closed one by twice its start leaves the start point at m_start once the sense is reversed, so
  // its range can stay.
  TurnFrame(m_closed ? 2 * m_start : m_end);
  TurnOver();
  SetWidening(widening);
  if (!m_closed) StoreRange({0, m_end - m_start});
}

// Points and lengths

bool CDtk3d_Circle::Evaluate(CDtk3d_CurvePoint& at, double t, int order, Beyond) const {
  EvaluateShape(OffsetShape(), at, t, order);
  return true;
}

ConicShape CDtk3d_Circle::OffsetShape() const {
  const double radius = GetEffectiveRadius();
  return {ConicShape::kEllipse, radius, radius};
}

CDtk3d_Box CDtk3d_Circle::ComputeBoundingBox() const { return BoxOfPoles(OffsetShape()); }

double CDtk3d_Circle::ArcLength(double t1, double t2, double) const { return Reach() * (t2 - t1); }

double CDtk3d_Circle::ParamAtLength(double t0, double length, double) const {
  return Reach() > 0 ? t0 + length / Reach() : t0;
}

double CDtk3d_Circle::ParamOfPoint(const Dtk_pnt& point) const {
  constexpr double kNoAngle = 1e-8;
  const Dtk_dir local = m_position.ToLocal(point);
  if (local.Norm() < kTolerance) return m_start;
  // The angle that spans kTolerance along the rim, such as 1e-9 at a reach of 100; below a reach
  // of 1 it grows no further.
  const double slack = kTolerance / std::max(Reach(), 1.0);
  const double angle =
      (GetEffectiveRadius() < -kTolerance ? -local : local).PolarAngle(std::min(kNoAngle, slack));
  return cdtk::NearestTurn(angle, Range(), slack);
}

CDtk3d_Foot CDtk3d_Circle::ProjectPoint(const Dtk_pnt& point, std::optional<double> start,
                                        double) const {
  double t = ParamOfPoint(point);
  // One turn towards the start value: 0.1 with a start of 6.2 becomes 6.383. The result may thus
  // lie outside the range.
  if (start && std::abs(*start - t) > kPi) t += std::copysign(kTwoPi, *start - t);
  return {t, PointAt(t), std::isfinite(t)};
}

// New curves

std::unique_ptr<CDtk2d_Curve> CDtk3d_Circle::Make2d() const {
  const double sign = GetEffectiveRadius() < -kTolerance ? -1 : 1;
  // The offset goes into the plain radius here. A negative one is reversed together with both
  // axes, so parameters keep their points and the range can be copied.
  auto circle = std::make_unique<CDtk2d_Circle>(
      sign * GetEffectiveRadius(), cdtk::InPlane(Centre()), cdtk::InPlane(sign * m_position.X),
      cdtk::InPlane(sign * m_position.Y));
  circle->SetRange(m_start, m_end);
  return circle;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Circle::Join(const CDtk3d_Curve& next) const {
  const auto* circle = next.As<CDtk3d_Circle>();
  if (circle && std::abs(Reach() - circle->Reach()) <= cdtk::kSameCarrier &&
      Distance(Centre(), circle->Centre()) <= cdtk::kSameCarrier) {
    auto joined =
        std::make_unique<CDtk3d_Circle>(Arc{Centre(), StartPoint(), next.EndPoint(), m_position.Z});
    // Only radius and centre were compared so far; a next arc in another plane or of the other
    // sense has to be caught here.
    if (cdtk::IsJoinOf<CDtk3d_Curve>(*joined, *this, next)) return joined;
  }
  return JoinGeneric(*this, next, false, cdtk::kCoarseTolerance);
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Circle::Extend(double atStart, double atEnd,
                                                    const CDtk3d_Extension&) const {
  const Dtk_Range range{m_start - atStart / Reach(), m_end + atEnd / Reach()};
  if (!(range.Length() * Reach() >= kTolerance)) return nullptr;
  auto circle = std::make_unique<CDtk3d_Circle>(*this);
  if (range.Length() > kTwoPi - kTolerance) {
    circle->SetRange(0, kTwoPi);
    return circle;
  }
  // A range that would pass the seam is centred on pi.
  const bool passesSeam = range.start < -kTolerance || range.end > kTwoPi - kTolerance;
  // The frame turns by as much as the range moves back, so the points stay. The range -1 to 2 has
  // its middle at 0.5; the turn of 0.5 - pi makes it 1.64 to 4.64.
  const double turn = passesSeam ? range.Middle() - kPi : 0;
  circle->TurnFrame(turn);
  circle->SetRange(range.start - turn, range.end - turn);
  return circle;
}
