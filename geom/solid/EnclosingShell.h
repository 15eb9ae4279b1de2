// In which shell of a solid another one lies.
#pragma once

#include <optional>

#include "cdtk/topology/CDtkTopo_Solid.h"

// A vertex of the shell's first face, which stands for all of it; none where that has no edge.
std::optional<Dtk_pnt> GetPointOfShell(const CDtkTopo_Shell& shell);

// The innermost one around that point, among the shells with a flag of the mask (0: all), or one
// that the point lies on. Null when there is none. Only shells that look outwards enclose.
CDtkTopo_Shell* FindEnclosingShell(const CDtkTopo_Solid& solid, const CDtkTopo_Shell& shell,
                                   uint32_t mask, double tolerance);
