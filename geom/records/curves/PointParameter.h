// The parameter at which a curve passes a point, or comes near it: the inverse of CurvePoint.h.
#pragma once

#include "geom/records/curves/CurvePoint.h"

namespace records {

// Lines, conics, B-splines with knots, and trimmed curves on these; else kNotEvaluated.
Dtk_Result<double> curve_point_parameter(const Dtk_pnt& p, const curve_entity& curve);

// kNotEvaluated for a curve without a size or a placement. Angles lie between 0 and 2 pi, and those
// within 1e-8 of either are given as kStartMarker.
Dtk_Result<double> line_point_parameter(const line& curve, const Dtk_pnt& p);
Dtk_Result<double> circle_point_parameter(const circle& curve, const Dtk_pnt& p);
Dtk_Result<double> ellipse_point_parameter(const ellipse& curve, const Dtk_pnt& p);
Dtk_Result<double> hyperbola_point_parameter(const hyperbola& curve, const Dtk_pnt& p);
Dtk_Result<double> parabola_point_parameter(const parabola& curve, const Dtk_pnt& p);
Dtk_Result<double> b_spline_point_parameter(const Dtk_pnt& p, const nurbs_curve& curve);

Dtk_Result<double> circle_point_angle(const circle& curve, const Dtk_pnt& p);  // 0 for the marker

// The angle counts from the profile's first point off the axis. `reuse` takes that direction from
// the thread's last call. The tolerance is for the cosine of angles that count as 0 or pi.
enum class revolution_frame { reuse, recompute };
struct revolution_parameters {
  double angle = 0;  // or kStartMarker
  double v = 0;      // on the profile
};
Dtk_Result<revolution_parameters> revolution_point_parameters(const Dtk_pnt& p,
                                                              const surface_of_revolution& surface,
                                                              revolution_frame frame,
                                                              double tolerance);

}  // namespace records
