// Moves of surfaces, and of what is given in their parameters.
#include <algorithm>
#include <numbers>

#include "geom/records/RecordMembers.h"
#include "geom/records/RecordsByKind.h"
#include "geom/records/motion/Pass.h"
#include "geom/records/surfaces/ParametricSurfaces.h"
#include "geom/records/surfaces/SurfaceEdits.h"

namespace records {

namespace {

// Parameters

// For a surface that has been moved. Frames stay right-handed, so a mirror turns their Y round.
parameter_change ChangeOf(const pass& p, const record* surface) {
  // Also the end of the recursion below: a record with no basis and no member, such as a B-spline,
  // keeps its parameters.
  if (!surface) return {};
  const parameter_change::linear length{p.growth(), 0};
  // Turning Y round sends the angle t to -t, written as 2 pi - t so that 0 to 2 pi stays in that
  // range: pi/2 becomes 3 pi/2.
  const auto angle =
      p.mirrors() ? parameter_change::linear{-1, 2 * std::numbers::pi} : parameter_change::linear{};
  switch (surface->kind()) {
    case code::plane:
      // With growth 2 and a mirror, the parameters (3, 4) become (6, -8).
      return {length, {p.mirrors() ? -p.growth() : p.growth(), 0}};
    case code::cylindrical_surface:
    case code::conical_surface:
      return {angle, length};
    case code::spherical_surface:
    case code::toroidal_surface:
      // Only the angle about the axis runs through Y; the other one keeps its values.
      return {.u = angle};
    case code::surface_of_revolution:
      return {.v = angle};
    case code::rectangular_trimmed_surface:
      return ChangeOf(p, as<rectangular_trimmed_surface>(surface)->basis_surface.get());
    case code::curve_bounded_surface:
      return ChangeOf(p, as<curve_bounded_surface>(surface)->basis_surface.get());
    case code::offset_surface:
      return ChangeOf(p, as<offset_surface>(surface)->basis_surface.get());
    case code::super_surface:
      return ChangeOf(p, as<super_surface>(surface)->surface.get());
    // The caller's map goes into the replica's operator and leaves the parent's parameters alone,
    // so only the change by the former operator counts. It is noted in `move_whole`, which must
    // have run before this is asked.
    case code::surface_replica: {
      const auto noted = p.changes_of_replicas.find(surface);
      return noted == p.changes_of_replicas.end() ? parameter_change{} : noted->second;
    }
    default:
      const auto* holder = as<select>(surface);
      return ChangeOf(p, holder ? holder->member() : nullptr);
  }
}

// The two keep their order.
void Follow(const parameter_change::linear& change, double& start, double& end) {
  start = change(start);
  end = change(end);
  // A mirrored angle turns 0 and pi/2 into 2 pi and 3 pi/2; swapped, the range is 3 pi/2 to 2 pi.
  if (change.factor < 0) std::swap(start, end);
}

// A curve that has no image is dropped: at its old place it would be wrong.
void Follow(const parameter_change& change, representation_item& item) {
  const auto apply = [&](curve_entity& curve) {
    // The unit square and its image only describe the linear map, they don't limit the curve. For
    // a mirrored angle, 0 and 1 go to 2 pi and 2 pi - 1.
    const int status = reparametrize_parameter_curve(
        curve, {0, 1, 0, 1}, {change.u(0), change.u(1), change.v(0), change.v(1)});
    if (status != 0) curve.set(nullptr);
  };
  if (auto* curve = item.as<curve_entity>()) {
    apply(*curve);
  } else if (accepts(record_type::curve_entity, item.member_kind())) {
    // The item holds the curve itself, without a `curve_entity` between. It is wrapped for
    // `apply`, which may put another curve in its place or none, and the outcome goes back into
    // the item. The item lets go meanwhile, so that it doesn't count as another holder.
    curve_entity wrapped;
    wrapped.set(item.share());
    item.set(nullptr);
    apply(wrapped);
    item.set(wrapped.share());
  }
}

// Parametric surfaces

constexpr size_t kCubicOrder = 4;
constexpr double kCrease = 1e-6;  // between two patches' values at a node, as a part of their size

// `AtCorner` reads four by four coefficients of each coordinate without looking at the sizes, so
// this has to hold first.
bool IsBicubic(const parametric_patch& patch) {
  return std::ranges::all_of(std::array{&patch.x, &patch.y, &patch.z}, [](const auto* grid) {
    return grid->size() == kCubicOrder &&
           std::ranges::all_of(*grid, [](const auto& row) { return row.size() == kCubicOrder; });
  });
}

// The point, and its derivatives by v, by u and by both.
using NodeData = std::array<Dtk_dir, 4>;

// Parameters count from the patch's own start. At the near corner t is 0 and only the lowest
// coefficients remain: [0][0] is the point and [1][0] the derivative by u. At the far end of a
// length of 2 the powers are 1, 2, 4, 8 and their derivatives 0, 1, 4, 12.
NodeData AtCorner(const parametric_patch& patch, bool isFarInU, bool isFarInV) {
  const auto powers = [](double t) {
    return std::array<std::array<double, kCubicOrder>, 2>{
        {{1, t, t * t, t * t * t}, {0, 1, 2 * t, 3 * t * t}}};
  };
  const auto u = powers(isFarInU ? patch.u_end - patch.u_start : 0);
  const auto v = powers(isFarInV ? patch.v_end - patch.v_start : 0);
  NodeData data{};
  for (size_t k = 0; k < data.size(); ++k)
    for (size_t r = 0; r < kCubicOrder; ++r)
      for (size_t s = 0; s < kCubicOrder; ++s)
        data[k] += u[k / 2][r] * v[k % 2][s] * Dtk_dir(patch.x[r][s], patch.y[r][s], patch.z[r][s]);
  return data;
}

bool Agree(const NodeData& a, const NodeData& b) {
  return std::ranges::equal(a, b, [](const Dtk_dir& first, const Dtk_dir& second) {
    // Values shorter than 1 are compared with 1e-6 as it stands; at a length of 1000 the tolerance
    // is 1e-3.
    return first.IsEqual(second, kCrease * std::max(1.0, first.Norm()));
  });
}

// The two ends of a common edge suffice. Along it both the points and the derivatives across it
// are cubics, and each cubic is fixed by its value and slope at both ends, which are the four
// entries of `NodeData`.
bool MeetsItsSuccessors(const grid_of<parametric_patch>& patches, size_t i, size_t j) {
  const parametric_patch& patch = patches[i][j];
  for (const bool side : {false, true}) {
    if (i + 1 < patches.size() &&
        !Agree(AtCorner(patch, true, side), AtCorner(patches[i + 1][j], false, side)))
      return false;
    if (j + 1 < patches[i].size() &&
        !Agree(AtCorner(patch, side, true), AtCorner(patches[i][j + 1], side, false)))
      return false;
  }
  return true;
}

}  // namespace

bool is_smooth_and_bicubic(const parametric_surface& r) {
  if (r.patches.empty() || r.patches[0].empty()) return false;
  // Equal row lengths are needed before the next loop, which looks up the neighbour at [i + 1][j]
  // by the length of row i.
  for (const auto& row : r.patches)
    if (row.size() != r.patches[0].size() || !std::ranges::all_of(row, IsBicubic)) return false;
  for (size_t i = 0; i < r.patches.size(); ++i)
    for (size_t j = 0; j < r.patches[i].size(); ++j)
      if (!MeetsItsSuccessors(r.patches, i, j)) return false;
  return true;
}

void replace_parametric_surface(const pass& p, select& holder) {
  const auto* surface = holder.as<parametric_surface>();
  // A surface already met has been moved. A spline made from it would be new to the pass and would
  // move a second time.
  if (!surface || p.has_met(holder.held().holder())) return;
  if (auto spline = parametric_surface_to_b_spline_with_knots(*surface))
    holder.set(std::move(spline));
}

void move_whole(pass& p, surface_entity& r) {
  // Smooth bicubic surfaces stay parametric here, whereas the replacement itself makes no such
  // distinction. It comes before the members are moved, so that the spline is moved in their
  // stead.
  if (const auto* surface = r.as<parametric_surface>(); surface && !is_smooth_and_bicubic(*surface))
    replace_parametric_surface(p, r);
  p.move_members(r);
}

void move_fields(pass& p, parametric_patch& r) {
  const size_t rows = std::max({r.x.size(), r.y.size(), r.z.size()});
  // A rotation mixes x, y and z, so the three need the same number of rows.
  for (grid_of<double>* coordinate : {&r.x, &r.y, &r.z}) coordinate->resize(rows);
  // Row i belongs to the i-th power of u. Only row 0 contains the constant coefficient, which is
  // shifted like a point; the others are directions.
  for (size_t i = 0; i < rows; ++i) p.map_coefficients(r.x[i], r.y[i], r.z[i], i == 0);
}

void move_fields(pass& p, parametric_surface& r) {
  for (auto& row : r.patches)
    for (parametric_patch& patch : row) move_fields(p, patch);
  if (is_smooth_and_bicubic(r)) parametric_surface_knots(r);
}

void move_fields(pass& p, plane& r) { p.grow(r.lengths[0], r.lengths[1]); }
// Growth is the size of the scale, so a scale of -2 turns a radius of 5 into 10, not -10.
void move_fields(pass& p, cylindrical_surface& r) { p.grow(r.radius); }
void move_fields(pass& p, conical_surface& r) { p.grow(r.radius); }
void move_fields(pass& p, spherical_surface& r) { p.grow(r.radius); }
void move_fields(pass& p, toroidal_surface& r) { p.grow(r.major_radius, r.minor_radius); }
void move_fields(pass& p, surface_of_linear_extrusion& r) { p.turn(r.extrusion_axis); }

void move_fields(pass& p, b_spline_surface_block& r) {
  // Weights and knots stay: moving the control points moves the whole surface, rational or not.
  for (std::vector<Dtk_pnt>& row : r.control_points_list) p.place(row);
}

// Surfaces that rest on others

void move_fields(pass& p, rectangular_trimmed_surface& r) {
  // The basis is a member and has been moved by now, so a replica there has already noted its
  // change.
  const parameter_change change = ChangeOf(p, &r);
  Follow(change.u, r.u1, r.u2);
  Follow(change.v, r.v1, r.v2);
}

void move_whole(pass& p, curve_bounded_surface& r) {
  p.move(r.basis_surface);
  // The basis goes first, since the boundaries ask for its change. The former value is put back
  // because a boundary may be moved while another bounded surface is under way.
  const surface_entity* const outer = std::exchange(p.bounded, r.basis_surface.get());
  for (const owned<boundary_curve>& boundary : r.boundaries) p.move(boundary);
  p.bounded = outer;
}

void move_fields(pass& p, offset_surface& r) {
  p.grow(r.distance);
  p.turn(r.ref_direction);
  // A mirror turns the normal over against the moved shape, and so does reversing one parameter;
  // the two together cancel. A mirrored cylinder reverses u and keeps the sign, while a mirrored
  // B-spline keeps its parameters, so a distance of 2 becomes -2.
  if (p.mirrors() != ChangeOf(p, &r).turns_normal()) r.distance = -r.distance;
}

void move_whole(pass& p, surface_replica& r) {
  if (r.parent_surface && r.transformation) {
    pass own(*r.transformation, transform_mode::forward);
    own.run(*r.parent_surface);
    // Noted while the former operator is still at hand, for trims and parameter curves on this
    // replica that are moved later in the pass.
    p.changes_of_replicas[&r] = ChangeOf(own, r.parent_surface.get());
  }
  // A new operator is made instead of changing the old one, which others may hold. Starting from
  // the identity, it contains the caller's map alone.
  r.transformation = std::make_shared<operator_3d>(p.after(transfo_to_operator({})));
}

// What is given in parameters

void move_fields(pass& p, point_on_surface& r) {
  const parameter_change change = ChangeOf(p, r.basis_surface.get());
  r.point_parameter_u = change.u(r.point_parameter_u);
  r.point_parameter_v = change.v(r.point_parameter_v);
}

void move_fields(pass& p, pcurve_fields& r) {
  const parameter_change change = ChangeOf(p, r.basis_surface ? r.basis_surface.get() : p.bounded);
  if (!r.reference_to_curve || change == parameter_change{}) return;
  // The same parameter curve may serve another surface whose parameters change otherwise, so the
  // curve and its items are made this one's own before they are changed.
  detach(r.reference_to_curve);
  for (owned<representation_item>& item : r.reference_to_curve->items) {
    detach(item);
    if (item) Follow(change, *item);
  }
}

void move_fields(pass& p, evaluated_degenerate_pcurve& r) {
  move_fields(p, static_cast<pcurve_fields&>(r));
  // Unlike the curve, this point lies in space and takes the map itself.
  p.place(r.equivalent_point);
}

}  // namespace records
