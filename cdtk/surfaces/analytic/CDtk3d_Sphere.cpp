/*
 * Describes a sphere by a latitude u and a longitude v about the frame's Z, with the pole on the
 * +Z side at u = -90 degrees and the opposite one at +90. The constructors settle the frame, the
 * radius and the sample intervals, and the ranges are then narrowed through SetRange. Evaluation,
 * inversion and range handling work with TotalRadius, which may be negative once an offset passes
 * the centre, while m_radius and m_offset are stored apart. OffsetExact merges the two and
 * restores a positive radius.
 */
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"

#include <algorithm>
#include <cmath>

#include "cdtk/surfaces/analytic/TurnedCircle.h"

using namespace cdtk;

namespace {

constexpr double kPole = kPi / 2;
constexpr int kFewestOnMeridian = 16;

int MeridianIntervals(double radius) {
  // A meridian is half a circle, so it takes half the segments: 100 give 50, but 20 give 16.
  return std::max(kFewestOnMeridian, CDtkTools_CircleSegmentCount(radius) / 2);
}

CDtk3d_Axis3 FrameAtCommonEnd(const Dtk_pnt& centre, const CDtk3d_Curve& a, const CDtk3d_Curve& b) {
  constexpr double kNoAngle = 1e-8;
  const auto meet = [](const Dtk_pnt& p, const Dtk_pnt& q) { return Distance(p, q) < kTolerance; };
  // When neither end of b meets the start of a, the end of a is taken as the common point without
  // a test.
  const bool aStarts = meet(a.StartPoint(), b.StartPoint()) || meet(a.StartPoint(), b.EndPoint());
  const Dtk_pnt pole = aStarts ? a.StartPoint() : a.EndPoint();
  const Dtk_dir z = (pole - centre).GetNormalized();
  const auto spoke = [&](const Dtk_pnt& end) { return end - end.ProjectOnLine({centre, z}); };
  const Dtk_dir toA = spoke(aStarts ? a.EndPoint() : a.StartPoint());
  const Dtk_dir toB = spoke(meet(pole, b.StartPoint()) ? b.EndPoint() : b.StartPoint());
  // X points away from the middle between the two curves, so longitude 0 falls on the far side.
  // With the curves at 0 and 90 degrees, X lies at 225.
  const Dtk_dir x = -toA.Rotate(z, AngleAroundAxis({toA, toB, z}, kNoAngle) / 2);
  return {centre, x, z.CrossProduct(x)};
}

}  // namespace

// Making

CDtk3d_Sphere::CDtk3d_Sphere(const CDtk3d_Axis3& position, double radius, int meridianIntervals)
    : CDtk3d_PlacedSurf(position), m_radius(radius) {
  SetParamBounds(kU, -kPole, kPole);
  InitRange(kU, -kPole, kPole, meridianIntervals);
  // A whole turn is twice as long as the way from pole to pole, so the steps are equal in both
  // directions.
  InitWholeTurn(kV, 2 * meridianIntervals);
}

CDtk3d_Sphere::CDtk3d_Sphere(double radius, const CDtk3d_Axis3& position)
    : CDtk3d_Sphere(position, radius, kFewestOnMeridian) {}

CDtk3d_Sphere::CDtk3d_Sphere(double radius, const CDtk3d_Axis3& position, double longitudeSpan)
    : CDtk3d_Sphere(position, radius, MeridianIntervals(radius)) {
  constexpr int kFewestOnParallel = 8;
  // The gap is compared as a length on the equator, so a nearly whole turn stays whole.
  if (std::abs(longitudeSpan - kTwoPi) * radius < kTolerance) return;
  m_ranges[kV].step = 0;
  InitRange(kV, 0, longitudeSpan,
            CountOf(Range(kU).intervals * longitudeSpan / kPi, kFewestOnParallel));
}

CDtk3d_Sphere::CDtk3d_Sphere(const CDtk3d_Circle& circle, const CDtk3d_Curve& a,
                             const CDtk3d_Curve& b)
    : CDtk3d_Sphere(circle.Radius(), FrameAtCommonEnd(circle.Centre(), a, b)) {}

CDtk3d_Sphere::CDtk3d_Sphere(const CDtk3d_Circle& profile, const CDtk3d_Circle& path)
    : CDtk3d_Sphere(FrameOfTurn(profile.GetMidPoint(), path, profile.Radius()), profile.Radius(),
                    MeridianIntervals(profile.Radius())) {}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Sphere::Clone() const {
  return std::make_unique<CDtk3d_Sphere>(*this);
}

std::optional<CDtk3d_Analytic> CDtk3d_Sphere::AsAnalytic() const {
  return CDtk3d_Analytic{.frame = m_position, .radius = m_radius, .offset = m_offset};
}

void CDtk3d_Sphere::Write(CDtkTools_BrepFile& file, int owners) const {
  WriteRecord(file, owners, {m_radius});
}

void CDtk3d_Sphere::RenewSampleCounts() {
  for (const Along along : kBothDirections) SampleAsCircle(along, TotalRadius());
}

void CDtk3d_Sphere::TurnOver() {
  m_position.Z.Reverse();
  // Z enters a point with -sin u, so reversing it changes the sign of u: -0.5 to 1 becomes -1 to
  // 0.5. The longitude stays.
  ReverseRange(kU);
}

// Points

bool CDtk3d_Sphere::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                             double extraOffset) const {
  constexpr double kRadiusAtPole = 2e-7;
  const double radius = TotalRadius() + extraOffset;
  const double out = radius * std::cos(uv.x), down = radius * std::sin(uv.x);
  const auto [outwards, ahead] = SpokesAt(uv.y);
  const Dtk_dir spoke = out * outwards - down * m_position.Z;
  at.uv = uv;
  at.P = Centre() + spoke;
  if (order < 1) return true;
  at.Du = -down * outwards - out * m_position.Z;
  at.Dv = (std::abs(out) > kRadiusAtPole ? out : kRadiusAtPole) * ahead;
  if (order < 2) return true;
  at.Duu = -spoke;
  at.Dvv = -out * outwards;
  at.Duv = -down * ahead;
  if (order < 3) return true;
  at.Duuu = -at.Du;
  at.Duuv = at.Dvvv = -out * ahead;
  at.Duvv = down * outwards;
  return true;
}

Dtk_dir CDtk3d_Sphere::Normal(const Dtk_2dpnt& uv, bool) const {
  // Leaves the radius out, so it points away from the centre even when the total radius is
  // negative.
  return (std::cos(uv.x) * SpokesAt(uv.y).outwards - std::sin(uv.x) * m_position.Z).GetNormalized();
}

CDtk3d_Inversion CDtk3d_Sphere::InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                                            double tolerance, int order) const {
  Dtk_dir local = m_position.ToLocal(point);
  // The centre has no direction, so it is refused.
  if (!(local.Normalize() >= tolerance)) return Refused(start);
  // With a negative radius, a point lies opposite to the direction its parameters describe.
  if (TotalRadius() < 0) local.Reverse();
  const bool isPole = InPlane(local).IsNull(tolerance);
  // At a pole the zero makes u exactly 90 degrees either way: (0,0,1) gives -90. Any longitude
  // fits there, so the start's is kept, or else the range's lower end is taken.
  const double u = std::atan2(-local.z, isPole ? 0 : InPlane(local).Norm());
  const double v = !isPole ? std::atan2(local.y, local.x) : start ? start->y : Range(kV).min;
  CDtk3d_Inversion inversion =
      Accepted({u, NearStart(kV, v, TotalRadius() * std::cos(u), start)}, order);
  if (order == 0) inversion.at.P = m_position.FromLocal(TotalRadius() * local);
  return inversion;
}

// Ranges

void CDtk3d_Sphere::SetRange(Along along, double from, double to) {
  if (along == kV) return SetAngleRange(kV, from, to, {.radius = TotalRadius()});
  // Latitude doesn't repeat, so the turn is 0 and the limits are the poles.
  SetAngleRange(kU, from, to, {.allowed = {-kPole, kPole}, .turn = 0, .radius = TotalRadius()});
  CDtk3d_ParamRange& u = m_ranges[kU];
  // Read from the stored range, so this has to follow SetAngleRange.
  u.startIsPoint = std::abs(u.min + kPole) < kTolerance;
  u.endIsPoint = std::abs(u.max - kPole) < kTolerance;
}

CDtk2d_Box CDtk3d_Sphere::GetParamBox(bool extended) const {
  if (!extended) return BoxOfRanges();
  const CDtk3d_ParamRange& u = Range(kU);
  const Dtk_Range v = TowardsWholeTurn(kV);
  // Each end of u moves half the way to its pole: 0 to 0.5 becomes about -0.785 to 1.035.
  return {{{(u.min - kPole) / 2, v.start}, {(u.max + kPole) / 2, v.end}, true}};
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Sphere::CloneExtended(const CDtk3d_Margins& margins,
                                                          const Dtk_2dpnt& at, bool) const {
  auto clone = std::make_unique<CDtk3d_Sphere>(*this);
  // Margins are turned into angles by a radius, which must not be near zero or negative.
  if (TotalRadius() < kTolerance) return clone;
  clone->ExtendAngle(kU, margins, TotalRadius(), kPi);
  const double parallel = TotalRadius() * std::cos(at.x);
  // Near a pole a short length would mean a huge angle, so v is left alone. At 60 degrees on
  // radius 10 the parallel has radius 5, and a length of 1 is 0.2 radians.
  if (parallel > kTolerance) clone->ExtendAngle(kV, margins, parallel);
  return clone;
}

CDtk3d_SampleCounts CDtk3d_Sphere::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  return CountsOnCircles({m_radius, m_radius}, request);
}

CDtk3d_Box CDtk3d_Sphere::ComputeBoundingBox() const {
  CDtk3d_Box box;
  box.AddPoint(Centre());
  // Covers the whole sphere, whatever the ranges.
  box.Enlarge(std::abs(TotalRadius()));
  return box;
}

// Other spheres

bool CDtk3d_Sphere::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* sphere = other.As<CDtk3d_Sphere>();
  return sphere && CDtk3d_Surf::IsEqual(other, tolerance) &&
         std::abs(m_radius - sphere->m_radius) <= tolerance &&
         m_position.IsEqual(sphere->m_position, tolerance);
}

std::optional<double> CDtk3d_Sphere::IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const {
  const auto* sphere = other.As<CDtk3d_Sphere>();
  if (!sphere || Distance(Centre(), sphere->Centre()) >= tolerance) return std::nullopt;
  // Counted from this sphere to the other: total radii 5 and 8 give 3.
  return sphere->TotalRadius() - TotalRadius();
}

CDtk3d_ParamMap CDtk3d_Sphere::GetParamMapTo(const CDtk3d_Surf& other) const {
  const auto* sphere = other.As<CDtk3d_Sphere>();
  if (!sphere ||
      CrossNorm(m_position.Z, sphere->m_position.Z) * std::abs(TotalRadius()) > kTolerance)
    return CDtk3d_ParamMap::None();
  return {CDtk2d_Matrix::Scalar(SenseOf(sphere->m_position)), {0, AngleTo(sphere->m_position)}};
}

bool CDtk3d_Sphere::CanOffset(double wholeOffset) const {
  return m_radius + wholeOffset > kTolerance;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Sphere::OffsetExact(double distance) const {
  auto clone = std::make_unique<CDtk3d_Sphere>(*this);
  clone->ClearSampleGrid();
  clone->m_radius = TotalRadius() + distance;
  clone->m_offset = 0;
  // Radius 5 with distance -8 gives -3, which puts each point opposite its direction. Half a turn
  // about the axis and a change of sign in u describe the same points with radius 3.
  if (clone->m_radius < -kTolerance) {  // through the centre
    clone->m_radius = -clone->m_radius;
    clone->Rotate(Axis(), kPi);
    clone->ReverseRange(kU);
  }
  return clone;
}
