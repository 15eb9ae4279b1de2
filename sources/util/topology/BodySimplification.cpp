// Exchanging the geometry of a body for kinds that other systems take more readily.
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "sources/util/surfaces/Dtk_WrappingSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/FaceTools.h"
#include "sources/util/topology/RevolutionFaces.h"

namespace {

// --- Faces ---

// Beyond its rails, or with a rail that is a point, it is no ruled surface to other systems.
bool IsOddRuled(const Dtk_Surface& surface) {
  constexpr double kBeyondRail = 1e-8, kNoLength = 1e-8;
  const auto* ruled = dtk_Cast<Dtk_RuledSurface>(&surface);
  if (!ruled) return false;
  const Dtk_Domain domain = ruled->GetDomain();
  return domain.vMin < -kBeyondRail || domain.vMax > 1 + kBeyondRail ||
         ruled->GetFirstCurve()->GetLength() < kNoLength ||
         ruled->GetSecondCurve()->GetLength() < kNoLength;
}

// A blend is long and narrow: unless its face is a triangle, u gets more room.
void StretchBlend(Dtk_Face& face, Dtk_NurbsSurface& form) {
  constexpr double kStretch = 100;
  const Dtk_LoopPtr loop = face.GetLoop(0).value;
  if (!loop || loop->GetNumCoedges() <= 3) return;
  const Dtk_Domain before = form.GetNaturalDomain().value, after = Stretched(before, kStretch, 1);
  if (form.MapKnotsOntoBox(after) != dtkNoError) return;
  if (form.HasDomain()) form.TrimByDomain(Stretched(form.GetDomain(), kStretch, 1));
  dtk_RemapFaceParameters(face, before, after);
}

void Simplify(Dtk_Face& face) {
  dtk_PrepareFaceForScaling(face);
  const Dtk_SurfacePtr surface = face.GetSurface();
  if (!surface) return;
  const bool unwraps = Dtk_API::IsStarted() && Dtk_API::IsConfigSwitchAClear();
  const Dtk_SurfacePtr core = unwraps ? Dtk_InnermostSurface(surface) : surface;
  if (unwraps && core->GetType() == DTK_TYPE_STANDARD_REVOLUTION_SURFACE)
    return dtk_ExchangeRevolutionParameters(face);

  const bool isBlend = core->GetType() == DTK_TYPE_BLEND_SURFACE;
  const Dtk_NurbsSurfacePtr form = isBlend || IsOddRuled(*core) ? core->ToNurbs() : nullptr;
  if (!form) return;
  if (isBlend) StretchBlend(face, *form);
  face.SetSurface(Dtk_WrapLike(*surface, form, Dtk_NormalSense::kSame));
}

// --- Curves ---

Dtk_CurvePtr ValidFormOr(const Dtk_CurvePtr& curve) {
  const Dtk_NurbsCurvePtr form = curve->ToNurbs();
  return form && dtk_IsNurbsCurveValid(*form) ? Dtk_CurvePtr(form) : curve;
}

bool IsFormula(const Dtk_Curve& curve) {
  return curve.GetType() == DTK_TYPE_OFFSET_CURVE || curve.GetType() == DTK_TYPE_PARAMETRIC_CURVE;
}

void Simplify(Dtk_Edge& edge, Dtk_Edge::Trim trim) {
  const Dtk_CurvePtr curve = edge.GetCurve(trim);
  if (!curve || curve->GetType() == DTK_TYPE_NURBS_CURVE) return;
  if (IsFormula(*curve) || curve->GetType() == DTK_TYPE_INTERSECTION_CURVE)
    edge.SetCurve(ValidFormOr(curve));
  else
    curve->NormalizeParametrization();
}

void Simplify(Dtk_Coedge& coedge) {
  if (const Dtk_CurvePtr curve = coedge.GetUVCurve(); curve && IsFormula(*curve))
    coedge.SetUVCurve(ValidFormOr(curve));
}

}  // namespace

int Dtk_Body::SimplifyGeometry(bool trimEdges) {
  dtk_UnshareSurfaceGeometry(*this);  // an edge's line gets other parameters
  for (const Dtk_FacePtr& face : GetEntities<Dtk_Face>()) Simplify(*face);
  for (const Dtk_EdgePtr& edge : GetEntities<Dtk_Edge>())
    Simplify(*edge, trimEdges ? Dtk_Edge::Trim::kAtVertices : Dtk_Edge::Trim::kAsStored);
  for (const Dtk_CoedgePtr& coedge : GetEntities<Dtk_Coedge>()) Simplify(*coedge);
  return dtkNoError;
}
