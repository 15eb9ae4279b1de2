// Faces of the geometry library become faces of a body of the model.
#pragma once

#include <optional>

#include "geom/bridge/faces/CDtkToDtk_Loop.h"

struct RebuiltFace {
  Dtk_FacePtr face;
  Dtk_Orientation orientation = Dtk_Orientation::kUnset;  // in its shell
};

// The face has copies of its source's attribute sets. When its loops are open or cross each other,
// or its surface had to be approximated, its topology status is 218 and the log names it. None for
// a face that doesn't come back: see PrepareSurface; or its surface has no form in the model.
std::optional<RebuiltFace> CDtkToDtk_Face(const BodyRebuild& rebuild, const CDtkTopo_Face& face);
