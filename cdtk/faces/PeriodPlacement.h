// On a closed or periodic surface a pcurve may lie in any period. These bring the pcurves of a loop
// together, and the loop into one window, by whole periods and only in a direction that wraps. Ends
// beside a seam are put onto it.
#pragma once

#include <optional>

#include "cdtk/topology/CDtkTopo_Face.h"

// So that coedges which meet in space meet in (u, v) too; then the loop as a whole into the
// surface's bounds. With kLeave, a coedge that starts at a pole doesn't move the one before it.
enum class AtPoles { kAlign, kLeave };
void AlignPCurvePeriods(CDtkTopo_Wire& wire, double tolerance, AtPoles atPoles);

// Into the window, whose length is the period: the loop as a whole or, when it is open, closes
// across a seam or is wide, each pcurve. Returns how many moves that took.
int FitIntoPeriod(CDtkTopo_Wire& wire, Along along, const Dtk_Range& window, double tolerance);
// All loops, into the period that begins at `start`; 0 for a direction that doesn't wrap.
int FoldWiresIntoPeriod(CDtkTopo_Face& face, Along along, double start, double tolerance);
// For a direction whose two ends are points: each pcurve of the loops that leave the window.
void FoldPCurvesBetweenPoles(CDtkTopo_Face& face, Along along, const Dtk_Range& window,
                             double tolerance);

// Ends of pcurves that lie almost at 0 or a period move exactly there; to 0 also in a direction that
// has no period. For a face, only on a surface with a seam.
void SnapPCurvesToPeriodBounds(CDtkTopo_Wire& wire, const Dtk_2ddir& periods, double tolerance);
void SnapPCurvesToPeriodBounds(CDtkTopo_Face& face, double tolerance);
// One point. None when it stays, as it does where its place in space would move by `reach`.
std::optional<Dtk_2dpnt> SnapToPeriodBounds(const Dtk_2dpnt& uv, const CDtk3d_Surf* surface,
                                            const Dtk_2ddir& periods, double tolerance,
                                            double reach);
