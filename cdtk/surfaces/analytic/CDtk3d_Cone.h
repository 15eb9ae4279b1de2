// A circular cone of half-angle a: the carrier is origin + v Z + (R + v tan a) (X cos u + Y sin u).
//
// v is the height along the axis, not the way along the side. The half-angle lies between -pi / 2
// and pi / 2 and isn't 0; a negative one narrows the cone as v grows. A mirror turns v round and
// negates it. The offset moves the apex along the axis. Beyond the apex the radius is negative and
// the formula gives the other half, but a range never passes the apex: the longer side is kept.
#pragma once

#include "cdtk/surfaces/analytic/CDtk3d_PlacedSurf.h"

class CDtk3d_Cone final : public CDtk3d_PlacedSurf, public CDtk3d_Copies<CDtk3d_Cone> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kCone;

  // With the apex in the origin, and unbounded in v.
  CDtk3d_Cone(double halfAngle, const CDtk3d_Axis3& position);
  CDtk3d_Cone(double halfAngle, const Dtk_pnt& apex, const Dtk_dir& x, const Dtk_dir& y)
      : CDtk3d_Cone(halfAngle, CDtk3d_Axis3(apex, x, y)) {}
  CDtk3d_Cone(double halfAngle, const Dtk_pnt& apex, const Dtk_dir& axis)
      : CDtk3d_Cone(halfAngle, CDtk3d_Axis3(apex, axis)) {}
  // With that radius at v = 0. The range runs from the apex, which is marked as a boundary that is
  // a point and is the natural bound, to +-10,000. The mark stays when the range moves away.
  CDtk3d_Cone(double halfAngle, const CDtk3d_Axis3& position, double radius);
  static CDtk3d_Cone WithHeight(double halfAngle, const CDtk3d_Axis3& position, double height);
  // From one radius at the frame's origin to another one at that height above it.
  struct Frustum {
    double startRadius = 0, endRadius = 0, height = 0;
  };
  CDtk3d_Cone(const Frustum& frustum, const CDtk3d_Axis3& position);

  double HalfAngle() const { return m_halfAngle; }
  double TanHalfAngle() const { return m_tan; }
  double Radius() const { return m_radius; }  // of the carrier at v = 0

  // These four speak of the surface moved by its own offset and the extra one.
  double RadiusAt(double v, double extraOffset = 0) const;
  double HeightAtRadius(double radius, double extraOffset = 0) const;  // the v
  Dtk_pnt GetApex(double extraOffset = 0) const;
  bool IsRadiusPositiveAt(const Dtk_2dpnt& uv, double extraOffset = 0) const;

  // The whole turn, and v grown by the margin, or by the way that the offset moves the apex.
  CDtk2d_Box GetParamBoxWithMargin(double margin) const;

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  // Never past the apex. It stays as it is when `at` lies there or beyond.
  std::unique_ptr<CDtk3d_Surf> CloneExtended(const CDtk3d_Margins& margins, const Dtk_2dpnt& at,
                                             bool rangesOnly = false) const override;
  std::optional<CDtk3d_Analytic> AsAnalytic() const override;
  // The same apex and the same opening, to the same side.
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  // With its apex in the origin, from where v counts anew.
  std::unique_ptr<CDtk3d_Surf> OffsetExact(double distance) const override;
  // The distance has the sign of the half-angle, on whichever side the other cone lies.
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;
  // With another half-angle, through the section at the pull's point. Null unless the pull runs
  // along the axis, and when a cylinder would be left.
  std::unique_ptr<CDtk3d_Surf> MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                double angle) const override;

  void SetRange(Along along, double from, double to) override;
  CDtk2d_Box GetParamBox(bool extended) const override;  // extended: with a margin of a tenth
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;  // a cylinder's too
  double GetParamAspectRatio(const Dtk_2dpnt& uv) const override { return RadiusAt(uv.y); }
  CDtk3d_SampleCounts GetSampleCounts(const CDtk3d_SampleRequest& request) const override;
  CDtk3d_Box ComputeBoundingBox() const override { return BoxOfRims(); }

  // At the apex Du is 1e-6 long, so that it has a direction.
  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  // Of length 1. The same all along a generator, also beyond the apex, where Du x Dv turns round.
  Dtk_dir Normal(const Dtk_2dpnt& uv, bool unit = true) const override;
  // On the nearer half of the cone. A point of the axis gets the start's u, else 0.
  CDtk3d_Inversion InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                               double tolerance, int order) const override;

  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override;
  // Generators and circles about the axis give lines. That of a whole circle has no periods.
  std::unique_ptr<CDtk2d_Curve> ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                             double precision) const override;
  // Two unbounded lines, when it is seen square to its axis.
  Curves Outline(const Dtk_Plane& plane, bool keepRange, double tolerance) const override;

 private:
  void SetHalfAngle(double halfAngle);
  void SetHeightRange(double from, double to);
  bool OpensLike(const CDtk3d_Cone& other, double tolerance) const;
  void ScaleShape(double factor) override;
  void TurnOver() override;

  double m_halfAngle = 0, m_sin = 0, m_cos = 1, m_tan = 0;
  double m_radius = 0;
};
