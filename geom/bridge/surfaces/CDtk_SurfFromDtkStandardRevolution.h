// A surface of revolution of the model whose u is the profile's parameter, taken into the geometry
// library. Of a profile that crosses the axis, the part on the face's side is kept, and it reaches
// up to the axis. What CDtk_SurfFromDtkSurface.h promises holds here too.
#pragma once

#include <memory>

#include "cdtk/surfaces/CDtk3d_Surf.h"

class Dtk_StandardRevolutionSurface;

struct CDtk_RevolutionOptions {
  bool normaliseProfile = true;  // knots over more than 100, or less than 0.1, get the length 10
  // A circle about a point of the axis gives a sphere. A line through the axis gives a cone, unless
  // it lies within 0.01 radians of the axis or of a plane across it.
  bool recognise = false;
};

std::unique_ptr<CDtk3d_Surf> CDtk_SurfFromDtkStandardRevolution(
    const Dtk_StandardRevolutionSurface& surface, const CDtk_RevolutionOptions& options = {});
