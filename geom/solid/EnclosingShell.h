// In which shell of a solid another one lies.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// The innermost one around its first vertex that lies on none of the others, among the shells with
// a flag of the mask (0: all); where all vertices do, the middles of the edges count. Null when
// there is none, or when a part of the shell sticks out of it. A void that touches others
// everywhere lies in the first of them. Only shells that look outwards enclose.
CDtkTopo_Shell* FindEnclosingShell(const CDtkTopo_Solid& solid, const CDtkTopo_Shell& shell,
                                   uint32_t mask, double tolerance);
