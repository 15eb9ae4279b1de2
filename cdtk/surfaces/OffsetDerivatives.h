// From a carrier's point and derivatives to those of the surface that runs beside it at a distance.
// The formulas are exact however short the derivatives are. Orders are 0 to 2.
#pragma once

#include <optional>

#include "cdtk/surfaces/SurfaceValues.h"

// The unit normal and its derivatives up to the order; `carrier` is filled one order further. None
// where Du x Dv is shorter than `shortest`, or zero.
std::optional<CDtk3d_SurfNormals> UnitNormalDerivatives(const CDtk3d_SurfPoint& carrier, int order,
                                                        double shortest = cdtk::kTolerance);

// Moves the point and its derivatives up to the order. Higher ones stay the carrier's.
void ApplyOffset(CDtk3d_SurfPoint& at, const CDtk3d_SurfNormals& normals, double distance,
                 int order);

// Both steps. False, and nothing changed, without a normal.
bool OffsetDerivatives(CDtk3d_SurfPoint& at, double distance, int order,
                       double shortest = cdtk::kTolerance);
