// Exact measures of shells, by integrals along their loops. They hold within about 1e-9 of the
// value, whether the loops have edges on seams and at poles or not.
#pragma once

#include <optional>

#include "cdtk/topology/CDtkTopo_Shell.h"

// None where a coedge has no pcurve or a face no surface, and for an unbounded face. One without
// wires counts whole, and a face whose loops run the wrong way round counts as a hole.

// Positive when the normals of the closed shell look outwards.
std::optional<double> EnclosedVolume(const CDtkTopo_Shell& shell);
std::optional<double> SurfaceArea(const CDtkTopo_Shell& shell);
