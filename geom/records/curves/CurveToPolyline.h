// Curve records as chains of their points. The numbers of points come from the configuration:
// DISCRETISATION for even steps, BASE_DISCRETISATION where refining begins. A curve that can't be
// evaluated gives its failure, and no points.
#pragma once

#include "geom/records/conversion/Trims.h"

namespace records {

// How a step and each half of it are tested, by the curve's point in the middle. With this mode
// that point is within the tolerance of the chord's middle; with any other, 1 - |cos| of the bend
// there is below it.
inline constexpr int kByChordDeviation = 1;

// Whole curves, with the select's header. Lines and polylines keep their points. The segments of a
// composite are turned to follow each other, and those without points are left out.
Dtk_Result<polyline> curve_to_polyline(const curve_entity& curve);
Dtk_Result<polyline> curve_to_polyline_tol(const curve_entity& curve, double tolerance, int mode);

// Counter-clockwise from a to b in steps of 30 degrees, a full turn where they are the same. The
// points come in the opposite order unless `forward`.
Dtk_Result<polyline> circle_arc_to_polyline(const circle& curve, const Dtk_pnt& a, const Dtk_pnt& b,
                                            bool forward = true);
Dtk_Result<polyline> ellipse_arc_to_polyline(const ellipse& curve, const trim_pair& trims = {});

// Over a range, which may fall.

Dtk_Result<polyline> sample_curve_to_polyline(const curve_entity& curve, const Dtk_Range& range);

// Steps are halved until they pass, down to 1/1,000 of the range and up to 5,000 points. A curve of
// degree 1 gives all its corners, whatever the range.
struct curve_samples {
  polyline chain;
  std::vector<double> parameters;
};
Dtk_Result<curve_samples> curve_to_polyline_with_parameters(const curve_entity& curve,
                                                            const Dtk_Range& range,
                                                            double tolerance, int mode);
Dtk_Result<polyline> sample_curve_to_polyline_tol(const curve_entity& curve, const Dtk_Range& range,
                                                  double tolerance, int mode);

// One for each piece between knots at which the curve may jump, or for each span where it has no
// such knots; to SEUIL_COLINEARITE. None for a curve that isn't valid.
std::vector<polyline> b_spline_curve_to_polylines(const nurbs_curve& curve);

}  // namespace records
