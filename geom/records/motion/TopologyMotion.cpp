// Moves of sets, meshes, pipes and topology. Most of these consist of members only.
#include <algorithm>

#include "geom/records/motion/Pass.h"

namespace records {

namespace {

// In an fdt a replica takes the map into its operator, and its parent stays.
void TakeMapIn(pass& p, geometric_set_replica& r) {
  const std::optional<operator_3d> own =
      r.transformation ? as_operator_3d(*r.transformation) : std::nullopt;
  r.transformation = holding<cartesian_transformation_operator>(
      std::make_shared<operator_3d>(own ? p.after(*own) : p.op()));
}

void TakeMapIn(pass& p, drawing_replica& r) {
  r.transformation =
      std::make_shared<operator_3d>(r.transformation ? p.after(*r.transformation) : p.op());
}

template <class Replica>
bool TakesMapIn(pass& p, geometric_set_select& element) {
  Replica* const replica = element.as<Replica>();
  if (replica && p.meets_first(element.held().holder())) TakeMapIn(p, *replica);
  return replica != nullptr;
}

}  // namespace

void move_whole(pass& p, geometric_set_select& r) {
  replace_parametric_surface(p, r);
  p.move_members(r);
}

void move_whole(pass& p, geometric_set_replica& r) {
  apply_own_operator(r.transformation, r.parent_set.get());
  p.move_members(r);
}

void move_whole(pass& p, fdt& r) {
  for (owned<geometric_set_select>& element : r.geometric_sets) {
    if (!element || !p.meets_first(element.holder())) continue;
    if (TakesMapIn<geometric_set_replica>(p, *element) || TakesMapIn<drawing_replica>(p, *element))
      continue;
    p.move_header(*element);
    move_whole(p, *element);
  }
}

// A mirror keeps the outside outside.
void move_fields(pass& p, polyhedral_mesh& r) {
  p.place(r.coordinates);
  if (!p.mirrors()) return;
  for (polyhedral_face& side : r.faces)
    for (std::vector<int>& corners : side.loops) std::ranges::reverse(corners);
}

void move_fields(pass& p, piping_entity& r) {
  for (piping_end& end : r.ends) {
    p.place(end.location);
    for (Dtk_dir& d : end.directions) p.turn(d);
    for (double& length : end.lengths) p.grow(length);
  }
  p.place(r.centre);
  p.grow(r.length);
}

void move_fields(pass& p, vertex& r) { p.place(r.vertex_geometry); }
void move_fields(pass& p, poly_loop& r) { p.place(r.polygon); }

// Its parent may be a constructive solid, which can't be moved.
void move_whole(pass& p, solid_replica& r) {
  const operator_3d own = r.transformation ? *r.transformation : transfo_to_operator({});
  r.transformation = std::make_shared<operator_3d>(p.after(own));
}

}  // namespace records
