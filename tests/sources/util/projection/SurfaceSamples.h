// Surfaces that several tests of projections and conversions work on.
#pragma once

#include <cmath>
#include <functional>
#include <numbers>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"

namespace samples {

using std::numbers::pi;

// Replaces y alone. With x along X and the axis along Z, x cross y points to -Z, against the axis.
inline const Dtk_RevolutionFrame kLeftHanded{.y = {0, -1, 0}};

// There must be more points than the degree: EvenKnots divides by their difference, which is the
// number of knot spans.
struct NetSide {
  uint32_t degree;
  size_t points;
};

// Clamped, and even from 0 to 1.
inline Dtk_tab<double> EvenKnots(const NetSide& side) {
  // Degree 3 with 8 points gives 12 knots: (i - 3) / 5 held between 0 and 1, so four zeros, 0.2,
  // 0.4, 0.6, 0.8 and four ones. The index is made a double first, because an unsigned difference
  // would wrap round for the leading knots.
  Dtk_tab<double> knots;
  for (size_t i = 0; i <= side.points + side.degree; ++i)
    knots.PushBack(
        std::clamp((double(i) - side.degree) / double(side.points - side.degree), 0.0, 1.0));
  return knots;
}

// The control points are those of the function over the unit square.
inline Dtk_NurbsSurfacePtr NetOf(const NetSide& u, const NetSide& v,
                                 const std::function<Dtk_pnt(double, double)>& point) {
  // Points are stored with v running fastest. In general the surface meets the function at its
  // four corners and merely follows it elsewhere, so tests can't take the function's values for
  // points of the surface.
  Dtk_NurbsSurfaceArrays net{u.degree, v.degree, EvenKnots(u), EvenKnots(v)};
  for (size_t i = 0; i < u.points; ++i)
    for (size_t j = 0; j < v.points; ++j)
      net.points.PushBack(
          point(double(i) / double(u.points - 1), double(j) / double(v.points - 1)));
  return Dtk_NurbsSurface::Create(net);
}

inline Dtk_NurbsCurvePtr SplineOf(uint32_t degree, const Dtk_tab<Dtk_pnt>& points) {
  return Dtk_NurbsCurve::Create(degree, EvenKnots({degree, points.Count()}), points, {});
}

// Changes the curve it is given and returns that same curve. The status isn't looked at, so the
// range has to be one that the curve accepts.
inline Dtk_CurvePtr Trimmed(const Dtk_CurvePtr& curve, double start, double end) {
  curve->TrimByParameters(start, end);
  return curve;
}

inline Dtk_SurfacePtr Bounded(const Dtk_SurfacePtr& surface, const Dtk_Domain& box) {
  surface->TrimByDomain(box);
  return surface;
}

// About Z, from X.
inline Dtk_CurvePtr Ring(double radius, double height) {
  return Dtk_Ellipse::CreateCircle({{0, 0, height}, {0, 0, 1}, {1, 0, 0}}, radius);
}

// The heights stay within 8 of the plane, as the surface lies in the hull of its points. x isn't
// 100 u inside: at the edge it grows at 3 * (100 / 7) / 0.2, about 214 per unit of u.
inline Dtk_NurbsSurfacePtr Wavy() {
  return NetOf({3, 8}, {3, 8}, [](double s, double t) {
    return Dtk_pnt{100 * s, 100 * t, 8 * std::sin(7 * s) * std::cos(5 * t)};
  });
}

// A sheet rolled up three times, 2 mm from turn to turn.
inline Dtk_NurbsSurfacePtr Spiral() {
  // The radius grows from 10 to 16 over three turns, so a point midway between two turns is about
  // 1 mm from both.
  return NetOf({3, 30}, {3, 12}, [](double s, double t) {
    return Dtk_pnt{(10 + 6 * s) * std::cos(6 * pi * s), (10 + 6 * s) * std::sin(6 * pi * s),
                   20 * t};
  });
}

// A band that winds up like a ramp.
inline Dtk_NurbsSurfacePtr Ramp(size_t points) {
  // Three turns climb 12 mm, so the windings lie about 4 mm above one another. More than 3 points
  // are needed for the cubic side.
  return NetOf({3, points}, {3, 4}, [](double s, double t) {
    return Dtk_pnt{(10 + 3 * t) * std::cos(6 * pi * s), (10 + 3 * t) * std::sin(6 * pi * s),
                   12 * s};
  });
}

// A third of a dome, whose side u = 0 is its top (0, 0, 10), with the normal Z.
inline Dtk_NurbsSurfacePtr Dome() {
  return NetOf({2, 3}, {2, 4}, [](double s, double t) {
    // The rows in s have radius 0, 10, 10 and height 10, 10, 0. The first row collapses into one
    // point, and the second at the same height keeps the tangent plane there level.
    const double radius = s > 0 ? 10 : 0;
    return Dtk_pnt{radius * std::cos(2 * t), radius * std::sin(2 * t), s < 1 ? 10.0 : 0.0};
  });
}

inline Dtk_SurfacePtr Turned(const Dtk_CurvePtr& profile) {
  return Dtk_StandardRevolutionSurface::Create(profile, {});
}
// The line starts on the axis, so one side of the surface collapses into the centre.
inline Dtk_SurfacePtr Disc() { return Turned(Dtk_Line::Create({0, 0, 0}, {12, 0, 0})); }
inline Dtk_SurfacePtr Cylinder(const Dtk_RevolutionFrame& frame = {}) {
  return Dtk_CylindricalSurface::Create(frame, 10);
}
inline Dtk_SurfacePtr Sphere(const Dtk_RevolutionFrame& frame = {}) {
  return Dtk_SphericalSurface::Create(frame, 10);
}
inline Dtk_SurfacePtr Torus(double major = 10, double minor = 3) {
  return Dtk_ToroidalSurface::Create({}, {major, minor});
}
// Its apex is at v = -20.
inline Dtk_ConicalSurfacePtr Cone() { return Dtk_ConicalSurface::Create({}, {10, pi / 6}); }

}  // namespace samples
