// A curve as it looks along a plane's normal, which may have any length. It has the parameters of
// its basis, which has to outlive it, and follows its changes.
#pragma once

#include "include/tslib/iwcurve.h"

class IwProjectedCurve final : public IwCurve {
 public:
  IwProjectedCurve(IwContext* context, const IwCurve& basis, const IwPlane3d& plane)
      : IwCurve(context, 3), m_basis(basis), m_plane(plane) {}

  IwType GetType() const override { return IwType::kProjectedCurve; }
  void Dump() const override;
  IwExtent1d GetNaturalInterval() const override { return m_basis.GetNaturalInterval(); }
  IwStatus Evaluate(double t, IwSide side, std::span<IwVector3d> out) const override;
  IwResult<IwVector3d> EvaluatePoint(double t) const override;
  void DebugDrawControlPolygon() const override { m_basis.DebugDrawControlPolygon(); }

 private:
  const IwCurve& m_basis;
  IwPlane3d m_plane;
};
