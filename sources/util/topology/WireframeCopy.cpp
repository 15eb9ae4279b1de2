// A body's edges without its faces, and two vertices made one.
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"

namespace {

// An edge may lack its curve when a coedge of it says that it stands for nothing.
bool StandsForNothing(const Dtk_Edge& edge) {
  for (size_t i = 0; i < edge.GetNumCoedges(); ++i) {
    const Dtk_CoedgePtr coedge = edge.GetCoedge(i).value;
    if (coedge && coedge->HasUseMark()) return true;
  }
  return false;
}

}  // namespace

Dtk_Result<Dtk_BodyPtr> Dtk_Body::CreateWireframeCopy() const {
  if (IsFromKernel()) return {dtkErrorCannotCompute};
  const Dtk_BodyPtr copy = CreateCopy(*this);
  for (const Dtk_FacePtr& face : copy->GetEntities<Dtk_Face>()) face->SetSurface(nullptr);
  for (const Dtk_CoedgePtr& coedge : copy->GetEntities<Dtk_Coedge>()) coedge->SetUVCurve(nullptr);
  for (const Dtk_ShellPtr& shell : copy->GetEntities<Dtk_Shell>()) shell->TurnFacesIntoWires();

  bool hasCurve = false, isComplete = true;
  for (const Dtk_EdgePtr& edge : copy->GetEntities<Dtk_Edge>()) {
    if (edge->GetCurve())
      hasCurve = true;
    else if (!StandsForNothing(*edge))
      isComplete = false;
  }
  if (!hasCurve) return {dtkTopologyFaceHasNo3DGeom, copy};
  return {isComplete ? dtkNoError : dtkWarningTopologyIncomplete, copy};
}

int Dtk_Body::ReplaceVertex(const Dtk_VertexPtr& kept, const Dtk_VertexPtr& dropped) {
  if (!Holds(kept.get()) || !Holds(dropped.get())) return dtkTopologyInvalidId;
  if (kept == dropped) return dtkNoError;
  const Dtk_ID id = dropped->GetID();
  for (size_t i = 0; i < dropped->GetNumEdges(); ++i) {
    const Dtk_EdgePtr edge = dropped->GetEdge(i).value;
    if (edge && edge->GetStartVertexId() == id) edge->SetStartVertex(kept);
    if (edge && edge->GetEndVertexId() == id) edge->SetEndVertex(kept);
  }
  dropped->SetBody(nullptr);
  m_entities[id] = nullptr;
  --m_countByType[DTK_TYPE_VERTEX];
  return dtkNoError;
}
