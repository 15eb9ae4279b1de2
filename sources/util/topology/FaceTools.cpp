#include "sources/util/topology/FaceTools.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/surfaces/Dtk_TurnedSurface.h"
#include "sources/util/surfaces/Dtk_WrappingSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"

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
  double operator()(double value) const {
    return std::abs(value) < kUnbounded ? factor * value + shift : value;
  }
};

double SpeedOf(const Dtk_CurvePtr& curve) {
  constexpr double kNoDirection = 1e-8;
  const auto* line = dtk_Cast<Dtk_Line>(curve.get());
  return line && line->GetDirection().Norm() > kNoDirection ? line->GetDirection().Norm() : 1;
}

// How far a step of 1 goes in u and in v, where the surface is straight; else 1.
Dtk_2dVector UnitsOf(const Dtk_Surface& surface) {
  if (const auto* plane = dtk_Cast<Dtk_PlaneSurface>(&surface))
    return {plane->GetUDirection().Norm(), plane->GetVDirection().Norm()};
  if (const auto* extrusion = dtk_Cast<Dtk_LinearExtrusionSurface>(&surface))
    return {SpeedOf(extrusion->GetCurve()), extrusion->GetDirection().Norm()};
  const auto* turned = dtk_Cast<Dtk_TurnedSurface>(&surface);
  if (!turned) return {1, 1};
  const double speed = SpeedOf(turned->GetRevolvedCurve());
  return turned->ProfileDirection() == Along::kU ? Dtk_2dVector{speed, 1} : Dtk_2dVector{1, speed};
}

Dtk_SurfacePtr NormalizedCopy(const Dtk_SurfacePtr& surface) {
  const Dtk_SurfacePtr copy = Dtk_CloneSurface(surface);
  if (auto* plane = dtk_Cast<Dtk_PlaneSurface>(copy.get())) plane->NormalizeDirections();
  if (auto* swept = dtk_Cast<Dtk_LinearExtrusionSurface>(copy.get())) swept->NormalizeDirection();
  if (auto* turned = dtk_Cast<Dtk_TurnedSurface>(copy.get())) turned->NormalizeDirections();
  return copy;
}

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
  dtk_ReplaceUVCurves(face, [&](const Dtk_CurvePtr& curve) {
    const Dtk_InfoPtr info = curve->GetInfo();  // may hold points in space, which don't move
    curve->SetInfo(nullptr);
    curve->Transform(mapping);
    curve->SetInfo(info);
    return curve;
  });
  if (const Dtk_Result<Dtk_Domain> box = face.GetDomain())
    face.SetDomain({u(box->uMin), u(box->uMax), v(box->vMin), v(box->vMax)});
}

void dtk_TransformFaceKernelData(const Dtk_Face& face, const Dtk_transfo& transform) {
  for (const Dtk_Curve* curve : UVCurvesOf(face))
    if (curve->GetInfo()) Dtk_KernelData::TransformCurvePoints(*curve->GetInfo(), transform);
}

void dtk_PrepareFaceForScaling(Dtk_Face& face) {
  constexpr double kRounding = 1e-14;
  const Dtk_SurfacePtr surface = face.GetSurface();
  if (!surface) return;
  const Dtk_2dVector units = UnitsOf(*Dtk_InnermostSurface(surface));
  if (std::abs(units.u - 1) < kRounding && std::abs(units.v - 1) < kRounding) return;
  const Dtk_SurfacePtr normalized = NormalizedCopy(Dtk_InnermostSurface(surface));
  dtk_RemapFaceParameters(face, {0, 1, 0, 1}, {0, units.u, 0, units.v});
  face.SetSurface(Dtk_WrapLike(*surface, normalized, Dtk_NormalSense::kSame));
}

bool Dtk_EdgeTouchesMeshFace(const Dtk_EdgePtr& edge) {
  for (size_t i = 0; edge && i < edge->GetNumCoedges(); ++i) {
    const Dtk_CoedgePtr coedge = edge->GetCoedge(i).value;
    const Dtk_FacePtr face = coedge ? coedge->GetFace().value : nullptr;
    const Dtk_SurfacePtr surface = face ? face->GetSurface(Dtk_Face::Bounds::kAsStored) : nullptr;
    if (surface && surface->GetType() == DTK_TYPE_MESH_SURFACE) return true;
  }
  return false;
}

void dtk_ReplaceUVCurves(const Dtk_Face& face,
                         const std::function<Dtk_CurvePtr(const Dtk_CurvePtr&)>& change) {
  struct Replacement {
    Dtk_CurvePtr before, after;  // while `before` is held, no new curve gets its address
  };
  std::unordered_map<const Dtk_Curve*, Replacement> replaced;
  for (const Dtk_CoedgePtr& coedge : CoedgesOf(face)) {
    const Dtk_CurvePtr curve = coedge->GetUVCurve();
    if (!curve) continue;
    Replacement& replacement = replaced[curve.get()];
    if (!replacement.before) replacement = {curve, change(Dtk_CloneCurve(curve))};
    coedge->SetUVCurve(replacement.after);
  }
}

void dtk_FlipFaceInShells(Dtk_Face& face) {
  std::unordered_set<const Dtk_Shell*> done;
  for (size_t i = 0; i < face.GetNumShells(); ++i)
    if (const Dtk_ShellPtr shell = face.GetShell(i).value; shell && done.insert(shell.get()).second)
      shell->FlipFaceOrientation(&face);
}

void dtk_UnshareSurfaceGeometry(const Dtk_Body& body) {
  std::unordered_set<const Dtk_Surface*> done;
  for (const Dtk_FacePtr& face : body.GetEntities<Dtk_Face>()) {
    const Dtk_SurfacePtr surface = face->GetSurface(Dtk_Face::Bounds::kAsStored);
    if (surface && done.insert(surface.get()).second) surface->UnshareGeometry();
  }
}
