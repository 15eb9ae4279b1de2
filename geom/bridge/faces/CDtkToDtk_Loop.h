// Loops, edges and vertices of the geometry library become those of a body of the model. Shapes
// that were made from an entity of the source body get what that carries: copies of its attribute
// sets, but a vertex shares the set itself.
//
// An edge or vertex remembers what it became, so everything that uses it shares one entity.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"
#include "geom/bridge/ConversionOptions.h"
#include "sources/util/topology/Dtk_Body.h"

struct BodyRebuild {
  Dtk_BodyPtr body;     // gets the new entities
  int32_t firstId = 0;  // what a shape remembers below it comes from an earlier conversion
  Dtk_BodyPtr source;   // may be null
  ConversionOptions options = 0;
};

// The entity of that class in a body; null when there is none, or no body.
template <class T>
Dtk_SmartPtr<T> FindEntity(const Dtk_BodyPtr& body, int32_t id) {
  if (!body || id <= 0) return nullptr;
  return Dtk_SmartPtr<T>::DynamicCastFrom(body->GetEntityById(static_cast<Dtk_ID>(id)));
}
// What the shape was made from.
template <class T>
Dtk_SmartPtr<T> SourceOf(const BodyRebuild& rebuild, const CDtkTopo_Shape& shape) {
  return FindEntity<T>(rebuild.source, shape.sourceEntityId);
}

// The loop runs the other way round than the wire. The surface is the one whose conversion the new
// face has got: its mapping serves the curves in (u, v). Null for a wire without coedges.
Dtk_LoopPtr CDtkToDtk_Loop(const BodyRebuild& rebuild, const CDtkTopo_Wire& wire,
                           const CDtk3d_Surf& surface);
// One that has no edge, or whose edge has no curve, is marked as standing for nothing.
Dtk_CoedgePtr CDtkToDtk_Coedge(const BodyRebuild& rebuild, const CDtkTopo_CoEdge& coedge,
                               const CDtk3d_Surf& surface);
// These two always make a new entity.
Dtk_EdgePtr CDtkToDtk_Edge(const BodyRebuild& rebuild, CDtkTopo_Edge& edge);
Dtk_VertexPtr CDtkToDtk_Vertex(const BodyRebuild& rebuild, CDtkTopo_Vertex& vertex);
