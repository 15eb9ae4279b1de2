// A surface of revolution's making, points and moves.
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/OffsetDerivatives.h"
#include "cdtk/surfaces/OffsetUnderMoves.h"
#include "cdtk/surfaces/swept/SweptRules.h"

using namespace cdtk;

namespace {

// Turns a profile about an axis to make, evaluate and move the surface. SetProfile first draws
// profile ends that are next to the axis onto it and only then reads the ranges, closure and
// counts, as the snap can change the curve. Evaluate goes through EvaluateOffset to EvaluateRaw,
// which turns the profile's derivatives about the axis; places where a derivative vanishes are
// dealt with afterwards. Moves keep profile, axis, offset and sample grid in step, and those that
// reflect also reverse the axis so that u keeps its sense.
constexpr double kOnAxis = 1e-8;

// The rotation about an axis by an angle, and its first two derivatives by that angle.
struct Turn {
  // The direction must have length 1. Vectors are turned about the origin, so points need the axis
  // origin subtracted first.
  Turn(const Dtk_dir& about, double angle) : d(about), c(std::cos(angle)), s(std::sin(angle)) {}

  Dtk_dir Radial(const Dtk_dir& x) const { return x - x.DotProduct(d) * d; }
  // Only the part square to the axis turns. At 90 degrees c is 0 and s is 1: the radial part is
  // taken away and d x x takes its place, while the part along d stays.
  Dtk_dir Of(const Dtk_dir& x) const { return x + (c - 1) * Radial(x) + s * d.CrossProduct(x); }
  Dtk_dir First(const Dtk_dir& x) const { return c * d.CrossProduct(x) - s * Radial(x); }
  Dtk_dir Second(const Dtk_dir& x) const { return -c * Radial(x) - s * d.CrossProduct(x); }

  Dtk_dir d;
  double c, s;
};

CDtk3d_Circle::Arc MeridianOf(const CDtk3d_Surf& source, const CDtk3d_Analytic& shape) {
  const CDtk3d_Axis3& frame = shape.frame;
  if (source.Kind() == CDtk3d_Kind::kSphere) {
    // The sphere's meridian is half a circle from pole to pole, with the offset taken into its
    // radius. The torus gets a whole circle, whose start and end are the same point.
    const Dtk_dir up = (shape.radius + shape.offset) * frame.Z;
    return {frame.origin, frame.origin + up, frame.origin - up, frame.Y};
  }
  const Dtk_pnt start = source.PointAt({0, 0});
  return {frame.origin + shape.majorRadius * frame.X, start, start, frame.Y};
}

}  // namespace

// Making

CDtk3d_SRevol::CDtk3d_SRevol(const CDtk3d_Curve& profile, const CDtk3d_Axis1& axis)
    : CDtk3d_ProfileSurf(profile), m_axis(axis) {
  SetParamBounds(kU, 0, kTwoPi);
  SetProfile(Profile());
}

std::unique_ptr<CDtk3d_SRevol> CDtk3d_SRevol::FromSurface(const CDtk3d_Surf& source) {
  // Only these two kinds have a meridian here, and the next line relies on their analytic shape
  // being there.
  if (source.Kind() != CDtk3d_Kind::kSphere && source.Kind() != CDtk3d_Kind::kTorus) return nullptr;
  const CDtk3d_Analytic shape = *source.AsAnalytic();
  const auto profile = CDtk3d_CNurbs::FromCurve(CDtk3d_Circle(MeridianOf(source, shape)));
  if (!profile) return nullptr;
  return std::make_unique<CDtk3d_SRevol>(*profile, CDtk3d_Axis1(shape.frame.origin, shape.frame.Z));
}

void CDtk3d_SRevol::SetProfile(const CDtk3d_Curve& curve) {
  constexpr int kFewestAroundAxis = 32;
  constexpr double kShortProfile = 1, kFineChords = 0.0025;
  ReplaceProfile(curve);
  const bool touchesAxis = SnapProfileEndsToAxis();

  // A NURBS profile shorter than 1 gets finer chords, as the coarse tolerance would be large
  // beside it.
  const bool isShort = NurbsProfile() && Profile().GetLength(kCoarseTolerance) < kShortProfile;
  const int count = IntervalsForChords(std::max(1, Profile().SampleCount()),
                                       isShort ? kFineChords : kCoarseTolerance);
  if (NurbsProfile()) ChangeProfile().SetSampleCount(count);
  m_ranges[kV].intervals = count;
  ReadRangeFromProfile();
  // A closed profile that touches the axis pinches the surface there, so v gets no period.
  const bool isRing = Profile().IsClosed() && Profile().IsPeriodic() && !touchesAxis;
  SetPeriodic(kV, isRing ? Profile().Period() : 0);

  // The radius at the middle of the profile sets the number of segments round the axis, at least
  // 32. The u range is reset to the whole turn, so a narrower one has to be set again after a new
  // profile.
  const double radius = GetProfileRadialFrame(ParamAtShare(Profile().Range(), 0.5)).distance;
  InitRange(kU, 0, kTwoPi, std::max(kFewestAroundAxis, CDtkTools_CircleSegmentCount(radius)));
  m_ranges[kU].closed = true;
  SetPeriodic(kU, kTwoPi);
}

double CDtk3d_SRevol::DistanceOnAxis(double most) const {
  constexpr double kPartOfRadius = 0.5;
  double widest = std::max(kOnAxis, std::abs(m_offset));
  for (const double share : {0.0, 0.5, 1.0}) {
    const double t = ParamAtShare(Profile().Range(), share);
    widest = std::max(widest, GetProfileRadialFrame(t).distance);
  }
  // Keeps thin surfaces from collapsing. If the widest of the three radii is 0.004, the limit
  // falls from 0.005 to 0.002, and a cylinder of that radius keeps its ends.
  return std::min(most, kPartOfRadius * widest);
}

// True when an end is on the axis now.
bool CDtk3d_SRevol::SnapProfileEndsToAxis() {
  constexpr double kNextToAxis = 0.005;
  const double nearest = DistanceOnAxis(kNextToAxis);
  // No value means the end is away from the axis or unbounded; a zero vector means it is on the
  // axis already and needn't move, but still counts as touching.
  const auto wayToAxis = [&](double t) -> std::optional<Dtk_dir> {
    const RadialFrame end = GetProfileRadialFrame(t);
    if (std::abs(t) >= kUnbounded || end.distance >= nearest) return std::nullopt;
    return end.distance > kOnAxis ? -end.distance * end.direction : Dtk_dir();
  };
  const auto atStart = wayToAxis(Profile().Start()), atEnd = wayToAxis(Profile().End());
  // The flags are only added to here; one that is set already isn't cleared.
  m_ranges[kV].startIsPoint |= atStart.has_value();
  m_ranges[kV].endIsPoint |= atEnd.has_value();
  const Dtk_dir first = atStart.value_or(Dtk_dir()), last = atEnd.value_or(Dtk_dir());
  if (!Profile().HasFiniteRange()) {
    // An unbounded curve has at most one end that can be moved, so one of the two ways is zero and
    // the whole curve shifts by the other.
    ChangeProfile().Translate(first + last);
  } else if (first.Norm() > 0 || last.Norm() > 0) {
    // Both new ends are worked out before the curve is changed.
    const Dtk_pnt start = Profile().StartPoint() + first, end = Profile().EndPoint() + last;
    if (auto* nurbs = ChangeProfile().As<CDtk3d_CNurbs>())
      nurbs->Restrict(nurbs->Start(), start, nurbs->End(), end);  // which keeps its parameters
    else
      ChangeProfile().SetLimits(start, end);
  }
  return atStart || atEnd;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SRevol::Clone() const {
  return std::make_unique<CDtk3d_SRevol>(*this);
}

std::unique_ptr<CDtk3d_SRevol> CDtk3d_SRevol::MirroredClone(const Dtk_Plane& plane) const {
  auto clone = std::make_unique<CDtk3d_SRevol>(*this);
  clone->Mirror(plane);
  return clone;
}

bool CDtk3d_SRevol::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  const auto* surface = other.As<CDtk3d_SRevol>();
  return surface && CDtk3d_Surf::IsEqual(other, tolerance) &&
         m_axis.IsEqual(surface->m_axis, tolerance);
}

void CDtk3d_SRevol::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Surf::Write(file, owners);
  m_axis.Write(file);
  Profile().Write(file, 0);
}

std::optional<CDtk3d_Axis3> CDtk3d_SRevol::GetPosition() const {
  return CDtk3d_Axis3(m_axis.origin, m_axis.direction);
}

// Evaluation

CDtk3d_SRevol::RadialFrame CDtk3d_SRevol::GetRadialFrame(const Dtk_pnt& point) const {
  RadialFrame frame{point.ProjectOnLine(m_axis.AsLine()), {}};
  frame.direction = point - frame.foot;
  // Normalize returns the length from before, which is the distance from the axis.
  frame.distance = frame.direction.Normalize();
  return frame;
}

bool CDtk3d_SRevol::EvaluateRaw(CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order) const {
  constexpr double kRadiusOnAxis = 1e-6;
  CDtk3d_CurvePoint c;
  if (!Profile().Evaluate(c, ProfileParam(uv.y), order)) return false;
  const Turn turn(m_axis.direction, uv.x);
  at.uv = {uv.x, c.t};
  at.P = m_axis.origin + turn.Of(c.P - m_axis.origin);
  if (order < 1) return true;

  Dtk_dir radial = turn.Radial(c.P - m_axis.origin);
  // On the axis the radial vector vanishes and Du would have no direction. It is taken from a
  // place one step inside the profile, forwards from the start and backwards elsewhere, with a
  // tiny length; the point itself stays on the axis. If that place is on the axis too, evaluation
  // fails.
  if (radial.Norm() < kTolerance) {
    const double step = StepInside(*this, kV);
    const RadialFrame nearby =
        GetProfileRadialFrame(c.t + (c.t < Profile().Start() + step + kTolerance ? step : -step));
    if (nearby.distance < kTolerance) return false;
    radial = kRadiusOnAxis * nearby.direction;
  }
  // Derivatives along u come from the rotation and those along v from the turned profile
  // derivatives; mixed ones combine the two.
  at.Du = turn.First(radial);
  at.Dv = turn.Of(c.D1);
  if (order < 2) return true;
  at.Duu = turn.Second(radial);
  at.Dvv = turn.Of(c.D2);
  at.Duv = turn.First(c.D1);
  if (order < 3) return true;
  // The third derivative of sine and cosine is minus the first.
  at.Duuu = -at.Du;
  at.Dvvv = turn.Of(c.D3);
  at.Duuv = turn.Second(c.D1);
  at.Duvv = turn.First(c.D2);
  return true;
}

bool CDtk3d_SRevol::EvaluateOffset(CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order,
                                   double distance) const {
  if (std::abs(distance) < kTolerance) return EvaluateRaw(at, uv, order);
  // The offset follows the normal, which takes derivatives one order higher, so order 3 is
  // possible only without an offset.
  return order < 3 && EvaluateForOffset(*this, at, uv, order) &&
         OffsetDerivatives(at, distance, order, 0);
}

bool CDtk3d_SRevol::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                             double extraOffset) const {
  const double distance = m_offset + extraOffset;
  if (!EvaluateOffset(at, uv, order, distance)) return false;
  return order < 1 ||
         FixDegenerateDerivatives(*this, at, kTolerance,
                                  {Range(kU).min + kTolerance, Range(kV).min + kTolerance},
                                  [&](CDtk3d_SurfPoint& inside, const Dtk_2dpnt& place) {
                                    return EvaluateOffset(inside, place, 1, distance);
                                  });
}

double CDtk3d_SRevol::GetParamAspectRatio(const Dtk_2dpnt& uv) const {
  // A step in u is an arc whose length is the radius at this place.
  return AspectRatioFor(*this, uv, GetRadialFrame(PointAt(uv)).distance);
}

// Moves

void CDtk3d_SRevol::Scale(const Dtk_pnt& centre, double factor) {
  const Dtk_Range old = Profile().Range();
  ChangeProfile().Scale(centre, factor);
  FollowProfileParameters(old, std::abs(factor));
  m_axis.Scale(centre, factor);
  // With the axis direction unchanged, a negative factor turns both Du and Dv round. The normal
  // then stays, so the offset has to take the sign, unlike on an extrusion.
  m_offset *= factor;
  ScaleSampleGrid(centre, factor);
}

void CDtk3d_SRevol::Translate(const Dtk_dir& vector) {
  ChangeProfile().Translate(vector);
  m_axis.Translate(vector);
  TranslateSampleGrid(vector);
}

void CDtk3d_SRevol::Rotate(const Dtk_Axis& axis, double angle) {
  ChangeProfile().Rotate(axis, angle);
  m_axis.Rotate(axis, angle);
  RotateSampleGrid(axis, angle);
}

void CDtk3d_SRevol::Mirror(const Dtk_Plane& plane) {
  ChangeProfile().Mirror(plane);
  // A mirror image turns the other way about the mirrored axis; reversing the axis lets points
  // keep their u. The normal changes sides, hence the new sign of the offset.
  m_axis = m_axis.Mirrored(plane).Reversed();
  m_offset = -m_offset;
  MirrorSampleGrid(plane);
}

void CDtk3d_SRevol::Transform(const CDtk3d_Matrix& matrix) {
  const Dtk_Range old = Profile().Range();
  const double factor = OffsetFactorOf(matrix);
  ChangeProfile().Transform(matrix);
  FollowProfileParameters(old, std::abs(factor));
  m_axis.Transform(matrix);
  // A negative factor means that the matrix reflects, so the axis is reversed as in Mirror and the
  // offset takes the sign.
  if (factor < 0) m_axis = m_axis.Reversed();
  m_offset *= factor;
  TransformSampleGrid(matrix);
}
