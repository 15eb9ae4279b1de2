// Copies of faces and wires in another body.
#pragma once

#include <cstdint>
#include <map>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/Handles.h"

// The copies of edges and vertices, by the entity id of their source: what was connected stays so.
using TopologyCopyMap = std::map<uint32_t, Dtk_TopologicalEntityPtr>;

// A copy is new topology in the target body. It shares attribute sets, surfaces, parameter curves
// and points with its source; an edge gets a curve of its own, cut to its vertices.
namespace Dtk_TopologyTools {

Dtk_ShellPtr CopyWireShell(const Dtk_BodyPtr& target, const Dtk_Shell& shell);  // null: no wires
Dtk_FacePtr CopyFace(const Dtk_BodyPtr& target, const Dtk_Face& face, TopologyCopyMap& copies);
Dtk_LoopPtr CopyLoop(const Dtk_BodyPtr& target, const Dtk_Loop& loop, TopologyCopyMap& copies);
Dtk_CoedgePtr CopyCoedge(const Dtk_BodyPtr& target, const Dtk_Coedge& coedge,
                         TopologyCopyMap& copies);
Dtk_EdgePtr CopyEdge(const Dtk_BodyPtr& target, const Dtk_Edge& edge, TopologyCopyMap& copies);

// An edge's curve, cut to its vertices. Null without one.
Dtk_CurvePtr CopyCurve(const Dtk_Edge& edge);

// Of the two ways round a closed curve it is the one that the curve takes now. One that has its
// ends there already, as near as rounded data can tell, keeps them: they may be a whole turn apart.
void TrimBetween(Dtk_Curve& curve, const Dtk_pnt& start, const Dtk_pnt& end);

}  // namespace Dtk_TopologyTools

// The wires of each shell of the source become an open shell of the target. Null has none.
void Dtk_SeparateWireShells(const Dtk_BodyPtr& target, const Dtk_BodyPtr& source);
