// One cubic polynomial in space, whose parameter runs from 0 to a length h.
#pragma once

#include <array>

#include "numeric/CubicSpline.h"
#include "numeric/LowDegreeRoots.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

using Dtk_CubicSegment = std::array<Cubic, 3>;  // x, y, z

struct Dtk_HermiteEnds {
  Dtk_pnt start, end;
  Dtk_dir startTangent, endTangent;  // derivatives
};

Dtk_CubicSegment hermite_to_cubic_coefficients(const Dtk_HermiteEnds& ends, double h);
// The points lie at 0, h / 3, 2 h / 3 and h.
Dtk_CubicSegment cubic_through_four_points(const std::array<Dtk_pnt, 4>& points, double h);

Dtk_pnt evaluate_cubic_polynomial_3d(const Dtk_CubicSegment& segment, double t);
Dtk_dir evaluate_cubic_derivative_3d(const Dtk_CubicSegment& segment, double t);
Dtk_dir evaluate_cubic_second_derivative_3d(const Dtk_CubicSegment& segment, double t);

// Where in [0, h] the tangent stands square to that at the start: up to two parameters. There are
// none when the cubic term has nothing along that tangent.
LowDegreeRoots cubic_perpendicular_tangent_parameters(const Dtk_CubicSegment& segment, double h);

bool exceeds_coordinate_limit(double coordinate);  // beyond 1e15 on either side
