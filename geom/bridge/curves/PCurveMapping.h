// Pcurves between the (u, v) of a converted surface and those of its source. A curve that can't be
// stretched unequally becomes a NURBS curve first, without offset; null when that fails.
#pragma once

#include <memory>

#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/surfaces/CDtk_ParamMapping.h"

std::unique_ptr<CDtk2d_Curve> MapPCurveFromSource(std::unique_ptr<CDtk2d_Curve> curve,
                                                  const CDtk_ParamMapping& mapping);
std::unique_ptr<CDtk2d_Curve> MapPCurveToSource(std::unique_ptr<CDtk2d_Curve> curve,
                                                const CDtk_ParamMapping& mapping);

// The tolerance of the samples by which an offset is taken into the poles.
inline constexpr double kOffsetSampling = 1e-4;
