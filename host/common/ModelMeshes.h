// Meshes of the Zovuviz model from the numbers of the framework's.
#pragma once

#include <span>
#include <vector>

#include "framework/Geometry.h"
#include "host/common/LossReport.h"
#include "sources/util/mesh/Dtk_mesh.h"

namespace ZEK {

struct MeshNumbers {
  std::span<const Position> vertices;
  std::span<const Vector> normals;
};
using PolygonSets = std::vector<const PolygonSet*>;

bool HasNormals(const MeshNumbers& mesh, const PolygonSet& set);
bool IsUsable(const MeshNumbers& mesh, const PolygonSet& set);  // triangles of corners that exist
// Those that aren't are losses, but for empty ones.
PolygonSets UsableSets(const IPolygonMesh& mesh, LossReport& losses);

// One face of all these usable sets. It has normals when one of them has.
Dtk_meshPtr NXDTKMakeMesh(const MeshNumbers& mesh, const PolygonSets& sets);

}  // namespace ZEK
