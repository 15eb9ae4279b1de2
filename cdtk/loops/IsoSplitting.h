// Cutting faces along u = constant or v = constant.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

// Whether a cut may move a little to keep clear of vertices.
enum class CutPlace { kAdjust, kExact };

// The new face joins the same shell and holds what lies below the line; null when nothing was cut
// off. Edges may then have been cut at the line all the same. The face is in a solid. An oblique
// crossing is one with a loop that runs neither along the line nor square to it.
CDtkTopo_Face* SplitAtIsoParameter(CDtkTopo_Face& face, Along fixed, double value,
                                   CutPlace place = {}, bool requireObliqueCrossing = false);

// Until no face goes all the way round its surface. How many faces were made, 0 to 3; or -1 when a
// cut failed or the face lost its loops. Where there is a seam, the faces get
// FaceFlag::kSelected.
int SplitPeriodicFace(CDtkTopo_Face& face, double tolerance);
