// An edge of the model, added to a solid of the geometry library. Faces share it through the table:
// ask that first, since each call here makes a new one.
#pragma once

#include "geom/bridge/faces/ShapeTable.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"

// Whether a curve is dropped that is far too short to reach from one vertex to the other.
enum class CurveSense { kTrust, kVerify };

// The curve ends at the vertices, or near them where it doesn't pass through them; beside a face on
// a mesh it stays as it is. An edge whose curve can't belong to its vertices, or that has none,
// gets EdgeFlag::kAwaitsCurve. Null for null.
CDtkTopo_Edge* DtkToCDtk_Edge(CDtkTopo_Solid& solid, const Dtk_EdgePtr& edge, ShapeTable& shapes,
                              CurveSense sense);
