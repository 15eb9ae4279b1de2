// Parabolas and hyperbolas, open towards +X. Until they are trimmed they reach 1,000 times their
// first size along X.
#pragma once

#include "sources/tslib/curves/IwPlacedConic.h"

// (p t^2, 2 p t), with the focus at (p, 0). A new record has the same parameter.
class IwParabola final : public IwPlacedConic {
 public:
  IwParabola(IwContext* context, const IwAxes& axes, IwExtent1d interval, double focalParameter,
             std::uint32_t dimension = 3);
  static IwResult<IwBSplinePtr> CreateParabola(IwContext* context,
                                               const IwAxis2Placement& placement,
                                               double focalParameter);

  IwType GetType() const override { return IwType::kParabola; }
  IwResult<IwCurvePtr> Copy(IwContext* context) const override;
  IwResult<double> GetParameterOfPoint(const IwVector3d& point) const override;

 private:
  IwCurveSample UnitSample(double t) const override;
  gw_result<gw_curve> MakeRecord(IwExtent1d interval) const override;
};

// (a cosh t, b sinh t). A new record has the same parameter at its knots.
class IwHyperbola final : public IwPlacedConic {
 public:
  IwHyperbola(IwContext* context, const IwAxes& axes, IwExtent1d interval, double xRadius,
              double yRadius, std::uint32_t dimension = 3);
  static IwResult<IwBSplinePtr> CreateHyperbola(IwContext* context,
                                                const IwAxis2Placement& placement, double xRadius,
                                                double yRadius);

  IwType GetType() const override { return IwType::kHyperbola; }
  IwResult<IwCurvePtr> Copy(IwContext* context) const override;
  IwResult<double> GetParameterOfPoint(const IwVector3d& point) const override;

 private:
  IwCurveSample UnitSample(double t) const override;
  gw_result<gw_curve> MakeRecord(IwExtent1d interval) const override;
};
