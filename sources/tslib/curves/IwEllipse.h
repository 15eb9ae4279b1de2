// Elliptic and circular arcs. The analytic parameter is the angle in degrees from X towards Y; a
// new record runs from 0 to 1. Nearest points and intersections have closed forms when the radii
// are equal.
#pragma once

#include "sources/tslib/curves/IwArcAngleMap.h"
#include "sources/tslib/curves/IwPlacedConic.h"

class IwEllipse : public IwPlacedConic {
 public:
  IwEllipse(IwContext* context, const IwAxes& axes, IwExtent1d angles, double xRadius,
            double yRadius, std::uint32_t dimension = 3);
  static IwResult<IwBSplinePtr> CreateEllipse(IwContext* context, const IwAxis2Placement& placement,
                                              double xRadius, double yRadius);

  bool IsCircular() const;
  // The angle towards the point; near the seam of a full circle also the seam's other angle. None
  // for a point on the axis.
  IwFew<double, 2> NearestCircleAngles(const IwVector3d& point) const;

  IwType GetType() const override { return IwType::kEllipse; }
  void Dump() const override;
  IwResult<IwCurvePtr> Copy(IwContext* context) const override;
  IwResult<double> GetParameterOfPoint(const IwVector3d& point) const override;  // 0 to 360
  IwSolutions AnalyticPointSolve(IwExtent1d interval, const IwVector3d& point,
                                 const IwQuestion& question) const override;
  IwSolutions PointSolve(IwExtent1d angles, const IwVector3d& point,
                         const IwQuestion& question) override;
  IwClosedForm IntersectWithLine(IwExtent1d interval, const IwCurve& line, IwExtent1d lineInterval,
                                 double tolerance) const override;
  IwClosedForm IntersectWithEllipse(IwExtent1d interval, const IwCurve& ellipse,
                                    IwExtent1d ellipseInterval, double tolerance) const override;

 private:
  IwCurveSample UnitSample(double degrees) const override;
  gw_result<gw_curve> MakeRecord(IwExtent1d angles) const override;
  IwExtent1d IntervalBetween(double start, double end) const override;
  IwExtent1d Mirrored(IwExtent1d angles) const override;
  IwStatus FollowRecord() const override;

  IwCircle3d AsCircle() const;
  IwResult<IwPointOnCurve> NearestAtAngle(IwExtent1d interval, const IwVector3d& point,
                                          double degrees) const;
  IwResult<std::vector<IwPointOnCurve>> NearestPoints(IwExtent1d interval, const IwVector3d& point,
                                                      const IwQuestion& question) const;

  mutable IwArcAngleMap m_angleMap;
};

class IwCircle final : public IwEllipse {
 public:
  IwCircle(IwContext* context, const IwAxes& axes, IwExtent1d angles, double radius,
           std::uint32_t dimension = 3);
  static IwResult<IwBSplinePtr> CreateFullCircle(IwContext* context,
                                                 const IwAxis2Placement& placement, double radius);

  IwType GetType() const override { return IwType::kCircle; }
  void Dump() const override;
  IwResult<IwCurvePtr> Copy(IwContext* context) const override;
};
