#include "sources/util/surfaces/Dtk_ToroidalSurface.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/entities/Dtk_KernelData.h"

bool Dtk_ToroidalSurface::IsTorus(const Dtk_TorusRadii& radii) {
  return std::isfinite(radii.major + radii.minor) &&
         (IsRadius(radii.major) || IsRadius(radii.minor));
}

Dtk_ToroidalSurfacePtr Dtk_ToroidalSurface::Create(const Dtk_RevolutionFrame& frame,
                                                   const Dtk_TorusRadii& radii) {
  const std::optional<Dtk_RevolutionFrame> unit = frame.Normalized();
  if (!unit || !IsTorus(radii)) return nullptr;
  return new Dtk_ToroidalSurface(*unit, radii);
}

Dtk_ToroidalSurface::Dtk_ToroidalSurface(const Dtk_RevolutionFrame& frame,
                                         const Dtk_TorusRadii& radii)
    : Dtk_AnalyticSurface(ProfileOf(frame, {radii.major, radii.minor}), frame), m_radii(radii) {}

size_t Dtk_ToroidalSurface::GetSize() const {
  return Dtk_TurnedSurface::GetSize() + sizeof m_radii;
}

int Dtk_ToroidalSurface::Transform(const Dtk_transfo& transform) {
  const int status = Dtk_TurnedSurface::Transform(transform);
  if (status != dtkNoError) return status;
  m_radii.major *= SizeFactor(transform);
  m_radii.minor *= SizeFactor(transform);
  MoveKernelData(transform, kKeptCentre, {kKeptMajorRadius, kKeptMinorRadius});
  return dtkNoError;
}

int Dtk_ToroidalSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_TurnedSurface::Serialize(file);
  file.Transfer(m_radii.minor);
  file.Transfer(m_radii.major);
  if (!IsTorus(m_radii)) file.Fail();
  return file.Status();
}
