#include "sources/util/surfaces/SurfaceInterpolation.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kLargestSeamGap = 1e-6;  // in each coordinate

Dtk_Result<Dtk_NurbsSurfacePtr> SurfaceOf(const PatchGrid& grid, Dtk_TypeId kind) {
  const BSplineSurface spline = ToBSplineSurface(grid);
  if (!std::ranges::all_of(spline.points, [](double x) { return std::isfinite(x); }))
    return {kUnfitGrid};
  const Dtk_NurbsSurfacePtr surface = Dtk_NurbsSurface::Create(spline, kind);
  return {surface ? dtkNoError : kUnfitGrid, surface};
}

// Whether the first and the last point of each grid line are one.
bool EndsMeet(const Dtk_NurbsSurface& surface, Along along) {
  const size_t last = surface.GetNumPoints(along) - 1;
  for (size_t line = 0; line < surface.GetNumPoints(Across(along)); line += 3) {
    const auto point = [&](size_t k) {
      return along == Along::kU ? surface.GetPoint(k, line) : surface.GetPoint(line, k);
    };
    if (!point(0).IsEqual(point(last), kLargestSeamGap)) return false;
  }
  return true;
}

}  // namespace

Dtk_Result<Dtk_NurbsSurfacePtr> interpolate_nurbs_surface(const GridSamples& samples,
                                                          Dtk_TypeId kind) {
  for (const auto list : {samples.uDerivatives, samples.vDerivatives, samples.twists})
    if (!list.empty() && list.size() < samples.points.size()) return {kUnfitGrid};
  GridSamples open = samples;
  open.uPeriodic = open.vPeriodic = false;
  const std::optional<PatchGrid> grid = bicubic_spline_patches(open);
  if (!grid) return {kUnfitGrid};
  return SurfaceOf(*grid, kind);
}

Dtk_Result<Dtk_NurbsSurfacePtr> bicubic_spline_to_nurbs_surface(const GridSamples& samples,
                                                                const Dtk_Domain& box) {
  std::optional<PatchGrid> grid = bicubic_spline_patches(samples);
  if (!grid) return {kUnfitGrid};
  for (const Along along : kBothDirections) {
    const Dtk_Range range = RangeOf(box, along);
    if (box.IsSet()) extend_patch_grid_range(*grid, along, range.start, range.end);
  }
  const Dtk_Result<Dtk_NurbsSurfacePtr> surface = SurfaceOf(*grid, DTK_TYPE_NURBS_SURFACE);
  for (const Along along : kBothDirections) {
    const bool isPeriodic = along == Along::kU ? samples.uPeriodic : samples.vPeriodic;
    if (surface && isPeriodic && EndsMeet(*surface.value, along))
      surface.value->SetClosed(along, true);
  }
  return surface;
}
