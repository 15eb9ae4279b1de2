// Offset surfaces as B-splines.
#pragma once

#include "geom/records/conversion/GeneralForm.h"

namespace records {

// Within 1e-5 of the offset of the basis's form over the domain (surface_to_b_spline_in_domain), or
// within that part of a distance above 1; with the record's header. On elementary surfaces a
// positive distance leads outwards. Null where the basis has no form, or has a crease.
nurbs_surface_ptr offset_surface_to_b_spline(const offset_surface& surface,
                                             const std::optional<Dtk_Domain>& domain = {});

}  // namespace records
