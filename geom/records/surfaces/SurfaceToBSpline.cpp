#include "geom/records/surfaces/SurfaceToBSpline.h"

#include "geom/records/curves/ParameterRange.h"
#include "geom/records/motion/RecordMotion.h"
#include "geom/records/surfaces/OffsetToBSpline.h"
#include "geom/records/surfaces/ParametricSurfaces.h"
#include "geom/records/surfaces/SurfaceEdits.h"
#include "geom/records/surfaces/SweptToBSpline.h"

namespace records {
namespace {

nurbs_surface_ptr PlacedLike(const surface_replica& replica, nurbs_surface_ptr form) {
  if (!form || !replica.transformation) return form;
  transform_rational_b_spline_surface_with_knots(*replica.transformation, *form);
  return to_spline(*form) ? form : nullptr;
}

conversion<nurbs_surface> WholeForm(const surface_entity& surface) {
  if (const auto* s = surface.as<surface_of_linear_extrusion>())
    return extrusion_surface_to_b_spline(*s);
  if (const auto* s = surface.as<surface_of_revolution>())
    return revolution_surface_to_b_spline(*s, kFullTurn);
  if (const auto* s = surface.as<ruled_surface>()) return ruled_surface_to_b_spline(*s);
  if (const auto* s = surface.as<offset_surface>()) return offset_surface_to_b_spline(*s);
  if (const auto* s = surface.as<parametric_surface>()) return parametric_surface_to_b_spline(*s);
  const surface_entity* basis = underlying_surface(surface);
  if (!basis) return general_surface_form(surface);
  if (const auto* s = surface.as<surface_replica>())
    return PlacedLike(*s, surface_to_b_spline(*basis).unshared());
  const auto* trimmed = surface.as<rectangular_trimmed_surface>();
  if (const auto* s = basis->as<surface_of_revolution>(); s && trimmed)
    return revolution_surface_to_b_spline(*s, {trimmed->v1, trimmed->v2});
  return surface_to_b_spline(*basis);
}

nurbs_surface_ptr CylinderForm(const cylindrical_surface& cylinder,
                               const std::optional<Dtk_Domain>& domain) {
  const nurbs_surface_ptr form =
      domain ? cylinder_to_b_spline_in_domain(cylinder, *domain) : nullptr;
  if (!form) return nullptr;
  transpose_b_spline_surface_copy(*form);
  const Dtk_Range angles = v_range(*domain).Rising();
  MapKnots(form->v_knots, angles.start, angles.end);
  return form;
}

nurbs_surface_ptr TrimmedForm(const rectangular_trimmed_surface& trimmed,
                              const std::optional<Dtk_Domain>& domain) {
  const surface_entity& basis = *trimmed.basis_surface;
  if (const auto* s = basis.as<surface_of_revolution>())
    return revolution_surface_to_b_spline_in_domain(*s, {trimmed.v1, trimmed.v2}, domain);
  if (const auto* s = basis.as<cylindrical_surface>())
    return CylinderForm(*s, Dtk_Domain{trimmed.v1, trimmed.v2, trimmed.u1, trimmed.u2});
  return surface_to_b_spline_in_domain(basis, domain);
}

}  // namespace

conversion<nurbs_surface> surface_to_b_spline(const surface_entity& surface) {
  conversion<nurbs_surface> result = WholeForm(surface);
  if (result.status == result.kNew) result.form->header = surface.header;
  return result;
}

nurbs_surface_ptr surface_to_b_spline_in_domain(const surface_entity& surface,
                                                const std::optional<Dtk_Domain>& domain) {
  const Dtk_Domain twoTurns = box_of(kFullTurn, kFullTurn);
  if (const auto* s = surface.as<cylindrical_surface>()) return CylinderForm(*s, domain);
  if (const auto* s = surface.as<conical_surface>())
    return cone_to_b_spline_in_domain(*s, domain.value_or(box_of({0, 1}, kFullTurn)));
  if (const auto* s = surface.as<spherical_surface>())
    return revolution_surface_to_b_spline(sphere_to_revolution(*s),
                                          u_range(domain.value_or(twoTurns)));
  if (const auto* s = surface.as<toroidal_surface>())
    return toroidal_surface_to_b_spline(*s, domain.value_or(twoTurns));
  if (const auto* s = surface.as<surface_of_linear_extrusion>())
    return extrusion_surface_to_b_spline_in_domain(*s, domain);
  if (const auto* s = surface.as<ruled_surface>()) return ruled_surface_to_b_spline(*s, domain);
  if (const auto* s = surface.as<nurbs_surface>()) return restrict_b_spline_surface(*s, domain);
  if (const auto* s = surface.as<offset_surface>()) return offset_surface_to_b_spline(*s, domain);
  const surface_entity* basis = underlying_surface(surface);
  if (!basis) return WholeForm(surface).form;
  if (const auto* s = surface.as<rectangular_trimmed_surface>()) return TrimmedForm(*s, domain);
  const nurbs_surface_ptr form = surface_to_b_spline_in_domain(*basis, domain);
  const auto* replica = surface.as<surface_replica>();
  return replica ? PlacedLike(*replica, form) : form;
}

const surface_entity* underlying_surface(const select& surface) {
  if (const auto* s = surface.as<rectangular_trimmed_surface>()) return s->basis_surface.get();
  if (const auto* s = surface.as<offset_surface>()) return s->basis_surface.get();
  if (const auto* s = surface.as<surface_replica>()) return s->parent_surface.get();
  if (const auto* s = surface.as<super_surface>())
    return s->next ? s->next.get() : s->surface.get();
  return nullptr;
}

}  // namespace records
