// Meshes as JT data. The framework has no encoder of its own; a host may install one.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <vector>

#include "framework/Export.h"
#include "framework/Geometry.h"
#include "framework/ParasolidBridge.h"

namespace ZEK {

class ZEK_API JtEncoder {
 public:
  virtual ~JtEncoder() = default;
  // The bytes of a JT file, or none for a mesh that it doesn't encode.
  virtual std::vector<std::byte> Encode(const IPolygonMesh& mesh,
                                        const ParasolidBridgeRenderStyleCache& renderStyles,
                                        int jtVersion) = 0;
};

class ZEK_API JTUtilSession {
 public:
  static void InstallEncoder(std::shared_ptr<JtEncoder> encoder);  // null takes it away

  // Meshes are exported between the two.
  static void InitToolkit();
  static void FiniToolkit();
};

class ZEK_API JTUtilMeshExporter {
 public:
  JTUtilMeshExporter(const IPolygonMesh& mesh, const ParasolidBridgeRenderStyleCache& renderStyles,
                     int jtVersion)
      : mesh_(mesh), renderStyles_(renderStyles), jtVersion_(jtVersion) {}

  // Never without bytes: no encoder and an encoder without an answer both give nothing.
  std::optional<std::vector<std::byte>> Export() const;

 private:
  const IPolygonMesh& mesh_;
  const ParasolidBridgeRenderStyleCache& renderStyles_;
  int jtVersion_;
};

namespace JTUtilMeshUtil {
ZEK_API IdSet QueryBodyColor(const IPolygonMesh& mesh);  // ids of render styles
}

}  // namespace ZEK
