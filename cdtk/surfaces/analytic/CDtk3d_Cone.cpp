/*
 * Computes a cone from a radius that grows linearly with v about the axis of its frame. RadiusAt
 * and its inverse HeightAtRadius carry much of the rest, such as evaluation, the clipping of
 * ranges and the sample counts. The offset stays a separate number that is added on evaluation,
 * until OffsetExact folds it into a new origin. A new half-angle has to go through SetHalfAngle,
 * which keeps the stored sine, cosine and tangent in step.
 */
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"

#include <algorithm>
#include <cmath>

#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"

using namespace cdtk;

namespace {

bool PassesApex(const Dtk_Range& range, double apex) {
  return (range.start - apex) * (range.end - apex) < -kTolerance;
}

}  // namespace

// Making

CDtk3d_Cone::CDtk3d_Cone(double halfAngle, const CDtk3d_Axis3& position)
    : CDtk3d_PlacedSurf(position) {
  constexpr int kIntervals = 64;
  SetHalfAngle(halfAngle);
  InitWholeTurn(kU, kIntervals);
}

CDtk3d_Cone::CDtk3d_Cone(double halfAngle, const CDtk3d_Axis3& position, double radius)
    : CDtk3d_Cone(halfAngle, position) {
  constexpr double kFarEnd = 1e4, kFarBound = 1e6;
  m_radius = radius;
  // Needs m_radius first. With radius 2 and tangent 0.5 the apex lies at v = -4; an opening cone
  // runs upwards from it, a narrowing one ends there.
  const double apex = HeightAtRadius(0);
  if (halfAngle > 0) {
    SetParamBounds(kV, apex, kFarBound);
    InitParam(kV, true, false, apex, kFarEnd, 1);
  } else {
    SetParamBounds(kV, -kFarBound, apex);
    InitParam(kV, false, true, -kFarEnd, apex, 1);
  }
}

CDtk3d_Cone CDtk3d_Cone::WithHeight(double halfAngle, const CDtk3d_Axis3& position, double height) {
  CDtk3d_Cone cone(halfAngle, position);
  cone.SetRange(kV, 0, height);
  return cone;
}

CDtk3d_Cone::CDtk3d_Cone(const Frustum& frustum, const CDtk3d_Axis3& position)
    : CDtk3d_PlacedSurf(position) {
  const auto [startRadius, endRadius, height] = frustum;
  SetHalfAngle(std::atan((endRadius - startRadius) / height));
  // Moves the origin to the apex, so m_radius stays 0. Radii 1 and 3 over a height of 4 give a
  // tangent of 0.5, an origin 2 lower and heights from 2 to 6.
  m_position.origin -= startRadius / m_tan * m_position.Z;
  InitWholeTurn(kU, CDtkTools_CircleSegmentCount(std::max(startRadius, endRadius)));
  const Dtk_Range heights = Dtk_Range{startRadius / m_tan, endRadius / m_tan}.Rising();
  SetRange(kV, heights.start, heights.end);
}

void CDtk3d_Cone::SetHalfAngle(double halfAngle) {
  m_halfAngle = halfAngle;
  m_sin = std::sin(halfAngle);
  m_cos = std::cos(halfAngle);
  m_tan = std::tan(halfAngle);
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cone::Clone() const {
  return std::make_unique<CDtk3d_Cone>(*this);
}

std::optional<CDtk3d_Analytic> CDtk3d_Cone::AsAnalytic() const {
  return CDtk3d_Analytic{
      .frame = m_position, .radius = m_radius, .halfAngle = m_halfAngle, .offset = m_offset};
}

void CDtk3d_Cone::Write(CDtkTools_BrepFile& file, int owners) const {
  WriteRecord(file, owners, {m_halfAngle, m_tan, m_radius});
}

void CDtk3d_Cone::ScaleShape(double factor) {
  m_radius *= factor;
  ScaleRange(kV, factor);
  if (Range(kV).IsFinite()) SetHeightRange(Range(kV).min, Range(kV).max);
}

void CDtk3d_Cone::TurnOver() {
  m_position.Z.Reverse();
  // With Z, the half-angle and v all negated, v * tan and v * Z keep their values and the points
  // stay where they were.
  SetHalfAngle(-m_halfAngle);
  ReverseRange(kV);
}

// Points

double CDtk3d_Cone::RadiusAt(double v, double extraOffset) const {
  // An offset d runs along the normal, so it adds d cos a to the radius and, in Evaluate, takes d
  // sin a from the height.
  return m_radius + v * m_tan + (m_offset + extraOffset) * m_cos;
}

double CDtk3d_Cone::HeightAtRadius(double radius, double extraOffset) const {
  return (radius - RadiusAt(0, extraOffset)) / m_tan;
}

Dtk_pnt CDtk3d_Cone::GetApex(double extraOffset) const {
  // The radius is 0 at v = -(R + d cos a) / tan a, and the height there is d sin a less; together
  // that is -(R + d / cos a) / tan a.
  return m_position.origin - ((m_offset + extraOffset) / m_cos + m_radius) / m_tan * m_position.Z;
}

bool CDtk3d_Cone::IsRadiusPositiveAt(const Dtk_2dpnt& uv, double extraOffset) const {
  return RadiusAt(uv.y, extraOffset) > kTolerance;
}

bool CDtk3d_Cone::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                           double extraOffset) const {
  constexpr double kRadiusAtApex = 1e-6;
  const auto [outwards, ahead] = SpokesAt(uv.x);
  const double height = uv.y - (m_offset + extraOffset) * m_sin;
  double radius = RadiusAt(uv.y, extraOffset);
  at.uv = uv;
  at.P = m_position.origin + (height * m_position.Z + radius * outwards);
  if (order < 1) return true;
  // Comes after P, so the point keeps its true radius and only the derivatives get the substitute.
  if (std::abs(radius) < kTolerance) radius = kRadiusAtApex;
  at.Du = radius * ahead;
  at.Dv = m_tan * outwards + m_position.Z;
  if (order < 2) return true;
  at.Duu = -radius * outwards;
  at.Dvv = {};
  at.Duv = m_tan * ahead;
  if (order < 3) return true;
  at.Duuu = -at.Du;
  at.Duuv = -m_tan * outwards;
  at.Dvvv = at.Duvv = {};
  return true;
}

Dtk_dir CDtk3d_Cone::Normal(const Dtk_2dpnt& uv, bool) const {
  return (m_cos * SpokesAt(uv.x).outwards - m_sin * m_position.Z).GetNormalized();
}

// The foot is measured from the origin: the apex of a slender cone is too far away for that.
CDtk3d_Inversion CDtk3d_Cone::InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                                          double, int order) const {
  constexpr double kOnAxis = 1e-6;
  const double anyU = start ? start->x : 0;
  if (Distance(point, GetApex()) < kOnAxis) return Accepted({anyU, HeightAtRadius(0)}, order);

  const Dtk_dir local = m_position.ToLocal(point);
  // Adding m_offset * m_sin turns a height into the v that Evaluate would need for it. The
  // tolerance is scaled by the tangent because the radius changes by that much for each unit of
  // height.
  const bool isBeyondApex = RadiusAt(local.z + m_offset * m_sin) < -kTolerance * std::abs(m_tan);
  // Beyond the apex the radius is negative, so the spoke is turned round to give the u from which
  // Evaluate finds the point again.
  const Dtk_2ddir spoke = (isBeyondApex ? -1 : 1) * InPlane(local);
  const double radius = (isBeyondApex ? -1 : 1) * spoke.Norm();
  // The foot on the generator. For R = 0, sine 0.6 and cosine 0.8, radius 3 at height 4 gives (1.8
  // + 3.2) * 0.8 = 4. An offset is square to the generator and drops out.
  const double v = ((radius - m_radius) * m_sin + local.z * m_cos) * m_cos;
  if (std::abs(radius) < kOnAxis) return Accepted({anyU, v}, order);
  return Accepted({NearStart(kU, std::atan2(spoke.y, spoke.x), radius, start), v}, order);
}

// Ranges

void CDtk3d_Cone::SetRange(Along along, double from, double to) {
  constexpr double kAnyHeight = 100;
  if (along == kV) return SetHeightRange(from, to);
  const CDtk3d_ParamRange& v = Range(kV);
  if (!v.IsFinite()) return SetAngleRange(kU, from, to, {.across = kAnyHeight});
  const double widest = std::abs(RadiusAt(v.min)) > std::abs(RadiusAt(v.max)) ? v.min : v.max;
  SetAngleRange(kU, from, to, {.radius = RadiusAt(widest), .across = widest});
}

void CDtk3d_Cone::SetHeightRange(double from, double to) {
  // Written with a negation so that NaN is turned down too; the old range then stays.
  if (!(std::abs(to - from) >= kTolerance)) return;
  if (const double apex = HeightAtRadius(0); PassesApex({from, to}, apex)) {
    // From -2 to 3 with the apex at 0, lead is 2 - 3 = -1 and 0 to 3 is left. Between equal sides,
    // the one with the positive radius is kept.
    const double lead = std::abs(from - apex) - std::abs(to - apex);
    const bool keepsFrom = std::abs(lead) > kTolerance ? lead > 0 : RadiusAt(from) > 0;
    (keepsFrom ? to : from) = apex;
  }
  CDtk3d_Surf::SetRange(kV, from, to);

  CDtk3d_ParamRange& u = m_ranges[kU];
  const double widest = std::max(std::abs(RadiusAt(from)), std::abs(RadiusAt(to)));
  const int intervals = CDtkTools_CircleSegmentCount(widest) * CountOf(u.Length() / kPi, 0);
  if (intervals <= u.intervals) return;
  u.intervals = intervals;
  u.step = u.Length() / intervals;
  ClearSampleGrid();
}

CDtk2d_Box CDtk3d_Cone::GetParamBox(bool extended) const {
  constexpr double kMarginShare = 0.1;
  return extended ? GetParamBoxWithMargin(kMarginShare * Range(kV).Length()) : BoxOfRanges();
}

CDtk2d_Box CDtk3d_Cone::GetParamBoxWithMargin(double margin) const {
  const double grown = std::max(margin, std::abs(m_offset * m_cos / m_tan));
  return {{{0, Range(kV).min - grown}, {kTwoPi, Range(kV).max + grown}, true}};
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cone::CloneExtended(const CDtk3d_Margins& margins,
                                                        const Dtk_2dpnt& at, bool) const {
  auto clone = std::make_unique<CDtk3d_Cone>(*this);
  if (RadiusAt(at.y) < kTolerance) return clone;
  clone->ExtendAngle(kU, margins, RadiusAt(at.y));

  const CDtk3d_ParamRange& v = Range(kV);
  Dtk_Range grown =
      Dtk_Range{v.min - margins.before.y * m_cos, v.max + margins.after.y * m_cos}.Rising();
  // Cut here because SetHeightRange keeps the longer side. With the apex at 0, 1 to 2 grown to -7
  // to 2 would come back as -7 to 0, without the original range.
  if (const double apex = HeightAtRadius(0); PassesApex(grown, apex) && v.IsFinite())
    (std::min(v.min, v.max) - apex > -kTolerance ? grown.start : grown.end) = apex;
  clone->SetHeightRange(grown.start, grown.end);
  return clone;
}

CDtk3d_SampleCounts CDtk3d_Cone::GetSampleCounts(const CDtk3d_SampleRequest& request) const {
  const auto& [u, v] = m_ranges;
  const double widest = std::max(std::abs(RadiusAt(v.min)), std::abs(RadiusAt(v.max)));
  return {{ArcCount(u.Length(), widest, request), 2}, {u.Length() * widest, v.Length()}};
}

// Other surfaces

bool CDtk3d_Cone::OpensLike(const CDtk3d_Cone& other, double tolerance) const {
  const Dtk_dir& axis = other.m_position.Z;
  const double wider = std::abs(other.m_halfAngle) - std::abs(m_halfAngle);
  // The same cone can be written with both axis and half-angle reversed, so the sign is taken of
  // the product of all three.
  return m_position.Z.DotProduct(axis) * m_halfAngle * other.m_halfAngle >= 0 &&
         Reach(tolerance) * std::max(CrossNorm(m_position.Z, axis), std::abs(wider)) <= tolerance;
}

bool CDtk3d_Cone::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* cone = other.As<CDtk3d_Cone>();
  return cone && Distance(GetApex(), cone->GetApex()) <= tolerance && OpensLike(*cone, tolerance);
}

std::optional<double> CDtk3d_Cone::IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const {
  const auto* cone = other.As<CDtk3d_Cone>();
  if (!cone || !OpensLike(*cone, tolerance)) return std::nullopt;
  const Dtk_dir apart = cone->GetApex() - GetApex();
  if (CrossNorm(apart, cone->m_position.Z) > tolerance) return std::nullopt;
  // An offset d moves the apex by d / sin a along the axis: with a sine of 0.5, apexes 4 apart
  // mean sides 2 apart.
  return apart.Norm() * m_sin;
}

CDtk3d_ParamMap CDtk3d_Cone::GetParamMapTo(const CDtk3d_Surf& other) const {
  const auto* cylinder = other.As<CDtk3d_Cylinder>();
  const auto* cone = other.As<CDtk3d_Cone>();
  if (!cylinder && !cone) return CDtk3d_ParamMap::None();
  const CDtk3d_Axis3 frame = *other.GetPosition();
  const double sense = SenseOf(frame);
  // One shared point fixes the shift in v. For an unbounded cone it is taken at radius 1, away
  // from the apex, where u would be lost.
  const double v = Range(kV).IsFinite() ? Range(kV).Middle() : HeightAtRadius(1);
  const double otherV = other.ParamOfPoint(PointAt({Range(kU).min, v})).y;
  // On a half with a negative radius, the points lie across the axis from where u points.
  const bool isAcross = cone && RadiusAt(v) * cone->RadiusAt(otherV) < 0;
  return {{{cylinder ? sense / cylinder->Radius() : sense, 0}, {0, sense}},
          {AngleTo(frame) + (isAcross ? kPi : 0), v - sense * otherV}};
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cone::OffsetExact(double distance) const {
  auto clone = std::make_unique<CDtk3d_Cone>(*this);
  clone->ClearSampleGrid();
  clone->m_position.origin = GetApex(distance);
  clone->m_radius = clone->m_offset = 0;
  CDtk3d_ParamRange& v = clone->m_ranges[kV];
  // From here on v counts from the new apex. With R = 2, tangent 0.5 and no offset the apex was at
  // -4, so 0 to 4 becomes 4 to 8.
  const double apex = HeightAtRadius(0, distance);
  v.min -= apex;
  v.max -= apex;
  if (v.startIsPoint) v.boundMin = 0;
  if (v.endIsPoint) v.boundMax = 0;
  return clone;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Cone::MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                           double angle) const {
  if (std::abs(std::abs(m_position.Z.DotProduct(pull.direction)) - 1) > kTolerance) return nullptr;
  const double height = pull.direction.DotProduct(GetApex() - pull.origin);
  const double drafted = m_halfAngle + ((height > 0) == (m_halfAngle > 0) ? angle : -angle);
  if (std::abs(drafted) <= kTolerance) return nullptr;
  // Keeps the radius at the pull's point. An apex 4 above it with tangent 0.5 gives 2 there; a
  // drafted tangent of 1 needs the apex at 2, so it moves by -2.
  const Dtk_pnt apex = GetApex() + (m_tan * height / std::tan(drafted) - height) * pull.direction;
  return std::make_unique<CDtk3d_Cone>(drafted, apex, m_position.X, m_position.Y);
}
