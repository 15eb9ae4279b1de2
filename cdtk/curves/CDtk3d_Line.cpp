#include "cdtk/curves/CDtk3d_Line.h"

#include "cdtk/curves/CurveRules.h"
#include "cdtk/curves2d/CDtk2d_Line.h"

using cdtk::CrossNorm;
using cdtk::Distance;
using cdtk::kTolerance;

std::unique_ptr<CDtk3d_Line> CDtk3d_Line::Through(const Dtk_pnt& from, const Dtk_pnt& to) {
  const double length = Distance(from, to);
  if (!(length >= kTolerance && length < kUnbounded)) return nullptr;
  auto line = std::make_unique<CDtk3d_Line>(from, to - from);
  line->SetRange(0, length);
  return line;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Line::Clone() const {
  return std::make_unique<CDtk3d_Line>(*this);
}

void CDtk3d_Line::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Curve::Write(file, owners);
  m_axis.Write(file);
}

// Points

Dtk_dir CDtk3d_Line::OffsetVector() const {
  if (!HasOffset()) return {};
  Dtk_dir side = m_offsetDirection.CrossProduct(Direction());
  return side.Normalize() > kTolerance ? m_offset * side : Dtk_dir();
}

bool CDtk3d_Line::Evaluate(CDtk3d_CurvePoint& at, double t, int, Beyond) const {
  at = {t, Origin(), Direction()};
  if (std::abs(t) == kUnbounded) return false;
  at.P += t * Direction() + OffsetVector();
  return true;
}

double CDtk3d_Line::FootParameter(const Dtk_pnt& point) const {
  return (point - Origin()).DotProduct(Direction());
}

double CDtk3d_Line::SnapToEnds(double t, double tolerance) const {
  const double fromStart = std::abs(t - m_start), fromEnd = std::abs(t - m_end);
  if (std::min(fromStart, fromEnd) >= tolerance) return t;
  return fromStart <= fromEnd ? m_start : m_end;
}

double CDtk3d_Line::ParamOfPoint(const Dtk_pnt& point) const {
  return SnapToEnds(FootParameter(point), kTolerance);
}

CDtk3d_Foot CDtk3d_Line::ProjectPoint(const Dtk_pnt& point, std::optional<double>,
                                      double tolerance) const {
  CDtk3d_CurvePoint at;
  const bool found = Evaluate(at, SnapToEnds(FootParameter(point), tolerance), 0);
  return {at.t, at.P, found && std::isfinite(at.t)};
}

double CDtk3d_Line::DistanceToPoint(const Dtk_pnt& point) const {
  return Distance(point, point.ProjectOnLine({PointAt(0), Direction()}));
}

// Size

CDtk3d_Box CDtk3d_Line::ComputeBoundingBox() const {
  CDtk3d_Box box;
  if (!IsBounded()) return box;
  box.AddPoint(StartPoint());
  box.AddPoint(EndPoint());
  return box;
}

double CDtk3d_Line::ArcLength(double t1, double t2, double) const {
  return Direction().Norm() * (t2 - t1);
}

double CDtk3d_Line::ParamAtDistance(double t0, double length) const {
  return t0 + (std::abs(t0) == kUnbounded ? std::copysign(length, -t0) : length);
}

// Comparison

bool CDtk3d_Line::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  constexpr double kAboutParallel = 0.01;
  const auto* line = other.As<CDtk3d_Line>();
  if (!line || IsBounded() != line->IsBounded()) return false;
  if (!IsBounded()) {
    return CrossNorm(Direction(), line->Direction()) <= kAboutParallel &&
           DistanceToPoint(line->PointAt(0)) < tolerance;
  }
  const auto runsBetween = [&](const Dtk_pnt& start, const Dtk_pnt& end) {
    return Distance(StartPoint(), start) < tolerance && Distance(EndPoint(), end) < tolerance;
  };
  return runsBetween(line->StartPoint(), line->EndPoint()) ||
         runsBetween(line->EndPoint(), line->StartPoint());
}

bool CDtk3d_Line::IsSameGeometry(const CDtk3d_Curve& other, double tolerance) const {
  const auto* line = other.As<CDtk3d_Line>();
  return line && HasSameOffset(other, tolerance) &&
         CrossNorm(Direction(), line->Direction()) <= kTolerance &&
         Direction().DotProduct(line->Direction()) >= 0 &&
         CrossNorm(line->Origin() - Origin(), Direction()) < tolerance;
}

std::optional<double> CDtk3d_Line::IsParallelToAxis(const Dtk_Axis& axis, double tolerance) const {
  constexpr double kPlainlyAskew = 0.1;
  const double lean = CrossNorm(Direction(), axis.direction);
  const double length = IsBounded() && tolerance >= 2 * kTolerance ? m_end - m_start : 1;
  if (lean > kPlainlyAskew || !(length * lean < tolerance)) return std::nullopt;
  return CrossNorm(Origin() - axis.point, axis.direction);
}

// Moves

void CDtk3d_Line::Scale(const Dtk_pnt& centre, double factor) {
  m_axis.Scale(centre, factor);
  if (factor < 0) m_axis.direction.Reverse();
  ScaleRange(std::abs(factor));
  ScaleOffset(factor);
}

void CDtk3d_Line::Translate(const Dtk_dir& vector) {
  m_axis.Translate(vector);
  DropCaches();
}

void CDtk3d_Line::Rotate(const Dtk_Axis& axis, double angle) {
  m_axis.Rotate(axis, angle);
  RotateOffset(axis.direction, angle);
}

void CDtk3d_Line::Mirror(const Dtk_Plane& plane) {
  m_axis.Mirror(plane);
  MirrorOffset(plane.normal);
}

void CDtk3d_Line::Transform(const CDtk3d_Matrix& matrix) {
  const Dtk_pnt image = PointAt(0).MultiplyByMatrix3(matrix.Elements());
  ScaleRange(cdtk::ScaleFactor(Direction().MultiplyByMatrix3(matrix.Elements()).Norm()));
  m_axis.Transform(matrix);
  TransformOffset(matrix);
  m_axis.origin = image - OffsetVector();  // a distortion takes the offset elsewhere
}

void CDtk3d_Line::ScaleAxes(const Dtk_dir& factors) {
  Distort(cdtk::Stretched(PointAt(0), factors), Dtk_dir(cdtk::Stretched(Direction(), factors)));
}

void CDtk3d_Line::ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) {
  Dtk_pnt::ScalingFrame atOrigin = frame;
  atOrigin.origin = {};
  Distort(PointAt(0).ScaleInFrame(frame), Dtk_dir(Direction().ScaleInFrame(atOrigin)));
}

void CDtk3d_Line::Distort(const Dtk_pnt& imageOfPointAtZero, const Dtk_dir& imageOfDirection) {
  m_axis = {imageOfPointAtZero, imageOfDirection};
  ScaleRange(imageOfDirection.Norm());
  m_offset = 0;
  DropCaches();
}

// Range and offset

void CDtk3d_Line::SetRange(double t1, double t2) {
  m_start = std::min(t1, t2);
  m_end = std::max(t1, t2);
  m_closed = m_end - m_start < kTolerance;
  DropCaches();
}

void CDtk3d_Line::SetLimits(const Dtk_pnt& first, const Dtk_pnt& last) {
  if (Distance(first, last) > kTolerance) {
    m_axis.direction = (last - first).GetNormalized();
    m_axis.origin = Origin().ProjectOnLine({first - OffsetVector(), Direction()});
  }
  SetRange(ParamOfPoint(first), ParamOfPoint(last));
}

void CDtk3d_Line::Reverse() {
  m_axis.direction.Reverse();
  m_offset = -m_offset;
  SetRange(-m_end, -m_start);
}

void CDtk3d_Line::Offset(double distance, const Dtk_dir& direction) {
  Dtk_dir side = direction.GetNormalized().CrossProduct(Direction());
  if (direction.Norm() > kTolerance && side.Normalize() > kTolerance) Translate(distance * side);
}

// New curves

std::unique_ptr<CDtk2d_Curve> CDtk3d_Line::Make2d() const {
  const Dtk_2ddir direction = cdtk::InPlane(Direction());
  if (direction.Norm() < kTolerance || m_end - m_start < kTolerance) return nullptr;
  auto line = std::make_unique<CDtk2d_Line>(cdtk::InPlane(PointAt(0)), direction);
  line->SetRange(m_start, m_end);
  return line;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Line::Project(const CDtk3d_Axis1& plane,
                                                   const std::optional<Dtk_dir>& direction) const {
  const Dtk_dir along = direction.value_or(plane.direction);
  const double slope = plane.direction.DotProduct(along);
  if (std::abs(slope) < kTolerance || CrossNorm(Direction(), along) < kTolerance) return nullptr;
  const auto image = [&](double t) {
    return PointAt(t).ProjectOnPlaneAlong(plane.AsPlane(), along).point;
  };
  if (IsBounded()) return Through(image(m_start), image(m_end));

  const Dtk_dir step = Direction() - plane.direction.DotProduct(Direction()) / slope * along;
  auto line = std::make_unique<CDtk3d_Line>(*this);
  line->Distort(image(0), step);
  return line;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Line::Join(const CDtk3d_Curve& next) const {
  const auto* line = next.As<CDtk3d_Line>();
  if (line && HasSameOffset(next, kTolerance) &&
      CrossNorm(Direction(), line->Direction()) <= cdtk::kJoinableLines) {
    auto joined = Clone();
    const double end = FootParameter(next.EndPoint());
    joined->SetRange(m_start, end);
    if (end > m_start && cdtk::IsJoinOf<CDtk3d_Curve>(*joined, *this, next)) return joined;
  }
  return JoinGeneric(*this, next, false, cdtk::kCoarseTolerance);
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Line::Extend(double atStart, double atEnd,
                                                  const CDtk3d_Extension&) const {
  const Dtk_Range range{m_start - atStart, m_end + atEnd};
  if (!(range.Length() >= kTolerance)) return nullptr;
  auto line = Clone();
  line->SetRange(range.start, range.end);
  return line;
}
