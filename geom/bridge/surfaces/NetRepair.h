// Readies the net of a NURBS surface from outside for the geometry library: extreme weights are
// scaled, columns of poles that lie on each other are taken out or spread, and parameters get a
// size that suits the surface.
//
// No repair bends the surface. A column goes only where the surface stays within 1e-4, and one that
// is spread steps aside by 0.001 at most. Points keep their parameters, but for the mapping.
#pragma once

#include <optional>

#include "cdtk/surfaces/CDtk_ParamMapping.h"
#include "numeric/BSplineSurface.h"

class Dtk_NurbsSurface;

struct CDtk_RepairedNet {
  BSplineSurface net;  // clamped; of dimension 3, or 4 with the weight
  // A scale of 0 says that the direction's knots were one, and its parameters mean nothing.
  CDtk_ParamMapping mapping{};
  bool mayHaveFoldsCut = false;  // it was normalised, and its weights are positive
};

// The surface is clamped. Without `normalise` the parameters stay. Nothing for numbers that aren't
// finite and knots beyond 1e50; with `normalise` also for a weight below -5 and for a net that is
// longer than 1e15.
std::optional<CDtk_RepairedNet> CDtk_RepairNet(const Dtk_NurbsSurface& surface, bool normalise);
