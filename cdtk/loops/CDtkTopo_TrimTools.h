// Which coedge comes before another one, when loops are put together from loose coedges; and what
// lies around a vertex.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "cdtk/topology/CDtkTopo_Solid.h"

struct CDtkTopo_EdgeAtVertex {
  CDtkTopo_Edge* edge = nullptr;
  EdgeEnd end{};
  Dtk_dir tangent{};  // away from the vertex, of length 1
};

namespace CDtkTopo_TrimTools {

// Among the candidates that end where the coedge starts: the one nearest to it in (u, v), and where
// several are as near, the one that leaves no other between it and the coedge on the face's side.
// `first`, with which the loop would be closed, is taken when it is as near as that. None when the
// loop would have to jump at a pole. Candidates may be null, for those that are used already.
std::optional<size_t> FindPreviousCoEdge(const CDtkTopo_CoEdge& current,
                                         const CDtkTopo_CoEdge& first,
                                         std::span<CDtkTopo_CoEdge* const> candidates,
                                         double tolerance);

// The one whose end is nearest in space; of equally near ones, in (u, v).
struct NearestCoEdge {
  size_t index = 0;
  double distance = 0;
};
std::optional<NearestCoEdge> FindNearestPreviousCoEdge(
    const CDtkTopo_CoEdge& current, std::span<CDtkTopo_CoEdge* const> candidates);

// Puts `previous` before `current`, each with the loop that it is in by now, and returns that loop.
// When both are still in the source, which is being taken apart, it is a new one on the face; that
// is made when it is null. Null for a null coedge.
CDtkTopo_Wire* JoinCoEdges(std::unique_ptr<CDtkTopo_Face>& face, CDtkTopo_CoEdge* current,
                           CDtkTopo_CoEdge* previous, CDtkTopo_Wire& source);

// All of the other loop comes before all of this one. Its wire leaves the face.
void PrependLoop(CDtkTopo_Wire& loop, CDtkTopo_Wire& other);

// Those with a curve, at all vertices that mean the same point. A closed one leaves by its start.
std::vector<CDtkTopo_EdgeAtVertex> CollectEdgesAtVertex(const CDtkTopo_Vertex& vertex);
std::vector<CDtkTopo_Edge*> CollectEdgesBetween(const CDtkTopo_Vertex& a, const CDtkTopo_Vertex& b);

// How many vertices were newly marked. With kSet they also get a tolerance: half the length of the
// shortest marked edge there.
enum class VertexTolerance { kLeave, kSet };
int MarkVerticesOfMarkedEdges(CDtkTopo_Solid& solid, VertexTolerance tolerance);

}  // namespace CDtkTopo_TrimTools
