// The base of ellipses, hyperbolas and parabolas: their placement.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

struct Dtk_ConicPlacement {
  Dtk_pnt center;  // the vertex of a parabola
  Dtk_dir normal;  // Z
  Dtk_dir xDirection;
};

// Both directions are brought to length 1; Y is always Z x X.
class Dtk_Conic : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_CONIC;

  const Dtk_pnt& GetCenterPoint() const { return m_placement.center; }
  const Dtk_dir& GetXDirection() const { return m_placement.xDirection; }
  Dtk_dir GetYDirection() const { return GetZDirection().CrossProduct(GetXDirection()); }
  const Dtk_dir& GetZDirection() const { return m_placement.normal; }
  // A trimmed conic keeps its parameters.
  void SetCenterPoint(const Dtk_pnt& center);
  void SetXDirection(const Dtk_dir& x);
  void SetZDirection(const Dtk_dir& z);
  void CopyPlacement(const Dtk_Conic& other);
  double GetAuxiliaryValue() const { return m_auxiliaryValue; }  // stored, without a meaning here
  void SetAuxiliaryValue(double value) { m_auxiliaryValue = value; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;
  // Both are null for a conic without an end.
  Dtk_NurbsCurvePtr ToNurbs() const override;
  Dtk_PolylinePtr Discretize(int samples, double tolerance) const override;
  void Reverse() override;

 protected:
  explicit Dtk_Conic(const Dtk_ConicPlacement& placement) { SetPlacement(placement); }
  Dtk_Conic(const Dtk_Conic& other) : Dtk_Curve(other), m_placement(other.m_placement) {}

  void SetPlacement(const Dtk_ConicPlacement& placement);

  // x X + y Y, as a vector and as a point of the conic's plane.
  Dtk_dir VectorAt(double x, double y) const { return x * GetXDirection() + y * GetYDirection(); }
  Dtk_pnt PointAt(double x, double y) const { return GetCenterPoint() + VectorAt(x, y); }

  // The directions of vectors at right angles; those without a length change nothing.
  void SetAxes(const Dtk_dir& x, const Dtk_dir& y);

  // The parameters have changed: a trim by parameters gets those of its points.
  void UpdateTrimParameters();

  // The NURBS form of a part, in the direction of the whole conic.
  virtual Dtk_NurbsCurvePtr Convert(const Dtk_Range& rising) const = 0;

 private:
  bool IsEndless() const;
  Dtk_NurbsCurvePtr MakeNurbs() const;

  Dtk_ConicPlacement m_placement;
  double m_auxiliaryValue = 0;  // a copy starts at 0 again
};

// The point by the parameter that hyperbolas and parabolas have in textbooks: a cosh(t) X +
// b sinh(t) Y, and f t^2 X + 2 f t Y. Of no other curve.
Dtk_Result<Dtk_pnt> Dtk_ConicCanonicalPoint(const Dtk_Curve& curve, double t);
