/*
 * Evaluates the basis and drops the results onto the plane, storing no geometry of its own.
 */
#include "sources/tslib/curves/IwProjectedCurve.h"

IwStatus IwProjectedCurve::Evaluate(double t, IwSide side, std::span<IwVector3d> out) const {
  const IwStatus status = m_basis.Evaluate(t, side, out);
  if (IwFailed(status)) return status;
  // Derivatives are directions, so they go onto the parallel plane through the origin, which adds
  // no offset.
  const IwPlane3d throughOrigin{{}, m_plane.normal};
  for (size_t k = 0; k < out.size(); ++k) {
    out[k] = IwProjectPointToPlane(out[k], k == 0 ? m_plane : throughOrigin);
  }
  return status;
}

IwResult<IwVector3d> IwProjectedCurve::EvaluatePoint(double t) const {
  auto point = m_basis.EvaluatePoint(t);
  if (point) point.value = IwProjectPointToPlane(*point, m_plane);
  return point;
}

void IwProjectedCurve::Dump() const { IwDumpLine("IwProjectedCurve Dump\n"); }
