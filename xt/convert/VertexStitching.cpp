#include "xt/convert/VertexStitching.h"

#include <algorithm>

#include "sources/util/curves/Dtk_Curve.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/convert/TopologyWalks.h"

namespace {

const Dtk_string kLocked = "#DTK_LOCKED";

std::vector<XtCoedgeUse> EdgesWithVertices(std::vector<XtCoedgeUse> uses) {
  std::erase_if(uses, [](const XtCoedgeUse& use) { return !use.Tail() || !use.Head(); });
  return uses;
}

// --- Faces on surfaces ---

void ShrinkEdgeWithoutCurve(const XtCoedgeUse& use, const Dtk_Vertex* firstOfLoop) {
  if (use.edge->GetCurve(Dtk_Edge::Trim::kAsStored)) return;
  Dtk_Vertex *kept = use.Tail(), *removed = use.Head();
  if (kept == removed || DtkXt_CountMeshFaceCoedges(*use.edge) > 0) return;
  if (PointOf(kept) && PointOf(removed) && !(DistanceBetween(kept, removed) < kStitchingDistance))
    return;
  if (!PointOf(kept) || (removed == firstOfLoop && PointOf(removed))) std::swap(kept, removed);
  MergeVertex(*removed, *kept);
}

void CloseNarrowGap(const Dtk_Vertex& later, Dtk_Vertex& earlier) {
  if (&later != &earlier && !MarkOf(later, kLocked) && !MarkOf(earlier, kLocked) &&
      DistanceBetween(&later, &earlier) < kStitchingDistance)
    MergeVertex(later, earlier);
}

// --- Faces on meshes ---

void SetVertexOf(Dtk_Edge& edge, bool isStart, Dtk_Vertex* vertex) {
  isStart ? edge.SetStartVertex(vertex) : edge.SetEndVertex(vertex);
}

// By the way in which its first two coedges fit together.
void FindOrientation(Dtk_Loop& loop) {
  const std::vector<XtCoedgeUse> uses = StoredCoedges(loop);
  if (loop.GetOrientation() != Dtk_Orientation::kUnset || uses.size() < 2) return;
  loop.SetOrientation(OrientationOf(DistanceBetween(uses[0].Head(), uses[1].Tail()) <=
                                    DistanceBetween(uses[0].Tail(), uses[1].Head())));
}

void Reconnect(const XtCoedgeUse& before, const XtCoedgeUse& after) {
  Dtk_Vertex *const end = before.Head(), *const start = after.Tail();
  if (end == start) return;
  if (!MarkOf(*start, kLocked)) return SetVertexOf(*after.edge, after.isAlong, end);
  const bool startIsNearer = DistanceBetween(before.edge->GetStartVertex().value.get(), start) <
                             DistanceBetween(before.edge->GetEndVertex().value.get(), start);
  SetVertexOf(*before.edge, startIsNearer, start);
}

void ReconnectEnds(const XtCoedgeUse& last, const XtCoedgeUse& first) {
  Dtk_Vertex *const end = last.Head(), *const start = first.Tail();
  if (end == start) return;
  if (MarkOf(*start, kLocked))
    SetVertexOf(*last.edge, !last.isAlong, start);
  else
    SetVertexOf(*first.edge, first.isAlong, end);
}

}  // namespace

void MergeVertex(const Dtk_Vertex& removed, Dtk_Vertex& kept) {
  if (&removed == &kept) return;
  double tolerance = std::max(removed.GetTolerance().value, kept.GetTolerance().value);
  const std::optional<Dtk_pnt> point = PointOf(&kept);
  for (size_t i = 0; i < removed.GetNumEdges(); ++i) {
    const Dtk_EdgePtr edge = removed.GetEdge(i).value;
    if (!edge) continue;
    const Dtk_CurvePtr curve = CurveBetweenVertices(*edge);
    for (const bool isStart : {true, false}) {
      if ((isStart ? edge->GetStartVertexId() : edge->GetEndVertexId()) != removed.GetID())
        continue;
      if (curve && point) {
        const Dtk_pnt end = isStart ? curve->StartPoint() : curve->EndPoint();
        tolerance = std::max(tolerance, (end - *point).Norm());
      }
      SetVertexOf(*edge, isStart, &kept);
    }
  }
  kept.SetTolerance(tolerance);
}

void StitchFaceVertices(const Dtk_OrientedFace& face) {
  for (const Dtk_Loop* loop : LoopsOf(*face.face)) {
    const auto uses = EdgesWithVertices(WalkLoop(*loop, IsForward(face.orientation)));
    for (size_t i = 0; i < uses.size(); ++i) {
      ShrinkEdgeWithoutCurve(uses[i], i > 0 ? uses[0].Tail() : nullptr);
      if (i > 0) CloseNarrowGap(*uses[i].Tail(), *uses[i - 1].Head());
    }
    if (!uses.empty()) CloseNarrowGap(*uses.back().Head(), *uses[0].Tail());
  }
}

void StitchMeshFaceVertices(const Dtk_OrientedFace& face) {
  for (Dtk_Loop* loop : LoopsOf(*face.face)) {
    FindOrientation(*loop);
    const auto uses = EdgesWithVertices(WalkLoop(*loop, IsForward(face.orientation)));
    for (size_t i = 1; i < uses.size(); ++i) Reconnect(uses[i - 1], uses[i]);
    if (!uses.empty()) ReconnectEnds(uses.back(), uses[0]);
  }
}

void StitchBodyVertices(const DtkParasolidWriteContext& context, const Dtk_Body& body) {
  const auto stitch = [&](const std::vector<Dtk_ShellPtr>& shells) {
    for (const Dtk_ShellPtr& shell : shells)
      for (const Dtk_OrientedFace& face : CollectShellFaces(*shell))
        context.body.isMesh ? StitchMeshFaceVertices(face) : StitchFaceVertices(face);
  };
  for (const Dtk_VolumePtr& volume : VolumesOf(body)) stitch(ShellsOf(*volume));
  stitch(OpenShellsOf(body));
}
