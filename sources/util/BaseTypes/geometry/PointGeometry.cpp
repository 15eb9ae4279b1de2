// Projections, mirror images, scalings, rotations and angles of points and directions.
#include <algorithm>
#include <cmath>

#include "numeric/PeriodicValue.h"
#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

namespace {

// Points nearer to a plane are on it, and directions with less slope are parallel to it.
constexpr double kOnPlane = 1e-8;

}  // namespace

Dtk_pnt::Moved Dtk_pnt::ProjectOnPlane(const Dtk_Plane& plane) const {
  return ProjectOnPlaneEquation(plane.normal, -plane.normal.DotProduct(Dtk_dir(plane.point)));
}

Dtk_pnt::Moved Dtk_pnt::ProjectOnPlaneEquation(const Dtk_dir& normal, double constant) const {
  const double distance = normal.DotProduct(Dtk_dir(*this)) + constant;
  return {*this - distance * normal, distance};
}

Dtk_pnt::Moved Dtk_pnt::ProjectOnPlaneAlong(const Dtk_Plane& plane, const Dtk_dir& along) const {
  return ProjectOnPlaneEquationAlong(plane.normal, -plane.normal.DotProduct(Dtk_dir(plane.point)),
                                     along);
}

Dtk_pnt::Moved Dtk_pnt::ProjectOnPlaneEquationAlong(const Dtk_dir& normal, double constant,
                                                    const Dtk_dir& along) const {
  const double slope = normal.DotProduct(along);
  const double distance = normal.DotProduct(Dtk_dir(*this)) + constant;
  if (std::abs(slope) < kOnPlane || std::abs(distance) < kOnPlane) return {*this, 0};
  const double step = distance / slope;
  return {*this - step * along, step};
}

Dtk_pnt Dtk_pnt::ProjectOnLine(const Dtk_Axis& line) const {
  return line.point + (*this - line.point).DotProduct(line.direction) * line.direction;
}

Dtk_pnt Dtk_pnt::MirrorAboutPlane(const Dtk_Plane& plane) const {
  return *this + 2 * (plane.point - *this).DotProduct(plane.normal) * plane.normal;
}

Dtk_pnt Dtk_pnt::MirrorAboutDirection(const Dtk_dir& direction) const {
  return MirrorAboutPlane({{}, direction});
}

Dtk_pnt Dtk_pnt::ScaleAbout(const Dtk_pnt& centre, double factor) const {
  return centre + factor * (*this - centre);
}

Dtk_pnt Dtk_pnt::ScaleInFrame(const ScalingFrame& frame) const {
  const Dtk_dir fromOrigin = *this - frame.origin;
  const Dtk_dir axes[] = {frame.x, frame.y, frame.x.CrossProduct(frame.y)};
  Dtk_pnt scaled = frame.origin;
  for (int i = 0; i < 3; ++i) scaled += frame.factors[i] * fromOrigin.DotProduct(axes[i]) * axes[i];
  return scaled;
}

Dtk_pnt Dtk_pnt::TransformAbout(const Dtk_pnt& centre, std::span<const double, 9> matrix) const {
  return centre + (*this - centre).MultiplyByMatrix3(matrix);
}

Dtk_pnt Dtk_pnt::RotateAroundAxis(const Dtk_Axis& axis, double angle) const {
  return axis.point + (*this - axis.point).Rotate(axis.direction, angle);
}

Dtk_pnt Dtk_pnt::IntersectLinesInXY(const Dtk_Axis& a, const Dtk_Axis& b) {
  const double slope = b.direction.x * a.direction.y - a.direction.x * b.direction.y;
  if (slope == 0) return {};
  const Dtk_dir across = b.point - a.point;
  const double step = (across.y * a.direction.x - across.x * a.direction.y) / slope;
  return b.point + step * b.direction;
}

Dtk_pnt Dtk_pnt::PerpendicularFootInXY(const Dtk_Axis& line) const {
  return IntersectLinesInXY(line, {*this, {line.direction.y, -line.direction.x, 0}});
}

Dtk_dir Dtk_dir::Rotate(const Dtk_dir& axis, double angle) const {
  return MultiplyByMatrix3(CDtk3d_Matrix::Rotation(axis, angle).Elements());
}

Dtk_dir Dtk_dir::AnyPerpendicular() const {
  const double sizeX = std::abs(x), sizeY = std::abs(y), sizeZ = std::abs(z);
  Dtk_dir leastAxis = sizeX > sizeY ? Dtk_dir(0, 1, 0) : Dtk_dir(1, 0, 0);
  if (std::min(sizeX, sizeY) > sizeZ) leastAxis = {0, 0, 1};
  return leastAxis.CrossProduct(*this).GetNormalized();
}

Dtk_dir Dtk_dir::AnyPerpendicularUnscaled() const {
  const double sizeX = std::abs(x), sizeY = std::abs(y), sizeZ = std::abs(z);
  if (sizeX > sizeY) return sizeZ > sizeY ? Dtk_dir(z, 0, -x) : Dtk_dir(y, -x, 0);
  return sizeX > sizeZ ? Dtk_dir(-y, x, 0) : Dtk_dir(0, z, -y);
}

double Dtk_dir::PolarAngle(double tolerance) const {
  constexpr double kNoDirection = 1e-8;
  if (std::abs(x) < kNoDirection && std::abs(y) < kNoDirection) return 0;
  return PositiveAngle(std::atan2(y, x), tolerance);
}

double AngleAroundAxis(const Dtk_Turn& turn, double tolerance) {
  const Dtk_dir normal = turn.from.CrossProduct(turn.to);
  const double sine = normal.DotProduct(turn.axis) < 0 ? -normal.Norm() : normal.Norm();
  return PositiveAngle(std::atan2(sine, turn.from.DotProduct(turn.to)), tolerance);
}

double SignedAcuteAngle(const Dtk_Turn& turn) {
  Dtk_dir from = turn.from, to = turn.to;
  from.TryNormalize();
  to.TryNormalize();
  const double angle = std::acos(std::clamp(from.DotProduct(to), 0.0, 1.0));
  return from.CrossProduct(to).DotProduct(turn.axis) < 0 ? -angle : angle;
}
