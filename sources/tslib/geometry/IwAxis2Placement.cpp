/*
 * Keeps a frame as an origin and two axes, and derives the third as their cross product whenever
 * it is needed. Points become local by dot products with the axes and global again by summing the
 * scaled axes, and nesting and rotation build on that second map. The dot products and the
 * transposed inverse hold only while the stored axes have length 1 and are perpendicular. Several
 * methods write the axes directly, so they rely on their input for that.
 */
#include "include/tslib/IwAxis2Placement.h"

#include "sources/tslib/base/DebugHooks.h"

using enum IwStatus;

namespace {

constexpr double kExactlyUnit = 1e-14;  // an axis whose squared length is this near 1 is left alone

// A length that is off by more than kIwZero is reported but still corrected, so the returned
// status tells only how Unitize ended.
IwStatus MakeUnit(IwVector3d& axis) {
  if (std::abs(axis.LengthSquared() - 1) <= kExactlyUnit) return kSuccess;
  if (std::abs(axis.Length() - 1) > kIwZero) IwReportStatus(kError);
  return axis.Unitize();
}

// Rodrigues' formula, which needs an axis of length 1. A quarter turn of (1, 0, 0) about (0, 0, 1)
// leaves only the sine term, the cross product (0, 1, 0).
IwVector3d Turned(const IwVector3d& v, double angle, const IwVector3d& axis) {
  return std::cos(angle) * v + std::sin(angle) * axis.CrossProduct(v) +
         (1 - std::cos(angle)) * axis.Dot(v) * axis;
}

IwMatrix4 MatrixOfColumns(const IwVector3d& x, const IwVector3d& y, const IwVector3d& z,
                          const IwVector3d& o) {
  // The braces list rows, so the translation stands in the last column and the matrix multiplies
  // column vectors.
  return {{{x.x, y.x, z.x, o.x}, {x.y, y.y, z.y, o.y}, {x.z, y.z, z.z, o.z}, {0, 0, 0, 1}}};
}

}  // namespace

IwResult<std::array<IwVector3d, 3>> IwMakeOrthonormalFrame(const IwVector3d& direction,
                                                           const std::optional<IwVector3d>& hint) {
  const IwResult<IwVector3d> first = direction.Unitized();
  if (!first) return {first.status};
  // A missing hint becomes the zero vector, whose cross product is zero, so it is passed over like
  // a parallel hint. For the direction (0, 1, 0) without a hint the second candidate fails too,
  // and (0, 0, 1) gives the third axis (1, 0, 0) and the second (0, 0, 1).
  for (const IwVector3d& towards : {hint.value_or(IwVector3d{}), {0, 1, 0}, {0, 0, 1}}) {
    const IwVector3d across = first->CrossProduct(towards);
    if (across.IsZero()) continue;
    const IwVector3d third = *across.Unitized();
    return {kSuccess, {*first, *third.CrossProduct(*first).Unitized(), third}};
  }
  return {kError};
}

IwStatus IwAxis2Placement::Set(const IwVector3d& origin, const IwVector3d& x, const IwVector3d& y) {
  // The axes are stored before they are checked, so a failed call has already replaced the former
  // placement.
  m_axes = {origin, x, y};
  if (IwFailed(MakeUnit(m_axes.x)) || IwFailed(MakeUnit(m_axes.y))) return kDegenerate;
  return m_axes.x.Dot(m_axes.y) > kIwZero ? kDegenerate : kSuccess;
}

void IwAxis2Placement::SetFromZAxis(const IwVector3d& origin, const IwVector3d& z,
                                    const std::optional<IwVector3d>& xHint) {
  if (const auto frame = IwMakeOrthonormalFrame(z, xHint)) {
    // The frame starts with z, so its second and third vectors serve as x and y and their cross
    // product gives z again. Without a frame the placement stays as it was.
    m_axes = {origin, (*frame)[1], (*frame)[2]};
  }
}

IwVector3d IwAxis2Placement::GetZAxis() const {
  return *m_axes.x.CrossProduct(m_axes.y).Unitized();
}

IwMatrix4 IwAxis2Placement::GetMatrix() const {
  return MatrixOfColumns(m_axes.x, m_axes.y, GetZAxis(), m_axes.origin);
}

std::array<double, 16> IwAxis2Placement::GetColumnMajorMatrix() const {
  const IwMatrix4 rows = GetMatrix();
  std::array<double, 16> columns{};
  // Index 12 reads row 0 of column 3, the x of the origin.
  for (size_t i = 0; i < columns.size(); ++i) columns[i] = rows[i % 4][i / 4];
  return columns;
}

IwMatrix4 IwAxis2Placement::GetMirrorMatrix() const {
  const IwVector3d z = GetZAxis();
  const auto mirrored = [&](const IwVector3d& v) { return v - 2 * v.Dot(z) * z; };
  // The columns are the images of the unit vectors, and the translation is the image of the global
  // origin.
  return MatrixOfColumns(mirrored({1, 0, 0}), mirrored({0, 1, 0}), mirrored({0, 0, 1}),
                         MirrorPoint({}));
}

IwVector3d IwAxis2Placement::GetEulerAngles() const {
  const auto& [origin, x, y] = m_axes;
  const double aboutY = IwASin(-x.z);
  // With x along the global z axis, the turns about x and z can't be told apart. The first is then
  // set to 0 and the whole turn is read from y.
  if (std::abs(std::cos(aboutY)) <= kIwZero) return {0, aboutY, std::atan2(-y.x, y.y)};
  return {std::atan2(y.z, GetZAxis().z), aboutY, std::atan2(x.y, x.x)};
}

IwAxis2Placement IwAxis2Placement::Invert() const {
  const auto& [origin, x, y] = m_axes;
  const IwVector3d z = GetZAxis();
  IwAxis2Placement inverse;
  // The inverse of a rotation is its transpose, so the new axes are the rows of the old matrix.
  inverse.m_axes = {MapPointToLocal({}), {x.x, y.x, z.x}, {x.y, y.y, z.y}};
  return inverse;
}

IwVector3d IwAxis2Placement::MapPointToLocal(const IwVector3d& point) const {
  const IwVector3d way = point - m_axes.origin;
  return {way.Dot(m_axes.x), way.Dot(m_axes.y), way.Dot(GetZAxis())};
}

IwVector3d IwAxis2Placement::MapPointToGlobal(const IwVector3d& point) const {
  return m_axes.origin + MapVectorToGlobal(point);
}

IwVector3d IwAxis2Placement::MapVectorToGlobal(const IwVector3d& vector) const {
  return vector.x * m_axes.x + vector.y * m_axes.y + vector.z * GetZAxis();
}

IwVector2d IwAxis2Placement::MapPointToLocalUV(const IwVector3d& point) const {
  const IwVector3d local = MapPointToLocal(point);
  return {local.x, local.y};
}

IwVector3d IwAxis2Placement::MapUVToGlobal(const IwVector2d& point) const {
  return MapPointToGlobal({point.x, point.y, 0});
}

IwAxis2Placement IwAxis2Placement::MapPlacementToGlobal(const IwAxis2Placement& local) const {
  IwAxis2Placement global;
  global.m_axes = {MapPointToGlobal(local.GetOrigin()), MapVectorToGlobal(local.GetXAxis()),
                   MapVectorToGlobal(local.GetYAxis())};
  return global;
}

IwVector3d IwAxis2Placement::MirrorPoint(const IwVector3d& point) const {
  return 2 * IwProjectPointOnPlane(point, {m_axes.origin, GetZAxis()}) - point;
}

void IwAxis2Placement::Rotate(double angle, const IwVector3d& unitAxis) {
  const IwVector3d x = *Turned({1, 0, 0}, angle, unitAxis).Unitized();
  const IwVector3d y = *Turned({0, 1, 0}, angle, unitAxis).Unitized();
  IwAxis2Placement rotation;
  // The second axis is made perpendicular to the first again, to remove rounding. The rotation has
  // its origin at zero, so the mapping below also swings this placement's origin about the global
  // one.
  if (IwFailed(rotation.Set({}, x, *x.CrossProduct(y).CrossProduct(x).Unitized()))) {
    IwReportStatus(kError, iw_site::kRotationFrame);
    return;
  }
  *this = rotation.MapPlacementToGlobal(*this);
}

void IwAxis2Placement::RotateAboutAxis(double angle, const IwLine3d& unitAxis) {
  // Rotate turns about the global origin, so the axis is moved there first and the shift is undone
  // afterwards, also when Rotate gave up.
  m_axes.origin -= unitAxis.point;
  Rotate(angle, unitAxis.direction);
  m_axes.origin += unitAxis.point;
}

void IwAxis2Placement::Dump() const {
  IwDumpFormatted("IwAxis2Placement = %x\n", IwLow32(this));
  IwDumpLine("       Origin = ");
  m_axes.origin.Dump();
  IwDumpLine("\n       XAxis = ");
  m_axes.x.Dump();
  IwDumpLine("\n       YAxis = ");
  m_axes.y.Dump();
  IwDumpLine("\n");
}

void IwAxis2Placement::DebugDraw() const {
  // The debug point doubles as the drawing colour here, so the caller's value is put back at the
  // end.
  const IwVector3d before = IwDebugGetPoint();
  const auto drawAxis = [&](const IwVector3d& axis, const IwVector3d& colour) {
    IwDebugSetPoint(colour);
    IwDebugDrawVector(axis, m_axes.origin);
  };
  IwDebugSetPoint({1, 1, 0});
  IwDebugDrawVector(m_axes.origin);
  drawAxis(m_axes.x, {0, 1, 1});
  drawAxis(m_axes.y, {1, 0, 1});
  drawAxis(GetZAxis(), {0, 0, 0});
  IwDebugSetPoint(before);
}
