// The arc that a point describes when it turns about an axis, as tables of order 3 with knots on
// [0, 1] and a weight for every pole. The turn is right-handed about the axis, whose direction has
// length 1. Knots and weights depend on the angle alone, so the arcs of a profile's poles make a
// surface's net. A whole turn has nine poles.
#pragma once

#include <optional>

#include "cdtk/nurbs/NurbsShape.h"

// Five poles, smooth in every derivative. Short of a whole turn there is none for a point on the
// axis and for more than 186 degrees: the caller then takes the second form.
std::optional<CDtk3d_NurbsData> CDtkTools_RevolutionArc(const Dtk_pnt& point, const Dtk_Axis& axis,
                                                        double angle);

// One, two or three equal pieces. A point on the axis is every pole. Nothing only for an angle that
// isn't positive, and for numbers that aren't finite.
std::optional<CDtk3d_NurbsData> CDtkTools_RevolutionArcBySegments(const Dtk_pnt& point,
                                                                  const Dtk_Axis& axis,
                                                                  double angle);
