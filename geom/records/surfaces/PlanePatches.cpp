#include "geom/records/surfaces/PlanePatches.h"

#include "geom/records/Placement.h"

namespace records {
namespace {

nurbs_surface_ptr Bilinear(grid_of<Dtk_pnt> corners, const Dtk_Range& range) {
  b_spline_surface_with_knots patch;
  patch.u_degree = patch.v_degree = 1;
  patch.control_points_list = std::move(corners);
  patch.u_closed = patch.v_closed = patch.self_intersect = 0;
  patch.u_knots = patch.v_knots = {range.start, range.end};
  patch.u_multiplicities = patch.v_multiplicities = {2, 2};
  return b_spline_surface_with_knots_to_b_spline(patch);
}

}  // namespace

nurbs_surface_ptr plane_to_b_spline_surface(const plane& flat, const Dtk_Range& range) {
  if (!flat.position) return nullptr;
  const placed_frame frame = frame_of(*flat.position);
  const auto [a, b] = range;
  return Bilinear(
      {{frame.point_at(a, a), frame.point_at(a, b)}, {frame.point_at(b, a), frame.point_at(b, b)}},
      range);
}

nurbs_surface_ptr plane_square_patch(const plane& flat, const Dtk_pnt& a, const Dtk_pnt& b) {
  if (!flat.position) return nullptr;
  const placed_frame frame = frame_of(*flat.position);
  const auto beyond = [&](const Dtk_pnt& near, const Dtk_pnt& far) {
    const Dtk_dir d = 2 * (near + (near - far) - frame.origin);
    return frame.point_at(d.DotProduct(frame.x), d.DotProduct(frame.y));
  };
  const Dtk_pnt first = beyond(a, b), last = beyond(b, a), middle = first + (last - first) / 2;
  const Dtk_dir across = (first - middle).CrossProduct(frame.z);
  return Bilinear({{first, middle + across}, {middle - across, last}}, {0, 1});
}

}  // namespace records
