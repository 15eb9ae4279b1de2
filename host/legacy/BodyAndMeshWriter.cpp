/*
 * Writes solid and mesh data into a part and records the tags of what was created, so that later
 * steps can find them. A body goes out as Parasolid data or as its edge curves, depending on its
 * form; a mesh is tried as JT data first and then as facets. PartTolerances carries over from body
 * to body what the part has already been given.
 */
#include "host/legacy/BodyAndMeshWriter.h"

#include <algorithm>

#include "framework/JtLibrary.h"
#include "host/common/BodyForms.h"
#include "host/common/ModelMeshes.h"
#include "host/common/WriterCalls.h"
#include "host/legacy/CurveWriter.h"

namespace ZEK {
namespace {

void WriteParasolidBodies(const IBrep& body, EntityObjects& objects) {
  const LegacyModel& model = objects.model;
  const std::vector<int> bodies =
      ExportThroughBridge(body, model.renderStyles, model.options, model.events);
  if (bodies.empty()) return objects.Lose(kNoParasolidBody);
  const auto [code, tags] = objects.part.AddParasolidBodies(bodies);
  if (!objects.Check(code, "its transmit data")) return;
  for (const UGW_TAG tag : tags) objects.Add(tag);
}

void WriteEdges(const IBrep& body, EntityObjects& objects) {
  // Only records the loss; the loop below then has nothing to do.
  if (body.Edges().empty()) objects.Lose(kNoEdges);
  for (const Edge& edge : body.Edges()) WriteCurve(edge.curve, &edge, objects);
}

// False means that nothing was added, and WriteMesh goes on to facets. For that reason no failure
// is recorded as a loss here.
bool WriteJtMesh(const IPolygonMesh& mesh, EntityObjects& objects) {
  constexpr int kFirstWithJt = 3, kFirstWithUsualJt = 6;
  const LegacyModel& model = objects.model;
  const bool wantsFacets =
      model.options.MeshType() == NXConsumerOptions::IndependentMeshTypesEnum::kFacetBodies;
  if (model.NXVersion() < kFirstWithJt || wantsFacets) return false;

  // Counts down to the usual version: model version 3 gives 3, version 5 gives 1, and from 6 on it
  // is 0.
  const int jtVersion = std::max(kFirstWithUsualJt - model.NXVersion(), 0);
  const auto bytes = JTUtilMeshExporter(mesh, model.renderStyles, jtVersion).Export();
  if (!bytes) return false;
  const auto [code, tag] = objects.part.AddJtMesh(*bytes);
  if (code == 0) objects.Add(tag);
  return code == 0;
}

// With normals only when every facet has them.
void WriteFacets(const IPolygonMesh& mesh, EntityObjects& objects) {
  const PolygonSets sets = UsableSets(mesh, objects.model.losses);
  // Decided once for all sets: a single set without normals takes them from the whole body.
  const bool hasNormals = std::ranges::all_of(sets, [&](const PolygonSet* set) {
    return HasNormals({mesh.Vertices(), mesh.Normals()}, *set);
  });
  std::vector<UGW_FACET> facets;
  for (const PolygonSet* set : sets) {
    const std::span vertices(set->vertexIndices), normals(set->normalIndices);
    // Three indices make a facet, so six give two facets. The length must be a multiple of three,
    // and with normals there must be as many normal indices. The facets only view the index
    // vectors of the sets, which must stay alive until the body is created.
    for (size_t i = 0; i < vertices.size(); i += 3) {
      facets.push_back(
          {vertices.subspan(i, 3), hasNormals ? normals.subspan(i, 3) : normals.first(0)});
    }
  }
  std::vector<Vector> normals;
  // Order and count are kept, so the normal indices still fit.
  for (const Vector& normal : mesh.Normals()) normals.push_back(MathUtil::Normalize(normal));
  objects.Take(objects.part.CreateFacetBody(
                   {.vertices = mesh.Vertices(), .normals = normals, .facets = facets}),
               "the facets");
}

}  // namespace

void PartTolerances::TakeFrom(const IBrep& body, const EntityObjects& objects) {
  if (!hasDistance_ && body.DistanceTolerance() > 0) {
    // The flag is set only on success, so after a failure the next body gets its try.
    hasDistance_ = objects.Check(objects.part.SetDistanceTolerance(body.DistanceTolerance()),
                                 "its distance tolerance");
  }
  if (hasAngle_) return;
  // Radians to degrees: 0.002 becomes about 0.115. 0.01 becomes about 0.573, which
  // NXDTKAngleTolerance then limits to 0.5.
  const double degrees = body.AngleTolerance() * 180 / MathUtil::kPI;
  hasAngle_ =
      objects.Check(objects.part.SetAngleTolerance(NXDTKAngleTolerance(degrees > 0 ? degrees : 0)),
                    "its angle tolerance");
}

void WriteBody(const IBrep& body, EntityObjects& objects) {
  switch (FormOf(body)) {
    case BodyForm::kParasolid:
      return WriteParasolidBodies(body, objects);
    case BodyForm::kEdges:
      return WriteEdges(body, objects);
    case BodyForm::kNone:
      return objects.Lose(kUnknownBody);
  }
}

void WriteMesh(const IPolygonMesh& mesh, EntityObjects& objects) {
  if (!WriteJtMesh(mesh, objects)) WriteFacets(mesh, objects);
}

}  // namespace ZEK
