#include "xt/convert/FinOrder.h"

#include <algorithm>
#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/projection/Dtk_PointProjSurf2.h"
#include "sources/util/topology/EdgeQueries.h"
#include "xt/convert/EdgeConversion.h"
#include "xt/convert/FinLinks.h"
#include "xt/convert/TopologyWalks.h"

namespace {

constexpr double kNoAngle = 1e-8, kSameAngle = 1e-6;  // radians
constexpr double kProjectionTolerance = 1e-5;         // millimetres
constexpr double kCancelledNormals = 0.001;           // the length of their sum

struct AngledFin {
  DtkXtNode* fin;
  double angle = 0;
};

std::vector<AngledFin> FinsOf(DtkXtNodeList& list) {
  std::vector<AngledFin> fins;
  for (DtkXtNode& fin : list) fins.push_back({&fin});
  return fins;
}

void SortByAngle(std::vector<AngledFin>& fins) {
  std::ranges::stable_sort(fins.begin() + 1, fins.end(), {}, &AngledFin::angle);
}

void Relink(DtkXtNodeList& list, const std::vector<AngledFin>& fins) {
  for (size_t i = 1; i < fins.size(); ++i) list.MoveAfter(*fins[i - 1].fin, *fins[i].fin);
}

const Dtk_Coedge& CoedgeOf(const DtkXtNode& fin) { return static_cast<Dtk_Coedge&>(*fin.entity); }

// Null for the fin of a vertex loop.
const Dtk_Edge* SourceEdgeOf(const DtkXtNode& fin) {
  const DtkXtNode* const edge = EdgeOf(fin);
  return edge ? static_cast<Dtk_Edge*>(edge->entity.get()) : nullptr;
}

// Null for a mesh.
Dtk_SurfacePtr SurfaceOf(const DtkXtNode& face) {
  const auto surface = static_cast<Dtk_Face&>(*face.entity).GetSurface(Dtk_Face::Bounds::kAsStored);
  return surface->GetType() == DTK_TYPE_MESH_SURFACE ? nullptr : surface;
}

Dtk_dir OutwardNormal(const DtkXtNode& face, const Dtk_Surface& surface, const Dtk_pnt& uv) {
  const Dtk_dir normal = surface.EvaluateNormal(uv.x, uv.y).value;
  return face.isForwardInShell ? normal : -normal;
}

// --- Around an edge ---

Dtk_pnt FootOn(const Dtk_Surface& surface, const Dtk_pnt& point) {
  Dtk_GeometricalTools::Dtk_PointProjSurf2 foot(surface, point, kProjectionTolerance,
                                                ProjectionFlag::kAll, Dtk_Extension::kOffset);
  foot.Projection();  // the nearest place that it met will do
  return {foot.m_U, foot.m_V, 0};
}

std::optional<Dtk_pnt> MiddleInUV(const DtkXtNode& fin, const Dtk_Surface& surface) {
  if (const Dtk_CurvePtr& own = CoedgeOf(fin).GetUVCurve()) return MiddlePointOf(*own);
  const Dtk_CurvePtr curve = CurveBetweenVertices(*SourceEdgeOf(fin));
  return curve ? std::optional(FootOn(surface, MiddlePointOf(*curve))) : std::nullopt;
}

// Of faces that lie on each other, one that turns the sense goes first.
void AlternateInTies(std::vector<AngledFin>& fins) {
  for (auto next = fins.begin() + 1; next != fins.end(); ++next) {
    const XtFinSense before = next[-1].fin->finSense;
    for (auto tied = next; tied != fins.end() && tied->angle < next->angle + kSameAngle; ++tied) {
      if (tied->fin->finSense == before) continue;
      std::rotate(next, tied, tied + 1);
      break;
    }
  }
}

// --- Around a vertex ---

// The fin of another face on the same edge. Among many it is one of the other sense.
const DtkXtNode* FinAcross(const DtkXtNode& fin) {
  const DtkXtNodeList& fins = *EdgeOf(fin)->FindAttribute(XtList::kFins);
  const bool isManifold = fins.Count(3) <= 2;
  const auto after = [&](const DtkXtNode& at) {
    return fins.After(at) ? fins.After(at) : fins.First();
  };
  for (const DtkXtNode* other = after(fin); other != &fin; other = after(*other))
    if (FaceOf(*other) && (isManifold || other->finSense != fin.finSense)) return other;
  return nullptr;
}

Dtk_dir NormalOfOwnFace(const DtkXtNode& fin, const Dtk_Vertex& vertex) {
  const Dtk_Coedge& coedge = CoedgeOf(fin);
  const Dtk_CurvePtr& curve = coedge.GetUVCurve();
  const Dtk_SurfacePtr surface = SurfaceOf(*FaceOf(fin));
  if (!curve || !surface) return {};
  const bool isAtEnd =
      (SourceEdgeOf(fin)->GetEndVertexId() == vertex.GetID()) == IsForward(coedge.GetOrientation());
  return OutwardNormal(*FaceOf(fin), *surface, isAtEnd ? curve->EndPoint() : curve->StartPoint());
}

Dtk_dir Beside(const Dtk_dir& vector, const Dtk_dir& guide) {
  return vector.DotProduct(guide) < 0 ? -vector : vector;
}

Dtk_dir MeanNormal(const std::vector<AngledFin>& fins, const Dtk_Vertex& vertex) {
  const Dtk_dir first = GetFinNormalAtVertex(*fins[0].fin, vertex);
  Dtk_dir sum = first;
  for (size_t i = 1; i < fins.size(); ++i)
    sum += Beside(GetFinNormalAtVertex(*fins[i].fin, vertex), first);
  return sum.Normalize() < kCancelledNormals ? first : sum;
}

Dtk_dir DirectionFromVertex(const DtkXtNode& fin, const Dtk_Vertex& vertex) {
  using Dtk_TopologyTools::EdgeEnd;
  const Dtk_Edge* const edge = SourceEdgeOf(fin);
  if (!edge) return {};
  const EdgeEnd end = edge->GetEndVertexId() == vertex.GetID() ? EdgeEnd::kEnd : EdgeEnd::kStart;
  return Dtk_TopologyTools::GetEdgeEndDirection(*edge, end).GetNormalized();
}

}  // namespace

Dtk_dir GetFaceNormalAt(const DtkXtNode& face, const Dtk_pnt& point) {
  const Dtk_SurfacePtr surface = SurfaceOf(face);
  return surface ? OutwardNormal(face, *surface, FootOn(*surface, point)) : Dtk_dir();
}

Dtk_dir GetFinFaceDirection(const DtkXtNode& fin, const Dtk_dir& tangent) {
  const DtkXtNode* const face = FaceOf(fin);
  const Dtk_SurfacePtr surface = face ? SurfaceOf(*face) : nullptr;
  const std::optional<Dtk_pnt> uv = surface ? MiddleInUV(fin, *surface) : std::nullopt;
  if (!uv) return {};
  Dtk_dir inwards = OutwardNormal(*face, *surface, *uv)
                        .CrossProduct(RunsAlong(fin.finSense) ? tangent : -tangent);
  inwards.TryNormalize();
  return inwards;
}

void SortEdgeFins(DtkXtNode& edge) {
  DtkXtNodeList& list = *edge.FindAttribute(XtList::kFins);
  if (list.Count(3) <= 2) return;
  const Dtk_CurvePtr curve = CurveBetweenVertices(static_cast<Dtk_Edge&>(*edge.entity));
  if (!curve) return;
  Dtk_dir tangent =
      curve->EvaluatePointAndTangent(MiddleParameterOf(*curve))->tangent.GetNormalized();
  if (curve->GetParamMin() > curve->GetParamMax()) tangent.Reverse();

  std::vector<AngledFin> fins = FinsOf(list);
  Dtk_dir reference;
  for (auto& [fin, angle] : fins) {
    const Dtk_dir direction = GetFinFaceDirection(*fin, tangent);
    if (reference.SquareNorm() == 0) reference = direction;
    angle = AngleAroundAxis({reference, direction, tangent}, kNoAngle);
  }
  SortByAngle(fins);
  AlternateInTies(fins);
  Relink(list, fins);
}

Dtk_dir GetFinNormalAtVertex(const DtkXtNode& fin, const Dtk_Vertex& vertex) {
  if (!SourceEdgeOf(fin)) return {};
  const DtkXtNode* const across = FinAcross(fin);
  if (!FaceOf(fin)) return across ? NormalOfOwnFace(*across, vertex) : Dtk_dir();
  const Dtk_dir own = NormalOfOwnFace(fin, vertex);
  if (own.SquareNorm() == 0 || !across || FaceOf(*across) == FaceOf(fin)) return own;
  return (own + Beside(NormalOfOwnFace(*across, vertex), own)).GetNormalized();
}

void SortVertexFins(DtkXtNode& node) {
  DtkXtNodeList& list = *node.FindAttribute(XtList::kFins);
  if (node.vertexKind != XtVertexKind::kOfFaces || list.Count(3) <= 2) return;
  const auto& vertex = static_cast<Dtk_Vertex&>(*node.entity);
  std::vector<AngledFin> fins = FinsOf(list);
  const Dtk_dir axis = MeanNormal(fins, vertex),
                reference = DirectionFromVertex(*fins[0].fin, vertex);
  for (auto& [fin, angle] : std::span(fins).subspan(1))
    angle = AngleAroundAxis({reference, DirectionFromVertex(*fin, vertex), axis}, kNoAngle);
  SortByAngle(fins);
  Relink(list, fins);
}
