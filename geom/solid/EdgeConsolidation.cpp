#include "geom/solid/EdgeConsolidation.h"

#include <algorithm>

#include "geom/solid/CoplanarFaces.h"
#include "geom/solid/FaceGroups.h"
#include "geom/solid/FacePasses.h"
#include "geom/solid/OpenShells.h"
#include "geom/solid/Purge.h"
#include "geom/solid/SharedEdges.h"
#include "geom/solid/SolidMarks.h"

namespace {

constexpr double kSmoothAngle = 0.04;
constexpr double kTinyEdge = 0.0001;

void ArrangeShells(CDtkTopo_Solid& solid, ShellOrder order) {
  if (order == ShellOrder::kKeep) return;
  if (order == ShellOrder::kOpenOnesApart) {
    SeparateOpenShells(solid, FaceSenses::kAgree);
    return;
  }
  if (order == ShellOrder::kConnectedFirst) RegroupFaces(solid, 0, Crossing::kOppositeOnly);
  if (SeparateSameSenseCoEdges(solid) > 0) RegroupFaces(solid, 0, Crossing::kAnySense);
}

bool UseEdgeTheSameWay(const CDtkTopo_CoEdge& coedge, const CDtkTopo_CoEdge& partner) {
  if (&partner == &coedge || !coedge.Curve() || !partner.Face()) return false;
  return partner.Face()->Has(FaceFlag::kPreferred) == coedge.Face()->Has(FaceFlag::kPreferred) &&
         partner.IsReversed() == coedge.IsReversed();
}

}  // namespace

void ConsolidateEdges(CDtkTopo_Solid& solid, const EdgeConsolidation& how) {
  RenumberAndPurge(solid, EdgeCurves::kFitToVertices);
  ArrangeShells(solid, how.shells);
  ClassifyEdges(solid, kSmoothAngle);
  RemoveTinyEdges(solid, how.mergesEdges || how.mergesFaces ? kTinyEdge : 0);
  RenumberAndPurge(solid);
  if (how.mergesFaces)
    MergeCoplanarFaces(solid, LoopMode::kBridgeLoosely | LoopMode::kRemoveSeams,
                       FaceFlag::kSelected, how.tolerance);
  RemoveFacesWithoutWires(solid);
  RemoveEmptyShells(solid);
  RenumberAndPurge(solid);
  AssignEdgeSourceIds(solid);
  ResetFlags(solid, FaceFlag::kSplitRequested | FaceFlag::kInvalidLoops, EdgeFlag::kBranching);
}

int SeparateSameSenseCoEdges(CDtkTopo_Solid& solid) {
  int count = 0;
  for (const CDtkTopo_Face& face : solid.Faces()) {
    for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
      CDtkTopo_CoEdge& partner = coedge->Partner();
      if (!UseEdgeTheSameWay(*coedge, partner)) continue;
      coedge->Edge()->Set(EdgeFlag::kSplitApart);  // the copy has it, too
      GiveOwnEdge(solid, partner);
      ++count;
    }
  }
  return count;
}

void AssignEdgeSourceIds(CDtkTopo_Solid& solid) {
  int32_t largest = 0;
  for (const CDtkTopo_Face& face : solid.Faces())
    largest = std::max(largest, face.sourceIds.GetId(0).high);
  std::vector<CDtkTopo_Edge*> nameless;
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    if (!edge.IsUnused() && !edge.GetAdjacentFace()) {
      edge.sourceIds = {};
    } else if (edge.sourceIds.HasIds()) {
      largest = std::max(largest, edge.sourceIds.GetId(0).high);
    } else if (!edge.IsUnused()) {
      nameless.push_back(&edge);
    }
  }
  uint32_t next = static_cast<uint32_t>(largest) + 1;
  for (CDtkTopo_Edge* edge : nameless) {
    const int32_t faceId = edge->GetAdjacentFace()->sourceIds.GetId(0).low;
    if (faceId != -1) edge->sourceIds.AddId(faceId, static_cast<int32_t>(next++));
  }
}
