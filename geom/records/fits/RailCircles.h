// A sweep of circular arcs: each has its centre on one rail, begins on a second one and turns
// towards a third.
#pragma once

#include "geom/records/curves/CurvePoint.h"

namespace records {

template <class Curve>
struct rails {
  const Curve &start, &end, &centre;
};

struct rail_arc {
  double parameter = 0;
  std::shared_ptr<circle> shape;  // without an axis where start and end lie in line with the centre
  double sweep = 0;               // from the angle 0; 0 without an axis
};
struct rail_arcs {
  std::vector<rail_arc> arcs;  // none when a rail can't be evaluated
  double largest_sweep = 1;    // at least 1
};
rail_arcs rail_circle_samples(const rails<nurbs_curve>& sweep, std::span<const double> parameters);

// The part of each arc that is wanted: from start / whole to end / whole. All of it for a whole of
// 0.
struct arc_share {
  double start = 0, end = 0, whole = 0;
};
// The segments that the widest arc needs at the largest radius. 2 for a start rail of over 1,000
// segments, and when a rail has no B-spline form.
int rail_circle_segment_count(const rails<parametric_curve>& sweep, const arc_share& share = {});

}  // namespace records
