// A face gets another surface for the same place in space, and new pcurves on it.
#pragma once

#include <memory>

#include "cdtk/topology/CDtkTopo_Face.h"

// The face keeps the side to which it looks. True when the loops are valid afterwards.
bool ReplaceSurface(CDtkTopo_Face& face, std::shared_ptr<CDtk3d_Surf> surface, double tolerance);
