// The parameter box that a search on a surface may work in, and those of its sides that are one
// point in space: a pole, an apex, a collapsed edge of a net.
#pragma once

#include <array>

#include "sources/util/projection/ParameterPlane.h"

class Dtk_ConicalSurface;

struct DegenerateSideFlags {
  std::array<bool, 4> flags{};  // in the order of DomainSide

  bool operator[](DomainSide side) const { return flags[static_cast<size_t>(side)]; }
  void Set(DomainSide side) { flags[static_cast<size_t>(side)] = true; }
  void Clear(DomainSide side) { flags[static_cast<size_t>(side)] = false; }
  bool Any(Along fixed) const { return (*this)[LowerSide(fixed)] || (*this)[UpperSide(fixed)]; }
  bool Any() const { return flags != std::array<bool, 4>{}; }
  bool operator==(const DegenerateSideFlags&) const = default;
};

struct SurfaceSides {
  Dtk_Domain box;
  DegenerateSideFlags collapsed;  // the side is one point
  // Those, and one side for each corner whose two derivatives are parallel: the corners
  // (uMin, vMin), (uMax, vMin), (uMin, vMax), (uMax, vMax) in the order of the sides.
  DegenerateSideFlags degenerate;
  // One point of a pointed surface, as a cone's apex, of which its offset makes a ring that ends
  // it. On the offset that is degenerate, but not collapsed.
  DegenerateSideFlags rings{};
};

// The box is the surface's own, but it is endless (1e51) where the surface is straight, reaches to
// a cone's apex, and runs from pole to pole on a torus that has poles.
SurfaceSides Dtk_GetSurfaceDegenerateSides(const Dtk_Surface& surface, double tolerance,
                                           Dtk_Extension extension);
// The same for a surface that is bounded to the given box.
SurfaceSides Dtk_GetSurfaceDegenerateSides(const Dtk_Surface& surface, const Dtk_Domain& box,
                                           double tolerance, Dtk_Extension extension);
// For any surface, from eight points around the box.
SurfaceSides Dtk_GetSampledDegenerateSides(const Dtk_Surface& surface, const Dtk_Domain& box,
                                           double tolerance, Dtk_Extension extension);

bool Dtk_IsConeApex(const Dtk_ConicalSurface& cone, const Dtk_pnt& point, double tolerance);
