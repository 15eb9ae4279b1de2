/*
 * Evaluates, inverts, moves and offsets a circular cylinder whose u is the arc length on the
 * carrier of radius m_radius. Dividing u by m_radius gives the angle, while points lie at
 * TotalRadius(), so an offset changes the surface but not its parameters. The constructors lay out
 * a whole turn in u; SetRange later holds u within that turn and hands v to the base class. The
 * moves of CDtk3d_PlacedSurf come back here through ScaleShape and TurnOver, which keep radius,
 * ranges and frame in step. InvertPoint reverses Evaluate and ends by calling it through Accepted.
 */
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"

#include <algorithm>
#include <cmath>

#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"

using namespace cdtk;

namespace {

// Above it, a face is likely to be a small part of the turn.
constexpr double kLargeRadius = 150;

// Limits u alone; v passes through as it is. With whole set, the u of the box is replaced by the
// full turn, whatever it was.
CDtk2d_Box HeldInTurn(CDtk2d_Box box, double turn, bool whole) {
  box.min.x = whole ? 0 : std::max(box.min.x, 0.0);
  box.max.x = whole ? turn : std::min(box.max.x, turn);
  return box;
}

}  // namespace

CDtk3d_Cylinder::CDtk3d_Cylinder(double radius, const CDtk3d_Axis3& position)
    : CDtk3d_PlacedSurf(position), m_radius(radius) {
  InitWholeTurn(kU, CDtkTools_CircleSegmentCount(radius), Turn());
}

CDtk3d_Cylinder::CDtk3d_Cylinder(double radius, const CDtk3d_Axis3& position, double height)
    : CDtk3d_Cylinder(radius, position) {
  SetRange(kV, 0, height);
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cylinder::Clone() const {
  return std::make_unique<CDtk3d_Cylinder>(*this);
}

std::optional<CDtk3d_Analytic> CDtk3d_Cylinder::AsAnalytic() const {
  return CDtk3d_Analytic{.frame = m_position, .radius = m_radius, .offset = m_offset};
}

void CDtk3d_Cylinder::Write(CDtkTools_BrepFile& file, int owners) const {
  // The scaling is done on a copy, since it changes the ranges. With radius 10, a u range of 0 to
  // 62.83 is written as 0 to 6.283.
  CDtk3d_Cylinder inAngles = *this;
  inAngles.ScaleRange(kU, 1 / m_radius);
  inAngles.WriteRecord(file, owners, {m_radius});
}

void CDtk3d_Cylinder::ScaleShape(double factor) {
  m_radius *= factor;
  for (const Along along : kBothDirections) ScaleRange(along, factor);
  // Has to come last: the step follows from the new radius and the new turn. FollowFrame has
  // scaled m_offset before this call, so TotalRadius() is already the new one.
  SampleAsCircle(kU, TotalRadius(), Turn());
}

void CDtk3d_Cylinder::TurnOver() {
  // Reversing Z alone would move the points, so v changes sign with it: a range of 2 to 5 becomes
  // -5 to -2.
  m_position.Z.Reverse();
  ReverseRange(kV);
}

// Points

bool CDtk3d_Cylinder::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                               double extraOffset) const {
  // The speed is the way made on the offset surface for a unit of u on the carrier. Radius 10 with
  // offset 5 gives 1.5, which scales all derivatives in u.
  const double radius = TotalRadius() + extraOffset, speed = radius / m_radius;
  const auto [outwards, ahead] = SpokesAt(uv.x / m_radius);
  at.uv = uv;
  at.P = m_position.origin + (uv.y * m_position.Z + radius * outwards);
  if (order < 1) return true;
  at.Du = speed * ahead;
  at.Dv = m_position.Z;
  if (order < 2) return true;
  at.Duu = -speed / m_radius * outwards;
  at.Dvv = at.Duv = {};
  if (order < 3) return true;
  at.Duuu = -at.Du / (m_radius * m_radius);
  at.Dvvv = at.Duuv = at.Duvv = {};
  return true;
}

Dtk_dir CDtk3d_Cylinder::Normal(const Dtk_2dpnt& uv, bool) const {
  const Dtk_dir outwards = SpokesAt(uv.x / m_radius).outwards.GetNormalized();
  return TotalRadius() < -kTolerance ? -outwards : outwards;
}

CDtk3d_Inversion CDtk3d_Cylinder::InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                                              double, int order) const {
  const Dtk_dir local = m_position.ToLocal(point);
  if (std::abs(TotalRadius()) < kTolerance || InPlane(local).IsNull(kTolerance))
    return Refused(start);
  // With a negative total radius the point lies opposite its spoke, so half a turn is added. For
  // radius 10 and offset -15, u = 0 lies at local x = -5: atan2 gives pi, and the sum is a whole
  // turn, the same place as u = 0.
  const double angle = std::atan2(local.y, local.x) + (TotalRadius() < 0 ? kPi : 0);
  return Accepted({NearStart(kU, angle * m_radius, 1, start), local.z}, order);
}

// Ranges

void CDtk3d_Cylinder::SetRange(Along along, double from, double to) {
  if (along == kV) return CDtk3d_Surf::SetRange(kV, from, to);
  SetAngleRange(kU, from, to, {.allowed = {0, Turn()}, .turn = Turn()});
}

CDtk2d_Box CDtk3d_Cylinder::GetParamBox(bool extended) const {
  CDtk2d_Box box = BoxOfRanges();
  if (!extended) return box;
  box.Scale(2);
  return HeldInTurn(box, Turn(), m_radius <= kLargeRadius);
}

CDtk2d_Box CDtk3d_Cylinder::GetParamBoxWithMargin(double margin) const {
  const bool isLarge = m_radius > kLargeRadius;
  // A range of 4 with a margin of 10 lacks 6 and grows by 6 at each end; one longer than the
  // margin stays as it is.
  const auto lack = [&](Along along) { return std::max(margin - Range(along).Length(), 0.0); };
  CDtk2d_Box box = BoxOfRanges();
  box.Enlarge(isLarge ? Dtk_2ddir(lack(kU), lack(kV)) : Dtk_2ddir(0, margin));
  return HeldInTurn(box, Turn(), !isLarge);
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cylinder::CloneExtended(const CDtk3d_Margins& margins,
                                                            const Dtk_2dpnt&, bool) const {
  auto clone = std::make_unique<CDtk3d_Cylinder>(*this);
  // A surface shrunk to its axis, or turned through it, comes back with its ranges unchanged.
  if (TotalRadius() < kTolerance) return clone;
  clone->ExtendAngle(kU, margins, 1, Turn());
  clone->SetRange(kV, Range(kV).min - margins.before.y, Range(kV).max + margins.after.y);
  return clone;
}

CDtk3d_SampleCounts CDtk3d_Cylinder::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  const auto& [u, v] = m_ranges;
  return {{ArcCount(u.Length() / m_radius, m_radius, request), 2}, {u.Length(), v.Length()}};
}

// Other surfaces

bool CDtk3d_Cylinder::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  constexpr double kSameAxis = 0.01;
  const auto* cylinder = other.As<CDtk3d_Cylinder>();
  if (!cylinder) return false;
  const Dtk_Axis axis = cylinder->Axis();
  return std::abs(cylinder->TotalRadius() - TotalRadius()) <= tolerance &&
         CrossNorm(m_position.Z, axis.direction) <= kSameAxis &&
         CrossNorm(m_position.Z, axis.point - m_position.origin) < tolerance;
}

std::optional<double> CDtk3d_Cylinder::IsOffsetOf(const CDtk3d_Surf& other,
                                                  double tolerance) const {
  const auto* cylinder = other.As<CDtk3d_Cylinder>();
  if (!cylinder) return std::nullopt;
  // Where this one is in use, as the axes may lean and the origins lie anywhere along them.
  const double height = Range(kV).IsFinite() ? Range(kV).Middle() : 0;
  const Dtk_dir apart = m_position.origin + height * m_position.Z - cylinder->m_position.origin;
  if (CrossNorm(apart, cylinder->m_position.Z) > tolerance) return std::nullopt;
  // The sine of the angle between the axes, times the v length, is how far they drift apart over
  // the range.
  if (CrossNorm(m_position.Z, cylinder->m_position.Z) * Reach(tolerance) >= tolerance)
    return std::nullopt;
  return cylinder->TotalRadius() - TotalRadius();
}

CDtk3d_ParamMap CDtk3d_Cylinder::GetParamMapTo(const CDtk3d_Surf& other) const {
  const auto* cylinder = other.As<CDtk3d_Cylinder>();
  if (!cylinder && !other.As<CDtk3d_Cone>()) return CDtk3d_ParamMap::None();
  const CDtk3d_Axis3 frame = *other.GetPosition();
  const double sense = SenseOf(frame);
  // The map takes the other's parameters to this one's. Lengths on radius 5 double on radius 10,
  // whereas a cone's u is an angle and needs the whole radius as its factor.
  const double stretch = cylinder ? m_radius / cylinder->m_radius : m_radius;
  return {{{sense * stretch, 0}, {0, sense}},
          {m_radius * AngleTo(frame), m_position.ToLocal(frame.origin).z}};
}

bool CDtk3d_Cylinder::CanOffset(double wholeOffset) const {
  return m_radius + wholeOffset > kTolerance;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cylinder::OffsetExact(double distance) const {
  auto clone = std::make_unique<CDtk3d_Cylinder>(*this);
  double radius = TotalRadius() + distance;
  // Past the axis the frame makes half a turn and the radius turns positive, which leaves each
  // point at its u. Radius 10 moved by -15 gives -5, stored as radius 5 with an offset of -5.
  if (radius < -kTolerance) {
    clone->Rotate(Axis(), kPi);
    radius = -radius;
  }
  clone->SetOffset(radius - m_radius);
  return clone;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cylinder::MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                               double angle) const {
  const double along = m_position.Z.DotProduct(pull.direction);
  if (std::abs(std::abs(along) - 1) > kTolerance || std::abs(angle) <= kTolerance) return nullptr;
  const double height = pull.direction.DotProduct(m_position.origin - pull.origin);
  // Going back by the height leads to the section at the pull's origin, and the apex lies radius /
  // tan(angle) ahead of it. Radius 10, 45 degrees and height 3 put it 7 from the cylinder's
  // origin.
  const Dtk_pnt apex =
      m_position.origin + (TotalRadius() / std::tan(angle) - height) * pull.direction;
  return std::make_unique<CDtk3d_Cone>(along > 0 ? -angle : angle, apex, m_position.X,
                                       m_position.Y);
}
