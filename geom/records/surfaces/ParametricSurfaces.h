// Parametric surfaces as Bezier patches of common degrees, exactly, and bicubic surfaces through a
// grid of points as records.
#pragma once

#include "geom/records/conversion/GeneralForm.h"
#include "sources/util/surfaces/SurfaceInterpolation.h"

namespace records {

// As a surface's `id2`: each patch's net is to be read with u and v exchanged, if it is square.
inline constexpr int kTransposedPatches = -999;

// With the surface's header, and the knots of its first row and column of patches. Where neighbours
// disagree the later one counts. Null without patches, for uneven rows, and for a degree of 0.
std::shared_ptr<b_spline_surface_with_knots> parametric_surface_to_b_spline_with_knots(
    const parametric_surface& surface);
nurbs_surface_ptr parametric_surface_to_b_spline(const parametric_surface& surface);
inline constexpr auto& parametric_surface_to_b_spline_surface = parametric_surface_to_b_spline;

// Gives a surface without knots those of its patches, for the degrees of the first one.
void parametric_surface_knots(parametric_surface& surface);

// The outer patches go on to cover the box. Nothing is cut off.
void extend_parametric_surface_range(parametric_surface& surface, const Dtk_Domain& box);

// kUnfitGrid for samples that make no surface.
Dtk_Result<std::shared_ptr<parametric_surface>> bicubic_spline_to_parametric_surface(
    const GridSamples& samples, const Dtk_Domain& box);
Dtk_Result<nurbs_surface_ptr> bicubic_spline_to_b_spline_surface(const GridSamples& samples,
                                                                 const Dtk_Domain& box);

}  // namespace records
