// Conics as rational B-splines of degree 2, exactly. At the knots they are at the conic's point of
// that parameter. Null without a placement, and for a hyperbola or parabola without both trims.
#pragma once

#include "geom/records/conversion/Trims.h"

namespace records {

// Four equal arcs, counter-clockwise from the first trim to the second; null for two turns or more.
// The circle's knots count from 0, and only the ellipse hands on its header.
nurbs_curve_ptr circle_to_b_spline(const circle& curve, const trim_pair& trims = {});
nurbs_curve_ptr ellipse_to_b_spline(const ellipse& curve, const trim_pair& trims = {});

// One arc, from the lower parameter to the higher. Trims that are points are met exactly.
nurbs_curve_ptr hyperbola_to_b_spline(const hyperbola& curve, const trim_pair& trims);
nurbs_curve_ptr parabola_to_b_spline(const parabola& curve, const trim_pair& trims);

// The quintic fit where there is one, unless HYPERBOLA_TO_NURBS asks for the exact arc.
nurbs_curve_ptr trimmed_hyperbola_to_b_spline(const hyperbola& curve, const trim_pair& trims);
nurbs_curve_ptr trimmed_parabola_to_b_spline(const parabola& curve, const trim_pair& trims);

}  // namespace records
