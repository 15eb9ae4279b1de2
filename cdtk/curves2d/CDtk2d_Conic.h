// What circles, ellipses, hyperbolas and parabolas in the plane share: a shape in a frame of either
// hand. They can't be distorted. Sizes may be negative, and become so by a negative factor.
#pragma once

#include "cdtk/base/CDtk2d_Axis.h"
#include "cdtk/curves/ConicShape.h"
#include "cdtk/curves2d/CDtk2d_Curve.h"

class CDtk2d_Conic : public CDtk2d_Curve {
 public:
  const CDtk2d_Axis2& Position() const { return m_position; }
  const ConicShape& Shape() const { return m_shape; }  // of the carrier

  bool IsEqual(const CDtk2d_Abs& other, double tolerance) const override;

  void Scale(const Dtk_2dpnt& centre, double factor) override;
  void Translate(const Dtk_2ddir& vector) override { m_position.Translate(vector); }
  void Rotate(const Dtk_2dpnt& centre, double angle) override { m_position.Rotate(centre, angle); }
  void Transform(const CDtk2d_Matrix& matrix) override;
  void ScaleAxes(double sx, double sy) override;  // sizes go by the first factor

  bool EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int order,
                         Beyond beyond = {}) const override;
  double AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const override;

 protected:
  // An ellipse is whole at first, the others are unbounded.
  CDtk2d_Conic(const CDtk2d_Axis2& position, const ConicShape& shape);

  Dtk_2ddir FromLocal(const Dtk_2ddir& v) const { return v.x * m_position.X + v.y * m_position.Y; }
  // In the frame, and of the places whole periods apart the one nearest to the carrier. None for
  // the origin itself.
  std::optional<Dtk_2ddir> ToLocal(const Dtk_2dpnt& point) const;
  void EvaluateShape(const ConicShape& shape, CDtk2d_CurvePoint& at, double t) const;
  double ShapeAreaIntegral(const ConicShape& shape, const Dtk_2dpnt& reference,
                           AreaAxis axis) const;
  void TurnOver();  // reverses Y; the offset stays on its side

  CDtk2d_Axis2 m_position;
  ConicShape m_shape;
};
