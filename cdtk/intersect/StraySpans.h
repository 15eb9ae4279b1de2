// Pcurves are smooth curves through the (u, v) of common points. Where these turn fast, as beside a
// pole, or lie unevenly, a pcurve may leave the branch between two of them.
#pragma once

#include <span>
#include <vector>

#include "cdtk/surfaces/CDtk3d_Surf.h"

// For each two neighbouring points, whether the image of a pcurve strays from their chord by more
// than the tolerance. The (u, v) may jump at seams. A surface that is null has no pcurve.
std::vector<bool> CDtkIntSf_StraySpans(const std::array<const CDtk3d_Surf*, 2>& surfaces,
                                       std::span<const CDtk3d_ParamPair> uvs,
                                       std::span<const Dtk_pnt> points, double tolerance);
