/*
 * Keeps a conic's frame, a centre with unit Z and X, and takes Y from them. Changes go through
 * SetPlacement, which also drops the kept forms; the public setters then evaluate the trim points
 * anew, since the parameters are held and the points follow.
 */
#include "sources/util/curves/Dtk_Conic.h"

#include <cmath>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/curves/Dtk_Polyline.h"

void Dtk_Conic::SetPlacement(const Dtk_ConicPlacement& placement) {
  m_placement = placement;
  m_placement.normal.Normalize();
  m_placement.xDirection.Normalize();
  ReleaseForms();
}

// Only the directions count: x = (2, 0, 0) and y = (0, 3, 0) give the normal (0, 0, 6), stored as
// (0, 0, 1). Parallel vectors change nothing either.
void Dtk_Conic::SetAxes(const Dtk_dir& x, const Dtk_dir& y) {
  const Dtk_dir normal = x.CrossProduct(y);
  if (normal.Norm() > 0) SetPlacement({GetCenterPoint(), normal, x});
}

void Dtk_Conic::SetCenterPoint(const Dtk_pnt& center) {
  SetPlacement({center, GetZDirection(), GetXDirection()});
  UpdateTrimPoints();
}

void Dtk_Conic::SetXDirection(const Dtk_dir& x) {
  SetPlacement({GetCenterPoint(), GetZDirection(), x});
  UpdateTrimPoints();
}

void Dtk_Conic::SetZDirection(const Dtk_dir& z) {
  SetPlacement({GetCenterPoint(), z, GetXDirection()});
  UpdateTrimPoints();
}

void Dtk_Conic::CopyPlacement(const Dtk_Conic& other) {
  SetPlacement(other.m_placement);
  UpdateTrimPoints();
}

void Dtk_Conic::UpdateTrimParameters() {
  Trim trim = GetTrim();
  // A trim by points has no parameters to renew; they are found when the range is next asked for.
  if (trim.mode == TrimMode::kByParameters)
    trim.range = {GetParameterOfPoint(trim.start).value, GetParameterOfPoint(trim.end).value};
  SetTrim(trim);
}

int Dtk_Conic::Transform(const Dtk_transfo& transform) {
  const Dtk_dir x = transform.TransformDir(GetXDirection());
  const Dtk_dir y = transform.TransformDir(GetYDirection());
  Dtk_Curve::Transform(transform);
  // Z comes from the moved X and Y, so that Z x X is the moved Y even after a mirroring. Mirrored
  // at its own plane, a conic keeps X and Y and so must keep Z; a mirrored Z would reverse its
  // direction.
  SetPlacement({transform.TransformPoint(GetCenterPoint()), x.CrossProduct(y), x});
  return dtkNoError;
}

int Dtk_Conic::Serialize(Dtk_SerialFile& file) {
  Dtk_Curve::Serialize(file);
  file.Transfer(m_placement.center);
  file.Transfer(m_placement.xDirection);
  file.Transfer(m_placement.normal);
  file.Transfer(m_auxiliaryValue);
  return file.Status();
}

bool Dtk_Conic::IsEndless() const {
  // Negated, so that a NaN length counts as endless too.
  return !(std::abs(GetParamMax() - GetParamMin()) < kUnbounded);
}

Dtk_PolylinePtr Dtk_Conic::Discretize(int samples, double tolerance) const {
  return IsEndless() ? nullptr : Dtk_Curve::Discretize(samples, tolerance);
}

void Dtk_Conic::Reverse() {
  // With X kept, turning Z over turns Y over, and the conic runs the other way.
  SetPlacement({GetCenterPoint(), -GetZDirection(), GetXDirection()});
  SwapTrimEnds();
}

Dtk_Result<Dtk_pnt> Dtk_ConicCanonicalPoint(const Dtk_Curve& curve, double t) {
  if (const auto* hyperbola = dtk_Cast<Dtk_Hyperbola>(&curve))
    return hyperbola->EvaluatePoint(hyperbola->GetSemiImageAxis() * std::sinh(t));
  if (const auto* parabola = dtk_Cast<Dtk_Parabola>(&curve)) {
    // For f = 2 and t = 3 the point is 18 X + 12 Y, and y^2 = 4 f x holds with 144 on both sides.
    const double f = parabola->GetFocalDistance();
    return {dtkNoError, parabola->GetCenterPoint() + f * t * t * parabola->GetXDirection() +
                            2 * f * t * parabola->GetYDirection()};
  }
  return {dtkTypeNotSupported};
}
