// Small questions to curve records and points, and arithmetic on intervals.
#pragma once

#include <span>

#include "geom/records/CurveRecords.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"

namespace records {

// Curves

// Null where the chain has no such segment, or that has no curve.
const curve_entity* composite_curve_segment_curve(const segment_list* chain, int index);

// The end's parameter, or else that of its point on the basis.
std::optional<double> trim_parameter(const trimmed_curve& curve, const trimming_select& end);
// dtkErrorUnspecified unless both ends have one.
Dtk_Result<Dtk_Range> trimmed_curve_parameters(const trimmed_curve& curve);

// Null in place of a polyline without points.
std::shared_ptr<polyline> curve_to_polyline(const curve_entity& curve, double tolerance, int mode);
int polyline_point_count(const polyline* corners);  // -1 for null

// A curve select that shares the item's curve, also when the item holds that in a select of its
// own. Empty for an empty item; null for one that is no curve.
std::shared_ptr<curve_entity> share_curve_entity(const select& item);

// Points

// Whether each is within 1e-8 of the next, in as many coordinates as it has.
bool points_chain_coincident(std::span<const cartesian_point> points);
// In x and y: whether p lies in or on the circle with the diameter from a to b.
bool point_in_chord_circle(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& p);

// Intervals whose bounds count their rounding errors

struct counted_value {
  double value = 0;
  double errors = 0;
};
struct counted_interval {
  counted_value negated_lower, upper;
};
counted_interval interval_times_scalar(const counted_interval& interval,
                                       const counted_value& factor);
inline counted_interval scalar_times_interval(const counted_value& factor,
                                              const counted_interval& interval) {
  return interval_times_scalar(interval, factor);
}
counted_interval interval_sum(const counted_interval& a, const counted_interval& b);
inline void swap_triple(Dtk_pnt& a, Dtk_pnt& b) { std::swap(a, b); }

}  // namespace records
