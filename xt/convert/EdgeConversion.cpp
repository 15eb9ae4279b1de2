#include "xt/convert/EdgeConversion.h"

#include <algorithm>
#include <utility>

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/TopologyCopy.h"
#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/CurveConversion.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/convert/TopologyWalks.h"
#include "xt/records/CurveValues.h"
#include "xt/records/KeptValues.h"

namespace {

constexpr double kAtVertex = 1e-6;  // millimetres: an end of a curve this near needs no trim

bool EndsAt(const Dtk_pnt& end, const Dtk_Vertex& vertex, double distance) {
  return (end - *PointOf(&vertex)).Norm() <= std::max(distance, vertex.GetTolerance().value);
}

bool WasTrimmedCurve(const Dtk_Curve& curve) {
  return XtKeptValues(&curve).Get<Dtk_pnt>(kKeptTrimStart).has_value();
}

// Null when the edge has no curve, or none that can be written.
DtkXtNode* ConvertCurveOfEdge(DtkParasolidWriteContext& context, const Dtk_Edge& edge,
                              XtCurveEnds ends) {
  const bool isKept = context.body.hasKeptData;
  const size_t meshCoedges = CountCoedgesOnMeshes(context, edge);
  Dtk_CurvePtr curve =
      isKept ? edge.GetCurve(Dtk_Edge::Trim::kAsStored) : CurveBetweenVertices(edge);
  if (!curve || meshCoedges == 1) return nullptr;
  if (!isKept) {
    ends = {curve->GetStartPoint(), curve->GetEndPoint()};
    if (IsStraightNurbs(context, *curve) == XtStraightness::kStraightSpline)
      curve = MakeLineNurbs(ends.start, ends.end);
  }

  const bool isMesh = std::exchange(context.body.isMesh, context.body.isMesh || meshCoedges == 2);
  DtkXtNode* const basis = ConvertCurve(context, curve, ends, XtSharing::kShared);
  context.body.isMesh = isMesh;
  if (!basis || curve->GetType() == DTK_TYPE_POLYLINE || (isKept && !WasTrimmedCurve(*curve)))
    return basis;
  return &CreateTrimmedCurveNode(context, curve, *basis);
}

}  // namespace

Dtk_CurvePtr CurveBetweenVertices(const Dtk_Edge& edge) {
  const Dtk_CurvePtr curve = Dtk_CloneCurve(Clamped(edge.GetCurve(Dtk_Edge::Trim::kAsStored)));
  const Dtk_VertexPtr start = edge.GetStartVertex().value, end = edge.GetEndVertex().value;
  const std::optional<Dtk_pnt> from = PointOf(start.get()), to = PointOf(end.get());
  if (!curve || !from || !to) return curve;
  auto* const ring = start == end ? dtk_Cast<Dtk_NurbsCurve>(curve.get()) : nullptr;
  if (ring) CloseSeam(*ring);
  const double distance = ring ? kXtResolution : kAtVertex;
  if (!EndsAt(curve->StartPoint(), *start, distance) || !EndsAt(curve->EndPoint(), *end, distance))
    Dtk_TopologyTools::TrimBetween(*curve, *from, *to);
  return curve;
}

size_t CountCoedgesOnMeshes(const DtkParasolidWriteContext& context, const Dtk_Edge& edge) {
  return context.body.mayHaveMeshes ? DtkXt_CountMeshFaceCoedges(edge) : 0;
}

DtkXtNode* ConvertEdge(DtkParasolidWriteContext& context, const Dtk_EdgePtr& edge, bool withCurve) {
  if (DtkXtNode* const known = context.model.FindNodeByEntityId(*edge)) return known;
  const std::optional<Dtk_pnt> start = PointOf(edge->GetStartVertex().value.get());
  const std::optional<Dtk_pnt> end = PointOf(edge->GetEndVertex().value.get());
  if (!start || !end) {
    context.Report(XtReport::kEdgeWithUndefinedVertex, *edge);
    return nullptr;
  }
  DtkXtNode* const curve = withCurve ? ConvertCurveOfEdge(context, *edge, {*start, *end}) : nullptr;
  if (withCurve && !curve) {
    if (edge->GetStartVertexId() == edge->GetEndVertexId()) return nullptr;
    context.Report(XtReport::kEdgeCurveUndefined, *edge);
  }

  DtkXtNode& node = context.model.CreateNode(kXmtEdge, edge, XtIdMap::kOfBody);
  node.tolerance = edge->GetTolerance().value;
  if (curve) AttachGeometry(node, *curve);
  node.FindOrAddAttribute(XtChain::kAcross, XtList::kFins);
  CopyIdentity(context, node, edge->GetInfo());
  return &node;
}

DtkXtNode* ConvertVertex(DtkParasolidWriteContext& context, const Dtk_VertexPtr& vertex) {
  if (DtkXtNode* const known = context.model.FindNodeByEntityId(*vertex)) return known;
  const Dtk_PointPtr point = vertex->GetPoint();
  if (!point) {
    context.Report(XtReport::kVertexPointUndefined, *vertex);
    return nullptr;
  }
  DtkXtNode& node = context.model.CreateNode(kXmtVertex, vertex, XtIdMap::kOfBody);
  node.tolerance = vertex->GetTolerance().value;
  node.SetPartner(&CreatePointNode(context, point));
  node.FindOrAddAttribute(XtChain::kListed, XtList::kFins);
  CopyIdentity(context, node, vertex->GetInfo());
  return &node;
}

XtStraightness IsStraightNurbs(const DtkParasolidWriteContext& context, const Dtk_Curve& curve) {
  if (curve.GetType() == DTK_TYPE_LINE) return XtStraightness::kLine;
  const auto* const nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve);
  if (!nurbs) return XtStraightness::kCurved;
  const size_t last = nurbs->GetNumPoints() - 1;
  if (last < 2) return XtStraightness::kLine;

  const double small = context.options.smallDistance;
  Dtk_dir chord = nurbs->GetPoint(last) - nurbs->GetPoint(0);
  const bool hasChord = chord.Normalize() >= small;
  for (size_t i = 1; i < last; ++i) {
    const Dtk_dir away = nurbs->GetPoint(i) - nurbs->GetPoint(0);
    if (!((hasChord ? away.CrossProduct(chord) : away).Norm() <= small))
      return XtStraightness::kCurved;
  }
  return XtStraightness::kStraightSpline;
}

Dtk_NurbsCurvePtr MakeLineNurbs(const Dtk_pnt& start, const Dtk_pnt& end) {
  return Dtk_NurbsCurve::CreateWithMultiplicities(
      {1, {0.0, 1.0}, {2, 2}, {start, end}, {1.0, 1.0}});
}
