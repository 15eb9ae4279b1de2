#include "framework/JtLibrary.h"

#include <utility>

namespace ZEK {
namespace {

std::shared_ptr<JtEncoder> installedEncoder;
bool isRunning = false;

}  // namespace

void JTUtilSession::InstallEncoder(std::shared_ptr<JtEncoder> encoder) {
  installedEncoder = std::move(encoder);
}

void JTUtilSession::InitToolkit() { isRunning = true; }

void JTUtilSession::FiniToolkit() { isRunning = false; }

std::optional<std::vector<std::byte>> JTUtilMeshExporter::Export() const {
  if (!isRunning || !installedEncoder) return std::nullopt;
  std::vector<std::byte> bytes = installedEncoder->Encode(mesh_, renderStyles_, jtVersion_);
  if (bytes.empty()) return std::nullopt;
  return bytes;
}

IdSet JTUtilMeshUtil::QueryBodyColor(const IPolygonMesh& mesh) { return mesh.RenderStyles(); }

}  // namespace ZEK
