// A face of the model becomes one of a shell of the geometry library.
#pragma once

#include "geom/bridge/ConversionOptions.h"
#include "geom/bridge/faces/ShapeTable.h"
#include "sources/util/topology/Dtk_Face.h"

// With its loops, and with the edges and vertices that no earlier face has brought. Its flags tell
// what later passes have to do with it. A face without loops gets the boundary of its surface. The
// orientation is the face's in its shell; the model's face stays as it is, but for the attributes
// "#dtk_needusplit" and "#dtk_needvsplit".
//
// Null, and nothing in the shell or the table, for a face that is given up. The log says why,
// unless the face was endless or its loops left nothing.
CDtkTopo_Face* DtkToCDtk_Face(CDtkTopo_Shell& shell, const Dtk_FacePtr& face,
                              Dtk_Orientation orientation, ShapeTable& shapes,
                              ConversionOptions options);
