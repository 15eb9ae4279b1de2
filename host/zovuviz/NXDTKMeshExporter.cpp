#include "host/zovuviz/NXDTKMeshExporter.h"

#include "host/common/ModelMeshes.h"
#include "host/zovuviz/EntityAttributes.h"

namespace ZEK {

NXDTKGeometryProxyPtr NXDTKMeshExporter::Export() const {
  return NXDTKMakeProxy(
      NXDTKMakeMesh({mesh_.Vertices(), mesh_.Normals()}, UsableSets(mesh_, model_)),
      NXDTKEntityAttributes(mesh_), model_.RenderStyles());
}

}  // namespace ZEK
