/*
 * Builds circular arcs between three rails and works out how many segments such arcs need. Both
 * functions take all rails at the same parameters, so index i means one place on each. The count
 * first turns the rails into B-splines, samples them at the start rail's fit parameters, and
 * passes the widest angle and the largest radius to arc_segment_count.
 */
#include "geom/records/fits/RailCircles.h"

#include <algorithm>

#include "geom/records/RecordBuilders.h"
#include "geom/records/conversion/ParametricToBSpline.h"
#include "geom/records/fits/ConicFit.h"
#include "geom/records/fits/ParametricFit.h"

namespace records {

rail_arcs rail_circle_samples(const rails<nurbs_curve>& sweep, std::span<const double> parameters) {
  const auto starts = sample_b_spline_points(sweep.start, parameters),
             ends = sample_b_spline_points(sweep.end, parameters),
             centres = sample_b_spline_points(sweep.centre, parameters);
  if (!starts || !ends || !centres) return {};
  rail_arcs result;
  for (size_t i = 0; i < parameters.size(); ++i) {
    const Dtk_pnt& centre = centres.value[i];
    const Dtk_dir radial = starts.value[i] - centre, x = radial.GetNormalized();
    const Dtk_dir towards = (ends.value[i] - centre).GetNormalized(),
                  normal = x.CrossProduct(towards);
    // The norm of the cross product is never negative, so the angle stays between 0 and half a
    // turn. Perpendicular directions give atan2(1, 0), a quarter turn; opposite ones have no
    // normal and get 0.
    const double angle = normal.Norm() == 0 ? 0 : std::atan2(normal.Norm(), x.DotProduct(towards));
    result.arcs.push_back(
        {parameters[i],
         new_circle_with_placement({centre, x, normal.GetNormalized()}, radial.Norm()), angle});
    result.largest_sweep = std::max(result.largest_sweep, angle);
  }
  return result;
}

int rail_circle_segment_count(const rails<parametric_curve>& sweep, const arc_share& share) {
  constexpr size_t kMostSegments = 1000;
  constexpr int kWithoutSamples = 2;
  constexpr double kNoWhole = 1e-8;
  if (sweep.start.segments.size() > kMostSegments) return kWithoutSamples;
  const nurbs_curve_ptr start = parametric_curve_on_own_knots(sweep.start),
                        end = parametric_curve_on_own_knots(sweep.end),
                        centre = parametric_curve_on_own_knots(sweep.centre);
  if (!start || !end || !centre) return kWithoutSamples;
  // A share from 1 to 3 of a whole of 4 gives 0.5.
  const double part =
      std::abs(share.whole) > kNoWhole ? (share.end - share.start) / share.whole : 1;
  double widest = 0, radius = 0;
  for (const rail_arc& arc :
       rail_circle_samples({*start, *end, *centre}, parametric_curve_fit_parameters(sweep.start))
           .arcs) {
    // The two maxima may come from different arcs. largest_sweep won't do here, as it never falls
    // below 1.
    widest = std::max(widest, std::abs(part * arc.sweep));
    radius = std::max(radius, arc.shape->radius);
  }
  return arc_segment_count(radius, {0, widest});
}

}  // namespace records
