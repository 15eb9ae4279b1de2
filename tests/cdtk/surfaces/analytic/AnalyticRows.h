// The analytic rows of the table of surfaces.
#pragma once

#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "tests/cdtk/surfaces/SurfaceTable.h"

namespace table {

// On the same axis, but turned about it, upside down, and so much higher.
inline CDtk3d_Axis3 Overturned(double height = 0) {
  // With x square to Z, x times (x times Z) is -Z. So the frame stays right-handed while its axis
  // points down.
  const Dtk_dir x = kFrame.X.Rotate(kFrame.Z, 1);
  return {At(0, 0, height), x, x.CrossProduct(kFrame.Z)};
}

// The factory holds a copy of the surface and clones it on each call, so temporaries may be
// passed.
inline SurfaceRow RowOf(const std::string& name, const auto& surface, const Meridian& meridian) {
  return {name, [surface] { return surface.Clone(); }, meridian};
}

inline std::vector<SurfaceRow> AnalyticRows() {
  using cdtk::kPi;
  using cdtk::kTwoPi;
  const SurfaceRow cylinder = RowOf("Cylinder", CDtk3d_Cylinder(10, kFrame, 15), Cylinder);
  // The apex lies at v = -10 / tan 30 degrees = -17.3, between the ranges of the two rows made
  // from this cone. The narrowing one has its axis reversed and so its apex at +17.3, beyond its
  // range.
  const SurfaceRow cone = RowOf("Cone", CDtk3d_Cone(kPi / 6, kFrame, 10.0), Cone);
  const SurfaceRow sphere = RowOf("Sphere", CDtk3d_Sphere(10, kFrame), Sphere);
  const SurfaceRow torus = RowOf("Torus", CDtk3d_Torus(3, 10, kFrame), Torus);
  // Lemon shares the equation of Spindle: it is the inner part of that circle, which only the side
  // -1 reaches.
  return {
      Over(RowOf("Plane", CDtk3d_Plan(kFrame), Plane), "", {-4, 9}, {1, 8}),
      cylinder,
      Over(cylinder, "Part", {5, 25}, {-8, -2}),
      Over(cone, "", {0, kTwoPi}, {-12, 5}),
      Over(cone, "BeyondApex", {1, 4}, {-40, -22}),
      Over(RowOf("Cone", CDtk3d_Cone(-kPi / 6, Overturned(), 10.0), Cone), "Narrowing", {2, 6},
           {-5, 12}),
      sphere,
      Over(sphere, "Part", {-1.2, 0.3}, {2, 5}),
      torus,
      Over(torus, "OverSeam", {0.5, 3}, {5.5, 8.5}),
      RowOf("Spindle", CDtk3d_Torus(5, 3, kFrame), Spindle),
      RowOf("SpindlePeriodic", CDtk3d_Torus::Periodic(5, 3, Overturned()), Spindle),
      Over(RowOf("Lemon", CDtk3d_Torus(5, -3, kFrame), Spindle), "", {2.35, 3.8}, {0, kTwoPi}),
  };
}

}  // namespace table
