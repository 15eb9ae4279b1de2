#include "geom/records/surfaces/ParametricSurfaces.h"

#include <algorithm>

#include "geom/records/conversion/Polynomials.h"

namespace records {
namespace {

bool HasEvenRows(const parametric_surface& surface) {
  const grid_of<parametric_patch>& patches = surface.patches;
  return !patches.empty() && std::ranges::all_of(patches, [&](const auto& row) {
    return !row.empty() && row.size() == patches[0].size();
  });
}

struct Degrees {
  int u = 0, v = 0;

  void Cover(const parametric_patch& patch) {
    for (const matrix* grid : {&patch.x, &patch.y, &patch.z}) {
      u = std::max(u, static_cast<int>(grid->size()) - 1);
      for (const auto& row : *grid) v = std::max(v, static_cast<int>(row.size()) - 1);
    }
  }
};

surface_knots KnotsOf(const grid_of<parametric_patch>& patches, const Degrees& degrees) {
  std::vector<double> uBreaks, vBreaks;
  for (const auto& row : patches) uBreaks.push_back(row[0].u_start);
  for (const parametric_patch& patch : patches[0]) vBreaks.push_back(patch.v_start);
  uBreaks.push_back(patches.back()[0].u_end);
  vBreaks.push_back(patches[0].back().v_end);
  const DistinctKnots u = bezier_knots(uBreaks, degrees.u), v = bezier_knots(vBreaks, degrees.v);
  return {u.multiplicities, v.multiplicities, u.values, v.values};
}

void MoveStart(parametric_patch& patch, Along along, double start) {
  double& own = along == Along::kU ? patch.u_start : patch.v_start;
  for (matrix* grid : {&patch.x, &patch.y, &patch.z}) {
    if (along == Along::kU) *grid = transpose_matrix(*grid);
    for (auto& row : *grid) shift_polynomial(row, start - own);
    if (along == Along::kU) *grid = transpose_matrix(*grid);
  }
  own = start;
}

parametric_patch PatchOf(const PatchGrid& grid, size_t i, size_t j) {
  parametric_patch patch;
  size_t axis = 0;
  for (matrix* coefficients : {&patch.x, &patch.y, &patch.z})
    for (const Cubic& row : grid.patches[i * (grid.vValues.size() - 1) + j][axis++])
      coefficients->emplace_back(row.begin(), row.end());
  patch.u_start = grid.uValues[i];
  patch.u_end = grid.uValues[i + 1];
  patch.v_start = grid.vValues[j];
  patch.v_end = grid.vValues[j + 1];
  return patch;
}

}  // namespace

std::shared_ptr<b_spline_surface_with_knots> parametric_surface_to_b_spline_with_knots(
    const parametric_surface& surface) {
  if (!HasEvenRows(surface)) return nullptr;
  const grid_of<parametric_patch>& patches = surface.patches;
  Degrees degrees;
  for (const auto& row : patches)
    for (const parametric_patch& patch : row) degrees.Cover(patch);
  if (degrees.u < 1 || degrees.v < 1) return nullptr;

  auto made = with_header(std::make_shared<b_spline_surface_with_knots>(), surface.header);
  made->u_degree = degrees.u;
  made->v_degree = degrees.v;
  static_cast<surface_knots&>(*made) = KnotsOf(patches, degrees);
  const size_t p = static_cast<size_t>(degrees.u), q = static_cast<size_t>(degrees.v);
  const bool isTransposed = surface.header.id2 == kTransposedPatches && p == q;
  made->control_points_list.assign(patches.size() * p + 1,
                                   std::vector<Dtk_pnt>(patches[0].size() * q + 1));
  for (size_t i = 0; i < patches.size(); ++i)
    for (size_t j = 0; j < patches[i].size(); ++j) {
      const grid_of<Dtk_pnt> net = polynomial_patch_to_bezier(patches[i][j], degrees.u, degrees.v);
      for (size_t r = 0; r <= p; ++r)
        for (size_t c = 0; c <= q; ++c)
          made->control_points_list[i * p + r][j * q + c] = isTransposed ? net[c][r] : net[r][c];
    }
  return b_spline_surface_with_knots_to_b_spline(*made) ? made : nullptr;
}

nurbs_surface_ptr parametric_surface_to_b_spline(const parametric_surface& surface) {
  const auto pieces = parametric_surface_to_b_spline_with_knots(surface);
  return pieces ? b_spline_surface_with_knots_to_b_spline(*pieces) : nullptr;
}

void parametric_surface_knots(parametric_surface& surface) {
  if (!surface.u_multiplicities.empty() || !HasEvenRows(surface)) return;
  Degrees degrees;
  degrees.Cover(surface.patches[0][0]);
  static_cast<surface_knots&>(surface) = KnotsOf(surface.patches, degrees);
}

void extend_parametric_surface_range(parametric_surface& surface, const Dtk_Domain& box) {
  if (!HasEvenRows(surface) || !box.IsSet()) return;
  grid_of<parametric_patch>& patches = surface.patches;
  if (box.uMin < surface.u_start) {
    for (parametric_patch& patch : patches.front()) MoveStart(patch, Along::kU, box.uMin);
    surface.u_start = box.uMin;
  }
  if (box.vMin < surface.v_start) {
    for (auto& row : patches) MoveStart(row.front(), Along::kV, box.vMin);
    surface.v_start = box.vMin;
  }
  if (box.uMax > surface.u_end)
    for (parametric_patch& patch : patches.back()) surface.u_end = patch.u_end = box.uMax;
  if (box.vMax > surface.v_end)
    for (auto& row : patches) surface.v_end = row.back().v_end = box.vMax;
  surface.u_multiplicities.clear();
  parametric_surface_knots(surface);
}

Dtk_Result<std::shared_ptr<parametric_surface>> bicubic_spline_to_parametric_surface(
    const GridSamples& samples, const Dtk_Domain& box) {
  const std::optional<PatchGrid> grid = bicubic_spline_patches(samples);
  if (!grid) return {kUnfitGrid};
  auto made = std::make_shared<parametric_surface>();
  made->patches.resize(grid->uValues.size() - 1);
  for (size_t i = 0; i < made->patches.size(); ++i)
    for (size_t j = 0; j + 1 < grid->vValues.size(); ++j)
      made->patches[i].push_back(PatchOf(*grid, i, j));
  made->u_start = grid->uValues.front();
  made->u_end = grid->uValues.back();
  made->v_start = grid->vValues.front();
  made->v_end = grid->vValues.back();
  parametric_surface_knots(*made);
  extend_parametric_surface_range(*made, box);
  return {dtkNoError, made};
}

Dtk_Result<nurbs_surface_ptr> bicubic_spline_to_b_spline_surface(const GridSamples& samples,
                                                                 const Dtk_Domain& box) {
  const auto patches = bicubic_spline_to_parametric_surface(samples, box);
  const nurbs_surface_ptr form = patches ? parametric_surface_to_b_spline(**patches) : nullptr;
  return {form ? dtkNoError : kUnfitGrid, form};
}

}  // namespace records
