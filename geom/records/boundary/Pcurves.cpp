/*
 * Gives a surface its boundaries as curves in the parameter plane, where boundary 0 is handled as
 * the outer one and the others as inner. They can be set up in stages: init_pcurve_segments makes
 * segments that wait for a curve, and set_segment_pcurve later fills them one by one. Or
 * set_boundary_from_curves takes a whole chain, mends it and replaces the boundary at once.
 * build_surface_boundary_pcurves instead frames the full domain of the surface with four straight
 * sides.
 */
#include "geom/records/boundary/Pcurves.h"

#include "geom/records/RecordsByKind.h"
#include "geom/records/boundary/CurveChain.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/curves/CurveReversal.h"
#include "geom/records/curves/StraightCurve.h"
#include "geom/records/surfaces/SurfaceToBSpline.h"

namespace records {
namespace {

// The curve sits in the single item of the representation. The item is made even for a null curve,
// because ItemAt looks for it when the curve arrives later.
std::shared_ptr<pcurve> PcurveOf(std::shared_ptr<record> curve) {
  auto context = std::make_shared<parametric_representation_context>();
  context->dimension = 2;
  context->context_identifier = "surface restreinte";
  context->context_type = "Pcurve 2D";
  auto representation = std::make_shared<definitional_representation>();
  representation->items.push_back(holding<representation_item>(std::move(curve)));
  representation->context = context;
  auto made = std::make_shared<pcurve>();
  made->reference_to_curve = representation;
  return made;
}

// The pcurve goes in as the first associated geometry, where ItemAt expects it. No curve in space
// is set.
std::shared_ptr<composite_curve_segment> SurfaceCurveSegment(std::shared_ptr<record> curve) {
  auto onSurface = std::make_shared<surface_curve>();
  onSurface->master_representation = 1;
  onSurface->associated_geometry.push_back(holding<pcurve_or_surface>(PcurveOf(std::move(curve))));
  return new_segment_of(holding<curve_entity>(onSurface));
}

// Each segment gets a surface curve and a pcurve of its own, so filling one leaves the others
// waiting.
list_of<composite_curve_segment> WaitingSegments(size_t count) {
  list_of<composite_curve_segment> segments;
  while (segments.size() < count) segments.push_back(SurfaceCurveSegment(nullptr));
  return segments;
}

// With any kind but code::outer_boundary_curve, the boundary's own segments are the ones that are
// read.
constexpr int kInnerBoundary = -1;

// The kinds that a pcurve stores as they are. For others set_segment_pcurve refuses, while
// set_boundary_from_curves converts to a B-spline.
bool SuitsPcurve(int kind) {
  return is_among(kind, {code::line, code::circle, code::ellipse, code::parabola,
                         code::quasi_uniform_curve, code::b_spline_curve_with_knots,
                         code::rational_b_spline_curve_with_knots, code::trimmed_curve});
}

// Follows the nesting that SurfaceCurveSegment builds, down to the item that holds the curve, and
// gives null at the first link that is missing or of another kind.
representation_item* ItemAt(curve_bounded_surface& surface, const segment_place& place) {
  if (place.boundary >= surface.boundaries.size() || !surface.boundaries[place.boundary])
    return nullptr;
  boundary_curve& boundary = *surface.boundaries[place.boundary];
  segment_list* chain = &boundary;
  // The position decides here, not the boundary kind: number 0 is read from its outer list.
  if (place.boundary == 0) chain = boundary.outer.get();
  if (!chain || place.segment >= chain->segments.size() || !chain->segments[place.segment])
    return nullptr;
  auto* onSurface = member_as<surface_curve_fields>(chain->segments[place.segment]->parent_curve);
  if (!onSurface || onSurface->associated_geometry.empty()) return nullptr;
  auto* curve = member_as<pcurve>(onSurface->associated_geometry[0]);
  if (!curve || !curve->reference_to_curve || curve->reference_to_curve->items.empty())
    return nullptr;
  return curve->reference_to_curve->items[0].get();
}

// The area counts with the bridges: that of an open chain depends on where it lies.
int CloseAndOrient(composite_curve& chain, bool isOuter, double tolerance) {
  if (const int status = close_composite_curve_gaps(chain, tolerance)) return status;
  const Dtk_Result<double> winding = composite_curve_winding(chain);
  // A positive winding is clockwise. An outer chain of area 3 is reversed and so is an inner one
  // of -3; an area of zero leaves the direction alone.
  if (winding && (isOuter ? *winding > 0 : *winding < 0)) reverse_composite_curve(chain, true);
  return winding.status;
}

}  // namespace

// The pcurve is the segment's curve itself, without the surface curve that SurfaceCurveSegment
// puts around it.
std::shared_ptr<composite_curve_segment> build_pcurve(nurbs_curve_ptr curve) {
  return new_segment_of(holding<curve_entity>(PcurveOf(holding<curve_entity>(std::move(curve)))));
}

// Looks at curves of exactly two control points; with more, the answer is false even if they all
// coincide.
bool is_degenerate_two_point_b_spline(const nurbs_curve& curve, double tolerance) {
  const std::vector<Dtk_pnt>& points = curve.control_points_list;
  return points.size() == 2 && points_equal_tol(points[0], points[1], tolerance);
}

std::shared_ptr<boundary_curve> new_outer_boundary_of(list_of<composite_curve_segment> segments) {
  auto boundary = std::make_shared<boundary_curve>();
  boundary->boundary_kind = code::outer_boundary_curve;
  boundary->outer = std::make_shared<outer_boundary_curve>();
  // The segments go into the outer list, and the boundary's own list stays empty.
  boundary->outer->segments = std::move(segments);
  return boundary;
}

bool build_surface_boundary_pcurves(curve_bounded_surface& surface) {
  if (!surface.basis_surface) return false;
  const auto* trimmed = surface.basis_surface->as<rectangular_trimmed_surface>();
  // For a trimmed surface, the B-spline is looked for one level down, in the surface that it
  // trims.
  const auto* own =
      member_as<nurbs_surface>(trimmed ? trimmed->basis_surface : surface.basis_surface);
  const nurbs_surface_ptr converted =
      own ? nullptr : surface_to_b_spline_in_domain(*surface.basis_surface);
  const auto spline = own ? to_spline(*own) : converted ? to_spline(*converted) : std::nullopt;
  if (!spline) return false;

  const auto [u0, u1, v0, v1] = domain_of(*spline);
  // Counter-clockwise, with the first corner repeated so that side i runs from corner i to i + 1.
  // A domain of 0 to 2 by 0 to 1 gives (0,0), (2,0), (2,1), (0,1) and (0,0) again.
  const Dtk_pnt corners[] = {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}, {u0, v0}};
  list_of<composite_curve_segment> sides;
  for (size_t i = 0; i < 4; ++i)
    sides.push_back(build_pcurve(segment_to_b_spline(corners[i], corners[i + 1])));
  // The corners are parameters of the converted form, so that form has to become the basis
  // surface. This and the clearing of all former boundaries wait until nothing can return false
  // any more.
  if (converted) surface.basis_surface = holding<surface_entity>(converted);
  surface.boundaries.clear();
  surface.boundaries.push_back(new_outer_boundary_of(std::move(sides)));
  return true;
}

// Also marks the boundary as an inner one; the overload for an outer list has no kind to set.
void init_pcurve_segments(size_t count, boundary_curve& boundary) {
  boundary.boundary_kind = kInnerBoundary;
  boundary.segments = WaitingSegments(count);
}

void init_pcurve_segments(size_t count, outer_boundary_curve& boundary) {
  boundary.segments = WaitingSegments(count);
}

// Fills a place that already exists and adds none. A refused curve leaves the former one in the
// item.
bool set_segment_pcurve(curve_bounded_surface& surface, const segment_place& place,
                        std::shared_ptr<record> curve) {
  representation_item* item = ItemAt(surface, place);
  if (!item || !curve || !SuitsPcurve(curve->kind())) return false;
  item->set(std::move(curve));
  return true;
}

int set_boundary_from_curves(curve_bounded_surface& surface, size_t boundary,
                             const composite_curve& chain, double tolerance) {
  constexpr double kEndsMeet = 0.001;
  composite_curve work = chain;
  // Empty segments must go first: they have no ends, so the chain would never count as closed and
  // its gaps couldn't be filled, and the loop below reads the curve of each segment.
  remove_empty_segments(work);
  if (boundary >= surface.boundaries.size() || work.segments.empty()) return dtkErrorNullPointer;
  // Turning comes before the closedness test, which would take a curve that lies backwards for a
  // gap. It has its own fixed tolerance, whereas the caller's decides about gaps.
  orient_chain_segments(work, kEndsMeet);
  if (!is_closed_chain(work, tolerance))
    if (const int status = CloseAndOrient(work, boundary == 0, tolerance)) return status;

  // All segments are ready before the surface is touched, so a curve without a B-spline form
  // leaves the old boundary in place.
  list_of<composite_curve_segment> segments;
  for (const auto& segment : work.segments) {
    const curve_entity& curve = *segment->parent_curve;
    const std::shared_ptr<record> stored =
        SuitsPcurve(curve.member_kind()) ? curve.share() : curve_to_b_spline(curve).form;
    if (!stored) return dtkTypeNotSupported;
    segments.push_back(SurfaceCurveSegment(stored));
  }
  owned<boundary_curve>& replaced = surface.boundaries[boundary];
  // The new outer boundary takes over the header of the one it replaces, or a default header if
  // the slot was null.
  if (boundary == 0) {
    replaced = with_header(new_outer_boundary_of(std::move(segments)),
                           replaced ? replaced->header : entity_header());
  } else {
    replaced = std::make_shared<boundary_curve>();
    replaced->boundary_kind = kInnerBoundary;
    replaced->segments = std::move(segments);
  }
  return dtkNoError;
}

}  // namespace records
