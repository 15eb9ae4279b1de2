#include "xt/model/XMT_MeshBuilder.h"

#include "xt/graph/MeshNodes.h"
#include "xt/model/DtkXtOutput.h"

namespace {

std::vector<std::byte> EmptyData() {
  DtkXtOutput output(false, {}, 0);
  output.WriteNodeType(kXmtPointerListBlock, 1, 0);
  output.Write(0, nullptr);
  return output.Finish();
}

}  // namespace

XMT_MeshBuilder::XMT_MeshBuilder() : m_meshes(EmptyData()) {}

int XMT_MeshBuilder::CreateMesh(const DtkXtNode& face, std::span<const Dtk_pnt> points,
                                std::span<const int32_t> triangleIndices) {
  constexpr int kBlockShift = 12, kWithoutNormals = 1;
  std::vector<int32_t> fromOne(triangleIndices.begin(), triangleIndices.end());
  for (int32_t& index : fromOne) ++index;
  const XMT_MeshPools pools{.positions = CreateVectorPool(m_meshes, points, kBlockShift),
                            .positionIndices = CreateIntegerPool(m_meshes, fromOne, kBlockShift)};
  ::CreateMesh(m_meshes, pools, kWithoutNormals);
  m_faces.push_back(&face);
  return static_cast<int>(m_faces.size());
}

void XMT_MeshBuilder::MergeInto(XMT_Lowlevel_Accessors& data) const {
  for (const DtkXtNode* face : m_faces) ReplaceFaceSurfaceByMesh(data, RecordOf(face).value);
  AppendGraph(data, m_meshes);
}
