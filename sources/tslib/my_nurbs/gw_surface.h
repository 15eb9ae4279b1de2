// The kernel's NURBS surface record. Its conventions are those of gw_curve, in each direction.
#pragma once

#include "include/tslib/gw_curve.h"
#include "numeric/BSplineSurface.h"

struct gw_surface : BSplineSurface {
  gw_hpoint Pole(size_t i, size_t j) const;  // i along u
};

inline void gw_surface_clear(gw_surface& surface) { surface = {}; }
inline bool gw_surface_is_unset(const gw_surface& surface) { return surface.points.empty(); }
inline bool gw_surface_is_rational(const gw_surface& surface) { return surface.dimension == 4; }

struct gw_net_size {
  size_t poles = 0;
  int degree = 0;

  size_t Knots() const { return poles + static_cast<size_t>(degree) + 1; }
};
bool gw_surface_lacks_room(const gw_surface& surface, gw_net_size u, gw_net_size v);
// An unset record gets these sizes; a set one shrinks to them, and fails when it is too small.
gw_status gw_surface_prepare(gw_surface& surface, gw_net_size u, gw_net_size v);
void gw_surface_compact(gw_surface& surface);

bool gw_surface_check(const gw_surface& surface);
bool gw_surface_check_layout(const gw_surface& surface);
bool gw_surface_weights_out_of_range(const gw_surface& surface);

struct gw_surface_data {
  struct Direction {
    int degree = 0;
    gw_knot_array knots;
    IwExtent1d interval;
  };
  Direction u;
  Direction v;
  std::span<const double> weights;  // none, or one for each pole
  std::span<const gw_vec3> poles;   // row by row; v runs within a row
};
gw_result<gw_surface> gw_surface_from_data(const gw_surface_data& data);
gw_surface gw_make_bilinear(const gw_vec3& p00, const gw_vec3& p10, const gw_vec3& p01,
                            const gw_vec3& p11);
enum class gw_curve_along : std::int16_t { v = 1, u = 2 };
gw_result<gw_surface> gw_surface_extrude(const gw_curve& curve, const gw_vec3& direction,
                                         double distance, gw_curve_along side);

gw_status gw_surface_clamp_to_domain(gw_surface& surface, IwExtent1d u, IwExtent1d v);
gw_status gw_surface_reduce_multiplicity(gw_surface& surface);
void gw_surface_transform(gw_surface& surface, const IwMatrix4& matrix);
