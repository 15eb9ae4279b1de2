#include "sources/util/topology/LoopCurves.h"

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"

namespace {

// A dump tells curves apart by the ids of their attribute sets.
void IdentifyForDump(Dtk_Curve& curve, const Dtk_InfoPtr& edgeInfo) {
  if (Dtk_API::GetConfiguration().DUMP_XML == 0 || !edgeInfo) return;
  if (!curve.GetInfo())
    curve.SetInfo(edgeInfo);
  else if (curve.GetInfo()->GetId() < 0)
    curve.GetInfo()->SetId(edgeInfo->GetId());
}

}  // namespace

Dtk_CurvePtr dtk_CurveAlong(const Dtk_OrientedCoedge& use) {
  const Dtk_EdgePtr edge = use.coedge->GetEdge().value;
  const Dtk_CurvePtr curve = Dtk_CloneCurve(edge ? edge->GetCurve() : nullptr);
  const bool isReversed = IsForward(use.orientation) != IsForward(use.coedge->GetOrientation());
  if (curve && isReversed) curve->Reverse();
  return curve;
}

Dtk_tab<Dtk_CurvePtr> Dtk_Loop::GetEdgeCurves() const {
  Dtk_tab<Dtk_CurvePtr> curves;
  for (const Dtk_OrientedCoedge& use : GetCoedges()) {
    if (use.coedge->IsDegenerated() != Dtk_Mark::kNo) continue;
    const Dtk_CurvePtr curve = dtk_CurveAlong(use);
    IdentifyForDump(*curve, use.coedge->GetEdge().value->GetInfo());
    curves.PushBack(curve);
  }
  return curves;
}

Dtk_Result<Dtk_tab<Dtk_CurvePtr>> Dtk_Loop::GetUVCurves() const {
  Dtk_Result<Dtk_tab<Dtk_CurvePtr>> curves;
  for (const Dtk_OrientedCoedge& use : GetCoedges()) {
    const Dtk_CurvePtr curve = Dtk_CloneCurve(use.coedge->GetUVCurve());
    if (!curve) {
      curves.status = dtkWarningTopologyIncomplete;
      continue;
    }
    if (IsForward(use.orientation) != IsForward(m_orientation)) curve->Reverse();
    curve->SetDimension(2);
    if (const Dtk_Result<Dtk_EdgePtr> edge = use.coedge->GetEdge())
      curve->EditInfo().AddAttribute("TOPO_ID_EDGE", static_cast<int32_t>(edge.value->GetID()));
    curves.value.PushBack(curve);
  }
  return curves;
}

Dtk_Result<Dtk_Box> Dtk_Loop::GetUVBoundingBox() const {
  Dtk_Box box;
  if (IsVertexLoop()) return {dtkErrorCannotCompute, box};
  for (const Dtk_OrientedCoedge& use : GetCoedges()) {
    const Dtk_CurvePtr& curve = use.coedge->GetUVCurve();
    if (!curve) return {dtkErrorCannotCompute, box};
    box.Merge(curve->GetBoundingBox().value);
  }

  // Round a closed surface the loop may run anywhere.
  const Dtk_FacePtr face = GetFace().value;
  const Dtk_SurfacePtr surface = face ? face->GetSurface() : nullptr;
  if (!surface) return {dtkNoError, box};
  const Dtk_Domain natural = surface->GetNaturalDomain().value;
  if (surface->IsUClosed()) box.min.x = 0, box.max.x = natural.uMax - natural.uMin;
  if (surface->IsVClosed()) box.min.y = 0, box.max.y = natural.vMax - natural.vMin;
  return {dtkNoError, box};
}
