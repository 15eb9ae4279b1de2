// What circles, ellipses, hyperbolas and parabolas in space share: a shape in the X and Y of a
// frame, which stays right-handed under all moves. They can't be distorted. Sizes may be negative,
// and become so by a negative factor.
#pragma once

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves/ConicShape.h"

class CDtk3d_Conic : public CDtk3d_Curve {
 public:
  const CDtk3d_Axis3& Position() const { return m_position; }
  const ConicShape& Shape() const { return m_shape; }  // of the carrier

  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;

  void Scale(const Dtk_pnt& centre, double factor) override;
  void Translate(const Dtk_dir& vector) override;
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;

  void SetLimits(const Dtk_pnt& first, const Dtk_pnt& last) override;
  // All three derivatives are those of the offset curve.
  bool Evaluate(CDtk3d_CurvePoint& at, double t, int order, Beyond beyond = {}) const override;
  CDtk3d_Box ComputeBoundingBox() const override;  // loose: around the poles of its NURBS form
  // The same kind on a parallel plane, a line when seen edge-on, else a NURBS curve. An unbounded
  // conic has the first only.
  std::unique_ptr<CDtk3d_Curve> Project(
      const CDtk3d_Axis1& plane, const std::optional<Dtk_dir>& direction = {}) const override;

 protected:
  // An ellipse is whole at first, the others are unbounded.
  CDtk3d_Conic(const CDtk3d_Axis3& position, const ConicShape& shape);

  Dtk_dir FromLocal(const Dtk_2ddir& v) const { return v.x * m_position.X + v.y * m_position.Y; }
  void EvaluateShape(const ConicShape& shape, CDtk3d_CurvePoint& at, double t, int order) const;
  CDtk3d_Box BoxOfPoles(const ConicShape& shape) const;
  void TurnOver();  // reverses Y and Z; the offset stays on its side
  // What turns a tilt of the conic's plane into a distance.
  virtual double Reach() const = 0;

  CDtk3d_Axis3 m_position;
  ConicShape m_shape;

 private:
  std::unique_ptr<CDtk3d_Curve> ProjectEdgeOn(const Dtk_Plane& plane, const Dtk_dir& along) const;
};
