#include "geom/bridge/faces/CDtkToDtk_Loop.h"

#include <algorithm>
#include <ranges>

#include "cdtk/curves/CDtk3d_Line.h"
#include "geom/bridge/curves/CDtkToDtk_Curve.h"
#include "geom/bridge/curves/UVCurveSmoothing.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Vertex.h"

namespace {

// --- Entities behind the shapes ---

template <class T>
Dtk_SmartPtr<T> FormerResult(const BodyRebuild& rebuild, const CDtkTopo_Shape& shape) {
  return shape.outputEntityId < rebuild.firstId ? nullptr
                                                : FindEntity<T>(rebuild.body, shape.outputEntityId);
}

Dtk_VertexPtr SharedVertex(const BodyRebuild& rebuild, CDtkTopo_Vertex* vertex) {
  if (!vertex) return nullptr;
  const auto known = FormerResult<Dtk_Vertex>(rebuild, *vertex);
  return known ? known : CDtkToDtk_Vertex(rebuild, *vertex);
}

Dtk_EdgePtr SharedEdge(const BodyRebuild& rebuild, CDtkTopo_Edge& edge) {
  const auto known = FormerResult<Dtk_Edge>(rebuild, edge);
  return known ? known : CDtkToDtk_Edge(rebuild, edge);
}

void TakeAttributes(const Dtk_CurvePtr& curve, const Dtk_CurvePtr& source) {
  if (!curve || !source) return;
  auto* const nurbs = dtk_Cast<Dtk_NurbsCurve>(curve.get());
  const auto* const sourceNurbs = dtk_Cast<Dtk_NurbsCurve>(source.get());
  if (nurbs && sourceNurbs) nurbs->SetKind(sourceNurbs->GetKind());
  curve->CopyInfo(*source);
}

// --- Curves in (u, v) ---

Dtk_CurvePtr UVCurveOf(const CDtkTopo_CoEdge& coedge, const CDtk3d_Surf& surface,
                       ConversionOptions options) {
  const Dtk_CurvePtr curve = CDtkToDtk_PCurve(coedge.PCurve(), &surface);
  if (!curve) return nullptr;
  if (!coedge.IsReversed()) curve->Reverse();
  return options & kForTransmitData ? SmoothedUVCurve(curve, surface) : curve;
}

// --- Curves in space ---

void TrimToEdge(Dtk_Curve& result, const CDtkTopo_Edge& edge) {
  const CDtk3d_Curve& curve = *edge.Curve();
  const bool isBounded = curve.IsBounded();
  if (!isBounded && !(edge.StartVertex() && edge.EndVertex())) return;
  Dtk_pnt start = isBounded ? curve.StartPoint() : edge.StartVertex()->Point();
  Dtk_pnt end = isBounded ? curve.EndPoint() : edge.EndVertex()->Point();
  if (curve.Kind() == CDtk3d_Kind::kLine) {
    start = curve.PointAt(curve.ParamOfPoint(start));
    end = curve.PointAt(curve.ParamOfPoint(end));
  }
  result.SetTrimmingPoints(start, end);
  if (curve.Kind() == CDtk3d_Kind::kLine) result.GetParamMin();  // settles the trim
}

void ReplaceByPolyline(Dtk_Edge& edge) {
  constexpr int kSamples = 10;
  constexpr double kTolerance = 0.01;
  const Dtk_CurvePtr curve = edge.GetCurve(Dtk_Edge::Trim::kAsStored);
  if (const Dtk_CurvePtr polyline = curve ? curve->Discretize(kSamples, kTolerance) : nullptr)
    edge.SetCurve(polyline);
}

}  // namespace

Dtk_LoopPtr CDtkToDtk_Loop(const BodyRebuild& rebuild, const CDtkTopo_Wire& wire,
                           const CDtk3d_Surf& surface) {
  const std::vector<CDtkTopo_CoEdge*> coedges = wire.Loop();
  if (coedges.empty()) return nullptr;
  const Dtk_LoopPtr loop = Dtk_Loop::Create(rebuild.body, coedges.size());
  for (const CDtkTopo_CoEdge* coedge : coedges | std::views::reverse)
    loop->AddCoedge(CDtkToDtk_Coedge(rebuild, *coedge, surface), Dtk_Orientation::kForward);
  return loop;
}

Dtk_CoedgePtr CDtkToDtk_Coedge(const BodyRebuild& rebuild, const CDtkTopo_CoEdge& coedge,
                               const CDtk3d_Surf& surface) {
  const bool isOnMesh = surface.Kind() == CDtk3d_Kind::kSMesh;
  const Dtk_CoedgePtr result = Dtk_Coedge::Create(rebuild.body);
  if (!isOnMesh) result->SetUVCurve(UVCurveOf(coedge, surface, rebuild.options));
  result->SetOrientation(OrientationOf(coedge.IsReversed()));
  if (CDtkTopo_Edge* edge = coedge.Edge()) {
    const Dtk_EdgePtr shared = SharedEdge(rebuild, *edge);
    if (isOnMesh) ReplaceByPolyline(*shared);
    result->SetEdge(shared);
  }
  if (!coedge.Curve()) result->InitUseAttribute();

  if (const auto source = SourceOf<Dtk_Coedge>(rebuild, coedge)) {
    TakeAttributes(result->GetUVCurve(), source->GetUVCurve());
    result->CopyInfo(*source);
  }
  return result;
}

Dtk_EdgePtr CDtkToDtk_Edge(const BodyRebuild& rebuild, CDtkTopo_Edge& edge) {
  const Dtk_VertexPtr start = SharedVertex(rebuild, edge.StartVertex());
  const Dtk_VertexPtr end = SharedVertex(rebuild, edge.EndVertex());
  const Dtk_EdgePtr result = Dtk_Edge::Create(rebuild.body);
  result->SetStartVertex(start);
  result->SetEndVertex(end);
  if (edge.tolerance >= 0) result->SetTolerance(edge.tolerance);
  const Dtk_CurvePtr curve = CDtkToDtk_Curve(edge.Curve(), false);
  if (curve) TrimToEdge(*curve, edge);
  result->SetCurve(curve);

  if (const auto source = SourceOf<Dtk_Edge>(rebuild, edge)) {
    TakeAttributes(curve, source->GetCurve(Dtk_Edge::Trim::kAsStored));
    result->CopyInfo(*source);
  }
  result->EditInfo();  // an edge always has a set
  edge.outputEntityId = static_cast<int32_t>(result->GetID());
  return result;
}

Dtk_VertexPtr CDtkToDtk_Vertex(const BodyRebuild& rebuild, CDtkTopo_Vertex& vertex) {
  const Dtk_VertexPtr result = Dtk_Vertex::Create(rebuild.body);
  result->SetPoint(Dtk_Point::Create(vertex.Point()));
  if (vertex.tolerance >= 0) result->SetTolerance(vertex.tolerance);
  if (const auto source = SourceOf<Dtk_Vertex>(rebuild, vertex)) result->SetInfo(source->GetInfo());
  vertex.outputEntityId = static_cast<int32_t>(result->GetID());
  return result;
}
