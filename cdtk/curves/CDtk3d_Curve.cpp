#include "cdtk/curves/CDtk3d_Curve.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CurveRules.h"

using cdtk::kTolerance;

// Comparing and writing

bool CDtk3d_Curve::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  constexpr double kSameParameter = 1e-5;
  if (!CDtk3d_Abs::IsEqual(other, tolerance)) return false;
  const auto& curve = static_cast<const CDtk3d_Curve&>(other);
  return HasSameState(curve, kSameParameter, tolerance) &&
         m_offsetDirection.IsEqual(curve.m_offsetDirection, tolerance);
}

bool CDtk3d_Curve::IsSameGeometry(const CDtk3d_Curve&, double) const { return false; }

bool CDtk3d_Curve::HasSameOffset(const CDtk3d_Curve& other, double tolerance) const {
  if (!HasOffset()) return !other.HasOffset();
  const double cosine = m_offsetDirection.DotProduct(other.m_offsetDirection);
  return std::abs(m_offset - cosine * other.m_offset) <= tolerance;
}

void CDtk3d_Curve::Write(CDtkTools_BrepFile& file, int owners) const {
  constexpr double kSmallestWithDirection = 1e-8;
  CDtk3d_Abs::Write(file, owners);
  file.WriteDoubles(std::array{m_start, m_end, m_offset, m_period});
  if (std::abs(m_offset) > kSmallestWithDirection) file.WriteDir(m_offsetDirection);
  file.WriteInt3(m_closed, m_periodic, m_sampleCount);
}

// The offset

void CDtk3d_Curve::SetOffset(double distance, const Dtk_dir& direction) {
  if (!(direction.Norm() > kTolerance)) return;
  m_offsetDirection = direction.GetNormalized();
  m_offset = distance;
  DropCaches();
}

void CDtk3d_Curve::Offset(double distance, const Dtk_dir& direction) {
  constexpr int kOffsetSampleCount = 50;
  // Against the direction that is set, the same offset has the other sign.
  const bool turned = m_offsetDirection.DotProduct(direction.GetNormalized()) < kTolerance - 1;
  SetOffset((turned ? -m_offset : m_offset) + distance, direction);
  m_sampleCount = kOffsetSampleCount;
}

void CDtk3d_Curve::ApplyOffset(CDtk3d_CurvePoint& at, int order) const {
  if (!HasOffset()) return;
  const Dtk_dir& r = m_offsetDirection;
  cdtk::AddOffset(at, {r.CrossProduct(at.D1), r.CrossProduct(at.D2), r.CrossProduct(at.D3), {}},
                  m_offset, std::min(order, 2));
}

void CDtk3d_Curve::ScaleOffset(double factor) {
  m_offset *= std::abs(factor);  // a negative factor reverses the tangents, and the side with them
  DropCaches();
}

void CDtk3d_Curve::RotateOffset(const Dtk_dir& axis, double angle) {
  m_offsetDirection = m_offsetDirection.Rotate(axis, angle);
  DropCaches();
}

void CDtk3d_Curve::MirrorOffset(const Dtk_dir& normal) {
  m_offsetDirection = Dtk_dir(m_offsetDirection.MirrorAboutDirection(normal));
  m_offset = -m_offset;
  DropCaches();
}

void CDtk3d_Curve::TransformOffset(const CDtk3d_Matrix& matrix) {
  const double determinant = matrix.Determinant();
  m_offsetDirection = m_offsetDirection.RotateAndNormalize(matrix.Elements());
  if (determinant < 0) m_offsetDirection.Reverse();
  ScaleOffset(cdtk::ScaleFactor(std::cbrt(std::abs(determinant))));
}

// Evaluation

std::optional<CDtk3d_CurvePoint> CDtk3d_Curve::Evaluated(double t, int order) const {
  CDtk3d_CurvePoint at;
  if (!Evaluate(at, t, order)) return std::nullopt;
  return at;
}

Dtk_pnt CDtk3d_Curve::PointAt(double t, Beyond beyond) const {
  CDtk3d_CurvePoint at;
  Evaluate(at, t, 0, beyond);
  return at.P;
}

Dtk_dir CDtk3d_Curve::DerivativeAt(double t, Beyond beyond) const {
  CDtk3d_CurvePoint at;
  Evaluate(at, t, 1, beyond);
  return at.D1;
}

// What is kept

const CDtk3d_Box& CDtk3d_Curve::GetBoundingBox() const {
  if (!m_box.valid) m_box = ComputeBoundingBox();
  return m_box;
}

double CDtk3d_Curve::GetLength(double tolerance) const {
  if (!m_length || m_length->tolerance > tolerance) ComputeLength(tolerance);
  return m_length->value;
}

void CDtk3d_Curve::ComputeLength(double tolerance) const {
  m_length = {IsBounded() ? ArcLength(m_start, m_end, tolerance) : kUnbounded, tolerance};
}

bool CDtk3d_Curve::IsDegenerate() const { return GetLength(cdtk::kCoarseTolerance) < kTolerance; }

void CDtk3d_Curve::DropCaches() {
  m_length.reset();
  m_box = {};
}

// Outline

std::vector<std::unique_ptr<CDtk3d_Curve>> CDtk3d_Curve::ProjectOnPlane(
    const Dtk_Plane& plane) const {
  std::vector<std::unique_ptr<CDtk3d_Curve>> outline;
  if (auto image = Project({plane.point, plane.normal})) outline.push_back(std::move(image));
  return outline;
}
