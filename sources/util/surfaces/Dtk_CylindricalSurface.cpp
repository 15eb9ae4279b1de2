/*
 * Builds and evaluates a cylinder as a line parallel to the axis, turned about it. The axis keeps
 * the caller's length, and both the line and MeridianAt count v in that length, so the two
 * describe the same places.
 */
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/curves/Dtk_Line.h"

Dtk_CylindricalSurfacePtr Dtk_CylindricalSurface::Create(const Dtk_RevolutionFrame& frame,
                                                         double radius) {
  std::optional<Dtk_RevolutionFrame> stored = frame.Normalized();
  // The radius may be negative: -2 passes, while 0 and NaN don't.
  if (!stored || !IsRadius(radius)) return nullptr;
  // Undoes the normalizing for the axis alone. With an axis of length 3, v = 2 lies 6 above the
  // origin.
  stored->axis = frame.axis;
  return new Dtk_CylindricalSurface(*stored, radius);
}

Dtk_CylindricalSurface::Dtk_CylindricalSurface(const Dtk_RevolutionFrame& frame, double radius)
    : Dtk_AnalyticSurface(
          Dtk_Line::CreateFromPointDirection({frame.origin + radius * frame.x, frame.axis}), frame),
      m_radius(radius) {}

Dtk_AnalyticSurface::Meridian Dtk_CylindricalSurface::MeridianAt(double v) const {
  return {.radius = {m_radius, 0, 0}, .height = {v, 1, 0}};
}

// Beyond the first, every derivative that involves v vanishes, whatever its order.
Dtk_Result<Dtk_dir> Dtk_CylindricalSurface::EvaluateDerivative(double u, double v, int uOrder,
                                                               int vOrder,
                                                               Dtk_Extension extension) const {
  // The order (2, 1) is answered here with a zero vector, though EvaluateDerivatives refuses a
  // total of 3. Derivatives by u alone go on to the table.
  if (vOrder > 0 && uOrder + vOrder > 1) return {};
  return DerivativeFromTable(u, v, uOrder, vOrder, extension);
}

size_t Dtk_CylindricalSurface::GetSize() const {
  return Dtk_TurnedSurface::GetSize() + sizeof m_radius;
}

int Dtk_CylindricalSurface::Transform(const Dtk_transfo& transform) {
  const int status = Dtk_TurnedSurface::Transform(transform);
  if (status != dtkNoError) return status;
  m_radius *= SizeFactor(transform);
  return dtkNoError;
}

int Dtk_CylindricalSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_TurnedSurface::Serialize(file);
  file.Transfer(m_radius);
  // The same test as in Create, so that a file can't bring in a radius that Create would refuse.
  if (!IsRadius(m_radius)) file.Fail();
  return file.Status();
}
