// The exact curve at a distance beside a basis, which has to outlive it and stay as it is. A
// positive distance lies to the right, seen from the tip of the reference. It has the basis's
// parameters, and answers one derivative.
#pragma once

#include "include/tslib/iwcurve.h"

class IwOffsetCurve final : public IwCurve {
 public:
  IwOffsetCurve(IwContext* context, std::uint32_t dimension, const IwCurve& basis,
                IwExtent1d interval, const IwVector3d& reference, double distance);

  IwType GetType() const override { return IwType::kOffsetCurve; }
  void Dump() const override;
  IwExtent1d GetNaturalInterval() const override { return m_interval; }
  gw_distinct_knots GetKnotsAndMultiplicities() const override;
  IwStatus Evaluate(double t, IwSide side, std::span<IwVector3d> out) const override;
  IwResult<IwVector3d> EvaluatePoint(double t) const override;

 private:
  IwStatus EvaluateOffset(double t, IwSide side, double leastSpeed,
                          std::span<IwVector3d> out) const;
  IwStatus ReplaceByDifferences(double t, IwSide side, std::span<IwVector3d> values) const;

  const IwCurve& m_basis;
  IwVector3d m_reference;
  double m_distance;
  IwExtent1d m_interval;
  double m_leastSpeed;  // below it the basis's derivative tells no direction
};
