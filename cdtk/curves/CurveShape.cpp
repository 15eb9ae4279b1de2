// What a curve in space is like: its bend at one place, and whether it is a line, flat or a circle.
#include <algorithm>
#include <cmath>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace {

using namespace cdtk;

// The length of D1 x D2 over the cubed length of D1, which holds for a parameter of any speed: on
// a circle of radius 2 run by its angle both derivatives have length 2, so it is 4 / 8 = 0.5.
// Where the curve almost stands still it is 0, which keeps the division away from zero.
double Curvature(const CDtk3d_CurvePoint& at) {
  const double speed = at.D1.Norm();
  return speed < kTolerance ? 0 : CrossNorm(at.D1, at.D2) / (speed * speed * speed);
}

// The axis about which the tangent turns first on the way from t to an end of the range.
std::optional<Dtk_dir> NextBend(const CDtk3d_Curve& curve, double t, const Dtk_dir& tangent,
                                bool forwards) {
  constexpr int kSteps = 19;
  const Dtk_Range way{t, forwards ? curve.End() : curve.Start()};
  const double sense = forwards ? 1 : -1;
  // Backwards the way runs from t down to the start and its length is negative, so the sense makes
  // it positive for this test.
  if (sense * way.Length() <= kTolerance || std::abs(way.end) >= kUnbounded) return std::nullopt;
  // Step 0 is left out: that is t itself, whose tangent has no turn against the given one.
  for (int i = 1; i <= kSteps; ++i) {
    const std::optional<CDtk3d_CurvePoint> at = curve.EvaluateD1(EvenParam(way, i, kSteps));
    if (!at) continue;
    // An earlier tangent lies on the other side of this one than a later tangent does, so the
    // sense turns the axis round and both ways give the same one for the same bend.
    const Dtk_dir axis = sense * tangent.CrossProduct(at->D1.GetNormalized());
    if (axis.Norm() > kTolerance) return axis;
  }
  return std::nullopt;
}

// The axis is sought in a fixed order: the bend at t, the next bend forwards, the next one
// backwards, the offset direction. Axis x tangent then points to the side the curve bends to: with
// the axis along Z and the tangent along X it is Y. Without an axis the choice is arbitrary.
Dtk_dir PrincipalNormal(const CDtk3d_Curve& curve, double t, const CDtk3d_CurvePoint& at) {
  const Dtk_dir tangent = at.D1.GetNormalized();
  std::optional<Dtk_dir> axis = at.D1.CrossProduct(at.D2);
  // This overwrites the product above even when no bend is found, so a nearly null axis is never
  // normalized.
  if (Curvature(at) <= kTolerance) axis = NextBend(curve, t, tangent, true);
  if (!axis) axis = NextBend(curve, t, tangent, false);
  if (!axis && curve.HasOffset() && CrossNorm(curve.OffsetDirection(), tangent) > kTolerance)
    axis = curve.OffsetDirection();
  return axis ? axis->CrossProduct(tangent).GetNormalized() : tangent.AnyPerpendicular();
}

}  // namespace

// It is also 0 where the evaluation fails, so 0 alone doesn't prove the curve flat there.
double CDtk3d_Curve::CurvatureAt(double t) const {
  const std::optional<CDtk3d_CurvePoint> at = EvaluateD2(t);
  return at ? Curvature(*at) : 0;
}

std::optional<CDtk3d_Curve::Frenet> CDtk3d_Curve::FrenetFrame(double t) const {
  const std::optional<CDtk3d_CurvePoint> at = EvaluateD2(t);
  // Written as a negation so that a speed that is not a number gives no frame either.
  if (!at || !(at->D1.Norm() >= kTolerance)) return std::nullopt;
  const Dtk_dir tangent = at->D1.GetNormalized(), normal = PrincipalNormal(*this, t, *at);
  return Frenet{at->P, tangent, normal, tangent.CrossProduct(normal), Curvature(*at)};
}

// Takes the offset direction less its part along the given one, which must be a unit vector for
// that.
Dtk_dir CDtk3d_Curve::NormalAlongside(const Dtk_dir& direction) const {
  Dtk_dir normal = m_offsetDirection - m_offsetDirection.DotProduct(direction) * direction;
  return HasOffset() && normal.Normalize() > kTolerance ? normal : direction.AnyPerpendicular();
}

std::optional<Dtk_Axis> CDtk3d_Curve::IsStraight(double tolerance) const {
  if (const auto* line = As<CDtk3d_Line>()) return Dtk_Axis{PointAt(0), line->Direction()};
  const auto* nurbs = As<CDtk3d_CNurbs>();
  return nurbs ? nurbs->IsStraight(tolerance) : std::nullopt;
}

// The test for a line comes first, as a line alone fixes no plane: its normal is then chosen
// alongside the offset direction.
std::optional<Dtk_Plane> CDtk3d_Curve::IsPlanar(double tolerance) const {
  if (const auto line = IsStraight(tolerance))
    return Dtk_Plane{line->point, NormalAlongside(line->direction)};
  if (const auto* arc = As<CDtk3d_Circle>()) return Dtk_Plane{arc->Centre(), arc->Position().Z};
  if (const auto* arc = As<CDtk3d_Ellipse>()) return Dtk_Plane{arc->Centre(), arc->Position().Z};
  const auto* nurbs = As<CDtk3d_CNurbs>();
  return nurbs ? nurbs->IsPlanar(tolerance) : std::nullopt;
}

bool CDtk3d_Curve::IsInPlane(const Dtk_Plane& plane, double tolerance) const {
  constexpr double kLargestTilt = 0.001;  // a sine
  const auto holds = [&](const Dtk_pnt& point) {
    return std::abs((point - plane.point).DotProduct(plane.normal)) <= tolerance;
  };
  // A straight curve must be square to the normal, so the dot product is the sine of its tilt. For
  // a flat one the two normals must be parallel, so below it is the cross product, and opposite
  // normals pass too.
  if (const auto line = IsStraight(tolerance))
    return holds(line->point) && std::abs(line->direction.DotProduct(plane.normal)) < kLargestTilt;
  const std::optional<Dtk_Plane> own = IsPlanar(tolerance);
  return own && holds(own->point) && CrossNorm(own->normal, plane.normal) < kLargestTilt;
}

std::optional<CDtk3d_CircleData> CDtk3d_Curve::IsCircle(double tolerance) const {
  if (const auto* nurbs = As<CDtk3d_CNurbs>()) return nurbs->IsCircle(tolerance);
  const auto* circle = As<CDtk3d_Circle>();
  const double radius = circle ? circle->GetEffectiveRadius() : 0;
  // The radius is 0 for curves that are no circle as well, so they leave here with those shrunk to
  // a point.
  if (std::abs(radius) < kTolerance) return std::nullopt;
  // A negative radius puts the point at t opposite to X cos t + Y sin t. Turning both axes round
  // and taking the radius as positive gives the same point at the same t.
  const double sign = std::copysign(1, radius);
  const CDtk3d_Axis3& frame = circle->Position();
  return CDtk3d_CircleData{frame.origin, sign * frame.X, sign * frame.Y, std::abs(radius)};
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Curve::Simplify(double tolerance, bool loose) const {
  constexpr double kStrict = 9.999999999999999e-06;  // just below 1e-5
  if (!As<CDtk3d_CNurbs>()) return nullptr;
  // Unless `loose`, a tolerance of 0.1 is cut to just under 1e-5, so the curve is replaced only by
  // a nearly exact match.
  tolerance = std::clamp(tolerance, kTolerance, loose ? kUnbounded : kStrict);
  if (IsStraight(tolerance)) return CDtk3d_Line::Through(StartPoint(), EndPoint());
  const std::optional<CDtk3d_CircleData> found = IsCircle(tolerance);
  if (!found) return nullptr;
  auto circle = std::make_unique<CDtk3d_Circle>(found->radius, found->centre, found->X, found->Y);
  // The new circle has to be cut to the ends of the curve it stands for.
  circle->SetLimits(StartPoint(), EndPoint());
  return circle;
}
