#include "geom/bodies/BodyNeedsRepair.h"

#include <algorithm>

#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_WrappingSurface.h"
#include "sources/util/surfaces/SurfaceClosure.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Shell.h"

namespace {

struct Curves {
  bool allInUV = true, allInSpace = true;
};

Curves FindCurves(const Dtk_Face& face) {
  Curves found;
  for (size_t i = 0; i < face.GetNumLoops(); ++i) {
    const Dtk_LoopPtr loop = face.GetLoop(i).value;
    for (size_t j = 0; loop && j < loop->GetNumCoedges(); ++j) {
      const Dtk_CoedgePtr coedge = loop->GetCoedge(j)->coedge;
      if (!coedge) continue;
      const Dtk_EdgePtr edge = coedge->GetEdge().value;
      const bool hasCurve = edge && edge->GetCurve(Dtk_Edge::Trim::kAsStored);
      if (!hasCurve && !coedge->HasUseMark()) found.allInSpace = false;
      if (!coedge->GetUVCurve()) found.allInUV = false;
      if (!found.allInSpace && !found.allInUV) return found;
    }
  }
  return found;
}

Dtk_Closure ClosureOf(const Dtk_Surface& surface) {
  constexpr double kClosingGap = 1e-8;
  if (const auto* nurbs = dtk_Cast<Dtk_NurbsSurface>(&surface))
    return Dtk_CheckNurbsSurfaceClosure(*nurbs, kClosingGap);
  return {surface.IsUClosed(), surface.IsVClosed()};
}

bool GoesAllButRound(const Dtk_Face& face) {
  constexpr double kAllButRound = 0.95;
  const Dtk_SurfacePtr surface = face.GetSurface(Dtk_Face::Bounds::kAsStored);
  if (!surface) return false;
  const Dtk_Surface& base = *Dtk_InnermostSurface(surface);
  const Dtk_Closure closure = ClosureOf(base);
  const Dtk_Domain own = face.GetDomain().value, whole = base.GetNaturalDomain().value;
  return (closure.inU && own.uMax - own.uMin > kAllButRound * (whole.uMax - whole.uMin)) ||
         (closure.inV && own.vMax - own.vMin > kAllButRound * (whole.vMax - whole.vMin));
}

}  // namespace

bool Dtk_BodyNeedsRepair(const Dtk_BodyPtr& body, const RepairChecks& checks) {
  return body && std::ranges::any_of(body->GetShells(), [&](const Dtk_ShellPtr& shell) {
           return Dtk_ShellNeedsRepair(shell, checks);
         });
}

bool Dtk_ShellNeedsRepair(const Dtk_ShellPtr& shell, const RepairChecks& checks) {
  for (size_t i = 0; shell && i < shell->GetNumFaces(); ++i)
    if (Dtk_FaceNeedsRepair(shell->GetFace(i)->face, checks)) return true;
  return false;
}

bool Dtk_FaceNeedsRepair(const Dtk_FacePtr& face, const RepairChecks& checks) {
  if (!face) return false;
  const Curves found = checks.uvCurves || checks.edgeCurves ? FindCurves(*face) : Curves();
  if ((checks.uvCurves && !found.allInUV) || (checks.edgeCurves && !found.allInSpace)) return true;
  return checks.span && (!found.allInUV || GoesAllButRound(*face));
}
