// The coedges of a face, put together into loops anew.
#pragma once

#include <memory>

#include "cdtk/topology/CDtkTopo_Face.h"

// A new face, in no shell and on the same surface, that holds the loops; those that don't close
// have WireFlag::kOpen. Vertices where coedges meet are linked. The wire, which is on a face, is
// left empty; null when it was.
std::unique_ptr<CDtkTopo_Face> RechainByConnectivity(CDtkTopo_Wire& wire, double tolerance);
// The same with all coedges of the face, which is left without wires. Null when it had none.
std::unique_ptr<CDtkTopo_Face> RebuildLoopsInTempFace(CDtkTopo_Face& face, double tolerance);
void TakeWires(CDtkTopo_Face& face, std::unique_ptr<CDtkTopo_Face> other);
