#include "cdtk/faces/EdgeTrimming.h"

#include "cdtk/faces/CoEdgeSplitting.h"
#include "cdtk/faces/EdgeSplitting.h"
#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"
#include "cdtk/intersect/plane/CurvePair.h"

namespace {

using cdtk::Distance;

constexpr double kShortestToCut = 2.2;  // tolerances
constexpr double kShortestPiece = 1e-4;

void CutOffEnd(CDtkTopo_Solid& solid, CDtkTopo_Edge& edge, EdgeEnd end, const Dtk_pnt& point) {
  const bool atStart = end == EdgeEnd::kStart;
  const Dtk_pnt first = edge.Curve()->StartPoint(), last = edge.Curve()->EndPoint();
  auto piece = edge.Curve()->Clone();
  (atStart ? piece.get() : edge.EditCurve())->SetLimits(first, point);
  (atStart ? edge.EditCurve() : piece.get())->SetLimits(point, last);

  CDtkTopo_Vertex* vertex = &solid.MakeVertex(point);
  CDtkTopo_Edge& added =
      solid.MakeEdge(atStart ? edge.StartVertex() : vertex, atStart ? vertex : edge.EndVertex(),
                     std::move(piece), edge.flags);
  added.tolerance = edge.tolerance;
  edge.SetVertex(end, vertex);
  for (CDtkTopo_CoEdge* coedge : edge.CoEdges()) {
    const CDtk2d_Curve* pcurve = coedge->PCurve();
    if (pcurve && coedge->Surface()) {
      const Dtk_2dpnt uv =
          coedge->Surface()->ParamOfPointAlongPCurve(pcurve, point, CurveEnd::kNone);
      SplitOff(*coedge, end, &added, {*pcurve, uv});
    } else {
      AddCoEdgeBeside(*coedge, end, &added);
    }
  }
}

// One of two coedges that cross.
struct Crosser {
  Crosser(CDtkTopo_CoEdge& use, const CDtk3d_Surf& surface, double reach)
      : coedge(use),
        ends{surface.PointAt(use.GetStartPoint2d()), surface.PointAt(use.GetEndPoint2d())},
        tolerance(reach),
        canBeCut(use.Curve() &&
                 use.Curve()->GetLength(cdtk::kCoarseTolerance) >= kShortestToCut * reach) {}

  bool EndsAt(const Dtk_pnt& point) const {
    return Distance(ends[0], point) < tolerance || Distance(ends[1], point) < tolerance;
  }

  bool CutAt(const Dtk_pnt& point, bool insideOther) const {
    if (EndsAt(point) ||
        !SplitAtParameter(*coedge.Edge(), coedge.Curve()->ParamOfPoint(point), kShortestPiece))
      return false;
    const CDtkTopo_CoEdge& behind =
        coedge.IsReversed() ? coedge.Wire()->GetNextCoEdge(coedge) : coedge;
    if (insideOther) behind.Edge()->Set(EdgeFlag::kLoose);
    for (const CDtkTopo_CoEdge* use : coedge.RingMembers()) {
      if (use->Face()) use->Face()->Set(FaceFlag::kToRework);
    }
    return true;
  }

  CDtkTopo_Vertex& VertexNear(const Dtk_pnt& point) const {
    CDtkTopo_Vertex &start = *coedge.Edge()->StartVertex(), &end = *coedge.Edge()->EndVertex();
    return Distance(end.Point(), point) <= Distance(start.Point(), point) ? end : start;
  }

  CDtkTopo_CoEdge& coedge;
  std::array<Dtk_pnt, 2> ends;
  double tolerance;
  bool canBeCut;
};

int CutAtCrossing(const Crosser& a, const Crosser& b, const Dtk_pnt& point, uint32_t hit) {
  const bool insideA = (hit & kInside1) && a.canBeCut, insideB = (hit & kInside2) && b.canBeCut;
  int count = insideA && a.CutAt(point, insideB);
  if (insideA != insideB) (insideA ? b : a).coedge.Edge()->Set(EdgeFlag::kLoose);
  count += insideB && b.CutAt(point, insideA);
  if (count > 0) a.VertexNear(point).LinkCoincident(b.VertexNear(point));
  return count;
}

bool IsComplete(const CDtkTopo_CoEdge& coedge) {
  return coedge.PCurve() && coedge.Surface() && coedge.GetStartVertex() && coedge.GetEndVertex();
}

}  // namespace

void TrimEdgeToRange(CDtkTopo_Solid& solid, CDtkTopo_Edge& edge, const Dtk_Range& range,
                     double tolerance) {
  const CDtk3d_Curve* curve = edge.Curve();
  if (!curve || edge.IsUnused()) return;
  const Dtk_pnt first = curve->PointAt(range.start), last = curve->PointAt(range.end);
  const bool cutsEnd = Distance(curve->EndPoint(), last) > tolerance;
  if (Distance(curve->StartPoint(), first) > tolerance)
    CutOffEnd(solid, edge, EdgeEnd::kStart, first);
  if (cutsEnd) CutOffEnd(solid, edge, EdgeEnd::kEnd, last);
}

int SplitCrossingCoEdges(CDtkTopo_CoEdge& a, CDtkTopo_CoEdge& b, double tolerance) {
  using cdtk::in_plane::IsFreeForm;
  if (!IsComplete(a) || !IsComplete(b)) return 0;
  const CDtk3d_Surf& surface = *a.Surface();
  const bool freeForm = IsFreeForm(*a.PCurve()) || IsFreeForm(*b.PCurve());
  const CDtkIntCv2d_CurveCurve crossings(*a.PCurve(), *b.PCurve(),
                                         freeForm ? tolerance : cdtk::kTolerance, &surface);
  const Crosser first(a, surface, tolerance), second(b, surface, tolerance);
  if (crossings.Count() <= second.EndsAt(first.ends[0]) + second.EndsAt(first.ends[1])) return 0;

  for (const CDtkIntCv2d_Result& hit : crossings.Results()) {
    if (hit.flags & kOverlap) continue;
    if (const int count = CutAtCrossing(first, second, surface.PointAt(hit.point), hit.flags))
      return count;
  }
  return 0;
}
