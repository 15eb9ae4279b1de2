// What the loops of a face pass through once they were converted.
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"

// New pcurves from the edges, in common periods and with their gaps at poles and seams closed.
// Loops without any go.
void FixWires(CDtkTopo_Face& face);
// Turns a sphere until no edge passes through a pole, unless the face has kNoPoleRepair. True when
// a loop has changed.
bool FixSphereLoops(CDtkTopo_Face& face, double tolerance);
// Outer loops come to run as they should, and holes the other way round, by how they lie inside
// each other. Loops that a cleaning rebuild would drop go. Returns how many outer loops there are.
int OrientWires(CDtkTopo_Face& face);
