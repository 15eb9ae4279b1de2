// Meshes as facet bodies.
#pragma once

#include "host/CollectedModel.h"

namespace ZEK {

// Null when nothing of the mesh could be used.
class NXDTKMeshExporter {
 public:
  NXDTKMeshExporter(CollectedModel& model, const IPolygonMesh& mesh) : model_(model), mesh_(mesh) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IPolygonMesh& mesh_;
};

}  // namespace ZEK
