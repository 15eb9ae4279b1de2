// What every solid passes right after its faces were converted.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"
#include "geom/bridge/ConversionOptions.h"

// Edges and faces get the curves, senses and loops that they lack. Faces with kToRework get new
// loops. False when the solid has no face or no edge, before or after.
bool CDtk_PrepareConvertedSolid(CDtkTopo_Solid& solid, ConversionOptions options);
