// Meshes as JT data.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// Null when the framework has no JT data for the mesh.
class NXDTKJTMeshExporter {
 public:
  NXDTKJTMeshExporter(CollectedModel& model, const IPolygonMesh& mesh)
      : model_(model), mesh_(mesh) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IPolygonMesh& mesh_;
};

}  // namespace ZEK
