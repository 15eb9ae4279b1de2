#include "sources/util/topology/TopologyCopy.h"

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"

namespace {

Dtk_VertexPtr CopyVertex(const Dtk_BodyPtr& target, const Dtk_Vertex& vertex) {
  const Dtk_VertexPtr copy = Dtk_Vertex::Create(target);
  copy->SetPoint(vertex.GetPoint());
  copy->SetInfo(vertex.GetInfo());
  if (const Dtk_Result<double> tolerance = vertex.GetTolerance()) copy->SetTolerance(*tolerance);
  return copy;
}

// The copy that the map knows, else the one that `make` gives.
template <class T, class Make>
Dtk_SmartPtr<T> CopyOnce(const T& source, TopologyCopyMap& copies, const Make& make) {
  Dtk_TopologicalEntityPtr& copy = copies[source.GetId()];
  if (!copy) copy = make();
  return Dtk_SmartPtr<T>::DynamicCastFrom(copy);
}

}  // namespace

namespace Dtk_TopologyTools {

void TrimBetween(Dtk_Curve& curve, const Dtk_pnt& start, const Dtk_pnt& end) {
  constexpr double kRounded = 2e-6;       // millimetres
  constexpr double kShortestEdge = 1e-5;  // what is left of a whole turn has to be longer
  const Dtk_pnt first = curve.StartPoint(), last = curve.EndPoint();
  const double reach = first.IsEqual(last, kRounded) ? kShortestEdge : kRounded;
  if (first.IsEqual(start, reach) && last.IsEqual(end, reach)) return;
  if (curve.GetParamMin() <= curve.GetParamMax()) return curve.SetTrimmingPoints(start, end);
  curve.SetTrimmingPoints(end, start);
  curve.TrimByParameters(curve.GetParamMax(), curve.GetParamMin());
}

Dtk_CurvePtr CopyCurve(const Dtk_Edge& edge) {
  const Dtk_CurvePtr curve = Dtk_CloneCurve(edge.GetCurve(Dtk_Edge::Trim::kAsStored));
  const Dtk_VertexPtr start = edge.GetStartVertex().value, end = edge.GetEndVertex().value;
  if (curve && start && end && start->GetPoint() && end->GetPoint())
    TrimBetween(*curve, start->GetPoint()->GetPoint(), end->GetPoint()->GetPoint());
  return curve;
}

Dtk_EdgePtr CopyEdge(const Dtk_BodyPtr& target, const Dtk_Edge& edge, TopologyCopyMap& copies) {
  const Dtk_EdgePtr copy = Dtk_Edge::Create(target);
  copy->SetInfo(edge.GetInfo());
  if (const Dtk_Result<double> tolerance = edge.GetTolerance()) copy->SetTolerance(*tolerance);
  const auto copyOf = [&](const Dtk_Vertex& vertex) {
    return CopyOnce(vertex, copies, [&] { return CopyVertex(target, vertex); });
  };
  if (const Dtk_Result<Dtk_VertexPtr> start = edge.GetStartVertex())
    copy->SetStartVertex(copyOf(**start));
  if (const Dtk_Result<Dtk_VertexPtr> end = edge.GetEndVertex()) copy->SetEndVertex(copyOf(**end));
  copy->SetCurve(CopyCurve(edge));
  return copy;
}

Dtk_CoedgePtr CopyCoedge(const Dtk_BodyPtr& target, const Dtk_Coedge& coedge,
                         TopologyCopyMap& copies) {
  const Dtk_CoedgePtr copy = Dtk_Coedge::Create(target);
  copy->SetInfo(coedge.GetInfo());
  copy->SetUVCurve(coedge.GetUVCurve());
  copy->SetOrientation(coedge.GetOrientation());
  if (const Dtk_EdgePtr edge = coedge.GetEdge().value)
    copy->SetEdge(CopyOnce(*edge, copies, [&] { return CopyEdge(target, *edge, copies); }));
  return copy;
}

Dtk_LoopPtr CopyLoop(const Dtk_BodyPtr& target, const Dtk_Loop& loop, TopologyCopyMap& copies) {
  const Dtk_LoopPtr copy = Dtk_Loop::Create(target, loop.GetNumCoedges());
  copy->SetInfo(loop.GetInfo());
  for (size_t i = 0; i < loop.GetNumCoedges(); ++i)
    if (const Dtk_Result<Dtk_OrientedCoedge> use = loop.GetCoedge(i))
      copy->AddCoedge(CopyCoedge(target, *use->coedge, copies), use->orientation);
  copy->SetOrientation(loop.GetOrientation());
  return copy;
}

Dtk_FacePtr CopyFace(const Dtk_BodyPtr& target, const Dtk_Face& face, TopologyCopyMap& copies) {
  const Dtk_FacePtr copy = Dtk_Face::Create(target);
  copy->SetInfo(face.GetInfo());
  for (size_t i = 0; i < face.GetNumLoops(); ++i) {
    const Dtk_LoopPtr loop = face.GetLoop(i).value;
    if (!loop) continue;
    if (!loop->IsVertexLoop())
      copy->AddLoop(CopyLoop(target, *loop, copies), loop->IsOuter());
    else if (const Dtk_VertexPtr vertex = loop->GetVertex())
      copy->AddVertexLoop(CopyVertex(target, *vertex));
  }
  copy->SetSurface(face.GetSurface());
  copy->SetDomain(face.GetDomain().value);
  return copy;
}

Dtk_ShellPtr CopyWireShell(const Dtk_BodyPtr& target, const Dtk_Shell& shell) {
  if (!shell.HasWires()) return nullptr;
  const Dtk_ShellPtr copy = Dtk_Shell::Create(target);
  copy->SetInfo(shell.GetInfo());
  TopologyCopyMap copies;
  for (size_t i = 0; i < shell.GetNumWires(); ++i)
    if (const Dtk_Result<Dtk_OrientedFace> wire = shell.GetFace(i, Dtk_Shell::Which::kWires))
      copy->AddFace(CopyFace(target, *wire->face, copies), wire->orientation,
                    Dtk_Shell::Which::kWires);
  return copy;
}

}  // namespace Dtk_TopologyTools

void Dtk_SeparateWireShells(const Dtk_BodyPtr& target, const Dtk_BodyPtr& source) {
  if (!source) return;
  for (const Dtk_ShellPtr& shell : source->GetShells())
    if (const Dtk_ShellPtr copy = Dtk_TopologyTools::CopyWireShell(target, *shell))
      target->AddOpenShell(copy);
}
