/*
 * Moves flat faces between a plane basis and a B-spline patch. Where the boundaries are already
 * (u, v) curves, their box sizes a bilinear patch and the curves are rescaled to its unit square.
 * Where they lie in space, a flat patch is first replaced by a plane, a frame is set at the start
 * of the outer chain, and the chains are rewritten in that frame to serve as pcurves. The box
 * gathered on the way sizes the square patch, so the patch can be built only after the last
 * boundary.
 */
#include "geom/records/boundary/PlaneFace.h"

#include "geom/records/RecordBuilders.h"
#include "geom/records/VectorRoutines.h"
#include "geom/records/boundary/CurveChain.h"
#include "geom/records/boundary/Pcurves.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/conversion/Matrices.h"
#include "geom/records/curves/CurveToPolyline.h"
#include "geom/records/fits/Refit.h"
#include "geom/records/surfaces/PlanePatches.h"
#include "geom/records/surfaces/SurfaceEdits.h"
#include "geom/records/surfaces/SurfaceToBSpline.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace records {
namespace {

// Empty where a curve can't be sampled.
Dtk_Box BoxOfOuterBoundary(const curve_bounded_surface& surface) {
  Dtk_Box box;
  for (const auto& boundary : surface.boundaries) {
    if (!boundary || boundary->boundary_kind != code::outer_boundary_curve) continue;
    for (const auto& item : parameter_curve_items(*boundary)) {
      const auto curve = curve_of_item(*item);
      const std::vector<Dtk_pnt> points =
          curve ? curve_to_polyline(*curve).value.points : std::vector<Dtk_pnt>();
      // One curve without points voids the whole box: a box of the remaining curves could be too
      // small for the boundary.
      if (points.empty()) return {};
      box.Merge(box_around(points));
    }
  }
  return box;
}

// Rows run along the frame's x and columns along its y, so u follows x and v follows y, as the
// rescaled boundary curves expect. With low (0, 0) and high (4, 2) the rows are (0, 0), (0, 2) and
// (4, 0), (4, 2).
std::shared_ptr<uniform_surface> PatchOver(const plane& flat, const Dtk_pnt& low,
                                           const Dtk_pnt& high) {
  const placed_frame frame = frame_of(*flat.position);
  const auto at = [&](double x, double y, double z) { return frame.point_at(x, y) + z * frame.z; };
  auto patch = with_header(std::make_shared<uniform_surface>(), flat.header);
  patch->u_degree = patch->v_degree = 1;
  patch->u_closed = patch->v_closed = patch->self_intersect = 0;
  patch->control_points_list = {{at(low.x, low.y, low.z), at(low.x, high.y, low.z)},
                                {at(high.x, low.y, high.z), at(high.x, high.y, high.z)}};
  return patch;
}

// With unit directions at right angles, and its origin where the boundary begins.
std::optional<plane> PlaneAtStart(const plane& flat, const composite_curve& outer) {
  const auto& first = outer.segments.empty() ? nullptr : outer.segments[0].get();
  const nurbs_curve_ptr form =
      first && first->parent_curve ? convert_curve_to_b_spline_tol(*first->parent_curve) : nullptr;
  // Both tests must come before the axes are read, as the position is dereferenced next.
  if (!form || !flat.position) return std::nullopt;
  // A reference direction parallel to the axis has a zero cross product with it and can't fix x,
  // so some perpendicular takes its place.
  const Dtk_dir &axis = flat.position->axis, &given = flat.position->ref_direction;
  const axes frame = build_axes(
      3, axis, axis.CrossProduct(given) == Dtk_dir() ? orthogonal_direction(axis) : given);
  plane placed;
  placed.position = new_placement_from_values({form->control_points_list[0], frame.x, frame.z});
  return placed;
}

// Falls back on the chain itself where flattening gives nothing; null stays null.
composite_ptr Flattened(const composite_ptr& chain) {
  const composite_ptr expanded = chain ? flatten_composite_curve(*chain) : nullptr;
  return expanded ? expanded : chain;
}

// The box takes in what the curves cover.
std::optional<list_of<composite_curve_segment>> AsPcurves(const composite_ptr& chain,
                                                          const plane& flat, Dtk_Box& box) {
  constexpr double kNoLength = 1e-5;
  const composite_ptr local = chain ? composite_curve_in_frame(*chain, flat) : nullptr;
  if (!local) return std::nullopt;
  list_of<composite_curve_segment> segments;
  for (const auto& segment : local->segments) {
    // Each segment here has a B-spline, because composite_curve_in_frame answers null otherwise.
    // The record is a copy made for this chain, so the pcurve can hold it without sharing it with
    // the source.
    const auto curve = segment->parent_curve->share_as<nurbs_curve>();
    // Merged before the degenerate test, so that dropped segments still count in the box. If all
    // are dropped the answer is an empty list, which is not a failure.
    box.Merge(box_around(b_spline_to_polyline(*curve).value.points));
    if (is_degenerate_two_point_b_spline(*curve, kNoLength)) continue;
    segments.push_back(build_pcurve(curve));
    segments.back()->same_sense = segment->same_sense;
  }
  return segments;
}

}  // namespace

int plane_face_to_uniform_surface(curve_bounded_surface& surface) {
  constexpr double kFlatBox = 1e-8, kTinyPatch = 1e-5;
  const auto* flat = member_as<plane>(surface.basis_surface);
  const Dtk_Box box = BoxOfOuterBoundary(surface);
  const Dtk_dir size = box.max - box.min;
  if (!flat || !flat->position || size.x < kFlatBox || size.y < kFlatBox) return kDegenerateFace;

  // The setting is a percentage for each side and its sign is ignored. With 10, a box from 0 to 4
  // grows to -0.4 to 4.4.
  const Dtk_dir margin = std::abs(Dtk_API::GetConfiguration().planeEnlargement) / 100.0 * size;
  const Dtk_pnt low = box.min - margin, high = box.max + margin;
  // The limits must be the very ones the patch is built on, or the curves would shift on the
  // surface: with -0.4 to 4.4, x = 0 goes to u = 0.4 / 4.8, about 0.083. This comes before the
  // basis is replaced, so a failure leaves the plane in place.
  if (reparametrize_boundary_curves(surface, {low.x, high.x, low.y, high.y}, kUnitSquare) != 0)
    return kDegenerateFace;
  const auto patch = PatchOver(*flat, low, high);
  // `flat` points into the old basis and must not be used after this assignment.
  surface.basis_surface =
      with_header(holding<surface_entity>(patch), surface.basis_surface->header);
  const grid_of<Dtk_pnt>& p = patch->control_points_list;
  // By now curves and basis have been replaced, so this kDegenerateFace comes with a changed
  // surface.
  return (p[0][1] - p[0][0]).Norm() * (p[1][1] - p[0][0]).Norm() < kTinyPatch ? kDegenerateFace : 0;
}

void b_spline_surface_to_plane(curve_bounded_surface& surface) {
  constexpr double kParallel = 1e-5;
  // Curves in (u, v) are tied to the parameters of the present patch and would lose their meaning
  // on a plane.
  if (!surface.basis_surface || outer_boundary_curve_2d(surface)) return;
  const nurbs_surface_ptr form = surface_to_b_spline(*surface.basis_surface).form;
  if (!form || form->control_points_list.size() != 2 || form->control_points_list[0].size() != 2)
    return;
  const grid_of<Dtk_pnt>& p = form->control_points_list;
  Dtk_dir normal = unit_vector_3d(p[0][0], p[1][0]).CrossProduct(unit_vector_3d(p[0][0], p[1][1]));
  // One pair of parallel opposite sides is enough to put all four corners in one plane, so the
  // other pair isn't tested. Normalizing fails where the corners used for the normal are in line.
  // For the unit square the product of (1, 0, 0) and the unit diagonal is (0, 0, 0.707), which
  // becomes (0, 0, 1).
  if (!unit_vector_3d(p[0][0], p[0][1]).IsEqual(unit_vector_3d(p[1][0], p[1][1]), kParallel) ||
      !normal.TryNormalize())
    return;
  auto flat = std::make_shared<plane>();
  flat->position =
      new_placement_from_values({p[1][1], orthogonal_direction(normal).GetNormalized(), normal});
  surface.basis_surface = holding<surface_entity>(flat);
}

std::shared_ptr<curve_bounded_surface> plane_bounded_surface_to_b_spline(
    const std::shared_ptr<curve_bounded_surface>& surface) {
  if (!surface || outer_boundary_curve_2d(*surface)) return surface;
  // Works on the caller's surface: its basis may have become a plane even if the answer is null
  // later on.
  b_spline_surface_to_plane(*surface);
  const auto* basis = member_as<plane>(surface->basis_surface);
  const composite_ptr outer = Flattened(outer_boundary_curve_3d(*surface));
  const std::optional<plane> flat = basis && outer ? PlaneAtStart(*basis, *outer) : std::nullopt;
  if (!flat) return nullptr;

  auto made = with_header(std::make_shared<curve_bounded_surface>(), surface->header);
  Dtk_Box box;
  for (int i = 0; i < boundary_count(*surface); ++i) {
    // Every boundary goes through the same frame and adds to the same box. Boundary i is inner
    // boundary i - 1, as the outer one takes index 0.
    auto segments =
        AsPcurves(i == 0 ? outer : Flattened(inner_boundary_curve_3d(*surface, i - 1)), *flat, box);
    if (!segments) return nullptr;
    made->boundaries.push_back(i == 0 ? new_outer_boundary_of(std::move(*segments))
                                      : std::make_shared<boundary_curve>());
    if (i > 0) made->boundaries.back()->segments = std::move(*segments);
  }
  // One range serves both directions, so it has to span x and y together: x from -1 to 4 and y
  // from 0 to 2 give -1 to 4. The plane is the one the pcurves were expressed in.
  const nurbs_surface_ptr patch = plane_to_b_spline_surface(
      *flat, {std::min(box.min.x, box.min.y), std::max(box.max.x, box.max.y)});
  made->basis_surface = holding<surface_entity>(patch);
  return patch ? made : nullptr;
}

// Only the control points of a copy are moved; a change of frame leaves weights and knots as they
// are. The matrix has the frame's axes as columns, so its inverse turns an offset from the origin
// into local coordinates. With origin (1, 0, 0) and x axis (0, 1, 0), the point (1, 3, 0) becomes
// (3, 0, 0).
nurbs_curve_ptr nurbs_curve_in_frame(const plane& flat, const nurbs_curve& curve) {
  if (!flat.position || !to_spline(curve)) return nullptr;
  const placed_frame f = frame_of(*flat.position);
  const auto inverse = Pdtk_InverseMatrixWithStatus(
      {{f.x.x, f.y.x, f.z.x}, {f.x.y, f.y.y, f.z.y}, {f.x.z, f.y.z, f.z.z}});
  if (!inverse) return nullptr;
  const auto row = [&](size_t i) { return get_xyz((*inverse)[i].data()); };
  const nurbs_curve_ptr local = clone_of(curve);
  for (Dtk_pnt& p : local->control_points_list) {
    const Dtk_dir d = p - f.origin;
    p = {row(0).DotProduct(d), row(1).DotProduct(d), row(2).DotProduct(d)};
  }
  return local;
}

// One segment without a curve or a form makes the whole answer null, so callers never get a chain
// with pieces left out. An empty chain gives an empty one.
composite_ptr composite_curve_in_frame(const composite_curve& chain, const plane& flat) {
  auto made = std::make_shared<composite_curve>();
  for (const auto& segment : chain.segments) {
    const nurbs_curve_ptr form = segment && segment->parent_curve
                                     ? convert_curve_to_b_spline_tol(*segment->parent_curve)
                                     : nullptr;
    const nurbs_curve_ptr local = form ? nurbs_curve_in_frame(flat, *form) : nullptr;
    if (!local) return nullptr;
    made->segments.push_back(new_segment_of(holding<curve_entity>(local), segment->same_sense));
  }
  return made;
}

}  // namespace records
