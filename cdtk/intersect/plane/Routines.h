// The ways in which pairs of curves in a plane are intersected. For the intersector only.
#pragma once

#include "cdtk/intersect/plane/CurveEnds.h"
#include "cdtk/intersect/plane/CurvePair.h"

class CDtk2d_Circle;
class CDtk2d_Conic;
class CDtk2d_Polygon;

namespace cdtk::in_plane {

// The closed forms. Their hits are in the order of their arguments; conics other than circles have
// no offset.

Outcome IntersectLineLine(const CurvePair& pair, const CDtk2d_Line& a, const CDtk2d_Line& b);
Outcome IntersectLineCircle(const CurvePair& pair, const CDtk2d_Line& line,
                            const CDtk2d_Circle& circle);
Outcome IntersectCircleCircle(const CurvePair& pair, const CDtk2d_Circle& a,
                              const CDtk2d_Circle& b);
// An ellipse, a hyperbola or a parabola.
Outcome IntersectLineConic(const CurvePair& pair, const CDtk2d_Line& line,
                           const CDtk2d_Conic& conic);
// Different ellipses are searched like any two curves.
Outcome IntersectEllipseEllipse(const CurvePair& pair, const CDtk2d_Conic& a,
                                const CDtk2d_Conic& b);
// `b` is a hyperbola or a parabola, and the kind of `a` isn't the higher one.
Outcome IntersectWithOpenConic(const CurvePair& pair, const CDtk2d_Conic& a, const CDtk2d_Conic& b);

// The searches. Their hits are in the order of the pair.

Outcome IntersectLinePolygon(const CurvePair& pair, const CDtk2d_Line& line,
                             const CDtk2d_Polygon& polygon);
Outcome IntersectPolygonCircle(const CurvePair& pair, const CDtk2d_Circle& circle,
                               const CDtk2d_Polygon& polygon);
Outcome IntersectGeneral(const CurvePair& pair);
// Candidates, by their parameters. One of the curves is bounded.
Outcome SearchBySampling(const CurvePair& pair);

// The line moved by whole periods, so that its middle, or else its origin, is next to the target.
CDtk2d_Line LineNextTo(const CDtk2d_Line& line, const Dtk_2dpnt& target, const Dtk_2ddir& periods);

}  // namespace cdtk::in_plane
