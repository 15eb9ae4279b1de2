// Moving a body with all its geometry.
#include <cmath>
#include <unordered_set>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/FaceTools.h"

namespace {

const Dtk_string kTransformed = "_dtk_transformed";

bool KeepsSizeAndHand(const Dtk_transfo& transform) {
  constexpr double kSameSize = 1e-8;
  const auto isOne = [](double factor) { return std::abs(factor - 1) <= kSameSize; };
  return isOne(transform.GetXdir().Norm()) && isOne(transform.GetScale()) &&
         transform.IsRightHanded();
}

// What is scaled or mirrored needs new parameters. Planes don't, but a mirror turns their loops
// round.
bool CanMove(const Dtk_Face& face, const Dtk_transfo& transform) {
  const Dtk_SurfacePtr surface = face.GetSurface();
  if (!surface || KeepsSizeAndHand(transform)) return true;
  return surface->GetType() == DTK_TYPE_PLANE &&
         (transform.IsRightHanded() || face.GetNumLoops() == 0);
}

Dtk_EntityPtr GeometryOf(const Dtk_TopologicalEntity& entity) {
  if (const auto* face = dtk_Cast<Dtk_Face>(&entity)) return face->GetSurface();
  if (const auto* edge = dtk_Cast<Dtk_Edge>(&entity))
    return edge->GetCurve(Dtk_Edge::Trim::kAsStored);
  if (const auto* vertex = dtk_Cast<Dtk_Vertex>(&entity)) return vertex->GetPoint();
  return nullptr;
}

// Curves and surfaces from a kernel mark themselves when they move, also as the base of another
// one.
bool HasMark(const Dtk_Entity& geometry) { return geometry.GetType() != DTK_TYPE_POINT; }

bool HasMoved(const Dtk_Entity& geometry) {
  if (!HasMark(geometry)) return false;
  const Dtk_Val* mark =
      geometry.GetInfo() ? geometry.GetInfo()->GetAttributePtr(kTransformed) : nullptr;
  return mark && mark->GetChar().value_or(0) != 0;
}

void ResetMarks(const Dtk_Body& body) {
  for (const Dtk_TopologicalEntityPtr& entity : body.GetEntities<Dtk_TopologicalEntity>()) {
    const Dtk_EntityPtr geometry = GeometryOf(*entity);
    if (geometry && HasMark(*geometry)) geometry->ResetTransformedFlag();
  }
}

}  // namespace

int Dtk_Body::Transform(const Dtk_transfo& transform) {
  if (transform.IsIdentity()) return dtkNoError;
  const Dtk_tab<Dtk_FacePtr> faces = GetEntities<Dtk_Face>();
  for (const Dtk_FacePtr& face : faces)
    if (!CanMove(*face, transform)) return dtkErrorNotYetImplemented;

  const bool isFromKernel = IsFromKernel();
  if (isFromKernel) ResetMarks(*this);
  std::unordered_set<const Dtk_Entity*> moved;
  for (const Dtk_TopologicalEntityPtr& entity : GetEntities<Dtk_TopologicalEntity>()) {
    const Dtk_EntityPtr geometry = GeometryOf(*entity);
    if (!geometry || !moved.insert(geometry.get()).second) continue;
    if (!isFromKernel || !HasMoved(*geometry)) geometry->Transform(transform);
  }
  if (!isFromKernel) return dtkNoError;
  for (const Dtk_FacePtr& face : faces) dtk_TransformFaceKernelData(*face, transform);
  ResetMarks(*this);
  return dtkNoError;
}
