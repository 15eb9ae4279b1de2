// Surfaces of the geometry library are made ready for the model: cut or prolonged to their face.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "cdtk/topology/CDtkTopo_Face.h"
#include "geom/bridge/ConversionOptions.h"
#include "sources/util/Handles.h"

struct PreparedSurface {
  std::unique_ptr<CDtk3d_Surf> surface;  // in the parameters of the face's own
  std::array<Dtk_Range, 2> used;         // what the face needs of it, by Along
  bool wantsNurbsForm = false;           // a turned curve that starts and ends in one point
};

// None for a face that doesn't come back: it has no coedge, its loops are open where that matters,
// or it lies on both sides of a cone's apex. Then the log names the source face, which may be null.
std::optional<PreparedSurface> PrepareSurface(const CDtkTopo_Face& face, const Dtk_FacePtr& source,
                                              ConversionOptions options);
