// Bicubic NURBS surfaces through a grid of points, with the grid's parameters as knots.
#pragma once

#include "numeric/BicubicPatches.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

inline constexpr int kUnfitGrid = -1;  // the samples make no surface

// Derivatives and twists are given for all nodes or not at all, and no line is periodic.
Dtk_Result<Dtk_NurbsSurfacePtr> interpolate_nurbs_surface(const GridSamples& samples,
                                                          Dtk_TypeId kind);

// For any samples. Where the box reaches beyond them, the outer patches go on to its sides. A
// periodic direction is marked as closed, unless the surface's ends don't meet there.
Dtk_Result<Dtk_NurbsSurfacePtr> bicubic_spline_to_nurbs_surface(const GridSamples& samples,
                                                                const Dtk_Domain& box);
