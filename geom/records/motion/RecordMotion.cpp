/*
 * Chooses an operator, a mode and the records to go, and leaves the moving to a pass. The
 * functions made from RecordKinds.def go through `MoveDirectly`; a transfo is turned into an
 * operator and handed to the way by code. Loose lists are first gathered in a temporary set,
 * because a pass remembers what it met only until it ends. The functions ending in `_once` keep
 * their memory in the points themselves, so it lasts from call to call.
 */
#include "geom/records/motion/RecordMotion.h"

#include "geom/records/Placement.h"
#include "geom/records/RecordMembers.h"
#include "geom/records/RecordsByKind.h"
#include "geom/records/motion/Pass.h"
#include "sources/util/mesh/Dtk_mesh.h"

namespace records {

namespace {

// 0, or -1 for a parametric surface that is not to be moved as such.
int MoveDirectly(const operator_3d& op, record& moved, transform_mode mode) {
  if (auto* surface = as<parametric_surface>(&moved); surface && !is_smooth_and_bicubic(*surface))
    return -1;
  const bool isTopology =
      is_among(moved.kind(), {{code::vertex, code::topological_representation_item}});
  // An fdt goes by `forward` whatever the caller asks. Marks are left for topology only, since
  // other kinds aren't moved face by face.
  run_pass(op, moved, as<fdt>(&moved) ? transform_mode::forward : mode,
           isTopology ? pass::marks::left : pass::marks::none);
  return 0;
}

// Asked only by `transform_entity_by_kind`; the functions made for each kind don't consult it.
bool IsMovedByCode(int kind) {
  return is_among(kind, {1,   {12, 14}, 22,  30,  36,  37,  100,        101, 111, 112, {120, 127},
                         130, 150,      151, 160, 201, 222, {230, 237}, 261, 262, 264, 342,
                         344, 351,      395, 813, 816, 846, {852, 857}, 866, 869, 870, 900});
}

// The selects are gathered in one set, so that what they share moves once.
void MoveTogether(const operator_3d& op, std::span<const list_of<geometric_set_select>> lists,
                  transform_mode mode) {
  geometric_set all;
  for (const list_of<geometric_set_select>& list : lists)
    for (const owned<geometric_set_select>& element : list)
      all.elements.emplace_back(element.share());
  // Nothing is copied back from `all`: it holds the very selects of the lists, which are changed
  // in place.
  run_pass(op, all, mode);
}

// The short list of transform_geometric_set_element. Headers on the way are moved at once.
struct PlainGeometry {
  void Gather(geometric_set& set) {
    transform_header_data(op, set.header, mode);
    if (set.member_kind() == code::geometric_set_replica) return;
    // Entered before going down, so a select reached by two ways has its header moved once, and
    // sets that contain each other come to an end.
    for (owned<geometric_set_select>& element : set.elements)
      if (element && seen.insert(element.get()).second) Gather(*element);
  }
  void Gather(geometric_set_select& element) {
    transform_header_data(op, element.header, mode);
    if (auto* set = element.as<geometric_set>(); set && seen.insert(set).second) Gather(*set);
    // The member gets a new select, because the header of its old one has been moved above and the
    // pass would move it again. Members of other kinds stay where they are.
    if (is_among(element.member_kind(), {30, 37, 100, 101, 111, 112, {120, 127}, 130, 160, 395}))
      found.elements.emplace_back(holding<geometric_set_select>(element.share()));
  }
  void Move(auto& root) {
    Gather(root);
    // `run_pass` would normalise the axes, as `found` is a set. A pass made here uses the operator
    // as given, just as the headers in `Gather` did.
    pass(op, mode).run(found);
  }

  // `PlainGeometry{op, mode}` fills these by position, so the two stay first and in this order.
  const operator_3d& op;
  transform_mode mode;
  geometric_set found{};
  std::set<const record*> seen{};
};

}  // namespace

// For all kinds but `parametric_surface` the result type is void, and the cast drops the status.
#define RECORD_AS(number, name, short_name)                                                     \
  move_result<name> transform_##name(const operator_3d& op, name& moved, transform_mode mode) { \
    return static_cast<move_result<name>>(MoveDirectly(op, moved, mode));                       \
  }
#include "geom/records/RecordKinds.def"

// Entry points

void transform_entity(const operator_3d& op, select& moved, transform_mode mode) {
  pass whole(with_unit_axes(op), mode);
  // Done before the run, so that the B-spline is what gets moved. If no spline can be made, the
  // surface stays in the select and moves as it is.
  replace_parametric_surface(whole, moved);
  whole.run(moved);
}

int transform_entity_by_kind(const operator_3d* op, int kind, record* moved, transform_mode mode) {
  if (!op || !moved) return dtkErrorNullPointer;
  if (!IsMovedByCode(kind) || !is_of_kind(*moved, kind)) return dtkTypeNotSupported;
  const bool ignoresMode = kind == code::direction || kind == code::fdt;
  run_pass(*op, *moved, ignoresMode ? transform_mode::forward : mode);
  return 0;
}

int transform_entity_by_transfo(const Dtk_transfo& transfo, int kind, record* moved,
                                transform_mode mode) {
  operator_3d op = transfo_to_operator(transfo);
  // The length is taken from a copy, so `axis1` is still unchanged when the loop divides it. All
  // three axes are divided by the length of the first, which keeps their proportions; a zero first
  // axis leaves the operator alone.
  if (const double length = Dtk_dir(op.axis1).Normalize(); length > 0) {
    // With an effective scale of 1 and axes of length 2, the scale becomes 2 and the axes unit
    // vectors.
    op.scale = effective_scale(op) * length;
    for (Dtk_dir* axis : {&op.axis1, &op.axis2, &op.axis3}) *axis /= length;
    // Where the scale also acts on the origin, its growth is taken out again: 10 with length 2
    // becomes 5, and 5 times the new scale is what 10 was times the old.
    if (mode == transform_mode::forward_then_scaled) op.local_origin /= length;
  }
  return transform_entity_by_kind(&op, kind, moved, mode);
}

void scale_entity(double factor, int kind, record* moved) {
  constexpr double kSameScale = 1e-5;
  if (std::abs(1 - factor) < kSameScale) return;
  Dtk_transfo scaling;
  scaling.SetScale(factor);
  transform_entity_by_transfo(scaling, kind, moved);
}

void transform_mesh_by_operator(const operator_3d& op, Dtk_mesh& mesh) {
  Dtk_transfo transfo = operator_to_transfo(op);
  transfo.SetScale(effective_scale(op));
  mesh.Transform(transfo);
}

// Special ways

void transform_trimmed_curve_on_placed_circle(const operator_3d& op, trimmed_curve& moved,
                                              transform_mode mode) {
  const circle* basis = member_as<circle>(moved.basis_curve);
  if (basis && basis->position && !is_identity_placement(*basis->position)) {
    if (const std::optional<operator_3d> rotation = placement_to_rotation(*basis->position)) {
      pass turning(*rotation, mode);
      // Turns only the curve's own fields, not the circle. It has to precede the pass, which then
      // takes the turned points and the circle through `op` together.
      move_fields(turning, moved);
    }
  }
  run_pass(op, moved, mode);
}

void transform_geometric_set_elements(const operator_3d& op, geometric_set& moved,
                                      transform_mode mode) {
  PlainGeometry{op, mode}.Move(moved);
}

void transform_geometric_set_element(const operator_3d& op, geometric_set_select& moved,
                                     transform_mode mode) {
  PlainGeometry{op, mode}.Move(moved);
}

void apply_pending_transformation(geometric_set_replica& replica) {
  // The parent is moved in place below, so without this other holders of the set would see it
  // move.
  detach(replica.parent_set);
  apply_own_operator(replica.transformation, replica.parent_set.get());
}

void transform_cartesian_point_once(const operator_3d& op, cartesian_point& moved,
                                    transform_mode mode) {
  // The count stays in the point, so it is passed over in later calls too, until someone sets the
  // count back to 0.
  if (moved.mark.count != 0) return;
  run_pass(op, moved, mode);
  ++moved.mark.count;
}

void transform_point_entity_once(const operator_3d& op, cartesian_point_with_infos& moved,
                                 transform_mode mode) {
  if (moved.header.use != 0) return;
  run_pass(op, moved, mode);
  ++moved.header.use;
}

void transform_point_select_once(const operator_3d& op, point& moved, transform_mode mode) {
  if (moved.header.use != 0) return;
  transform_header_data(op, moved.header, mode);
  auto* const bare = moved.as<cartesian_point>();
  auto* const headed = moved.as<cartesian_point_with_infos>();
  // The member has a mark of its own. If two selects hold one point, the second call moves the
  // second header but not the point.
  if (bare) transform_cartesian_point_once(op, *bare, mode);
  if (headed) transform_point_entity_once(op, *headed, mode);
  if (bare || headed) ++moved.header.use;
}

// Lists

void transform_select_array(const operator_3d& op, list_of<geometric_set_select>& moved,
                            transform_mode mode) {
  MoveTogether(op, {&moved, 1}, mode);
}

void transform_select_groups_and_points(const operator_3d& op, select_groups& moved,
                                        transform_mode mode) {
  MoveTogether(op, moved.groups, mode);
  // The groups go in as a set and so have their axes normalised; the loose points need the same
  // operator to stay with them. They take `forward` whatever the mode.
  const pass map(with_unit_axes(op), transform_mode::forward);
  map.place(moved.points);
  if (auto& style = moved.header.style) map.grow(style->values[0], style->values[1]);
}

void transform_point_and_vector_lists(const operator_3d& op, std::span<Dtk_pnt> points,
                                      std::span<Dtk_dir> vectors, transform_mode mode) {
  // No pass is involved: the axes are used as given, and a point listed twice is two values, each
  // moved. Vectors take no mode.
  for (Dtk_pnt& p : points) p = transform_point_coordinates(op, p, mode);
  for (Dtk_dir& v : vectors) rotate_record_vector(op, v);
}

}  // namespace records
