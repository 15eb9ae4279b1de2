#include "xt/convert/FinConversion.h"

#include <utility>

#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/topology/EdgeQueries.h"
#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/CurveConversion.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/convert/FinLinks.h"
#include "xt/convert/TornSeams.h"
#include "xt/convert/UVCurves.h"
#include "xt/records/NodeValues.h"

namespace {

// Of edges, in millimetres. Above the first no curve is exact enough, below the second any is.
constexpr double kTolerantEdge = 5e-6, kExactEdge = 1e-12;
constexpr double kWidestGapInLoop = 0.001;
constexpr double kClosedCurve = 1e-8;

template <class Predicate>
bool AllCoedges(const Dtk_Edge& edge, const Predicate& holds) {
  for (size_t i = 0; i < edge.GetNumCoedges(); ++i)
    if (const auto coedge = edge.GetCoedge(i); coedge && !holds(**coedge)) return false;
  return true;
}

// By the curve in space, else by the one in (u, v).
std::optional<Dtk_pnt> MiddleOf(const XtCoedgeUse& use) {
  if (const Dtk_CurvePtr curve = use.edge->GetCurve(Dtk_Edge::Trim::kAsStored))
    return MiddlePointOf(*curve);
  return Dtk_TopologyTools::MiddleInFace(*use.coedge);
}

// --- Which curve ---

bool NeedsOwnCurve(const DtkParasolidWriteContext& context, const XtCoedgeUse& use,
                   const DtkXtNode* edge) {
  if (const size_t onMeshes = CountCoedgesOnMeshes(context, *use.edge); onMeshes > 0)
    return onMeshes == 1 || !EdgeCurveSuffices(context, *use.coedge);
  if (edge) return !edge->partner;
  const auto hasUsableUVCurve = [](const Dtk_Coedge& coedge) {
    return coedge.GetUVCurve() && coedge.GetUVCurve()->ToNurbs();
  };
  return !EdgeCurveSuffices(context, *use.coedge) && AllCoedges(*use.edge, hasUsableUVCurve);
}

DtkXtNode* ConvertCurveOfFin(DtkParasolidWriteContext& context, const XtCoedgeUse& use,
                             DtkXtNode& surface) {
  const Dtk_CurvePtr curve = UVCurveOfFin(context, use);
  if (!curve) return nullptr;
  if (surface.type == kXmtMeshSurface) {
    const bool isMesh = std::exchange(context.body.isMesh, true);
    DtkXtNode* const node = ConvertCurve(context, curve, std::nullopt, XtSharing::kOwnNode);
    context.body.isMesh = isMesh;
    return node;
  }
  if (!context.body.hasKeptData && EndsElsewhere(context, use, *curve))
    context.Report(XtReport::kEdgeCurveUndefined, *use.edge);
  DtkXtNode* const trimmed = ConvertUVCurve(context, curve, true);
  if (!trimmed) return nullptr;
  surface.AddReferencingNode(*trimmed);
  trimmed->partner->SetOwner(XtChain::kAcross, &surface);
  return trimmed;
}

// --- Links ---

bool ContinuesLoop(const DtkParasolidWriteContext& context, const Dtk_Vertex* tail) {
  const Dtk_Vertex* const end = context.face.loopEnd.get();
  return end == tail || !PointOf(end) || !PointOf(tail) ||
         DistanceBetween(end, tail) <= kWidestGapInLoop;
}

// Of more than two fins, one that runs along the edge must be the first.
void JoinEdge(DtkXtNode& fin, DtkXtNode& edge, bool isManifold) {
  DtkXtNodeList& fins = *edge.FindAttribute(XtList::kFins);
  const DtkXtNode* const first = fins.First();
  if (!isManifold && first && !RunsAlong(first->finSense) && RunsAlong(fin.finSense))
    fins.Prepend(&fin);
  else
    fins.Append(&fin);
}

// The vertex lists only one of the many fins that an edge may have there.
void JoinVertex(DtkXtNode& fin, DtkXtNode& vertex, bool isManifold) {
  if (!isManifold) {
    for (const DtkXtNode& other : *EdgeOf(fin)->FindAttribute(XtList::kFins))
      if (VertexOf(other) == &vertex) return fin.SetOwner(XtChain::kListed, &vertex);
  }
  vertex.FindAttribute(XtList::kFins)->Append(&fin);
}

// An edge that is a whole loop in each of its faces had no vertex in the data that it came from.
bool IsRingEdge(const Dtk_Edge& edge) {
  return AllCoedges(edge, [](const Dtk_Coedge& coedge) {
    const Dtk_LoopPtr loop = coedge.GetLoop();
    return loop && loop->GetNumCoedges() == 1;
  });
}

DtkXtNode& CreateFin(DtkParasolidWriteContext& context, const XtCoedgeUse& use, DtkXtNode& edge,
                     DtkXtNode* curve) {
  const bool isManifold = use.edge->GetNumCoedges() <= 2;
  DtkXtNode& fin = context.model.CreateNode(kXmtHalfedge, use.coedge, XtIdMap::kOfBody);
  fin.finSense = use.isAlong ? XtFinSense::kAlong : XtFinSense::kAgainst;
  JoinEdge(fin, edge, isManifold);
  fin.SetPartner(curve);
  if (curve && curve->type == kXmtTrimmedCurve) KeepValues(context, *curve);
  if (context.body.hasKeptData && IsRingEdge(*use.edge)) return fin;
  if (DtkXtNode* const vertex = ConvertVertex(context, context.face.loopEnd))
    JoinVertex(fin, *vertex, isManifold);
  return fin;
}

}  // namespace

bool EdgeCurveSuffices(const DtkParasolidWriteContext& context, const Dtk_Coedge& coedge) {
  if (!coedge.GetUVCurve()) return true;
  const Dtk_EdgePtr edge = coedge.GetEdge().value;
  const Dtk_CurvePtr curve = edge ? edge->GetCurve(Dtk_Edge::Trim::kAsStored) : nullptr;
  if (!curve) return false;
  const double tolerance = edge->GetTolerance().value;
  if (context.body.hasKeptData || tolerance < kExactEdge) return true;
  const Dtk_TypeId type = curve->GetType();
  return tolerance <= kTolerantEdge &&
         (type == DTK_TYPE_LINE || type == DTK_TYPE_POLYLINE || type == DTK_TYPE_CIRCLE ||
          type == DTK_TYPE_ELLIPSE || type == DTK_TYPE_INTERSECTION_CURVE);
}

bool ShrinksToVertex(const XtCoedgeUse& use) {
  if (use.edge->GetStartVertexId() != use.edge->GetEndVertexId()) return false;
  const Dtk_CurvePtr curve = use.edge->GetCurve(Dtk_Edge::Trim::kAsStored);
  if (curve && (curve->IsClosedWithTolerance(kClosedCurve) || curve->IsClosed())) return false;
  const std::optional<Dtk_pnt> middle = MiddleOf(use), vertex = PointOf(use.Tail());
  return !middle || (vertex && (*middle - *vertex).Norm() < kStitchingDistance);
}

DtkXtNode* ConvertCoedge(DtkParasolidWriteContext& context, const XtCoedgeUse& use,
                         DtkXtNode& surface) {
  if (!use.edge) return nullptr;
  DtkXtNode* edge = context.model.FindNodeByEntityId(*use.edge);
  const bool needsCurve = NeedsOwnCurve(context, use, edge);
  if (!context.body.hasKeptData && !needsCurve && ShrinksToVertex(use)) return nullptr;
  if (DtkXtNode* const known = edge ? context.model.FindNodeByEntityId(*use.coedge) : nullptr)
    return known;

  if (!context.face.loopStart) context.face.loopStart = use.Tail();
  if (!ContinuesLoop(context, use.Tail())) {
    context.Report(XtReport::kLoopOpen, *surface.partnerOf->entity);
    return nullptr;
  }
  context.face.loopEnd = use.Head();

  const size_t first = context.model.NodeCount();
  DtkXtNode* const curve = needsCurve ? ConvertCurveOfFin(context, use, surface) : nullptr;
  if (edge && !edge->partner && !curve) context.Report(XtReport::kEdgeCurveUndefined, *use.edge);
  if (!edge) edge = ConvertEdge(context, use.edge, !curve);
  if (!edge) {
    DiscardNodesFrom(context, first);
    return nullptr;
  }
  const DtkXtNode* const written = curve ? curve : edge->partner;
  if (!context.body.hasKeptData && use.Tail() == use.Head() && written &&
      ClosesWithCorner(*written))
    context.Report(XtReport::kCurveInvalid, *use.edge);
  return &CreateFin(context, use, *edge, curve);
}
