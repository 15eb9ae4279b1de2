// An extrusion's making, points and moves.
#include "cdtk/surfaces/swept/CDtk3d_SExtrud.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CurveRules.h"
#include "cdtk/surfaces/OffsetUnderMoves.h"
#include "cdtk/surfaces/swept/SweptRules.h"

using namespace cdtk;

// Places a point by adding u times a direction to a point of the profile, and keeps profile,
// direction, ranges and offset in step when the surface is moved. The constructor sets the u range
// and leaves the v range, sample count and period to SetProfile, which reads them from the curve.
// Evaluation works on the profile's derivatives, adds the offset there and shifts the point along
// the direction last. Moves change the profile through ChangeProfile and finish by carrying the
// sample grid along.
CDtk3d_SExtrud::CDtk3d_SExtrud(const CDtk3d_Curve& profile, const Dtk_dir& direction, double length)
    : CDtk3d_ProfileSurf(profile), m_direction(direction) {
  InitRange(kU, 0, length, 1);
  SetProfile(Profile());
}

void CDtk3d_SExtrud::SetProfile(const CDtk3d_Curve& curve) {
  ReplaceProfile(curve);
  // Starts from twice the curve's own samples, so from 2 at least; a NURBS profile may need more
  // and is then given the same count.
  const int count = IntervalsForChords(2 * std::max(1, Profile().SampleCount()), kCoarseTolerance);
  if (NurbsProfile()) ChangeProfile().SetSampleCount(count);
  m_ranges[kV].intervals = count;
  ReadRangeFromProfile();
  SetPeriodic(kV, Profile().IsPeriodic() ? Profile().Period() : 0);
  if (!HasRoundProfile()) return;
  const std::optional<Dtk_Plane>& plane = ShapeOfProfile().plane;
  // The product is 0 when d lies in the curve's plane: the surface is then flat and v can't lead
  // round it. Otherwise an arc too gets the bounds of the whole turn.
  if (plane && std::abs(plane->normal.DotProduct(m_direction)) > kTolerance) {
    SetParamBounds(kV, 0, kTwoPi);
  } else {
    SetPeriodic(kV, 0);
  }
}

bool CDtk3d_SExtrud::HasRoundProfile() const {
  return Profile().Kind() == CDtk3d_Kind::kCircle || Profile().Kind() == CDtk3d_Kind::kEllipse;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SExtrud::Clone() const {
  return std::make_unique<CDtk3d_SExtrud>(*this);
}

bool CDtk3d_SExtrud::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* surface = other.As<CDtk3d_SExtrud>();
  return surface && CDtk3d_Surf::IsEqual(other, tolerance) &&
         m_direction.IsEqual(surface->m_direction, tolerance) &&
         Profile().IsEqual(surface->Profile(), tolerance);
}

void CDtk3d_SExtrud::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Surf::Write(file, owners);
  file.WriteDir(m_direction);
  Profile().Write(file, 0);
}

std::optional<CDtk3d_Axis3> CDtk3d_SExtrud::GetPosition() const {
  CDtk3d_CurvePoint start;
  // The origin lies on the profile itself, without the surface's offset.
  if (!Profile().Evaluate(start, Profile().Start(), 0)) return std::nullopt;
  return CDtk3d_Axis3(start.P, m_direction);
}

// Evaluation

bool CDtk3d_SExtrud::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                              double extraOffset) const {
  // The offset runs along d x C', whose derivatives need those of C one order higher. Order 2
  // beside the surface thus takes C''', and order 3 would need a fourth derivative, so it fails.
  const double distance = m_offset + extraOffset;
  const bool isBeside = std::abs(distance) > kTolerance;
  CDtk3d_CurvePoint c;
  if ((isBeside && order > 2) ||
      !Profile().Evaluate(c, ProfileParam(uv.y), isBeside ? order + 1 : order))
    return false;
  if (isBeside) {
    // As d is constant, the derivatives of d x C' are just d x C'' and d x C'''.
    const auto turned = [&](const Dtk_dir& v) { return m_direction.CrossProduct(v); };
    cdtk::AddOffset(c, {turned(c.D1), turned(c.D2), turned(c.D3), {}}, distance, order);
  }
  // Clearing comes first because the mixed derivatives and the higher ones along u are zero on a
  // surface that is linear in u, and they aren't set below.
  at = {};
  at.uv = {uv.x, c.t};
  at.P = c.P + uv.x * m_direction;
  at.Du = m_direction;
  at.Dv = c.D1;
  at.Dvv = c.D2;
  at.Dvvv = c.D3;
  return true;
}

Dtk_dir CDtk3d_SExtrud::Normal(const Dtk_2dpnt& uv, bool) const {
  return m_direction.CrossProduct(Profile().DerivativeAt(ProfileParam(uv.y))).GetNormalized();
}

double CDtk3d_SExtrud::GetParamAspectRatio(const Dtk_2dpnt& uv) const {
  // For a direction of length 1, a step of 1 in u is a length of 1; a surface of revolution passes
  // its radius here.
  return AspectRatioFor(*this, uv, 1);
}

// Moves

void CDtk3d_SExtrud::ScaleU(double factor) {
  // An unbounded end stays at kUnbounded and only takes the new sign.
  const auto scaled = [&](double u) {
    return std::abs(u) < kUnbounded ? factor * u : std::copysign(kUnbounded, factor * u);
  };
  const Dtk_Range u{scaled(Range(kU).min), scaled(Range(kU).max)};
  // With the factor -2 a range from 0 to 10 becomes 0 to -20, so its first end stays first. An
  // unbounded range is put in rising order instead.
  const auto [from, to] = IsUFinite() ? u : u.Rising();
  SetRange(kU, from, to);
}

void CDtk3d_SExtrud::Scale(const Dtk_pnt& centre, double factor) {
  // Must be read before the profile changes, as FollowProfileParameters needs the range from
  // before.
  const Dtk_Range old = Profile().Range();
  ChangeProfile().Scale(centre, factor);
  FollowProfileParameters(old, std::abs(factor));
  // A negative factor turns C' round but leaves d, so the normal d x C' turns as well. That
  // already reverses the offset, which therefore takes only the size of the factor.
  m_offset *= std::abs(factor);
  ScaleU(factor);
  ScaleSampleGrid(centre, factor);
}

void CDtk3d_SExtrud::Translate(const Dtk_dir& vector) {
  ChangeProfile().Translate(vector);
  TranslateSampleGrid(vector);
}

void CDtk3d_SExtrud::Rotate(const Dtk_Axis& axis, double angle) {
  ChangeProfile().Rotate(axis, angle);
  m_direction = m_direction.Rotate(axis.direction, angle);
  RotateSampleGrid(axis, angle);
}

void CDtk3d_SExtrud::Mirror(const Dtk_Plane& plane) {
  ChangeProfile().Mirror(plane);
  m_direction = Dtk_dir(m_direction.MirrorAboutDirection(plane.normal));
  // The cross product of two mirrored vectors is the reverse of the mirrored cross product, so the
  // offset needs the other sign to stay on its side.
  m_offset = -m_offset;
  MirrorSampleGrid(plane);
}

void CDtk3d_SExtrud::Transform(const CDtk3d_Matrix& matrix) {
  const Dtk_Range old = Profile().Range();
  ChangeProfile().Transform(matrix);
  FollowProfileParameters(old, std::abs(OffsetFactorOf(matrix)));
  m_direction = m_direction.MultiplyByMatrix3(matrix.Elements());
  // Normalize returns the length that the matrix gave d, and u takes it over: u d stays the same
  // vector. A reversal is already in d here, unlike in Scale, so the offset below takes the factor
  // with its sign.
  ScaleU(ScaleFactor(m_direction.Normalize()));
  m_offset *= OffsetFactorOf(matrix);
  TransformSampleGrid(matrix);
}
