// Mending chains of curves in the parameter plane of a surface, where x is u and y is v. A segment
// runs as its curve does (CurveEnds.h): `same_sense` isn't looked at.
#pragma once

#include "geom/records/curves/CurveEnds.h"

namespace records {

std::shared_ptr<composite_curve_segment> new_segment_of(std::shared_ptr<curve_entity> curve,
                                                        bool same_sense = true);

void remove_empty_segments(segment_list& chain);

// Each end meets the next start, and the last one the first, within the tolerance in each
// coordinate.
bool is_closed_chain(const segment_list& chain, double tolerance);

// Reverses each curve that ends at the one before it; and after a gap, one that starts at the next.
void orient_chain_segments(segment_list& chain, double tolerance);

// Puts a straight B-spline into each gap, also the closing one, whose |dx| + |dy| + |dz| exceeds
// the tolerance. A single segment stays alone. Nothing changes when an end can't be had.
int close_composite_curve_gaps(segment_list& chain, double tolerance);

// The area within a closed chain, roughly: negative when it runs counter-clockwise.
Dtk_Result<double> composite_curve_winding(const segment_list& chain);

// A line on which the two ends of a period meet.
struct seam {
  Along coordinate = Along::kU;
  double from = 0, to = 0;
};
// For a chain with a gap: the points at `from` go to `to` if the chain then runs as its kind of
// bound must (code::face_outer_bound: counter-clockwise); otherwise those at `to` go to `from`.
// kSeamNotSnapped, and no change, unless all curves are lines or B-splines with knots and fewer
// than 1,000 points lie on either side.
inline constexpr int kSeamNotSnapped = 1;
int snap_composite_curve_seam(segment_list& chain, int bound_kind, const seam& where,
                              double tolerance);

}  // namespace records
