#include "host/zovuviz/NXDTKJTMeshExporter.h"

#include "framework/JtLibrary.h"
#include "host/zovuviz/EntityAttributes.h"

namespace ZEK {

NXDTKGeometryProxyPtr NXDTKJTMeshExporter::Export() const {
  constexpr int kUsualJtVersion = 0;
  auto bytes = JTUtilMeshExporter(mesh_, model_.RenderStyles(), kUsualJtVersion).Export();
  if (!bytes) return nullptr;
  ZEKJTMeshBufferWrapper buffer;
  buffer.bytes = std::move(*bytes);
  return NXDTKMakeProxy(std::move(buffer), NXDTKEntityAttributes(mesh_), model_.RenderStyles());
}

}  // namespace ZEK
