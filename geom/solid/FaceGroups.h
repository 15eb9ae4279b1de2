// Shells as sets of faces that edges connect. An edge connects the faces of its two coedges. New
// shells have kOpen, and their faces lack kInClosedShell, where an edge has no second face or that
// one lies in another shell; at edges of more than two coedges nothing is connected or open.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// The face beyond an edge that connects two; null where there is none. On a seam it is the coedge's
// own.
CDtkTopo_Face* FaceAcross(const CDtkTopo_CoEdge& coedge);

// Whether an edge connects also when both faces use it the same way.
enum class Crossing { kAnySense, kOppositeOnly };

// Only across edges that are used in opposite ways. Returns how many shells came out beyond one for
// each old one.
int SplitShellsIntoComponents(CDtkTopo_Solid& solid);

// These two take in only faces that have a flag of the mask; all for 0.
// Moves the faces that are connected with the seed into a new shell at the end; false when the seed
// is in none.
bool CollectFaceComponent(CDtkTopo_Solid& solid, CDtkTopo_Face& seed, uint32_t mask,
                          Crossing crossing);
// The other faces end in one open shell, and the first shell stays without faces. Returns how many
// were made.
int RegroupFaces(CDtkTopo_Solid& solid, uint32_t mask, Crossing crossing);
