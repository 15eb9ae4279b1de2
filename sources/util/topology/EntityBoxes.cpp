// The boxes of the parts of a body, from loops upwards.
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Lump.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"

namespace {

constexpr double kSmallestLength = 1e-8;

// Surfaces that have no end of their own.
bool IsEndless(const Dtk_Surface& surface) {
  if (surface.HasDomain()) return false;
  switch (surface.GetType()) {
    case DTK_TYPE_PLANE:
    case DTK_TYPE_CYLINDRICAL_SURFACE:
    case DTK_TYPE_CONICAL_SURFACE:
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE:
      return true;
    default:
      return false;
  }
}

// Whether a shell ends at this edge: only one coedge uses it, and it isn't shrunk to a point.
bool IsBorder(const Dtk_Edge& edge) {
  if (edge.GetNumCoedges() > 1) return false;
  const Dtk_VertexPtr start = edge.GetStartVertex().value, end = edge.GetEndVertex().value;
  if (!start || !end) return false;
  if (start != end) return true;
  const Dtk_CurvePtr curve = edge.GetCurve();
  return curve && curve->GetLength() > kSmallestLength;
}

bool HasBorder(const Dtk_Loop& loop) {
  for (size_t i = 0; i < loop.GetNumCoedges(); ++i) {
    const Dtk_CoedgePtr coedge = loop.GetCoedge(i).value.coedge;
    const Dtk_EdgePtr edge = coedge ? coedge->GetEdge().value : nullptr;
    if (edge && IsBorder(*edge)) return true;
  }
  return false;
}

}  // namespace

Dtk_Result<Dtk_Box> Dtk_Loop::GetBoundingBox() const {
  Dtk_Result<Dtk_Box> box;
  for (const Dtk_OrientedCoedge& use : GetCoedges()) {
    const Dtk_EdgePtr edge = use.coedge->GetEdge().value;
    const Dtk_CurvePtr curve = edge ? edge->GetCurve() : nullptr;
    const Dtk_Result<Dtk_Box> ofCurve = curve ? curve->GetBoundingBox() : Dtk_Result<Dtk_Box>();
    box.value.Merge(*ofCurve);
    if (!curve) box.status = dtkWarningTopologyIncomplete;
  }
  if (!IsVertexLoop()) return box;
  const Dtk_VertexPtr vertex = GetVertex();
  const Dtk_PointPtr point = vertex ? vertex->GetPoint() : nullptr;
  if (point)
    box.value.Merge(point->GetPoint());
  else
    box.status = dtkWarningTopologyIncomplete;
  return box;
}

Dtk_Result<Dtk_Box> Dtk_Face::GetBoundingBox() const {
  if (const Dtk_SurfacePtr surface = GetSurface())
    return IsEndless(*surface) ? Dtk_Result<Dtk_Box>() : surface->GetBoundingBox();
  Dtk_Result<Dtk_Box> box{dtkTopologyFaceHasNoSurface};
  for (const Dtk_ID id : m_loops) {
    const Dtk_LoopPtr loop = Find<Dtk_Loop>(id);
    if (!loop || loop->IsOuter() == Dtk_Mark::kNo) continue;
    const Dtk_Result<Dtk_Box> ofLoop = loop->GetBoundingBox();
    box.value.Merge(*ofLoop);
    if (!ofLoop || box.status == dtkTopologyFaceHasNoSurface) box.status = ofLoop.status;
  }
  return box;
}

Dtk_Box Dtk_Shell::GetBoundingBox() const {
  Dtk_Box box;
  for (const Dtk_IdList* faces : {&m_faces, &m_wires})
    for (const Dtk_ID id : *faces)
      if (const Dtk_FacePtr face = Find<Dtk_Face>(id)) box.Merge(face->GetBoundingBox().value);
  return box;
}

Dtk_Box Dtk_Volume::GetBoundingBox() const {
  Dtk_Box box;
  for (const Dtk_ID id : m_shells)
    if (const Dtk_ShellPtr shell = Find<Dtk_Shell>(id)) box.Merge(shell->GetBoundingBox());
  return box;
}

Dtk_Box Dtk_Lump::GetBoundingBox() const {
  Dtk_Box box;
  for (const Dtk_ID id : m_volumes)
    if (const Dtk_VolumePtr volume = Find<Dtk_Volume>(id)) box.Merge(volume->GetBoundingBox());
  return box;
}

Dtk_Box Dtk_Body::GetBoundingBox() const {
  Dtk_Box box;
  for (const Dtk_ShellPtr& shell : GetShells()) box.Merge(shell->GetBoundingBox());
  return box;
}

bool Dtk_Shell::IsTopologicallyClosed() const {
  for (const Dtk_ID id : m_faces) {
    const Dtk_FacePtr face = Find<Dtk_Face>(id);
    for (size_t i = 0; face && i < face->GetNumLoops(); ++i)
      if (const Dtk_LoopPtr loop = face->GetLoop(i).value; loop && HasBorder(*loop)) return false;
  }
  return true;
}
