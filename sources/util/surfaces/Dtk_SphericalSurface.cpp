#include "sources/util/surfaces/Dtk_SphericalSurface.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/curves/Dtk_Curve.h"

Dtk_SphericalSurfacePtr Dtk_SphericalSurface::Create(const Dtk_RevolutionFrame& frame,
                                                     double radius) {
  const std::optional<Dtk_RevolutionFrame> unit = frame.Normalized();
  if (!unit || !IsRadius(radius)) return nullptr;
  return new Dtk_SphericalSurface(*unit, radius);
}

Dtk_SphericalSurface::Dtk_SphericalSurface(const Dtk_RevolutionFrame& frame, double radius)
    : Dtk_AnalyticSurface(ProfileOf(frame, {0, radius}), frame), m_radius(radius) {
  GetRevolvedCurve()->TrimByParameters(-M_PI / 2, M_PI / 2);
}

Dtk_Result<Dtk_Domain> Dtk_SphericalSurface::GetNaturalDomain() const {
  return {dtkNoError, {0, 2 * M_PI, -M_PI / 2, M_PI / 2}};
}

size_t Dtk_SphericalSurface::GetSize() const {
  return Dtk_TurnedSurface::GetSize() + sizeof m_radius;
}

int Dtk_SphericalSurface::Transform(const Dtk_transfo& transform) {
  const int status = Dtk_TurnedSurface::Transform(transform);
  if (status != dtkNoError) return status;
  m_radius *= SizeFactor(transform);
  return dtkNoError;
}

int Dtk_SphericalSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_TurnedSurface::Serialize(file);
  file.Transfer(m_radius);
  if (!IsRadius(m_radius)) file.Fail();
  return file.Status();
}
