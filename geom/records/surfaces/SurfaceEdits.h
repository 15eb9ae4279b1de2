// Cutting, turning and joining B-spline surfaces, and changing the parameters of bounded ones.
#pragma once

#include "geom/records/curves/ParameterRange.h"

namespace records {

// What the surface has within the domain; a copy without one. Null when that is nothing.
nurbs_surface_ptr restrict_b_spline_surface(const nurbs_surface& surface,
                                            const std::optional<Dtk_Domain>& domain);

// Exchanges u and v, and forgets the form and whether it meets itself. False for uneven rows.
bool transpose_b_spline_surface_copy(nurbs_surface& surface);

// Each goes on from the last row of the one before, in its parameters too. Null unless all are
// clamped in u and have the same degrees and v knots.
nurbs_surface_ptr join_b_spline_surfaces_u(std::span<const nurbs_surface_ptr> surfaces);

// These three answer kNotReparametrized, and change nothing, when they can't do all of it.

// Maps a curve of the parameter plane from one box to another, whose ranges may fall. A kind that
// can't hold its image becomes a B-spline.
int reparametrize_parameter_curve(curve_entity& curve, const Dtk_Domain& from,
                                  const Dtk_Domain& to);
int reparametrize_boundary_curves(curve_bounded_surface& surface, const Dtk_Domain& from,
                                  const Dtk_Domain& to);
// The basis (reparametrize_surface) and the boundaries together.
int reparametrize_curve_bounded_surface(curve_bounded_surface& surface,
                                        const Dtk_Domain& to = kUnitSquare);

}  // namespace records
