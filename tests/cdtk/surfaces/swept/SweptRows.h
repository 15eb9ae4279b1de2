// The extruded, turned, ruled and NURBS rows of the table of surfaces.
#pragma once

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SExtrud.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"
#include "tests/cdtk/surfaces/analytic/AnalyticRows.h"

namespace table {

// The turned rows spin their profiles about this axis, and Parallel centres its circles on the
// same one.
inline const CDtk3d_Axis1 kAxis(kFrame.origin, kFrame.Z);

inline CDtk3d_Line Segment(const Dtk_pnt& from, const Dtk_pnt& to) {
  return *CDtk3d_Line::Through(from, to);
}

inline CDtk3d_Circle ArcOf(CDtk3d_Circle circle, const Dtk_Range& range) {
  circle.SetRange(range.start, range.end);
  return circle;
}

inline CDtk3d_Circle Parallel(double radius, double height, Dtk_Range range = {0, cdtk::kTwoPi}) {
  return ArcOf({radius, At(0, 0, height), kFrame.X, kFrame.Y}, range);
}

// About a point so far from the axis, from X towards Z.
inline CDtk3d_Circle Tube(double radius, double distance, Dtk_Range range = {0, cdtk::kTwoPi}) {
  return ArcOf({radius, At(distance, 0, 0), kFrame.X, kFrame.Z}, range);
}

// Works on its own copy, so the curve handed in keeps its direction.
template <class Curve>
Curve Backwards(Curve curve) {
  curve.Reverse();
  return curve;
}

// The knots are stretched to run from start to end. Parallel(10, 0) taken from -kPi to kPi
// therefore begins on X at the parameter -kPi, not at 0.
inline CDtk3d_CNurbs AsNurbs(const CDtk3d_Curve& curve, double start, double end) {
  return CDtk3d_CNurbs(*CDtk3d_CNurbs::FromCurve(curve)->Shape().Reparametrized(start, end));
}

// The radius is 10 at height 0 and grows by tan 30° per unit of height, so height 5 gives about
// 12.89.
inline Dtk_pnt OnCone(double height) { return At(10 + height / std::sqrt(3.0), 0, height); }

inline std::vector<SurfaceRow> SweptRows() {
  using cdtk::kPi;
  const Dtk_dir up = 15 * kFrame.Z;
  const auto turned = [](const std::string& name, const CDtk3d_Curve& profile, const Meridian& m) {
    return RowOf("Turned" + name, CDtk3d_SRevol(profile, kAxis), m);
  };
  const auto ruled = [](const std::string& name, const auto& a, const auto& b, const Meridian& m) {
    return RowOf("Ruled" + name, *CDtk3d_SRuled::Make(a, b), m);
  };
  // The radius of OnCone at height 6, about 13.46, so that the ruled cones lie on the same cone as
  // the turned ones.
  const double wide = 10 + 6 / std::sqrt(3.0);
  // Here 10 + height / sqrt(3) is 0, which puts the point on the axis.
  const Dtk_pnt apex = OnCone(-10 * std::sqrt(3.0));
  const SurfaceRow torus = turned("Torus", Tube(3, 10), Torus);
  // Beyond the apex OnCone gives negative radii, about -2.7 at -22 and -13.1 at -40, so that
  // profile lies across the axis. Tube(5, 3) meets the axis where 3 + 5 cos t = 0, at t of about
  // 2.21 and 4.07: the spindle's range of -2 to 2 stays on the outer part, the lemon's of 2.35 to
  // 3.8 on the inner one.
  return {
      RowOf("ExtrudedPlane",
            CDtk3d_SExtrud(Segment(At(1, 1, 0), At(9, 2, 0)), 3 * kFrame.X + 7 * kFrame.Y), Plane),
      RowOf("ExtrudedCylinder", CDtk3d_SExtrud(Parallel(10, 0), up), Cylinder),
      RowOf("ExtrudedCylinderPart", CDtk3d_SExtrud(Backwards(Parallel(10, 2, {1, 3})), -up),
            Cylinder),
      RowOf("ExtrudedCylinderOfNurbs", CDtk3d_SExtrud(AsNurbs(Parallel(10, 0), -kPi, kPi), up),
            Cylinder),
      turned("Plane", Segment(At(2, 0, 0), At(11, 0, 0)), Plane),
      turned("Cylinder", Segment(At(10, 0, 0), At(10, 0, 15)), Cylinder),
      Over(turned("Cylinder", Segment(At(0, 10, 15), At(0, 10, 0)), Cylinder), "OverSeam", {5, 8},
           {2, 17}),
      turned("Cone", Segment(apex, OnCone(5)), Cone),
      turned("ConeBeyondApex", Segment(OnCone(-22), OnCone(-40)), Cone),
      turned("Sphere", Tube(10, 0, {-kPi / 2, kPi / 2}), Sphere),
      RowOf("TurnedSphereOfNurbs", *CDtk3d_SRevol::FromSurface(CDtk3d_Sphere(10, kFrame)), Sphere),
      torus,
      Over(torus, "OverSeam", {0.5, 3}, {5.5, 8.5}),
      RowOf("TurnedTorusOfNurbs", *CDtk3d_SRevol::FromSurface(CDtk3d_Torus(3, 10, kFrame)), Torus),
      turned("Spindle", Backwards(Tube(5, 3, {-2, 2})), Spindle),
      turned("Lemon", Tube(5, 3, {2.35, 3.8}), Spindle),
      ruled("Plane", Segment(At(1, 1, 0), At(9, 2, 0)), Segment(At(0, 7, 0), At(12, 9, 0)), Plane),
      ruled("Cylinder", Parallel(10, 0), Parallel(10, 15), Cylinder),
      ruled("CylinderOfNurbs", AsNurbs(Parallel(10, 0), -kPi, kPi), Parallel(10, -9), Cylinder),
      ruled("Cone", Parallel(wide, 6, {1, 4}), Parallel(10, 0, {1, 4}), Cone),
      ruled("ConeToApex", Parallel(10, 0), apex, Cone),
      ruled("ConeFromApex", apex, Parallel(10, 0, {2, 4}), Cone),
  };
}

inline std::vector<SurfaceRow> NurbsRows() {
  std::vector<SurfaceRow> rows = AnalyticRows();
  for (const SurfaceRow& row : SweptRows()) rows.push_back(row);
  for (SurfaceRow& row : rows) {
    row.name = "NurbsOf" + row.name;
    // The capture copies the old maker before the new one replaces it. Reading row.make inside the
    // lambda instead would make it call itself, through a reference to a row of this local vector.
    row.make = [make = row.make] { return CDtk3d_SNurbs::FromSurface(*make()); };
  }
  return rows;
}

}  // namespace table
