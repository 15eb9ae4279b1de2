// The joints of a loop, where one coedge should end exactly where the next one starts.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// With kLines, a gap too wide to be an inaccuracy is bridged by a straight coedge, where the
// coedges beside it don't meet farther on.
enum class GapBridges { kNone, kLines };

// Gaps and overlaps in (u, v) are closed by moving ends there, and the vertices of a joint are
// linked. The face gets kInvalidLoops when a wide gap stays; its other marks are left alone.
void CloseJunctions(CDtkTopo_Wire& wire, GapBridges bridges, double tolerance);
void CloseWireJunctions(CDtkTopo_Face& face, GapBridges bridges, double tolerance);

// The same from the vertices' side, for all loops: those of a joint are linked when they are near
// each other, and else joined by a straight edge, but only on a surface without seams and poles.
// Pcurves stay as they are. The tolerance is a length. The face has kInvalidLoops afterwards
// exactly when a gap remains.
void CloseLoopJunctions(CDtkTopo_Face& face, double tolerance);
