// Loops that stay open, and edges that end just short of another one. Open are those wires that
// have WireFlag::kOpen.
#pragma once

#include "cdtk/loops/GapFilling.h"

// Open loops whose ends meet in (u, v) become one.
void JoinOpenWiresAtEnds(CDtkTopo_Face& face, double gapTolerance);

// Chains the open loops by their nearest ends, however far apart, and bridges their gaps. More than
// 0 when all loops ended closed.
int JoinOpenWires(CDtkTopo_Face& face, double gapTolerance, double tolerance, JumpsInSpace jumps);

// Does that, and then prolongs each free end of a loose edge (EdgeFlag::kLoose) along the surface
// up to the next loop, which is cut there. The new coedges are in the face's separate wire. An end
// that comes within the contact tolerance of the loop only gets its vertex. Returns how many ends
// there were.
int SplitEdgesAtLoopContacts(CDtkTopo_Face& face, double gapTolerance, double contactTolerance);

// Of two loops that pass the same pole, one open, one loop is made.
void RepairOpenLoops(CDtkTopo_Face& face);

// Of a loop that goes from one pole to the other and back, lines along the poles can enclose either
// side. Where the face's area is negative they go the other way round, and its holes follow.
void PassPolesOnOtherSide(CDtkTopo_Face& face);
