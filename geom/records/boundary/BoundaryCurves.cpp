/*
 * Answers each query in two steps: Outer or Inner picks a boundary of the surface as a segment
 * list, then InSpace or InPlane turns that list into a composite curve. A boundary that isn't
 * found travels on as null and comes out as a null result. Both conversions first ask
 * SoleComposite whether the boundary is one segment around another composite, and if so they work
 * on that inner chain. Splitting and flattening build a new chain beside the given one and use its
 * length to tell whether anything was expanded.
 */
#include "geom/records/boundary/BoundaryCurves.h"

#include <algorithm>

#include "geom/records/boundary/CurveChain.h"
#include "geom/records/curves/BezierPieces.h"
#include "geom/records/model/RecordUtilities.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace records {
namespace {

using Segment = owned<composite_curve_segment>;
using Items = std::vector<std::shared_ptr<representation_item>>;

// A null segment counts as one of the wrong kind, so callers can test and cast in one step.
template <class T>
const T* CurveAs(const Segment& segment) {
  return segment ? member_as<T>(segment->parent_curve) : nullptr;
}

// Choosing a boundary

bool IsOuter(const owned<boundary_curve>& boundary) {
  return boundary && boundary->boundary_kind == code::outer_boundary_curve;
}

// An outer boundary keeps its segments in a list of its own, which may be null; a boundary of
// another kind is itself the list.
const segment_list* SegmentsOf(const boundary_curve& boundary) {
  if (boundary.boundary_kind == code::outer_boundary_curve) return boundary.outer.get();
  return &boundary;
}

// The first outer boundary wins. IsOuter is false for a null slot, so the dereference below is
// sound.
const segment_list* Outer(const curve_bounded_surface& surface) {
  const auto found = std::ranges::find_if(surface.boundaries, IsOuter);
  return found == surface.boundaries.end() ? nullptr : SegmentsOf(**found);
}

// The index goes down at boundaries that aren't outer. With an outer one followed by A and B,
// index 1 drops to 0 at A and returns B. A null slot uses up an index too and gives null.
const segment_list* Inner(const curve_bounded_surface& surface, int index) {
  for (const auto& boundary : surface.boundaries)
    if (!IsOuter(boundary) && index-- == 0) return boundary.get();
  return nullptr;
}

// Null unless the chain is exactly one segment whose curve is a composite; the result shares that
// composite.
composite_ptr SoleComposite(const segment_list& chain) {
  if (chain.segments.size() != 1 || !CurveAs<composite_curve>(chain.segments[0])) return nullptr;
  return chain.segments[0]->parent_curve->share_as<composite_curve>();
}

// In space

enum class Pcurves { kFail, kLeftOut };

// Takes the curve in space from each surface curve and any other curve as it is. The two senses
// are combined by comparing them: under `sameSense` false, a segment of sense false becomes true
// and one of sense true becomes false. A chain with nothing left gives null, not an empty
// composite.
composite_ptr CurvesInSpace(const segment_list& chain, Pcurves pcurves, bool sameSense) {
  auto made = std::make_shared<composite_curve>();
  for (const Segment& segment : chain.segments) {
    const bool isPcurve = CurveAs<pcurve>(segment);
    // With kFail a single pcurve voids the whole boundary, so the caller never gets a chain that
    // lacks a piece.
    if (isPcurve && pcurves == Pcurves::kFail) return nullptr;
    if (isPcurve || !segment) continue;
    const auto* onSurface = CurveAs<surface_curve_fields>(segment);
    if (const auto curve = (onSurface ? onSurface->curve_3d : segment->parent_curve).share())
      made->segments.push_back(new_segment_of(curve, segment->same_sense == sameSense));
  }
  return made->segments.empty() ? nullptr : made;
}

// For a nested composite the first segment decides how the whole chain is read. Without a surface
// curve there, the surface's own composite is returned; with one, a new chain is made and the
// sense of the enclosing segment is worked into each part.
composite_ptr InSpace(const segment_list* boundary, Pcurves pcurves) {
  if (!boundary) return nullptr;
  if (const composite_ptr nested = SoleComposite(*boundary)) {
    // A nested chain that opens with a pcurve gives null even under kLeftOut.
    if (nested->segments.empty() || CurveAs<pcurve>(nested->segments[0])) return nullptr;
    const auto* first = CurveAs<surface_curve_fields>(nested->segments[0]);
    if (!first) return nested;
    return first->curve_3d ? CurvesInSpace(*nested, pcurves, boundary->segments[0]->same_sense)
                           : nullptr;
  }
  const composite_ptr made = CurvesInSpace(*boundary, pcurves, true);
  // The curve in space of a lone surface curve may itself be a composite, which SoleComposite
  // couldn't see before the surface curve was taken away. It is then returned without the extra
  // layer.
  const composite_ptr own = made && boundary->segments.size() == 1 ? SoleComposite(*made) : nullptr;
  return own ? own : made;
}

// In the parameter plane

std::shared_ptr<representation_item> FirstItem(const pcurve* curve) {
  if (!curve || !curve->reference_to_curve || curve->reference_to_curve->items.empty())
    return nullptr;
  return curve->reference_to_curve->items[0].share();
}

// Both pcurves of a seam lie on this surface; of another curve's, the first one does.
Items ItemsOf(const Segment& segment) {
  // The first slot is for a pcurve held directly and is filled even with null. A size of 1 in the
  // loop therefore means that no associated pcurve has had its turn yet; the nulls go only after
  // the loop.
  Items items{FirstItem(CurveAs<pcurve>(segment))};
  if (const auto* onSurface = CurveAs<surface_curve_fields>(segment))
    for (const auto& geometry : onSurface->associated_geometry)
      if (const auto* curve = member_as<pcurve>(geometry);
          curve && (items.size() == 1 || CurveAs<seam_curve>(segment)))
        items.push_back(FirstItem(curve));
  std::erase(items, nullptr);
  return items;
}

// Goes down into nested chains at the place where they stand, so the items come in the order of
// the segments.
void CollectItems(const segment_list& chain, Items& all) {
  for (const Segment& segment : chain.segments) {
    if (const auto* nested = CurveAs<segment_list>(segment)) CollectItems(*nested, all);
    const Items own = ItemsOf(segment);
    all.insert(all.end(), own.begin(), own.end());
  }
}

// The composite is new but its segments are the same objects: a change to one of them shows in the
// source chain too.
composite_ptr WithSharedSegments(const segment_list& chain) {
  auto made = std::make_shared<composite_curve>();
  for (const Segment& segment : chain.segments) made->segments.push_back(segment.share());
  return made;
}

// A nested composite keeps its surface curves or pcurves as segments; only a boundary that lists
// its segments directly is rebuilt from the plane curves within them.
composite_ptr CurvesInPlane(const segment_list& boundary) {
  if (const composite_ptr nested = SoleComposite(boundary)) {
    if (nested->segments.empty()) return nullptr;
    if (CurveAs<surface_curve_fields>(nested->segments[0])) return WithSharedSegments(*nested);
    return CurveAs<pcurve>(nested->segments[0]) ? nested : nullptr;
  }
  auto made = std::make_shared<composite_curve>();
  for (const Segment& segment : boundary.segments) {
    const Items items = ItemsOf(segment);
    // Of the two items of a seam the first is used. One segment without a usable curve makes the
    // whole result null.
    const auto curve = items.empty() ? nullptr : curve_of_item(*items[0]);
    if (!curve) return nullptr;
    made->segments.push_back(new_segment_of(curve));
  }
  // A single plane curve that is a composite is returned itself, not wrapped in another.
  if (const composite_ptr own = SoleComposite(*made)) return own;
  return made->segments.empty() ? nullptr : made;
}

composite_ptr InPlane(const segment_list* boundary) {
  const composite_ptr chain = boundary ? CurvesInPlane(*boundary) : nullptr;
  return Dtk_API::GetConfiguration().QUASIC_TO_BSPLINE == 1 ? split_quasi_uniform_segments(chain)
                                                            : chain;
}

// The composite of several segments that the segment holds, also within one of a single segment.
const composite_curve* Expansion(const Segment& segment) {
  // Looks two levels deep at most. A composite of one plain curve gives null, because the second
  // cast fails.
  const auto* nested = CurveAs<composite_curve>(segment);
  if (nested && nested->segments.size() == 1)
    nested = CurveAs<composite_curve>(nested->segments[0]);
  return nested && nested->segments.size() > 1 ? nested : nullptr;
}

}  // namespace

int boundary_count(const curve_bounded_surface& surface) {
  return static_cast<int>(surface.boundaries.size());
}

int inner_boundary_count(const curve_bounded_surface& surface) {
  if (surface.boundaries.empty()) return -1;
  // An outer boundary with two others gives 3 - 1 = 2; an outer one alone gives 0, which differs
  // from the -1 of a bare surface.
  return boundary_count(surface) - (std::ranges::any_of(surface.boundaries, IsOuter) ? 1 : 0);
}

composite_ptr outer_boundary_curve_3d(const curve_bounded_surface& surface) {
  return InSpace(Outer(surface), Pcurves::kLeftOut);
}
composite_ptr inner_boundary_curve_3d(const curve_bounded_surface& surface, int index) {
  return InSpace(Inner(surface, index), Pcurves::kFail);
}
composite_ptr outer_boundary_curve_2d(const curve_bounded_surface& surface) {
  return InPlane(Outer(surface));
}
composite_ptr inner_boundary_curve_2d(const curve_bounded_surface& surface, int index) {
  return InPlane(Inner(surface, index));
}

// An empty chain gives null as well, so InPlane can pass its result on unchecked.
composite_ptr split_quasi_uniform_segments(const composite_ptr& chain) {
  if (!chain || chain->segments.empty()) return nullptr;
  auto made = std::make_shared<composite_curve>();
  for (const Segment& segment : chain->segments) {
    const auto* spline = CurveAs<quasi_uniform_curve>(segment);
    auto pieces =
        spline ? split_curve_into_bezier_segments(*spline) : std::vector<std::shared_ptr<entity>>();
    // Nothing to split: the segment is wrapped anew around the same curve, and a null segment
    // stays as a null so that the chain keeps its places.
    if (pieces.empty())
      made->segments.push_back(
          segment ? new_segment_of(segment->parent_curve.share(), segment->same_sense) : nullptr);
    else if (!segment->same_sense)
      std::ranges::reverse(pieces);
    for (const auto& piece : pieces)
      made->segments.push_back(new_segment_of(holding<curve_entity>(piece), segment->same_sense));
  }
  // The chain grows only if some curve gave more than one piece. Otherwise the new chain is
  // dropped, and callers can compare pointers to see that nothing was split.
  return made->segments.size() > chain->segments.size() ? made : chain;
}

// Expansion returns composites of at least two segments, so any expansion makes the chain longer,
// and equal length means that there was none. The parts are shared, not copied.
composite_ptr flatten_composite_curve(const composite_curve& chain) {
  auto made = std::make_shared<composite_curve>();
  for (const Segment& segment : chain.segments) {
    const composite_curve* nested = Expansion(segment);
    for (const Segment& part :
         nested ? std::span(nested->segments) : std::span<const Segment>(&segment, 1))
      made->segments.push_back(part.share());
  }
  return made->segments.size() > chain.segments.size() ? made : nullptr;
}

std::vector<std::shared_ptr<representation_item>> parameter_curve_items(
    const boundary_curve& boundary) {
  Items items;
  if (const segment_list* chain = SegmentsOf(boundary)) CollectItems(*chain, items);
  return items;
}

std::shared_ptr<curve_entity> curve_of_item(const representation_item& item) {
  if (auto own = item.share_as<curve_entity>()) return own;
  // An item that holds nothing is stopped here, before a select is made around it.
  return item.member() ? share_curve_entity(item) : nullptr;
}

}  // namespace records
