#include "sources/util/surfaces/Dtk_RevolutionSurface.h"

#include "sources/util/curves/Dtk_Curve.h"

Dtk_RevolutionSurfacePtr Dtk_RevolutionSurface::Create(const Dtk_CurvePtr& profile,
                                                       const Dtk_RevolutionFrame& frame) {
  const std::optional<Dtk_RevolutionFrame> unit = frame.Normalized();
  if (!profile || !unit) return nullptr;
  return new Dtk_RevolutionSurface(profile, *unit);
}

bool Dtk_RevolutionSurface::IsVClosed() const { return GetRevolvedCurve()->IsClosed(); }
