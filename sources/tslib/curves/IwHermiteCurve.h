// The cubic on [0, 1] between two points with their derivatives; it goes on beyond them. It is
// cheap enough to be made on the stack for one comparison.
#pragma once

#include "include/tslib/iwcurve.h"

class IwHermiteCurve final : public IwCurve {
 public:
  IwHermiteCurve(IwContext* context, const IwCurveSample& start, const IwCurveSample& end,
                 std::uint32_t dimension = 3);
  IwHermiteCurve(IwContext* context, const IwVector2d& start, const IwVector2d& startTangent,
                 const IwVector2d& end, const IwVector2d& endTangent, std::uint32_t dimension);
  // The one that stands for a span of this length in the samples' parameter.
  static IwHermiteCurve OverSpan(const IwCurveSample& start, const IwCurveSample& end,
                                 double length);

  std::array<IwVector3d, 4> GetBezierPoints() const;
  double GetDeviationBound() const;  // no point lies farther from the chord

  IwType GetType() const override { return IwType::kHermiteCurve; }
  void Dump() const override;
  IwExtent1d GetNaturalInterval() const override { return {0, 1}; }
  IwStatus Evaluate(double t, IwSide side, std::span<IwVector3d> out) const override;
  IwResult<IwVector3d> EvaluatePoint(double t) const override;
  // Of all of [0, 1], whatever the interval.
  IwResult<IwCurveBoxes> CalculateBoundingBox(IwExtent1d interval, IwBoxKinds kinds) const override;

 private:
  IwCurveSample m_start;
  IwCurveSample m_end;
  IwVector3d m_quadratic;  // coefficients
  IwVector3d m_cubic;
};
