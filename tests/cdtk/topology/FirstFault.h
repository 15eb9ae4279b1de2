// What has to hold for a solid after every operation.
#pragma once

#include <algorithm>
#include <string>

#include "cdtk/topology/CDtkTopo_Solid.h"

namespace first_fault {

using cdtk::Distance;

inline std::string OfEdge(const CDtkTopo_Edge& edge, double tolerance) {
  for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd}) {
    const CDtkTopo_Vertex* vertex = edge.Vertex(end);
    if (!vertex) return "an edge lacks a vertex";
    const auto ring = vertex->Edges();
    if (std::ranges::count(ring, &edge) != 1) return "an edge isn't once in its vertex's ring";
    if (ring.back()->GetNextEdgeAtVertex(*vertex) != ring.front()) return "a vertex's ring is open";
    const CDtk3d_Curve* curve = edge.Curve();
    if (curve && Distance(curve->PointAt(ParamAt(*curve, end)), vertex->Point()) > tolerance)
      return "a curve misses its vertex";
  }
  const auto uses = edge.CoEdges();
  if (std::ranges::count(uses, &edge, &CDtkTopo_CoEdge::Edge) != std::ssize(uses))
    return "a ring holds a coedge of another edge";
  if (uses.size() == 2 && uses[0]->IsReversed() == uses[1]->IsReversed())
    return "both coedges of an edge run the same way";
  return {};
}

inline std::string OfCoEdge(const CDtkTopo_CoEdge& coedge, double tolerance) {
  if (!coedge.Edge() || !coedge.PCurve()) return "a coedge lacks its edge or pcurve";
  if (coedge.Edge()->IsUnused() || !coedge.Edge()->GetCoEdge()->IsSameRing(coedge))
    return "an edge doesn't know its coedge";
  const CDtkTopo_Vertex* joint = coedge.Wire()->GetPreviousCoEdge(coedge).GetEndVertex();
  if (!joint || !joint->IsSameRing(*coedge.GetStartVertex())) return "a loop is torn";
  const CDtk3d_Surf& surface = *coedge.Surface();
  for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd}) {
    if (Distance(surface.PointAt(coedge.GetPoint2d(end)), coedge.GetVertex(end)->Point()) >
        tolerance)
      return "a pcurve misses its vertex";
  }
  const CDtk3d_Curve* curve = coedge.Curve();
  if (!curve) return {};
  const Dtk_pnt middle = surface.PointAt(coedge.GetMidPoint2d());
  const double t = std::clamp(curve->ParamOfPoint(middle), curve->Start(), curve->End());
  return Distance(curve->PointAt(t), middle) > tolerance ? "a pcurve leaves its curve" : "";
}

inline std::string OfFace(const CDtkTopo_Face& face, double tolerance) {
  double area = 0;
  for (const CDtkTopo_Wire& wire : face.Wires()) {
    if (wire.Face() != &face) return "a wire doesn't know its face";
    for (const CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
      if (coedge.Wire() != &wire) return "a coedge doesn't know its wire";
      if (auto fault = OfCoEdge(coedge, tolerance); !fault.empty()) return fault;
    }
    if (!wire.Has(WireFlag::kNotClosedInUV) && !wire.IsClosedInUV(tolerance))
      return "a loop has a gap in (u, v)";
    area += wire.GetSignedArea(AreaOrigin::kZero);
  }
  return area > 0 ? "" : "a face's area isn't positive";
}

}  // namespace first_fault

// Empty for a sound solid.
inline std::string FirstFault(const CDtkTopo_Solid& solid, double tolerance = 1e-5) {
  for (const CDtkTopo_Edge& edge : solid.Edges()) {
    if (auto fault = first_fault::OfEdge(edge, tolerance); !fault.empty()) return fault;
  }
  for (const CDtkTopo_Face& face : solid.Faces()) {
    if (face.GetSolid() != &solid) return "a face doesn't know its solid";
    if (auto fault = first_fault::OfFace(face, tolerance); !fault.empty()) return fault;
  }
  return {};
}
