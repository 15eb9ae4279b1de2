// The analytic surfaces of the model, taken into the geometry library with their mappings. See
// CDtk_SurfFromDtkSurface.h.
#pragma once

#include <memory>

#include "cdtk/surfaces/CDtk3d_Surf.h"

class Dtk_ConicalSurface;
class Dtk_CylindricalSurface;
class Dtk_PlaneSurface;
class Dtk_SphericalSurface;
class Dtk_ToroidalSurface;

// How far the surfaces and lines reach that have no end of their own.
inline constexpr double kFarEnd = 1e5;

// A plane whose V isn't square to U has no mapping that fits.
std::unique_ptr<CDtk3d_Surf> CDtk_PlanFromDtkSurface(const Dtk_PlaneSurface& plane);
std::unique_ptr<CDtk3d_Surf> CDtk_CylinderFromDtkSurface(const Dtk_CylindricalSurface& cylinder);
// A cylinder for a half-angle below 1e-8. The half on which the middle of the domain lies has the
// positive radius.
std::unique_ptr<CDtk3d_Surf> CDtk_ConeFromDtkSurface(const Dtk_ConicalSurface& cone);
std::unique_ptr<CDtk3d_Surf> CDtk_SphereFromDtkSurface(const Dtk_SphericalSurface& sphere);
// The lemon, when the domain lies on the part of the tube that has crossed the axis.
std::unique_ptr<CDtk3d_Surf> CDtk_TorusFromDtkSurface(const Dtk_ToroidalSurface& torus);
