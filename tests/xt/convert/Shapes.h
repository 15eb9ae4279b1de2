// What the tests of whole bodies share: solids on every kind of surface, whose volume and area are
// known from geometry, and round shapes to make others of.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "sources/util/curves/Dtk_Conic.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "tests/xt/BodyBuilder.h"
#include "tests/xt/BodyRules.h"

inline const Dtk_dir kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// --- Known shapes ---

// Whether its surfaces are written exactly. The repair smooths NURBS surfaces and makes some of
// others.
enum class SurfaceForm { kExact, kExactAsItIs, kApproximated };

struct KnownShape {
  std::string name;
  std::function<Dtk_BodyPtr(BodyBuilder&)> make;
  double volume, area;
  BodyCounts counts;  // on its own surfaces, with collapsed coedges at its poles
  SurfaceForm surfaces = SurfaceForm::kExact;
};

const std::vector<KnownShape>& KnownShapes();
const KnownShape& KnownShapeNamed(const std::string& name);

// That of the "extruded spline" and, turned, of the "turned spline". It runs counter-clockwise
// about (20, 0), in the plane of X and the given direction, and has no weights.
Dtk_CurvePtr ClosedSpline(const Dtk_dir& up);

// From its tip, where it has a corner, in the same plane and sense. Its parameter runs from 0 to 1.
Dtk_NurbsCurvePtr Drop(const Dtk_pnt& tip, const Dtk_dir& up);
inline constexpr double kDropArea = 24.3;

// --- Round shapes ---

Dtk_CurvePtr Arc(const Dtk_ConicPlacement& placement, double radius, double from, double to);

// A circle that is turned about the Z axis: a ball, a torus, or a part of a spindle torus. Its
// angles begin at its outermost point and rise with Z.
struct TurnedCircle {
  double middle, radius;

  // Of the whole turn: its surface, and what lies between that and the axis.
  double AreaBetween(double from, double to) const;
  double VolumeBetween(double from, double to) const;

  Dtk_CurvePtr Meridian(double longitude, double from, double to) const;
  Dtk_CurvePtr Parallel(double angle, double from, double to) const;
  // Round what lies between two longitudes and between two angles.
  BodyBuilder::Ring Window(BodyBuilder& builder, const Dtk_Range& longitudes,
                           const Dtk_Range& angles) const;
};
