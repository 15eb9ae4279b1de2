/*
 * Finds the members of a record, whatever its type, and uses them to tell whether a change would
 * be seen elsewhere. The walk tries a fixed list of field names on each concrete type and offers
 * the visitor one level of members. The sharing test calls itself on these to go deeper.
 * `own_placement_3d` builds on it: it first detaches the placement, then widens it in place.
 */
#include "geom/records/RecordMembers.h"

#include "geom/records/AllRecords.h"

namespace records {

namespace {

template <class T>
void Offer(const owned<T>& member, const member_visitor& visitor) {
  if (member) visitor(member.holder());
}

// Lists, grids and arrays of members. Other fields of the same names hold no records.
template <class Field>
void Offer(const Field& field, const member_visitor& visitor) {
  // Nested lists are opened level by level until an `owned` is reached. Numbers, points and the
  // characters of a string end here without a visit.
  if constexpr (requires { field.begin(); })
    for (const auto& element : field) Offer(element, visitor);
}

// A name that the type lacks drops out when the template is compiled. A new field that owns
// records in this space has to be listed, or sharing below it goes unnoticed and `detach` leaves
// it shared.
template <class T>
void OfferMembers(const T& r, const member_visitor& visitor) {
  if constexpr (std::derived_from<T, select>) Offer(r.held(), visitor);
#define FIELD(name) \
  if constexpr (requires { r.name; }) Offer(r.name, visitor);
  // clang-format off
  // Geometry
  FIELD(position) FIELD(placement) FIELD(parent_pt) FIELD(basis_curve) FIELD(parent_curve)
  FIELD(curve) FIELD(curves) FIELD(next) FIELD(segments) FIELD(outer) FIELD(curve_3d)
  FIELD(associated_geometry) FIELD(basis_surface) FIELD(parent_surface) FIELD(surface)
  FIELD(surfaces) FIELD(swept_curve) FIELD(axis_position) FIELD(rational_part) FIELD(boundaries)
  // Sets
  FIELD(elements) FIELD(parent_set) FIELD(items) FIELD(rep_1) FIELD(rep_2) FIELD(geometric_sets)
  // Topology
  FIELD(edge_start) FIELD(edge_end) FIELD(edge_geometry) FIELD(edge_element) FIELD(edge_list)
  FIELD(vertices) FIELD(edges) FIELD(ces_edges) FIELD(ebwm_boundary) FIELD(loop_vertex)
  FIELD(bound) FIELD(bounds) FIELD(face_geometry) FIELD(face_element) FIELD(parent_face)
  FIELD(bounded_form) FIELD(cfs_faces) FIELD(vertex_shell_extent) FIELD(wire_shell_extent)
  FIELD(open_shell_element) FIELD(closed_shell_element) FIELD(sbwm_boundary) FIELD(sbsm_boundary)
  FIELD(fbsm_faces) FIELD(voids) FIELD(parent_solid) FIELD(swept_face)
  // Annotations
  FIELD(item) FIELD(annotated_curve) FIELD(contents) FIELD(dimension) FIELD(collected_text)
  FIELD(text) FIELD(terminators) FIELD(geometries) FIELD(target)
  // In selects, `set` is a function.
  if constexpr (std::same_as<T, piping_entity>) Offer(r.set, visitor);
  // clang-format on
#undef FIELD
}

}  // namespace

void for_each_member_in_space(const record& outer, const member_visitor& visitor) {
  visit(outer, [&](const auto& typed) { OfferMembers(typed, visitor); });
}

// Expects a record, not null, and the holder itself: a pointer fresh from `share()` would count as
// a second holder. A circle held once whose placement is held twice gives true.
bool is_shared_anywhere(const std::shared_ptr<record>& held) {
  bool isShared = held.use_count() > 1;
  const member_visitor look = [&](const std::shared_ptr<record>& member) {
    isShared = isShared || is_shared_anywhere(member);
  };
  if (!isShared) for_each_member_in_space(*held, look);
  // The visit above leaves this curve out as it lies in the parameter plane, but it is owned too
  // and may have a second holder.
  if (const auto* onSurface = as<pcurve_fields>(held.get()))
    Offer(onSurface->reference_to_curve, look);
  return isShared;
}

void widen_placement(axis2_placement& position) {
  const auto* flat = position.as<axis2_placement_2d>();
  if (!flat) return;
  auto wide = std::make_shared<axis2_placement_3d>();
  wide->header = flat->header;
  wide->location = flat->location;
  wide->ref_direction = flat->ref_direction;
  wide->axis = {0, 0, 1};
  // Comes last, since it lets go of the record that `flat` points to.
  position.set(std::move(wide));
}

axis2_placement_3d* own_placement_3d(owned<axis2_placement>& position) {
  if (!position) return nullptr;
  // Widening changes the select itself, so other holders have to be cut off first. The pointer
  // returned stays owned by `position`.
  detach(position);
  widen_placement(*position);
  return position->as<axis2_placement_3d>();
}

}  // namespace records
