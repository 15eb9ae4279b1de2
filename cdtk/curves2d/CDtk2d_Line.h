// A straight line in the plane: the point at t is origin + t * direction, so t measures length.
// Either end of the range may be missing. Lines can be distorted by any matrix and unequal factors.
#pragma once

#include "cdtk/base/CDtk2d_Axis.h"
#include "cdtk/curves2d/CDtk2d_Curve.h"

class CDtk2d_Line final : public CDtk2d_Curve, public CDtk2d_Copies<CDtk2d_Line> {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kLine;

  // These are unbounded.
  explicit CDtk2d_Line(const CDtk2d_Axis1& axis) : m_axis(axis) {}
  CDtk2d_Line(const Dtk_2dpnt& origin, const Dtk_2ddir& direction) : m_axis(origin, direction) {}
  // Over [0, distance]. Null when the two are one point, or not finite.
  static std::unique_ptr<CDtk2d_Line> Through(const Dtk_2dpnt& from, const Dtk_2dpnt& to);

  // The carrier: without the offset.
  const CDtk2d_Axis1& Axis() const { return m_axis; }
  const Dtk_2dpnt& Origin() const { return m_axis.origin; }
  const Dtk_2ddir& Direction() const { return m_axis.direction; }

  // These look at neither range nor periods.
  double SignedDistance(const Dtk_2dpnt& point) const;  // positive on the left
  bool IsOnLine(const Dtk_2dpnt& point, double tolerance) const;
  Dtk_2dLineEquation GetLineEquation() const;
  CDtk2d_Line OffsetCopy(double distance) const;

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override;
  bool IsEqual(const CDtk2d_Abs& other, double tolerance) const override;
  bool IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  int GetPointCount() const override { return 2; }

  void Scale(const Dtk_2dpnt& centre, double factor) override;
  void Translate(const Dtk_2ddir& vector) override { m_axis.Translate(vector); }
  void Rotate(const Dtk_2dpnt& centre, double angle) override { m_axis.Rotate(centre, angle); }
  void Transform(const CDtk2d_Matrix& matrix) override;  // a bounded line then starts at t = 0
  void ScaleAxes(double sx, double sy) override;

  void SetRange(double t1, double t2) override;
  // The line is aimed anew, so that it runs from the first point to the last, as they are given.
  void SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) override;
  void Reverse() override;  // t becomes -t
  bool Offset(double distance) override;

  // False, with the origin for the point, at +-kUnbounded.
  bool EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int order,
                         Beyond beyond = {}) const override;
  CDtk2d_Box ComputeBoundingBox() const override;  // an unbounded line's lacks sides
  double AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const override;
  double ArcLength(double t1, double t2, double tolerance) const override;
  // The point is first moved by whole periods next to the line's middle, unless it lies beside the
  // range and that takes it farther from the line.
  double ParamOfPoint(const Dtk_2dpnt& point) const override;
  CDtk2d_Foot ProjectPoint(const Dtk_2dpnt& point, std::optional<double> start) const override;

  std::unique_ptr<CDtk3d_Curve> Make3d() const override;
  std::unique_ptr<CDtk2d_Curve> Join(const CDtk2d_Curve& next) const override;

 private:
  double FootParameter(const Dtk_2dpnt& point) const;
  // The carrier becomes the image of the line, offset included, with t = 0 at that of the anchor.
  void Distort(const CDtk2d_Matrix& matrix, double anchor);
  std::unique_ptr<CDtk2d_Curve> JoinPolygon(const CDtk2d_Curve& next) const;
  std::unique_ptr<CDtk2d_Curve> JoinLine(const CDtk2d_Line& next) const;

  CDtk2d_Axis1 m_axis;
};
