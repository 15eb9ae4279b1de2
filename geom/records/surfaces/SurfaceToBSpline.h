// Any surface record as a general B-spline. There is none for planes, bounded and composite
// surfaces, blends and fillets, and records that aren't valid.
#pragma once

#include "geom/records/conversion/GeneralForm.h"

namespace records {

// Over its own extent, which elementary surfaces lack. A new form has the select's header. Of
// rectangular trims only the angles of a surface of revolution are applied.
conversion<nurbs_surface> surface_to_b_spline(const surface_entity& surface);
inline constexpr auto& convert_surface_to_b_spline = surface_to_b_spline;

// Always a new record. What the domain's two ranges stand for:
//
//   cylinder, cone            height, angle; a cylinder needs them unless it is trimmed
//   sphere                    angle, nothing
//   torus                     angle, angle round the tube
//   trimmed revolution        nothing, profile
//   general B-spline, offset, extrusion and ruled surface: u, v
//
// Other kinds come whole. A form of something that turns has the angle as its v.
nurbs_surface_ptr surface_to_b_spline_in_domain(const surface_entity& surface,
                                                const std::optional<Dtk_Domain>& domain = {});
inline nurbs_surface_ptr convert_surface_to_b_spline_on_domain(const surface_entity& surface) {
  return surface_to_b_spline_in_domain(surface);
}

// The basis or parent of a trimmed, offset, replicated or super surface; else null.
const surface_entity* underlying_surface(const select& surface);

}  // namespace records
