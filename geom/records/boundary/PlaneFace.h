// Curve-bounded surfaces that are flat: between planes and B-spline patches.
#pragma once

#include "geom/records/boundary/BoundaryCurves.h"
#include "geom/records/conversion/GeneralForm.h"

namespace records {

// The plane becomes a bilinear patch over the box of the outer boundary's (u, v) curves, enlarged
// by `planeEnlargement`, and all these curves go into its unit square. kDegenerateFace for a tiny
// patch; also, with nothing changed, where there is no plane or the box has no area.
inline constexpr int kDegenerateFace = 2;
int plane_face_to_uniform_surface(curve_bounded_surface& surface);

// A flat bilinear basis becomes a plane, unless the outer boundary has (u, v) curves.
void b_spline_surface_to_plane(curve_bounded_surface& surface);

// For a flat surface with boundaries in space: a new one on a square patch, with pcurves. One that
// has (u, v) curves comes back itself. Null for any other, and when a curve has no B-spline form.
std::shared_ptr<curve_bounded_surface> plane_bounded_surface_to_b_spline(
    const std::shared_ptr<curve_bounded_surface>& surface);

// As B-splines in the plane's own coordinates. Null for a plane without a frame.
nurbs_curve_ptr nurbs_curve_in_frame(const plane& flat, const nurbs_curve& curve);
composite_ptr composite_curve_in_frame(const composite_curve& chain, const plane& flat);

}  // namespace records
