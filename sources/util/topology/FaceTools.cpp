#include "sources/util/topology/FaceTools.h"

#include <algorithm>
#include <unordered_set>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"

namespace {

// Of the parameter plane, where lengths are no lengths.
constexpr double kSameEnds = 1e-8, kShortestCurve = 0.001;

Dtk_tab<Dtk_CoedgePtr> CoedgesOf(const Dtk_Face& face) {
  Dtk_tab<Dtk_CoedgePtr> coedges;
  for (size_t i = 0; i < face.GetNumLoops(); ++i)
    if (const Dtk_LoopPtr loop = face.GetLoop(i).value)
      for (const Dtk_OrientedCoedge& use : loop->GetCoedges()) coedges.PushBack(use.coedge);
  return coedges;
}

// Each one once.
std::unordered_set<Dtk_Curve*> UVCurvesOf(const Dtk_Face& face) {
  std::unordered_set<Dtk_Curve*> curves;
  for (const Dtk_CoedgePtr& coedge : CoedgesOf(face))
    if (coedge->GetUVCurve()) curves.insert(coedge->GetUVCurve().get());
  return curves;
}

// value -> factor * value + shift.
struct Mapping {
  double factor = 1, shift = 0;

  Mapping(const Dtk_Range& from, const Dtk_Range& to)
      : factor(from.Length() == 0 ? 1 : to.Length() / from.Length()),
        shift(to.start - factor * from.start) {}
  double operator()(double value) const { return factor * value + shift; }
};

}  // namespace

int dtk_CheckFace(const Dtk_Face& face) {
  if (!face.GetSurface(Dtk_Face::Bounds::kAsStored)) return dtkTopologyFaceHasNoSurface;
  if (face.GetNumLoops() == 0) return dtkTopologyFaceIsUnbounded;
  const Dtk_tab<Dtk_CoedgePtr> coedges = CoedgesOf(face);
  const bool hasCurve = std::any_of(coedges.begin(), coedges.end(), [](const auto& coedge) {
    return coedge->IsDegenerated() == Dtk_Mark::kNo;
  });
  return hasCurve || coedges.IsEmpty() ? dtkNoError : dtkTopologyFaceHasNo3DGeom;
}

void Dtk_CheckLoopCoedges(const Dtk_Loop& loop) {
  for (const Dtk_OrientedCoedge& use : loop.GetCoedges()) {
    const Dtk_CurvePtr& curve = use.coedge->GetUVCurve();
    if (curve && curve->StartPoint().IsEqual(curve->EndPoint(), kSameEnds) &&
        curve->GetLength() < kShortestCurve)
      use.coedge->InitUseAttribute();
  }
}

void dtk_RemapFaceParameters(Dtk_Face& face, const Dtk_Domain& from, const Dtk_Domain& to) {
  const Mapping u({from.uMin, from.uMax}, {to.uMin, to.uMax});
  const Mapping v({from.vMin, from.vMax}, {to.vMin, to.vMax});
  const Dtk_transfo mapping({u.factor, 0, 0}, {0, v.factor, 0}, {0, 0, 1}, {u.shift, v.shift, 0});
  for (Dtk_Curve* curve : UVCurvesOf(face)) {
    const Dtk_InfoPtr info = curve->GetInfo();  // may hold points in space, which don't move
    curve->SetInfo(nullptr);
    curve->Transform(mapping);
    curve->SetInfo(info);
  }
  if (const Dtk_Result<Dtk_Domain> box = face.GetDomain())
    face.SetDomain({u(box->uMin), u(box->uMax), v(box->vMin), v(box->vMax)});
}

void dtk_TransformFaceKernelData(const Dtk_Face& face, const Dtk_transfo& transform) {
  for (const Dtk_Curve* curve : UVCurvesOf(face))
    if (curve->GetInfo()) Dtk_KernelData::TransformCurvePoints(*curve->GetInfo(), transform);
}
