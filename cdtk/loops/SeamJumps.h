// What loops on periodic surfaces need beside closing: joints, jumps and doubled seams.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// Two loops that touch at a vertex become one.
void MergeLoopsAtSharedVertices(CDtkTopo_Face& face);
// A part of a loop that comes back to its start, but whole periods away, gets a wire of its own. On
// a torus, u then counts from where the loops begin, if they go all the way round the tube.
void SplitWiresAtSeamJumps(CDtkTopo_Face& face);
// Those that run along a natural bound and have a partner on the face, with that partner.
void RemoveSeamCoEdges(CDtkTopo_Face& face, Along fixed);
// Of its surface, for all pcurves but those of the separate wire.
void SetPCurvePeriods(CDtkTopo_Face& face);
// Whether some pcurve runs along a natural bound.
bool SeamAllowsShift(const CDtkTopo_Face& face, Along fixed);
