/*
 * Builds and evaluates a cone whose unit of v along the side is the length k of the stored axis.
 * Create puts that length on the axis; the side line for the base class and the formula in
 * MeridianAt both read it from there, and must agree on it.
 */
#include "sources/util/surfaces/Dtk_ConicalSurface.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/entities/Dtk_KernelData.h"

namespace {

// One sum tests both numbers: an infinity or a NaN in either leaves it without a finite value.
bool IsCone(const Dtk_ConeShape& shape) { return std::isfinite(shape.radius + shape.halfAngle); }

Dtk_CurvePtr SideLine(const Dtk_RevolutionFrame& frame, const Dtk_ConeShape& shape) {
  // X has unit length, so it is stretched to the axis's length; otherwise the line would lean at
  // another angle.
  const Dtk_dir outwards = frame.axis.Norm() * frame.x;
  return Dtk_Line::CreateFromPointDirection(
      {frame.origin + shape.radius * frame.x,
       std::sin(shape.halfAngle) * outwards + std::cos(shape.halfAngle) * frame.axis});
}

}  // namespace

Dtk_ConicalSurfacePtr Dtk_ConicalSurface::Create(const Dtk_RevolutionFrame& frame,
                                                 const Dtk_ConeShape& shape) {
  std::optional<Dtk_RevolutionFrame> stored = frame.Normalized();
  if (!stored || !IsCone(shape)) return nullptr;
  // Taken from the caller's X, because the stored one is already normalized. An X of length 2
  // makes a step of 1 in v run 2 along the side.
  stored->axis *= frame.x.Norm();
  return new Dtk_ConicalSurface(*stored, shape);
}

Dtk_ConicalSurface::Dtk_ConicalSurface(const Dtk_RevolutionFrame& frame, const Dtk_ConeShape& shape)
    : Dtk_AnalyticSurface(SideLine(frame, shape), frame), m_shape(shape) {}

Dtk_AnalyticSurface::Meridian Dtk_ConicalSurface::MeridianAt(double v) const {
  const double out = LengthOfV() * std::sin(m_shape.halfAngle), up = std::cos(m_shape.halfAngle);
  return {.radius = {m_shape.radius + v * out, out, 0}, .height = {v * up, up, 0}};
}

size_t Dtk_ConicalSurface::GetSize() const { return Dtk_TurnedSurface::GetSize() + sizeof m_shape; }

int Dtk_ConicalSurface::Transform(const Dtk_transfo& transform) {
  const int status = Dtk_TurnedSurface::Transform(transform);
  if (status != dtkNoError) return status;
  // The half angle stays, and k follows from the moved axis, so the radius is the one number to
  // scale.
  m_shape.radius *= SizeFactor(transform);
  MoveKernelData(transform, kKeptConePoint, {kKeptRadius});
  return dtkNoError;
}

int Dtk_ConicalSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_TurnedSurface::Serialize(file);
  file.Transfer(m_shape.radius);
  file.Transfer(m_shape.halfAngle);
  if (!IsCone(m_shape)) file.Fail();
  return file.Status();
}
