// A face with several outer loops becomes several faces.
#pragma once

#include <vector>

#include "cdtk/topology/CDtkTopo_Face.h"

// Without orienting, holes are told by their negative areas. With it, by their depth, and then all
// loops are turned as they should run; a face of one loop may have its sense turned instead.
enum class LoopSenses { kTrust, kOrient };

// The face keeps the first outer loop with its holes, and its surface's ranges follow them. The
// others go to new faces of its shell; these are returned, and get `newFlags` besides the face's.
// Wires with WireFlag::kSplitMark2 are looked at by themselves.
std::vector<CDtkTopo_Face*> SplitByOuterLoops(CDtkTopo_Face& face, LoopSenses senses,
                                              uint32_t newFlags = 0);

// A new face of the same shell for one of the face's wires. It has a copy of the surface, and the
// face's flags, colour, attributes and source ids.
CDtkTopo_Face& MoveToNewFace(CDtkTopo_Face& face, CDtkTopo_Wire& wire, uint32_t newFlags = 0);
