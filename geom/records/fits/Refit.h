// B-spline records once more, as polynomial curves of degree 5 or more whose curvature is
// continuous, with the same parameters.
#pragma once

#include "geom/records/fits/FitKernel.h"

namespace records {

// The part of the curve's domain between two parameters. Where no smooth curve follows it
// (fit_follows) it is cut out exactly, with its weights. All of a polynomial curve is just copied.
nurbs_curve_ptr restrict_b_spline_curve(const nurbs_curve& curve, const Dtk_Range& range);

// Rounds the corners off, however far that leads from the polyline.
nurbs_curve_ptr polyline_to_smooth_b_spline(const polyline& curve);
// The corners of a curve of degree 1, with its header; else the samples of a fit.
Dtk_Result<polyline> b_spline_to_polyline(const nurbs_curve& curve);

// The steps of these fits.

// The indexes of the breaks that enclose a range.
struct span_range {
  int first = -1, last = -1;
  bool is_whole() const { return first < 0; }  // its ends are within 1e-4 of the outer breaks
};
span_range enclosing_breaks(std::span<const double> breaks, const Dtk_Range& range);
span_range knot_span_range(const nurbs_curve& curve, const Dtk_Range& range);
// The range's ends, and the breaks between the enclosing ones.
std::vector<double> breaks_within(std::span<const double> breaks, const Dtk_Range& range,
                                  span_range spans);
// Gives up an outer break, so that its span joins the next one, where two samples near that end are
// within 1e-5. Tells whether it did.
bool skip_coincident_end_samples(std::span<const Dtk_pnt> points, span_range& spans, int degree);

FitPlan refit_parameters_and_knots(const nurbs_curve& curve, const Dtk_Range& range,
                                   span_range spans);
// Over all knots, with each span in so many parts.
FitPlan refit_parameters_and_knots(const nurbs_curve& curve, int subdivisions);
// For a degree of 3 or more. Without `inner` there are the two ends only.
std::vector<double> refit_parameters_by_span(const nurbs_curve& curve, int degree, int subdivisions,
                                             bool inner = true);
std::vector<double> refit_knots_by_span(const nurbs_curve& curve, int degree, int subdivisions);

inline Dtk_Result<std::vector<Dtk_pnt>> sample_b_spline_points(const nurbs_curve& curve,
                                                               std::span<const double> parameters) {
  return sample_points(sampling_function(curve), parameters);
}

}  // namespace records
