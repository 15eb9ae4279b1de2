// A circle or an arc in the plane: the point at t is centre + R * (X cos t + Y sin t), where R is
// the radius with the offset. It runs clockwise when its frame is left-handed.
#pragma once

#include "cdtk/curves2d/CDtk2d_Conic.h"

class CDtk2d_Circle final : public CDtk2d_Conic, public CDtk2d_Copies<CDtk2d_Circle> {
 public:
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kCircle;

  // These are whole, over [0, 2 pi].
  CDtk2d_Circle() : CDtk2d_Circle(0, {}, {}, {}) {}
  CDtk2d_Circle(double radius, const Dtk_2dpnt& centre, const Dtk_2ddir& x = {1, 0},
                const Dtk_2ddir& y = {0, 1})
      : CDtk2d_Conic({centre, x, y}, {ConicShape::kEllipse, radius, radius}) {}
  // From t = 0 towards the start; whole when it ends there.
  struct Arc {
    Dtk_2dpnt centre, start, end;
    bool counterClockwise = true;
    double radius = 0;  // 0: the start's distance
  };
  explicit CDtk2d_Circle(const Arc& arc);
  // From p1 through p2 to p3, and on to p1 unless `arc`. Null when they lie on one line.
  static std::unique_ptr<CDtk2d_Circle> Through(const Dtk_2dpnt& p1, const Dtk_2dpnt& p2,
                                                const Dtk_2dpnt& p3, bool arc);

  const Dtk_2dpnt& Centre() const { return m_position.origin; }
  double Radius() const { return m_shape.a; }  // of the carrier
  // Less the offset, or plus it in a left-handed frame. It may be negative.
  double GetOffsetRadius() const;
  double DistanceToPoint(const Dtk_2dpnt& point) const;  // from the whole circle; negative inside
  std::optional<CDtk2d_Circle> Offsetted(double distance) const;

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override;
  bool IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  void Scale(const Dtk_2dpnt& centre, double factor) override;

  void SetRange(double t1, double t2) override;  // equal ends give the whole circle from X
  // Equal points give the whole circle from there, with the frame turned so that t is 0 there.
  void SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) override;
  void Reverse() override;                // an arc then starts at t = 0
  bool Offset(double distance) override;  // false to the centre or through it

  bool Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond = {}) const override;
  CDtk2d_Box ComputeBoundingBox() const override;  // tight
  double AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const override;
  // The angle in the range or nearest to it; the range's start for the centre.
  double ParamOfPoint(const Dtk_2dpnt& point) const override;
  CDtk2d_Foot ProjectPoint(const Dtk_2dpnt& point, std::optional<double> start) const override;

  std::unique_ptr<CDtk3d_Curve> Make3d() const override;
  std::unique_ptr<CDtk2d_Curve> Join(const CDtk2d_Curve& next) const override;

 private:
  double Size() const { return std::abs(GetOffsetRadius()); }
  ConicShape OffsetShape() const;
  void TurnFrame(double angle);  // parameters become smaller by the angle
};
