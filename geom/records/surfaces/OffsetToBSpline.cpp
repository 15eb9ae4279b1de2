/*
 * Approximates an offset surface by a B-spline. The basis is first brought into B-spline form, for
 * the wanted domain if that works and as a whole if not, and the offset is then computed over a
 * box of that form's parameters. The box is a little wider than the domain where the two share
 * their parameters, and is the whole form otherwise. A step that fails ends in null.
 */
#include "geom/records/surfaces/OffsetToBSpline.h"

#include <algorithm>

#include "geom/records/RecordsByKind.h"
#include "geom/records/VectorRoutines.h"
#include "geom/records/curves/ParameterRange.h"
#include "geom/records/model/RecordToSurface.h"
#include "geom/records/surfaces/SurfaceToBSpline.h"
#include "sources/util/surfaces/OffsetApproximation.h"

namespace records {
namespace {

constexpr double kTolerance = 1e-5;

// Goes down to the surface that rests on no other: for a trimmed cylinder this is the cylinder's
// kind.
int InnermostKind(const surface_entity& surface) {
  const surface_entity* basis = underlying_surface(surface);
  return basis ? InnermostKind(*basis) : surface.member_kind();
}

// The knots are counted on the basis itself, but straightness is tested on the form, whose first
// and last rows give the lines.
bool IsDenseAndRuled(const surface_entity& basis, const nurbs_surface& form) {
  constexpr size_t kMostKnotsLeftAlone = 1000;
  constexpr int kFormLeftAlone = 11;
  const auto* own = basis.as<nurbs_surface>();
  if (!own || own->surface_form == kFormLeftAlone || own->u_knots.size() <= kMostKnotsLeftAlone)
    return false;
  const grid_of<Dtk_pnt>& net = form.control_points_list;
  for (const auto& row : net)
    for (size_t j = 0; j < row.size(); ++j)
      if (!(point_line_distance(row[j], net.front()[j], net.back()[j]) <= kTolerance)) return false;
  return true;
}

void KeepOuterRows(nurbs_surface& form) {
  form.u_degree = 1;
  form.control_points_list = {form.control_points_list.front(), form.control_points_list.back()};
  if (!form.weights.empty()) form.weights = {form.weights.front(), form.weights.back()};
  form.u_knots = {form.u_knots.front(), form.u_knots.back()};
  // Two rows of degree 1 need 2 + 1 + 1 = 4 knots. The outermost values are kept, so the range of
  // u stays the same.
  form.u_multiplicities = {2, 2};
  form.u_closed = form.v_closed = 0;
}

// By a tenth of the way to the next knots that aren't close by, and no farther than the form goes.
Dtk_Range Widened(const Dtk_Range& wanted, const std::vector<double>& knots, const Dtk_Range& own) {
  constexpr double kCloseBy = 0.01, kShare = 0.1;
  Dtk_Range range = wanted.Rising();
  // For 2 to 5 among the knots 0, 2, 4, 5, 10 the neighbours are 0 and 10, and the range becomes
  // 1.8 to 5.5. Knots within 0.01 of a limit are skipped, as a tenth of the way to them would be
  // next to nothing.
  const auto below = std::ranges::lower_bound(knots, range.start - kCloseBy);
  const auto above = std::ranges::upper_bound(knots, range.end + kCloseBy);
  if (below != knots.begin()) range.start = std::lerp(range.start, below[-1], kShare);
  if (above != knots.end()) range.end = std::lerp(range.end, *above, kShare);
  return {std::max(range.start, own.start), std::min(range.end, own.end)};
}

// Whether the basis's form was made for the domain with its ranges in other places.
bool RearrangesDomain(const surface_entity& basis) {
  const surface_entity* inner = underlying_surface(basis);
  if (!inner) return basis.as<spherical_surface>() || basis.as<toroidal_surface>();
  const bool usesTrims = basis.as<rectangular_trimmed_surface>() &&
                         (inner->as<surface_of_revolution>() || inner->as<cylindrical_surface>());
  return usesTrims || RearrangesDomain(*inner);
}

}  // namespace

nurbs_surface_ptr offset_surface_to_b_spline(const offset_surface& surface,
                                             const std::optional<Dtk_Domain>& domain) {
  if (!surface.basis_surface) return nullptr;
  const surface_entity& basis = *surface.basis_surface;
  nurbs_surface_ptr form = surface_to_b_spline_in_domain(basis, domain);
  // `KeepOuterRows` changes the form in place, so it must not be one that others hold.
  if (!form) form = surface_to_b_spline(basis).unshared();
  if (!form) return nullptr;
  if (IsDenseAndRuled(basis, *form)) KeepOuterRows(*form);
  const Dtk_NurbsSurfacePtr base = dtk_NurbsSurfaceFromRecord(*form);
  if (!base) return nullptr;

  Dtk_Domain box = base->GetDomain();
  // Where the ranges lie elsewhere in the form, the domain's limits would cut out the wrong part,
  // so the whole form is taken.
  if (domain && !RearrangesDomain(basis))
    box = box_of(Widened(u_range(*domain), form->u_knots, u_range(box)),
                 Widened(v_range(*domain), form->v_knots, v_range(box)));
  // A domain beside the form's own range comes out of `Widened` with its limits reversed and ends
  // here.
  if (!(box.uMin < box.uMax && box.vMin < box.vMax)) return nullptr;
  // With the height along u, the normal of these forms points at the axis.
  const bool facesInwards =
      is_among(InnermostKind(basis), {code::cylindrical_surface, code::conical_surface});
  // A distance of 3 from a cylinder is passed as -3. The tolerance grows with the distance: 250
  // allows 2.5e-3, while anything up to 1 keeps 1e-5.
  const Dtk_NurbsSurfacePtr offset =
      approximate_offset_surface(*base, facesInwards ? -surface.distance : surface.distance, box,
                                 kTolerance * std::max(1.0, std::abs(surface.distance)));
  return offset ? with_header(dtk_NurbsSurfaceToRecord(*offset), surface.header) : nullptr;
}

}  // namespace records
