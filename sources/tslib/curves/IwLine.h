// The straight line point + t * scale * direction. These data are the master: the record is built
// from them when a B-spline query needs it, with the same parameters. Evaluation goes on beyond
// the interval, and trimming may make the line longer.
#pragma once

#include "include/tslib/IwBSplineCurve.h"

class IwLine final : public IwBSplineCurve {
 public:
  static constexpr IwExtent1d kUnbounded{-1234567, 1234567};
  enum class Record { kWhenNeeded, kAtOnce };

  IwLine(IwContext* context, const IwLine3d& unitLine, IwExtent1d interval, double scale,
         std::uint32_t dimension);
  // Unbounded; the direction's length is the scale.
  IwLine(IwContext* context, const IwLine3d& line, std::uint32_t dimension, Record record);
  static IwResult<std::unique_ptr<IwLine>> CreateFromPoints(IwContext* context,
                                                            std::uint32_t dimension,
                                                            const IwSegment& ends);
  ~IwLine() override;

  IwLine3d GetLine() const { return {m_line.point, m_scale * m_line.direction}; }

  IwType GetType() const override { return IwType::kLine; }
  void Dump() const override;
  IwStatus BuildCurveData() const override;
  int GetDegree() const override { return 1; }
  size_t GetKnotCount() const override { return 4; }
  size_t GetControlPointCount() const override { return 2; }
  IwExtent1d GetNaturalInterval() const override { return m_interval; }
  gw_distinct_knots GetKnotsAndMultiplicities() const override;
  IwResult<IwKnotContinuity> GetContinuityAtKnots() const override;
  IwResult<IwEndPoles> GetEndPoints() const override;

  bool IsAnalytic() const override { return true; }
  bool IsBounded() const override { return m_interval != kUnbounded; }
  bool IsRational() const override { return false; }
  bool IsClosed(IwExtent1d, double = 0) const override { return false; }
  bool IsDegenerate(double) const override { return m_interval.GetLength() < kIwZero; }
  IwResult<std::optional<IwLine3d>> IsLinear(std::uint32_t, double) const override;

  IwStatus Evaluate(double t, IwSide side, std::span<IwVector3d> out) const override;
  IwResult<IwVector3d> EvaluatePoint(double t) const override;
  double ApproximateLength(IwExtent1d interval, std::uint32_t = 5) const override;
  IwResult<IwCurveBoxes> CalculateBoundingBox(IwExtent1d interval, IwBoxKinds kinds) const override;
  IwResult<IwPolyline> Tessellate(IwExtent1d interval,
                                  const IwTessellationLimits& limits) const override;

  IwResult<IwCurvePtr> Copy(IwContext* context) const override;
  IwResult<IwCurvePtr> RecognizeAnalyticCurve(IwContext* context,
                                              IwExtent1d interval) const override;

  IwResult<IwExtent1d> Trim(IwExtent1d interval) override;
  IwStatus TrimWithinBounds(IwExtent1d interval) override;
  IwResult<IwExtent1d> Reverse(IwExtent1d interval) override;
  IwStatus Reparametrize(IwExtent1d interval) override;
  IwStatus Transform(const IwAxis2Placement& frame, const IwVector3d& scale = {1, 1, 1}) override;
  IwStatus MakeTwoDimensional() override;
  IwStatus MakeThreeDimensional() override;
  IwStatus SetEndControlPoint(const IwVector3d& point, IwEnd end,
                              std::optional<double> weight = std::nullopt) override;
  IwStatus SetCurveData(gw_curve) override { return IwStatus::kError; }

  IwResult<double> GetParameterOfPoint(const IwVector3d& point) const override;
  IwSolutions AnalyticPointSolve(IwExtent1d interval, const IwVector3d& point,
                                 const IwQuestion& question) const override;
  IwSolutions PointSolve(IwExtent1d interval, const IwVector3d& point,
                         const IwQuestion& question) override;
  IwClosedForm IntersectWithLine(IwExtent1d interval, const IwCurve& line, IwExtent1d lineInterval,
                                 double tolerance) const override;
  IwClosedForm IntersectWithEllipse(IwExtent1d interval, const IwCurve& ellipse,
                                    IwExtent1d ellipseInterval, double tolerance) const override;

 private:
  IwVector3d At(double t) const { return GetLine().At(t); }
  IwSegment SegmentOver(IwExtent1d interval) const { return {At(interval.min), At(interval.max)}; }
  template <class Edit>
  void Redefine(const Edit& edit);

  IwLine3d m_line;
  IwExtent1d m_interval;
  double m_scale;
};
