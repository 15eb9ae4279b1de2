// The analytic shape that a few curves of a surface suggest. The rest of the surface may be
// anywhere: RecognizeSurface.cpp looks at that.
#pragma once

#include <optional>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/surfaces/RecognizeSurface.h"

namespace cdtk {

std::optional<CDtk3d_Axis3> SuggestedPlane(const CDtk3d_Surf& surface, double tolerance);
std::optional<CDtk3d_Recognized> SuggestedCylinder(const CDtk3d_Surf& surface, double tolerance);
std::optional<CDtk3d_Recognized> SuggestedCone(const CDtk3d_Surf& surface, double tolerance);
std::optional<CDtk3d_Recognized> SuggestedSphereOrTorus(const CDtk3d_Surf& surface,
                                                        double tolerance);

}  // namespace cdtk
