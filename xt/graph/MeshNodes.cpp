#include "xt/graph/MeshNodes.h"

#include <algorithm>
#include <concepts>
#include <vector>

#include "xt/graph/NodeTypes.h"

namespace {

template <class Number>
std::vector<int> AppendBlocks(XMT_Lowlevel_Accessors& graph, int nodeType,
                              std::span<const Number> numbers, size_t blockSize) {
  std::vector<int> blocks;
  for (size_t start = 0; start < numbers.size(); start += blockSize) {
    const size_t count = std::min(blockSize, numbers.size() - start);
    const int block = graph.AppendNode(nodeType, blockSize);
    if constexpr (std::floating_point<Number>) {
      graph.SetRealArrayField(block, "values", numbers.subspan(start, count));
    } else {
      graph.SetArrayField(block, "values", numbers.subspan(start, count));
    }
    blocks.push_back(block);
  }
  return blocks;
}

int AppendPool(XMT_Lowlevel_Accessors& graph, int nodeType, int encoding, int shift,
               const std::vector<int>& blocks) {
  const int pool = graph.AppendNode(nodeType, blocks.size());
  graph.SetField(pool, "encoding", encoding);
  graph.SetField(pool, "shift", shift);
  graph.SetArrayField(pool, "teeth", blocks);
  return pool;
}

// Takes from the body of a face what a body of meshes doesn't have.
void MakeMeshSheet(XMT_Lowlevel_Accessors& graph, int face) {
  constexpr int kSheet = 3;
  const int body = graph.FindPart(face), shell = graph.GetNodeRefField(face, "shell");
  graph.SetField(graph.GetNodeRefField(shell, "region"), "type", 'V');
  graph.SetField(body, "body_type", kSheet);
  for (const char* field : {"boundary_point", "boundary_curve", "boundary_polyline",
                            "boundary_surface", "edge", "vertex"}) {
    graph.SetField(body, field, 0);
  }
}

}  // namespace

int CreateIntegerPool(XMT_Lowlevel_Accessors& graph, std::span<const int32_t> integers, int shift) {
  constexpr int kPlainIntegers = 1, kBits = 32;
  const std::vector<int> blocks =
      AppendBlocks(graph, kXmtIntegerBlock, integers, size_t{1} << shift);
  const int pool = AppendPool(graph, kXmtIntegerPool, kPlainIntegers, shift, blocks);
  graph.SetField(pool, "n_integers", std::ssize(integers));
  graph.SetField(pool, "n_max_integers", std::ssize(blocks) << shift);
  graph.SetField(pool, "n_bits_per_integer", kBits);
  return pool;
}

int CreateVectorPool(XMT_Lowlevel_Accessors& graph, std::span<const Dtk_pnt> vectors, int shift,
                     const XMT_VectorForm& form) {
  const auto dimension = static_cast<size_t>(form.dimension);
  std::vector<double> coordinates;
  coordinates.reserve(vectors.size() * dimension);
  for (const Dtk_pnt& vector : vectors) {
    const double all[] = {vector.x, vector.y, vector.z};
    coordinates.insert(coordinates.end(), all, all + dimension);
  }
  const std::vector<int> blocks =
      AppendBlocks<double>(graph, kXmtRealBlock, coordinates, dimension << shift);
  const int pool = AppendPool(graph, kXmtVectorPool, form.encoding, shift, blocks);
  graph.SetField(pool, "n_vectors", std::ssize(vectors));
  graph.SetField(pool, "n_max_vectors", std::ssize(blocks) << shift);
  return pool;
}

int CreateMesh(XMT_Lowlevel_Accessors& graph, const XMT_MeshPools& pools, int normalType) {
  const int mesh = graph.AppendNode(kXmtMesh);
  graph.SetField(mesh, "precision", 1);
  graph.SetField(mesh, "position_pool", pools.positions);
  graph.SetField(mesh, "normal_pool", pools.normals);
  graph.SetField(mesh, "position_indices", pools.positionIndices);
  graph.SetField(mesh, "normal_indices", pools.normalIndices);
  graph.SetField(mesh, "normal_type", normalType);
  return mesh;
}

int ReplaceFaceSurfaceByMesh(XMT_Lowlevel_Accessors& graph, int face) {
  const int surface = graph.GetNodeRefField(face, "surface");
  const std::optional<Dtk_pnt> centre = graph.GetVectorField(surface, "centre");
  const int mesh = centre ? graph.AppendNode(kXmtMeshSurface) : 0;
  if (mesh == 0) return 0;
  for (const char* field : {"node_id", "owner", "next", "previous"}) {
    graph.SetField(mesh, field, graph.GetIntField(surface, field));
  }
  graph.SetField(mesh, "sense", '+');
  graph.SetRealArrayField(mesh, "mesh_box", std::vector(6, XMT_Lowlevel::kNullReal));
  graph.SetRealField(mesh, "rcv_index", centre->x);
  graph.DeleteNode(surface);
  graph.SetField(face, "surface", mesh);
  graph.SetField(face, "loop", 0);
  const int previous = graph.GetNodeRefField(mesh, "previous");
  graph.SetField(previous, "next", mesh);
  graph.SetField(graph.GetNodeRefField(mesh, "next"), "previous", mesh);
  MakeMeshSheet(graph, face);
  if (previous == 0) graph.SetField(graph.FindPart(face), "boundary_mesh", mesh);
  return mesh;
}

void AppendGraph(XMT_Lowlevel_Accessors& graph, const XMT_Lowlevel_Accessors& meshes) {
  std::vector<int> copies(static_cast<size_t>(meshes.GetNodeCount()));
  std::vector<int> numbered = {0};
  for (int node = 1; node < meshes.GetNodeCount(); ++node) {
    const int type = meshes.GetNodeType(node);
    if (type == kXmtTerminator || type == kXmtPointerListBlock) continue;
    const int copy = graph.AppendCopy(meshes, node);
    copies[static_cast<size_t>(node)] = copy;
    if (type == kXmtMesh) numbered.push_back(copy);
  }
  const auto copyOf = [&](int node) {
    return meshes.HasNode(node) ? copies[static_cast<size_t>(node)] : 0;
  };
  for (const int copy : copies) graph.MapNodeRefs(copy, copyOf);
  for (const int surface : graph.CollectNodes(kXmtMeshSurface)) {
    const auto number = static_cast<size_t>(graph.GetIntField(surface, "rcv_index"));
    if (number == 0) continue;  // it has its mesh already
    graph.SetField(surface, "rcv_index", 0);
    graph.SetField(surface, "psm_imesh", number < numbered.size() ? numbered[number] : 0);
  }
}
