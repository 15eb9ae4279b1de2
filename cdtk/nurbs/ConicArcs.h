// Arcs of circles and ellipses as exact rational shapes of order 3, over the knot range [0, 1].
#pragma once

#include <optional>

#include "cdtk/nurbs/NurbsShape.h"

// The points centre + cos(a) u + sin(a) v, for a from 0 to the sweep. u leads to the start, and v
// is the derivative there; they need not be the axes.
template <class Pnt>
struct ConicArc {
  Pnt centre;
  CDtk_Vector<Pnt> u, v;
  double sweep = 0;
};

// One piece stays below this angle, short of the half turn at which its middle pole is at infinity.
inline constexpr double kWidestArcPiece = 0.95 * cdtk::kPi;

// All answer with nothing for numbers that aren't finite.

// Nine poles, from the start and back to it. The sweep isn't looked at.
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> WholeTurn(const ConicArc<Pnt>& arc);

// Pieces that are seen from the centre under equal angles, with equal knot spans. There is one
// below the angle `twoFrom`, and three from `threeFrom` on. Nothing for a sweep that isn't
// positive.
struct ArcPieces {
  double twoFrom = 0, threeFrom = 0;
};
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> ArcInPieces(const ConicArc<Pnt>& arc, ArcPieces pieces);

// The angle under which the arc is seen from its centre: for a circle, the sweep.
template <class Pnt>
double PolarSweep(const ConicArc<Pnt>& arc);

// One polynomial, so without a jump in any derivative: five poles, with knots at the thirds.
// Nothing beyond 186 degrees.
std::optional<CDtk3d_NurbsShape> SmoothArc(const ConicArc<Dtk_pnt>& arc);

// One piece between two points of a circle or an ellipse about the origin, less than a half turn
// apart. An ellipse has the radius a along x, and b along y.
struct Chord2d {
  Dtk_2dpnt from, to;
};

// The middle pole, where the tangents meet. For an ellipse it is the chord's middle when they are
// parallel, or the piece doesn't turn to the left.
Dtk_2ddir CDtkTools_ArcApex2d(const Chord2d& chord);
inline Dtk_2ddir CDtkTools_TangentsIntersection2d(const Chord2d& chord) {
  return CDtkTools_ArcApex2d(chord);
}
Dtk_2ddir CDtkTools_EllipseArcApex2d(const Chord2d& chord, double a, double b);

// Its weight. For an ellipse it is 1 when the piece is as good as straight.
double CDtkTools_ArcMiddleWeight2d(const Dtk_2ddir& apex, const Chord2d& chord, double radius);
double CDtkTools_EllipseArcMiddleWeight2d(const Dtk_2ddir& apex, const Chord2d& chord, double a,
                                          double b);

// Where the ray from the origin through another point meets the ellipse.
Dtk_2dpnt PutOnEllipse(const Dtk_2dpnt& point, double a, double b);
