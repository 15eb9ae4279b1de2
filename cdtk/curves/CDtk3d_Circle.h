// A circle or an arc in space: the point at t is centre + R * (X cos t + Y sin t), where R is the
// effective radius. An offset only changes that radius, whichever way its direction points.
#pragma once

#include "cdtk/curves/CDtk3d_Conic.h"

// How finely an arc is divided: evenly, and more finely where its chords would stray too far.
struct CDtk_ArcDivision {
  int perQuarterTurn = 0;
  int most = 0;
  double tolerance = 0;  // one that reaches the radius leaves the even count, without limits
};
int CDtkTools_ArcSegmentCount(double span, double radius, const CDtk_ArcDivision& division);

class CDtk3d_Circle final : public CDtk3d_Conic, public CDtk3d_Copies<CDtk3d_Circle> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kCircle;

  // These are whole, over [0, 2 pi].
  CDtk3d_Circle() : CDtk3d_Circle(0, CDtk3d_Axis3()) {}
  CDtk3d_Circle(double radius, const CDtk3d_Axis3& position);
  CDtk3d_Circle(double radius, const Dtk_pnt& centre, const Dtk_dir& x, const Dtk_dir& y)
      : CDtk3d_Circle(radius, CDtk3d_Axis3(centre, x, y)) {}
  CDtk3d_Circle(double radius, const Dtk_pnt& centre, const Dtk_dir& normal)
      : CDtk3d_Circle(radius, CDtk3d_Axis3(centre, normal)) {}
  // Right-handed about the normal, from t = 0 at the start; whole when it ends there.
  struct Arc {
    Dtk_pnt centre, start, end;
    Dtk_dir normal;
  };
  explicit CDtk3d_Circle(const Arc& arc);
  // From p1 through p2 to p3, and on to p1 unless `arc`. Null when they lie on one line.
  static std::unique_ptr<CDtk3d_Circle> Through(const Dtk_pnt& p1, const Dtk_pnt& p2,
                                                const Dtk_pnt& p3, bool arc);

  const Dtk_pnt& Centre() const { return m_position.origin; }
  double Radius() const { return m_shape.a; }  // of the carrier
  // Less the offset, or plus it when its direction points against Z. It may be negative.
  double GetEffectiveRadius() const { return Radius() + Widening(); }
  int GetSegmentCount(const CDtk_ArcDivision& division) const;
  // Whether the circle stays within the tolerance of a plane that is square to the direction.
  bool IsAxisAlong(const Dtk_dir& direction, double tolerance) const;
  // Where the whole circle's tangent is parallel to the direction, which has to lie in its plane.
  std::optional<std::array<double, 2>> GetTangentParams(const Dtk_dir& direction) const;

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Curve> Clone() const override;
  bool IsSameGeometry(const CDtk3d_Curve& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  void Scale(const Dtk_pnt& centre, double factor) override;
  void Rotate(const Dtk_Axis& axis, double angle) override;
  void Mirror(const Dtk_Plane& plane) override;
  void Transform(const CDtk3d_Matrix& matrix) override;

  // Equal ends give the whole circle from there, with the frame turned so that t is 0 there.
  void SetRange(double t1, double t2) override;
  void Reverse() override;  // an arc then starts at t = 0
  // A direction along the axis changes the radius. Any other replaces the offset that was there.
  void Offset(double distance, const Dtk_dir& direction) override;

  bool Evaluate(CDtk3d_CurvePoint& at, double t, int order, Beyond beyond = {}) const override;
  CDtk3d_Box ComputeBoundingBox() const override;
  double ArcLength(double t1, double t2, double tolerance) const override;
  double ParamAtLength(double t0, double length, double tolerance) const override;
  // The angle in the range or nearest to it; the range's start for the centre.
  double ParamOfPoint(const Dtk_pnt& point) const override;
  CDtk3d_Foot ProjectPoint(const Dtk_pnt& point, std::optional<double> start,
                           double tolerance) const override;

  std::unique_ptr<CDtk2d_Curve> Make2d() const override;
  std::unique_ptr<CDtk3d_Curve> Join(const CDtk3d_Curve& next) const override;
  // At most to the whole circle. Null when nothing is left.
  std::unique_ptr<CDtk3d_Curve> Extend(double atStart, double atEnd,
                                       const CDtk3d_Extension& how = {}) const override;

 private:
  double Reach() const override { return std::abs(GetEffectiveRadius()); }
  ConicShape OffsetShape() const;
  double Widening() const;            // what the offset adds to the radius
  void SetWidening(double widening);  // its sign only
  void TurnFrame(double angle);       // about Z: parameters become smaller by the angle
  void MakeRadiusPositive();
};
