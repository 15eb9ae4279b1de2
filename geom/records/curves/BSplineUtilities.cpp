/*
 * Recognizes straight B-splines and surfaces of revolution beneath their wrappers, and builds
 * B-spline records from other records. The conversions to explicit knots share one path:
 * spline_of_curve or spline_of_surface works out the numeric spline, store_spline writes it to a
 * new record, and header and flags come from the source. Only the transposition changes its
 * argument in place. A null or false result means that the input didn't fit.
 */
#include "geom/records/curves/BSplineUtilities.h"

#include <algorithm>

#include "geom/records/BSplineData.h"
#include "geom/records/RecordBuilders.h"

namespace records {

namespace {

// Serves the three public surface conversions, which differ only in the type they accept. The
// block is dereferenced unchecked, so this relies on spline_of_surface failing for anything but a
// B-spline surface.
std::shared_ptr<b_spline_surface_with_knots> WithKnots(const entity& source) {
  const std::optional<BSplineSurface> spline = spline_of_surface(source);
  if (!spline) return nullptr;
  const auto& data = *as<b_spline_surface_block>(&source);
  auto made = new_b_spline_surface_with_knots();
  made->header = source.header;
  made->u_closed = data.u_closed;
  made->v_closed = data.v_closed;
  made->self_intersect = data.self_intersect;
  store_spline(*spline, *made);
  return made;
}

template <class T>
bool IsRectangular(const grid_of<T>& grid) {
  return std::ranges::all_of(grid, [&](const auto& row) { return row.size() == grid[0].size(); });
}

// Needs a rectangular grid: the first row sets the number of columns, and a longer row would write
// past them. 2 rows of 3 become 3 rows of 2.
template <class T>
void Transpose(grid_of<T>& grid) {
  grid_of<T> columns(grid.empty() ? 0 : grid[0].size());
  for (const std::vector<T>& row : grid)
    for (size_t j = 0; j < row.size(); ++j) columns[j].push_back(row[j]);
  grid = std::move(columns);
}

using Coordinate = double Dtk_pnt::*;

// The coordinate that is to follow from the plane's equation.
Coordinate DependentCoordinate(const Dtk_dir& normal, const Dtk_dir& span) {
  constexpr double kSignificant = 1e-6;
  const bool hasX = std::abs(normal.x) > kSignificant, hasY = std::abs(normal.y) > kSignificant,
             hasZ = std::abs(normal.z) > kSignificant;
  // The coordinate with the smallest extent is preferred, which leaves the larger two to span the
  // patch. The normal must have a part along it, because the caller divides by that part. With
  // normal (0, 0.6, 0.8) and span (10, 2, 5), x is ruled out and y is the smallest, so the result
  // is y.
  if (hasX && ((span.y > span.x && span.z > span.x) || !hasZ)) return &Dtk_pnt::x;
  if (hasZ && (!hasY || !(span.x > span.y && span.z > span.y))) return &Dtk_pnt::z;
  return hasY ? &Dtk_pnt::y : nullptr;
}

}  // namespace

std::shared_ptr<line> b_spline_as_line(const b_spline_curve_block& curve) {
  constexpr double kSameDirection = 1e-8;
  const std::vector<Dtk_pnt>& points = curve.control_points_list;
  if (points.size() < 2) return nullptr;
  const Dtk_dir first = (points[1] - points[0]).GetNormalized();
  for (size_t i = 1; i < points.size(); ++i) {
    // Equal neighbours give a leg without direction, and the answer is null. The first leg is
    // compared with itself so that this test covers it too. A leg that turns back fails the
    // comparison.
    Dtk_dir leg = points[i] - points[i - 1];
    if (!leg.TryNormalize() || !leg.IsEqual(first, kSameDirection)) return nullptr;
  }
  return new_line_from_coordinates(points.front(), points.back());
}

std::shared_ptr<line> curve_as_line(const curve_entity& curve) {
  if (const auto* trimmed = curve.as<trimmed_curve>())
    return trimmed->basis_curve ? curve_as_line(*trimmed->basis_curve) : nullptr;
  const auto* spline = curve.as<rational_b_spline_curve_with_knots>();
  return spline ? b_spline_as_line(*spline) : nullptr;
}

bool surface_has_revolution_basis(const surface_entity& surface) {
  const surface_entity* basis = nullptr;
  if (const auto* trimmed = surface.as<rectangular_trimmed_surface>())
    basis = trimmed->basis_surface.get();
  if (const auto* offset = surface.as<offset_surface>()) basis = offset->basis_surface.get();
  if (const auto* chain = surface.as<super_surface>()) basis = chain->surface.get();
  return basis ? surface_has_revolution_basis(*basis)
               : surface.member_kind() == code::surface_of_revolution;
}

std::shared_ptr<b_spline_curve_with_knots> quasi_uniform_curve_to_b_spline_with_knots(
    const quasi_uniform_curve& source) {
  const std::optional<BSpline> spline = spline_of_curve(source);
  if (!spline) return nullptr;
  auto made = new_b_spline_curve_with_knots();
  made->header = source.header;
  made->closed_curve = source.closed_curve;
  made->self_intersect = source.self_intersect;
  store_spline(*spline, *made);
  return made;
}

std::shared_ptr<b_spline_surface_with_knots> bezier_surface_to_b_spline_with_knots(
    const bezier_surface& source) {
  return WithKnots(source);
}

std::shared_ptr<b_spline_surface_with_knots> quasi_uniform_surface_to_b_spline_with_knots(
    const quasi_uniform_surface& source) {
  return WithKnots(source);
}

std::shared_ptr<b_spline_surface_with_knots> uniform_surface_to_b_spline_with_knots(
    const uniform_surface& source) {
  return WithKnots(source);
}

bool transpose_b_spline_surface(rational_b_spline_surface_with_knots& surface) {
  // Both grids are tested before either changes, so a refusal leaves the surface whole. Point
  // [i][j] moves to [j][i] with its weight; degrees, knots and multiplicities must follow, or
  // their counts would no longer fit the grid.
  if (!IsRectangular(surface.control_points_list) || !IsRectangular(surface.weights)) return false;
  Transpose(surface.control_points_list);
  Transpose(surface.weights);
  std::swap(surface.u_degree, surface.v_degree);
  std::swap(surface.u_closed, surface.v_closed);
  std::swap(surface.u_multiplicities, surface.v_multiplicities);
  std::swap(surface.u_knots, surface.v_knots);
  return true;
}

std::shared_ptr<rational_b_spline_surface_with_knots> plane_to_b_spline_patch(const plane& source,
                                                                              const Dtk_pnt& low,
                                                                              const Dtk_pnt& high) {
  constexpr double kMargin = 20;
  if (!source.position) return nullptr;
  const Dtk_dir& normal = source.position->axis;
  const Dtk_dir beyond = (high - low) + Dtk_dir(kMargin, kMargin, kMargin);
  const Dtk_pnt a = low - beyond, b = high + beyond;
  const Coordinate dependent = DependentCoordinate(normal, b - a);
  if (!dependent) return nullptr;

  grid_of<Dtk_pnt> corners = {{a, {a.x, b.y, b.z}}, {{b.x, a.y, a.z}, b}};
  // With x dependent, the corners above would coincide in pairs, since y and z are both low or
  // both high in them. These take the four combinations of y and z instead.
  if (dependent == &Dtk_pnt::x) corners = {{{a.x, b.y, a.z}, a}, {b, {a.x, a.y, b.z}}};
  // Moves each corner along the dependent coordinate onto the plane and keeps the other two. With
  // normal (0, 0, 1) and a location at z = 5, a corner at z = -30 gets 35 added.
  for (std::vector<Dtk_pnt>& row : corners)
    for (Dtk_pnt& corner : row)
      corner.*dependent +=
          normal.DotProduct(source.position->location - corner) / normal.*dependent;

  auto patch = new_b_spline_surface();
  patch->u_degree = patch->v_degree = 1;
  patch->control_points_list = std::move(corners);
  patch->u_closed = 0;
  patch->u_knots = patch->v_knots = {0, 1};
  patch->u_multiplicities = patch->v_multiplicities = {2, 2};
  patch->weights = {{1, 1}, {1, 1}};
  return patch;
}

}  // namespace records
