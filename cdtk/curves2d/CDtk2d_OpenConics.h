// Hyperbolas and parabolas in the plane. They are unbounded until they get a range.
//
// Without an offset, the foot of a point is the curve's point with the same Y: for a point off the
// curve that is not the nearest one. That of a hyperbola's centre is the start of the range.
#pragma once

#include "cdtk/curves2d/CDtk2d_Conic.h"

class CDtk2d_OpenConic : public CDtk2d_Conic {
 public:
  void ScaleAxes(double sx, double sy) override;  // factors of different sizes change nothing
  void SetRange(double t1, double t2) override;
  void SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) override;
  void Reverse() override;  // t becomes -t
  CDtk2d_Box ComputeBoundingBox() const override;
  double ParamOfPoint(const Dtk_2dpnt& point) const override;
  CDtk2d_Foot ProjectPoint(const Dtk_2dpnt& point, std::optional<double> start) const override;

 protected:
  using CDtk2d_Conic::CDtk2d_Conic;
};

// One branch: centre + major * cosh t * X + minor * sinh t * Y.
class CDtk2d_Hyperbola final : public CDtk2d_OpenConic, public CDtk2d_Copies<CDtk2d_Hyperbola> {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kHyperbola;

  CDtk2d_Hyperbola() : CDtk2d_Hyperbola(0, 0, {}, {}, {}) {}
  CDtk2d_Hyperbola(double minorRadius, double majorRadius, const Dtk_2dpnt& centre,
                   const Dtk_2ddir& x = {1, 0}, const Dtk_2ddir& y = {0, 1})
      : CDtk2d_OpenConic({centre, x, y}, {ConicShape::kHyperbola, majorRadius, minorRadius}) {}

  double MajorRadius() const { return m_shape.a; }  // along X
  double MinorRadius() const { return m_shape.b; }  // along Y

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  std::unique_ptr<CDtk3d_Curve> Make3d() const override;
};

// apex + t * t / (4 * focal) * X + t * Y.
class CDtk2d_Parabola final : public CDtk2d_OpenConic, public CDtk2d_Copies<CDtk2d_Parabola> {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kParabola;

  CDtk2d_Parabola() : CDtk2d_Parabola(0, {}, {}, {}) {}
  CDtk2d_Parabola(double focal, const Dtk_2dpnt& apex, const Dtk_2ddir& x = {1, 0},
                  const Dtk_2ddir& y = {0, 1})
      : CDtk2d_OpenConic({apex, x, y}, {ConicShape::kParabola, focal}) {}

  double Focal() const { return m_shape.a; }

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;
  std::unique_ptr<CDtk3d_Curve> Make3d() const override;
};
