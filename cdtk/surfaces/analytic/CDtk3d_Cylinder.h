// A circular cylinder: origin + v Z + (r + offset) (X cos(u / r) + Y sin(u / r)).
//
// u is no angle but the length of the way round the carrier, with the period 2 pi r. v is unbounded
// until it is given a range, and a mirror turns it round. The radius has to be positive; the offset
// may reach through the axis.
#pragma once

#include "cdtk/surfaces/analytic/CDtk3d_PlacedSurf.h"

class CDtk3d_Cylinder final : public CDtk3d_PlacedSurf, public CDtk3d_Copies<CDtk3d_Cylinder> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kCylinder;

  CDtk3d_Cylinder(double radius, const CDtk3d_Axis3& position);
  CDtk3d_Cylinder(double radius, const CDtk3d_Axis3& position, double height);  // v from 0
  CDtk3d_Cylinder(double radius, const Dtk_pnt& origin, const Dtk_dir& x, const Dtk_dir& y)
      : CDtk3d_Cylinder(radius, CDtk3d_Axis3(origin, x, y)) {}
  CDtk3d_Cylinder(double radius, const Dtk_pnt& origin, const Dtk_dir& axis)
      : CDtk3d_Cylinder(radius, CDtk3d_Axis3(origin, axis)) {}

  double Radius() const { return m_radius; }  // of the carrier
  double TotalRadius() const { return m_radius + m_offset; }
  // Up to the radius 150 the whole turn, and v grown by the margin. Above it, a range that is
  // shorter than the margin grows at both ends by what it lacks.
  CDtk2d_Box GetParamBoxWithMargin(double margin) const;

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  // The margins are parameters.
  std::unique_ptr<CDtk3d_Surf> CloneExtended(const CDtk3d_Margins& margins, const Dtk_2dpnt& at,
                                             bool rangesOnly = false) const override;
  std::optional<CDtk3d_Analytic> AsAnalytic() const override;
  // The same set of points, with axes within 0.01 in either sense.
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;  // with u as an angle

  // The clone keeps radius and parameters and carries the distance as its offset.
  std::unique_ptr<CDtk3d_Surf> OffsetExact(double distance) const override;
  bool CanOffset(double wholeOffset) const override;
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;
  // The cone that narrows along the pull, through the section at the pull's point. Null unless the
  // pull runs along the axis.
  std::unique_ptr<CDtk3d_Surf> MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                double angle) const override;

  void SetRange(Along along, double from, double to) override;
  // Extended: v twice as long; u the whole turn, but above the radius 150 twice as long at most.
  CDtk2d_Box GetParamBox(bool extended) const override;
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;  // a cone's too
  double GetParamAspectRatio(const Dtk_2dpnt&) const override { return TotalRadius() / m_radius; }
  CDtk3d_SampleCounts GetSampleCounts(const CDtk3d_SampleRequest& request) const override;
  CDtk3d_Box ComputeBoundingBox() const override { return BoxOfRims(); }

  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  // Of length 1, and reversed when the offset reaches through the axis.
  Dtk_dir Normal(const Dtk_2dpnt& uv, bool unit = true) const override;
  // Refuses points of the axis.
  CDtk3d_Inversion InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                               double tolerance, int order) const override;

  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override;
  // Lines along the axis and circles about it give lines.
  std::unique_ptr<CDtk2d_Curve> ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                             double precision) const override;
  // Two lines, or a circle when it is seen along its axis.
  Curves Outline(const Dtk_Plane& plane, bool keepRange, double tolerance) const override;

 private:
  double Turn() const { return cdtk::kTwoPi * m_radius; }
  void ScaleShape(double factor) override;
  void TurnOver() override;

  double m_radius;
};
