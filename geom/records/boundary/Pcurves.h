// Giving a curve-bounded surface boundaries in its parameter plane. Boundary 0 is the outer one.
// What answers false or a failure has changed nothing.
#pragma once

#include "geom/records/SetRecords.h"
#include "geom/records/conversion/GeneralForm.h"

namespace records {

// A segment whose pcurve holds this very record.
std::shared_ptr<composite_curve_segment> build_pcurve(nurbs_curve_ptr curve);
bool is_degenerate_two_point_b_spline(const nurbs_curve& curve, double tolerance);

std::shared_ptr<boundary_curve> new_outer_boundary_of(list_of<composite_curve_segment> segments);

// One boundary, counter-clockwise round the domain, in place of all. A basis that is no general
// B-spline, trimmed or not, becomes one.
bool build_surface_boundary_pcurves(curve_bounded_surface& surface);

// So many segments of surface curves, each with a pcurve that waits for its curve.
void init_pcurve_segments(size_t count, boundary_curve& boundary);
void init_pcurve_segments(size_t count, outer_boundary_curve& boundary);

struct segment_place {
  size_t boundary = 0, segment = 0;
};
// For such a segment, and a line, conic other than a hyperbola, trimmed curve, or B-spline that is
// quasi-uniform or has knots. The curve is shared.
bool set_segment_pcurve(curve_bounded_surface& surface, const segment_place& place,
                        std::shared_ptr<record> curve);
inline bool set_boundary_segment_curve(curve_bounded_surface& surface, const segment_place& place,
                                       const curve_entity& curve) {
  return set_segment_pcurve(surface, place, curve.share());
}

// Replaces a boundary by a copy of the chain, its curves turned to follow each other; those of
// other kinds become B-splines. A chain with gaps is closed, and gets the sense that the boundary
// needs.
int set_boundary_from_curves(curve_bounded_surface& surface, size_t boundary,
                             const composite_curve& chain, double tolerance);

}  // namespace records
