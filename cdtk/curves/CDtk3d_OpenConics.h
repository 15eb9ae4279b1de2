// Hyperbolas and parabolas in space. They are unbounded until they get a range.
//
// Without an offset, the foot of a point is the curve's point with the same Y: for a point off the
// curve that is not the nearest one.
#pragma once

#include "cdtk/curves/CDtk3d_Conic.h"

class CDtk3d_OpenConic : public CDtk3d_Conic {
 public:
  void SetRange(double t1, double t2) override;
  void Reverse() override;  // t becomes -t
  double ParamOfPoint(const Dtk_pnt& point) const override;
  CDtk3d_Foot ProjectPoint(const Dtk_pnt& point, std::optional<double> start,
                           double tolerance) const override;

 protected:
  using CDtk3d_Conic::CDtk3d_Conic;

  // Gives the same carrier in the plane this one's range and offset.
  std::unique_ptr<CDtk2d_Curve> FinishMake2d(std::unique_ptr<CDtk2d_Curve> carrier) const;

 private:
  double Reach() const override { return 1; }
};

// One branch: centre + major * cosh t * X + minor * sinh t * Y.
class CDtk3d_Hyperbola final : public CDtk3d_OpenConic, public CDtk3d_Copies<CDtk3d_Hyperbola> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kHyperbola;

  CDtk3d_Hyperbola(double minorRadius, double majorRadius, const Dtk_pnt& centre, const Dtk_dir& x,
                   const Dtk_dir& y)
      : CDtk3d_OpenConic({centre, x, y}, {ConicShape::kHyperbola, majorRadius, minorRadius}) {}

  double MajorRadius() const { return m_shape.a; }  // along X
  double MinorRadius() const { return m_shape.b; }  // along Y

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Curve> Clone() const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  std::unique_ptr<CDtk2d_Curve> Make2d() const override;
};

// apex + t * t / (4 * focal) * X + t * Y.
class CDtk3d_Parabola final : public CDtk3d_OpenConic, public CDtk3d_Copies<CDtk3d_Parabola> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kParabola;

  CDtk3d_Parabola(double focal, const Dtk_pnt& apex, const Dtk_dir& x, const Dtk_dir& y)
      : CDtk3d_OpenConic({apex, x, y}, {ConicShape::kParabola, focal}) {}

  double Focal() const { return m_shape.a; }

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Curve> Clone() const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  std::unique_ptr<CDtk2d_Curve> Make2d() const override;
};
