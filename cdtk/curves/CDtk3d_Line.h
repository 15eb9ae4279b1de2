// A straight line in space: the point at t is origin + t * direction, so t measures length. Either
// end of the range may be missing. Lines can be distorted by any matrix and unequal factors.
#pragma once

#include "cdtk/curves/CDtk3d_Curve.h"

class CDtk3d_Line final : public CDtk3d_Curve, public CDtk3d_Copies<CDtk3d_Line> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kLine;

  // These are unbounded.
  CDtk3d_Line() = default;
  explicit CDtk3d_Line(const CDtk3d_Axis1& axis) : m_axis(axis) {}
  CDtk3d_Line(const Dtk_pnt& origin, const Dtk_dir& direction) : m_axis(origin, direction) {}
  // Over [0, distance]. Null when the two are one point, or not finite.
  static std::unique_ptr<CDtk3d_Line> Through(const Dtk_pnt& from, const Dtk_pnt& to);

  // The carrier: without the offset.
  const CDtk3d_Axis1& Axis() const { return m_axis; }
  const Dtk_pnt& Origin() const { return m_axis.origin; }
  const Dtk_dir& Direction() const { return m_axis.direction; }

  // These don't look at the range.
  double FootParameter(const Dtk_pnt& point) const;
  double DistanceToPoint(const Dtk_pnt& point) const;
  // From a missing end, the length counts towards the line whatever its sign.
  double ParamAtDistance(double t0, double length) const;
  // The carrier's distance from the axis, when the line leans away from it by less than the
  // tolerance over its length.
  std::optional<double> IsParallelToAxis(const Dtk_Axis& axis, double tolerance) const;

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Curve> Clone() const override;
  // The same set of points, in either sense.
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  bool IsSameGeometry(const CDtk3d_Curve& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  void Scale(const Dtk_pnt& centre, double factor) override;
  void Translate(const Dtk_dir& vector) override;
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;
  void ScaleAxes(const Dtk_dir& factors) override;
  void ScaleInFrame(const Dtk_pnt::ScalingFrame& frame) override;

  void SetRange(double t1, double t2) override;  // a range without length counts as closed
  // The line is aimed anew, so that it runs from the first point to the last.
  void SetLimits(const Dtk_pnt& first, const Dtk_pnt& last) override;
  void Reverse() override;  // t becomes -t
  void Offset(double distance, const Dtk_dir& direction) override;

  // False, with the origin for the point, at +-kUnbounded.
  bool Evaluate(CDtk3d_CurvePoint& at, double t, int order, Beyond beyond = {}) const override;
  CDtk3d_Box ComputeBoundingBox() const override;
  double ArcLength(double t1, double t2, double tolerance) const override;
  // A foot within the tolerance of an end is that end.
  CDtk3d_Foot ProjectPoint(const Dtk_pnt& point, std::optional<double> start,
                           double tolerance) const override;
  double ParamOfPoint(const Dtk_pnt& point) const override;

  std::unique_ptr<CDtk2d_Curve> Make2d() const override;  // null without length in the plane
  std::unique_ptr<CDtk3d_Curve> Project(
      const CDtk3d_Axis1& plane, const std::optional<Dtk_dir>& direction = {}) const override;
  std::unique_ptr<CDtk3d_Curve> Join(const CDtk3d_Curve& next) const override;
  // Null when nothing is left.
  std::unique_ptr<CDtk3d_Curve> Extend(double atStart, double atEnd,
                                       const CDtk3d_Extension& how = {}) const override;

 private:
  Dtk_dir OffsetVector() const;
  double SnapToEnds(double t, double tolerance) const;
  void Distort(const Dtk_pnt& imageOfPointAtZero, const Dtk_dir& imageOfDirection);

  CDtk3d_Axis1 m_axis;
};
