// What ellipses, parabolas and hyperbolas share: a placement, two sizes, and an interval of their
// analytic parameter. The record is built from these at once, and is kept in step with them.
// B-spline queries, Trim and Reverse count in the record's parameter.
#pragma once

#include "include/tslib/IwBSplineCurve.h"

class IwPlacedConic : public IwBSplineCurve {
 public:
  const IwAxis2Placement& GetPlacement() const { return m_placement; }
  double GetXSize() const { return m_size.x; }  // the half axes; a parabola's focal parameter
  double GetYSize() const { return m_size.y; }

  bool IsAnalytic() const override { return true; }
  int GetDegree() const override { return 2; }
  IwExtent1d GetAnalyticInterval() const override { return m_interval; }
  IwStatus BuildCurveData() const override;
  // At most one derivative.
  IwStatus EvaluateAnalytic(double t, IwSide side, std::span<IwVector3d> out) const override;

  IwResult<IwExtent1d> Trim(IwExtent1d interval) override;
  IwStatus TrimWithinBounds(IwExtent1d analyticInterval) override;
  IwResult<IwExtent1d> Reverse(IwExtent1d interval) override;
  IwStatus Reparametrize(IwExtent1d interval) override;
  IwStatus Transform(const IwAxis2Placement& frame, const IwVector3d& scale = {1, 1, 1}) override;
  IwStatus SetCurveData(gw_curve record) override;  // of the same shape

 protected:
  IwPlacedConic(IwContext* context, const IwAxes& axes, IwExtent1d interval, IwVector2d size,
                std::uint32_t dimension);

  void BuildFirstRecord(IwCurveForm form);  // for the constructors of the classes
  // Gives a conic that was made from this one's data the same record.
  IwResult<IwCurvePtr> WithOwnRecord(std::unique_ptr<IwPlacedConic> copy) const;

  // In the placement, for sizes of 1.
  virtual IwCurveSample UnitSample(double t) const = 0;
  virtual gw_result<gw_curve> MakeRecord(IwExtent1d interval) const = 0;
  // From the parameters of the two end points.
  virtual IwExtent1d IntervalBetween(double start, double end) const { return {start, end}; }
  // Of the same arc once Y is turned round.
  virtual IwExtent1d Mirrored(IwExtent1d interval) const { return {-interval.max, -interval.min}; }
  virtual IwStatus FollowRecord() const { return IwStatus::kSuccess; }  // after it was replaced

  IwVector3d FromUnit(const IwVector3d& point) const;
  IwVector2d ToUnit(const IwVector3d& point) const;
  // By how much a point may miss the equation for sizes of 1, and still lie on the conic.
  static constexpr double kOnConic = 1e-5;

 private:
  IwAxis2Placement m_placement;
  IwExtent1d m_interval;
  IwVector2d m_size;
};
