// An ellipse or an arc of one in the plane: the carrier's point at t is
// centre + major * cos(t + phase) * X + minor * sin(t + phase) * Y. Either radius may be the
// larger. The phase lets an arc over the seam have a range from 0.
#pragma once

#include "cdtk/curves2d/CDtk2d_Conic.h"

class CDtk2d_Ellipse final : public CDtk2d_Conic, public CDtk2d_Copies<CDtk2d_Ellipse> {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kEllipse;

  // Whole, over [0, 2 pi].
  CDtk2d_Ellipse() : CDtk2d_Ellipse(0, 0, {}, {}, {}) {}
  CDtk2d_Ellipse(double minorRadius, double majorRadius, const Dtk_2dpnt& centre,
                 const Dtk_2ddir& x = {1, 0}, const Dtk_2ddir& y = {0, 1}, double phase = 0)
      : CDtk2d_Conic({centre, x, y}, {ConicShape::kEllipse, majorRadius, minorRadius, phase}) {}

  const Dtk_2dpnt& Centre() const { return m_position.origin; }
  double MajorRadius() const { return m_shape.a; }  // along X
  double MinorRadius() const { return m_shape.b; }  // along Y
  double Phase() const { return m_shape.phase; }
  double GetEffectiveOffset() const;  // by how much it shortens positive radii
  // The parameter on the same ray from the centre, from 0 to below 2 pi: near the point's foot.
  double AngleOfPoint(const Dtk_2dpnt& point) const;

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;  // without the phase

  void SetRange(double t1, double t2) override;  // equal ends give the whole ellipse from t = 0
  // Equal points give the whole ellipse from there, with such a phase that t is 0 there.
  void SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) override;
  void Reverse() override;

  CDtk2d_Box ComputeBoundingBox() const override;  // around the whole ellipse
  double ParamOfPoint(const Dtk_2dpnt& point) const override;
  // The parameter lies in the range, or as near to it as whole turns bring it.
  CDtk2d_Foot ProjectPoint(const Dtk_2dpnt& point, std::optional<double> start) const override;

  std::unique_ptr<CDtk3d_Curve> Make3d() const override;

 private:
  ConicShape OffsetShape() const { return m_shape.WithOffsetRadii(GetEffectiveOffset()); }
};
