// Surfaces that a curve sweeps, as B-splines: the curve or the height along u, the angle or the way
// along v. What turns is approximated. A profile has the parameters of its curve in the Zovuviz
// model. Null for a missing member, and for an empty range.
#pragma once

#include <numbers>

#include "geom/records/conversion/GeneralForm.h"

namespace records {

inline constexpr Dtk_Range kFullTurn{0, 2 * std::numbers::pi};

// The profile is taken over the v range of the domain.
nurbs_surface_ptr revolution_surface_to_b_spline_in_domain(const surface_of_revolution& surface,
                                                           const Dtk_Range& angles,
                                                           const std::optional<Dtk_Domain>& domain);
inline nurbs_surface_ptr revolution_surface_to_b_spline(const surface_of_revolution& surface,
                                                        const Dtk_Range& angles) {
  return revolution_surface_to_b_spline_in_domain(surface, angles, {});
}

// Their profiles begin in the direction of the reference and go on against the axis, so that the
// normal points outwards. Without a placement the result is empty.
surface_of_revolution sphere_to_revolution(const spherical_surface& sphere);
surface_of_revolution toroidal_surface_to_revolution(const toroidal_surface& torus);
// The domain has the angles first, and then the profile.
nurbs_surface_ptr toroidal_surface_to_b_spline(const toroidal_surface& torus,
                                               const Dtk_Domain& domain);

// The domain has the heights first, and then the angles. The cylinder comes the other way round,
// with its angles on a u from 0 to 1.
nurbs_surface_ptr cone_to_b_spline_in_domain(const conical_surface& cone, const Dtk_Domain& domain);
nurbs_surface_ptr cylinder_to_b_spline_in_domain(const cylindrical_surface& cylinder,
                                                 const Dtk_Domain& domain);

// v runs from 0 on the curve to 1 at the end of the vector, or on the second curve.
nurbs_surface_ptr extrusion_surface_to_b_spline_in_domain(
    const surface_of_linear_extrusion& surface, const std::optional<Dtk_Domain>& domain);
inline nurbs_surface_ptr extrusion_surface_to_b_spline(const surface_of_linear_extrusion& surface) {
  return extrusion_surface_to_b_spline_in_domain(surface, {});
}
nurbs_surface_ptr ruled_surface_to_b_spline(const ruled_surface& surface,
                                            const std::optional<Dtk_Domain>& domain = {});

// The pipe of that section round a straight spine, which runs along the circle's axis. The circle
// moves on by the spine's length. Null, and the circle stays, for any other spine.
nurbs_surface_ptr straight_pipe_segment_to_b_spline(const nurbs_curve& spine, circle& section);

}  // namespace records
