// A vertex of the model, added to a solid of the geometry library. Edges share it through the
// table: ask that first, since each call here makes a new one.
#pragma once

#include "geom/bridge/faces/ShapeTable.h"
#include "sources/util/topology/Dtk_Vertex.h"

// Where none of its edges comes to the vertex, but all of them meet in another place, it lies
// there. A vertex without place gets VertexFlag::kAwaitsCurve. Null for null.
CDtkTopo_Vertex* DtkToCDtk_Vertex(CDtkTopo_Solid& solid, const Dtk_VertexPtr& vertex,
                                  ShapeTable& shapes);
