/*
 * Computes circles and arcs in the plane with the offset taken into the radius: points, box and
 * area all come from one shape that has the offset radius. ParamOfPoint leads the other way, from
 * a point to its angle, and limits, projections and arcs made from points rely on it. The frame
 * decides where t = 0 lies and which way round the curve runs. Whoever turns the frame therefore
 * has to see to it that the range still fits.
 */
#include "cdtk/curves2d/CDtk2d_Circle.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CurveRules.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

using cdtk::Distance;
using cdtk::InSpace;
using cdtk::kTolerance;

// Making

CDtk2d_Circle::CDtk2d_Circle(const Arc& arc)
    : CDtk2d_Circle(arc.radius != 0 ? arc.radius : Distance(arc.centre, arc.start), arc.centre,
                    arc.start - arc.centre,
                    (arc.counterClockwise ? 1 : -1) * (arc.start - arc.centre).Normal()) {
  // The circle is whole until here, with X towards the start. From (1, 0) to (0, 1) about the
  // origin the end is at pi / 2, or clockwise, where Y points down, at 3 pi / 2.
  if (Distance(arc.start, arc.end) >= kTolerance) SetRange(0, ParamOfPoint(arc.end));
}

std::unique_ptr<CDtk2d_Circle> CDtk2d_Circle::Through(const Dtk_2dpnt& p1, const Dtk_2dpnt& p2,
                                                      const Dtk_2dpnt& p3, bool arc) {
  const auto plane = CDtkTools_CircleThrough3Points(InSpace(p1), InSpace(p2), InSpace(p3));
  if (!plane) return nullptr;
  // The sign of the plane's normal tells which way round the three points follow each other. With
  // p1 as the end too, the constructor leaves the circle whole.
  return std::make_unique<CDtk2d_Circle>(
      Arc{cdtk::InPlane(plane->point), p1, arc ? p3 : p1, plane->normal.z >= 0});
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Circle::Clone() const {
  return std::make_unique<CDtk2d_Circle>(*this);
}

// Comparing and writing

bool CDtk2d_Circle::IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const {
  // Only the carriers are compared, with their offsets: the ranges and the places where t = 0 lies
  // may differ, and the centres may be whole periods apart.
  const auto* circle = other.As<CDtk2d_Circle>();
  return circle && std::abs(Size() - circle->Size()) <= tolerance &&
         m_position.Sense() == circle->m_position.Sense() &&
         Centre().IsEqualPeriodic(circle->Centre(), m_periods, tolerance);
}

void CDtk2d_Circle::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk2d_Curve::Write(file, owners);
  file.WriteDouble(Radius());
  m_position.Write(file);
}

// The offset

double CDtk2d_Circle::GetOffsetRadius() const {
  // With radius 5 and offset 2 it is 3 in a right-handed frame and 7 in a left-handed one.
  return HasOffset() ? Radius() - m_position.Sense() * m_offset : Radius();
}

ConicShape CDtk2d_Circle::OffsetShape() const {
  const double radius = GetOffsetRadius();
  return {ConicShape::kEllipse, radius, radius};
}

void CDtk2d_Circle::Scale(const Dtk_2dpnt& centre, double factor) {
  CDtk2d_Conic::Scale(centre, factor);
  if (factor < 0) m_offset = -m_offset;  // it is part of the radius
}

bool CDtk2d_Circle::Offset(double distance) {
  const ConicShape moved = m_shape.WithOffsetRadii(m_position.Sense() * distance);
  // The radius must keep its sign and at least the size of the tolerance, so a negative one is
  // tested turned round. The shape is stored only afterwards: a refused offset changes nothing.
  if (!((Radius() < 0 ? -moved.a : moved.a) >= kTolerance)) return false;
  m_shape = moved;
  return true;
}

std::optional<CDtk2d_Circle> CDtk2d_Circle::Offsetted(double distance) const {
  CDtk2d_Circle copy = *this;
  if (!copy.Offset(distance)) return std::nullopt;
  return copy;
}

// The range

void CDtk2d_Circle::TurnFrame(double angle) {
  const Dtk_2ddir x(std::cos(angle), std::sin(angle));
  // Both axes are worked out in the old frame before it is replaced, and by way of local
  // coordinates, so a left-handed frame stays left-handed. The range is left to the caller.
  m_position = {Centre(), FromLocal(x), FromLocal(x.Normal())};
}

void CDtk2d_Circle::SetRange(double t1, double t2) {
  // What counts is the length of the arc and not the angle: 0.001 may be an arc on a large circle
  // and nothing on a tiny one. Ends that are not numbers also give the whole circle.
  if (!(Size() * std::abs(t1 - t2) >= kTolerance)) return MakeWholeTurn();
  StoreRange({t1, t2 > t1 ? t2 : t1 + cdtk::SweepBetween(t1, t2)});
  // The end points are read through the range, so this must come after it is stored.
  m_closed = Distance(StartPoint(), EndPoint()) < kTolerance;
  m_sampleCount = cdtk::ArcSampleCount(m_end - m_start);
}

void CDtk2d_Circle::SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) {
  const double start = ParamOfPoint(first);
  // Points that lie whole periods apart count as equal here.
  if ((last - first).PeriodicNorm(m_periods) >= kTolerance)
    return SetRange(start, ParamOfPoint(last));
  // The remainder is near 0 for a start near 2 pi as well, so the frame isn't turned for nothing.
  if (std::abs(std::remainder(start, cdtk::kTwoPi)) > kTolerance) TurnFrame(start);
  MakeWholeTurn();
}

void CDtk2d_Circle::Reverse() {
  // For an arc over [1, 3] the old end becomes t = 0, and after TurnOver the old start is at 2,
  // hence the range [0, 2]. For a closed circle the new t is the old 2 * start - t, so the start
  // point stays at the same parameter and the range can stay too.
  TurnFrame(m_closed ? 2 * m_start : m_end);
  TurnOver();
  if (!m_closed) StoreRange({0, m_end - m_start});
}

// Points

bool CDtk2d_Circle::Evaluate(CDtk2d_CurvePoint& at, double t, int, Beyond) const {
  EvaluateShape(OffsetShape(), at, t);
  return true;
}

double CDtk2d_Circle::DistanceToPoint(const Dtk_2dpnt& point) const {
  // The centre has no local direction; the null vector in its place gives minus the radius.
  return ToLocal(point).value_or(Dtk_2ddir()).Norm() - Size();
}

double CDtk2d_Circle::ParamOfPoint(const Dtk_2dpnt& point) const {
  const auto local = ToLocal(point);
  if (!local) return m_start;
  // The tolerance as an angle on this circle. The lower bound on the size keeps it from exceeding
  // 1.
  const double slack = kTolerance / std::max(Size(), kTolerance);
  const double angle =
      (GetOffsetRadius() < -kTolerance ? -*local : *local).Angle(std::min(kTolerance, slack));
  return cdtk::NearestTurn(angle, Range(), slack);
}

CDtk2d_Foot CDtk2d_Circle::ProjectPoint(const Dtk_2dpnt& point, std::optional<double>) const {
  const double t = ParamOfPoint(point);
  return {t, PointAt(t), std::isfinite(t)};
}

// Size

CDtk2d_Box CDtk2d_Circle::ComputeBoundingBox() const {
  const Dtk_2ddir &x = m_position.X, &y = m_position.Y;
  CDtk2d_Box box;
  // The first axis is the plane's x direction seen in the frame, the second its y direction. Along
  // an arc each coordinate is extreme where the curve goes farthest along that axis or ends.
  for (const Dtk_2ddir& axis : {Dtk_2ddir(x.x, y.x), Dtk_2ddir(x.y, y.y)}) {
    for (const double t : OffsetShape().ExtremeParams(axis, Range())) box.AddPoint(PointAt(t));
  }
  return box;
}

double CDtk2d_Circle::AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const {
  return ShapeAreaIntegral(OffsetShape(), reference, axis);
}

// New curves

std::unique_ptr<CDtk3d_Curve> CDtk2d_Circle::Make3d() const {
  constexpr int kFewestSamples = 3;
  // The offset goes into the radius here, so the circle in space needs none of its own.
  auto circle = std::make_unique<CDtk3d_Circle>(GetOffsetRadius(), InSpace(Centre()),
                                                InSpace(m_position.X), InSpace(m_position.Y));
  circle->SetRange(m_start, m_end);
  circle->SetSampleCount(std::max(kFewestSamples, m_sampleCount));
  return circle;
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Circle::Join(const CDtk2d_Curve& next) const {
  const auto* circle = next.As<CDtk2d_Circle>();
  if (circle && std::abs(Size() - circle->Size()) <= cdtk::kSameCarrier &&
      Distance(Centre(), circle->Centre()) <= cdtk::kSameCarrier) {
    auto joined = std::make_unique<CDtk2d_Circle>(
        Arc{Centre(), StartPoint(), next.EndPoint(), m_position.Sense() > 0});
    // Equal centres and sizes don't show that the next arc goes on the same way round, so the
    // joined arc is tested against both parts. If it fails, the general way is taken.
    if (cdtk::IsJoinOf<CDtk2d_Curve>(*joined, *this, next)) {
      joined->SetPeriods(m_periods);
      return joined;
    }
  }
  return JoinGeneric(*this, next, false, cdtk::kCoarseTolerance);
}
