// Meshes as facet bodies.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// All polygon sets become one face. Those that aren't usable are left out and reported as losses.
class NXDTKMeshExporter {
 public:
  NXDTKMeshExporter(CollectedModel& model, const IPolygonMesh& mesh) : model_(model), mesh_(mesh) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IPolygonMesh& mesh_;
};

}  // namespace ZEK
