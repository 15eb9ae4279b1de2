// A plane: the point at (u, v) is origin + u X + v Y + offset Z, so both parameters are lengths,
// and the offset doesn't change them. It is unbounded until it is given ranges. A mirror turns v
// round.
#pragma once

#include "cdtk/surfaces/analytic/CDtk3d_PlacedSurf.h"

class CDtk3d_CNurbs;

class CDtk3d_Plan final : public CDtk3d_PlacedSurf, public CDtk3d_Copies<CDtk3d_Plan> {
 public:
  static constexpr CDtk3d_Kind kKind = CDtk3d_Kind::kPlan;

  explicit CDtk3d_Plan(const CDtk3d_Axis3& position) : CDtk3d_PlacedSurf(position) {}
  // With the origin in p0 and X towards p1. The ranges run between p1 and p2; where these two have
  // the same parameter there is no bound. Null when the three lie on one line.
  static std::unique_ptr<CDtk3d_Plan> Through(const Dtk_pnt& p0, const Dtk_pnt& p1,
                                              const Dtk_pnt& p2);

  struct Placement {
    Dtk_pnt origin;      // with the offset
    CDtk3d_Matrix axes;  // X, Y and Z as rows
  };
  Placement GetPlacement() const;
  Dtk_Plane AsPlane() const { return {GetPlacement().origin, m_position.Z}; }  // with the offset
  bool HasBoundedRange() const { return Range(kU).IsFinite() && Range(kV).IsFinite(); }
  CDtk2d_Box GetParamBoxWithMargin(double margin) const { return BoxOfRanges(margin); }

  CDtk3d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk3d_Surf> Clone() const override;
  std::optional<CDtk3d_Analytic> AsAnalytic() const override;
  // The same set of points, with normals within 0.01 in either sense.
  bool IsEqual(const CDtk3d_Abs& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override { WriteRecord(file, owners, {}); }

  std::unique_ptr<CDtk3d_Surf> OffsetExact(double distance) const override;
  // Unlike the other kinds: how far this plane lies from the other, along this one's normal.
  std::optional<double> IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const override;
  // Turned about its line in the plane across the pull. Null when it is that plane's parallel.
  std::unique_ptr<CDtk3d_Surf> MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                double angle) const override;

  CDtk2d_Box GetParamBox(bool extended) const override;  // extended: twice as long each way
  CDtk3d_ParamMap GetParamMapTo(const CDtk3d_Surf& other) const override;
  double GetParamAspectRatio(const Dtk_2dpnt&) const override { return 1; }
  // Of an unbounded plane: a slab when it lies across an axis, else not valid.
  CDtk3d_Box ComputeBoundingBox() const override;

  bool Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                double extraOffset = 0) const override;
  Dtk_dir Normal(const Dtk_2dpnt&, bool = true) const override { return m_position.Z; }
  CDtk3d_Inversion InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                               double tolerance, int order) const override;

  // Curves

  std::unique_ptr<CDtk3d_Curve> IsoCurve(Along fixed, double value, double from,
                                         double to) const override {
    return StraightIsoCurve(fixed, value, from, to);
  }
  // A line, when the plane is seen edge-on.
  Curves Outline(const Dtk_Plane& plane, bool keepRange, double tolerance) const override;
  // The exact image along the normal: a line, a circle, else a NURBS curve. Null for a line along
  // the normal, and for an unbounded one whose origin is 2 or more away.
  std::unique_ptr<CDtk2d_Curve> ProjectCurve(const CDtk3d_Curve& curve, double tolerance,
                                             double precision) const override;
  // Exact for lines, circles and NURBS curves; through the nodes of polygons and Hermite curves.
  // Null for the other conics.
  std::unique_ptr<CDtk3d_Curve> Make3dCurve(const CDtk2d_Curve& pcurve,
                                            double tolerance) const override;
  // Through the nodes of a polygon, or of a Hermite curve that has five or more: a line, from eight
  // nodes on an arc, else a NURBS curve. Null for other curves.
  std::unique_ptr<CDtk3d_Curve> MakeCurveFromPointList(const CDtk2d_Curve& pcurve) const;
  // Within 0.02 of the points. Where 50 or more can't be fitted so, they become the poles.
  std::unique_ptr<CDtk3d_CNurbs> FitNurbsThroughPoints(std::span<const Dtk_2dpnt> points) const;

 private:
  void ScaleShape(double factor) override;
  void TurnOver() override;
};
