// A sphere: centre + (R + offset) (cos u (X cos v + Y sin v) - Z sin u).
//
// u is the latitude and counts downwards, from -pi / 2 at the pole on Z to pi / 2; a mirror turns
// it round. v goes about the axis, with the period 2 pi. An end of the u range is marked as a point
// exactly when it lies on its pole. The radius has to be positive.
#pragma once

#include "cdtk/surfaces/analytic/CDtk3d_PlacedSurf.h"

class CDtk3d_Circle;

class CDtk3d_Sphere final : public CDtk3d_PlacedSurf, public CDtk3d_Copies<CDtk3d_Sphere> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kSphere;

  CDtk3d_Sphere(double radius, const CDtk3d_Axis3& position);
  CDtk3d_Sphere(double radius, const Dtk_pnt& centre, const Dtk_dir& x, const Dtk_dir& y)
      : CDtk3d_Sphere(radius, CDtk3d_Axis3(centre, x, y)) {}
  CDtk3d_Sphere(double radius, const CDtk3d_Axis3& position, double longitudeSpan);  // v from 0
  // These two are whole, with the seam opposite the part that the curves span. The first has the
  // circle's centre and radius, and its pole where the curves meet.
  CDtk3d_Sphere(const CDtk3d_Circle& circle, const CDtk3d_Curve& a, const CDtk3d_Curve& b);
  CDtk3d_Sphere(const CDtk3d_Circle& profile, const CDtk3d_Circle& path);

  const Dtk_pnt& Centre() const { return m_position.origin; }
  double Radius() const { return m_radius; }  // of the carrier
  double TotalRadius() const { return m_radius + m_offset; }

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  std::unique_ptr<CDtk3d_Surf> CloneExtended(const CDtk3d_Margins& margins, const Dtk_2dpnt& at,
                                             bool rangesOnly = false) const override;
  std::optional<CDtk3d_Analytic> AsAnalytic() const override;
  // Unlike the other analytic kinds: the same ranges, offset and frame, too.
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  std::unique_ptr<CDtk3d_Surf> OffsetExact(double distance) const override;
  bool CanOffset(double wholeOffset) const override;
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;

  void SetRange(Along along, double from, double to) override;
  // Extended: u half way to the poles, v by half of what it lacks of a turn.
  CDtk2d_Box GetParamBox(bool extended) const override;
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;  // on the same axis
  double GetParamAspectRatio(const Dtk_2dpnt&) const override { return 1; }
  CDtk3d_SampleCounts GetSampleCounts(const CDtk3d_SampleRequest& request) const override;
  CDtk3d_Box ComputeBoundingBox() const override;  // of the whole sphere

  // At a pole Dv is 2e-7 long, so that it has a direction.
  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  Dtk_dir Normal(const Dtk_2dpnt& uv, bool unit = true) const override;  // always of length 1
  // Refuses the centre. A point whose direction is within the tolerance of the axis gets the pole,
  // with the start's v or else that where the range starts.
  CDtk3d_Inversion InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                               double tolerance, int order) const override;

  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override;
  // Parallels and pieces of meridians give lines. Null for a whole circle through both poles, and
  // for one whose radius is below the precision.
  std::unique_ptr<CDtk2d_Curve> ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                             double precision) const override;
  // One circle. It is cut to the range only when the sphere is seen along its axis.
  Curves Outline(const Dtk_Plane& plane, bool keepRange, double tolerance) const override;

 private:
  CDtk3d_Sphere(const CDtk3d_Axis3& position, double radius, int meridianIntervals);

  void ScaleShape(double factor) override { m_radius *= factor; }
  void RenewSampleCounts() override;
  void TurnOver() override;

  double m_radius;
};
