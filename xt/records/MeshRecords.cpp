// The records of a mesh surface: the mesh, a comb of positions and one of indices, and their teeth.
#include <algorithm>
#include <bit>

#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "xt/model/DtkXtOutput.h"
#include "xt/records/GeometryRecords.h"
#include "xt/records/KeptValues.h"

namespace {

constexpr int kRecordsBeforeTeeth = 4;
constexpr uint8_t kPlain = 1;  // the precision of a mesh, its kind of normals, the code of a comb

// So many elements, in teeth of one size.
struct Comb {
  explicit Comb(size_t elements)
      : count(static_cast<int32_t>(elements)),
        shift(std::clamp(static_cast<int32_t>(std::bit_width(std::max<size_t>(elements, 1) - 1)), 1,
                         12)),
        teeth((count - 1) / (1 << shift) + 1) {}

  int32_t Capacity() const { return teeth << shift; }
  void WriteTeethReferences(DtkXtOutput& out, int first) const {
    for (int tooth = 0; tooth < teeth; ++tooth) out.Write(XtIndex{first + tooth});
  }
  template <class WriteElement>
  void WriteTeeth(DtkXtOutput& out, XMT_NodeType type, int first, size_t numbersEach,
                  WriteElement writeElement) const {
    const size_t size = size_t{1} << shift;
    size_t element = 0;
    for (int tooth = 0; tooth < teeth; ++tooth) {
      out.WriteNodeType(type, first + tooth, numbersEach * size);
      for (size_t i = 0; i < size; ++i) writeElement(element++);
    }
  }

  int32_t count, shift, teeth;
};

void WriteBox(DtkParasolidWriteContext& context, const Dtk_tab<Dtk_pnt>& points) {
  Dtk_Box box;
  if (points.IsEmpty()) box.Merge(Dtk_pnt());
  for (const Dtk_pnt& point : points) box.Merge(point);
  const Dtk_pnt low = context.Placed(box.min), high = context.Placed(box.max);
  context.output->Write(low.x, high.x, low.y, high.y, low.z, high.z);
}

}  // namespace

int CountMeshRecords(const Dtk_Surface& mesh) {
  const auto& triangles = dynamic_cast<const Dtk_MeshSurface&>(mesh);
  return kRecordsBeforeTeeth + Comb(triangles.GetPoints().Count()).teeth +
         Comb(triangles.GetTriangleIndices().Count()).teeth;
}

void WriteMeshNode(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  constexpr int32_t kBitsOfIndex = 32;
  DtkXtOutput& out = *context.output;
  const Dtk_tab<Dtk_pnt>& points = EntityOf<Dtk_MeshSurface>(node).GetPoints();
  const Dtk_tab<uint32_t>& indices = EntityOf<Dtk_MeshSurface>(node).GetTriangleIndices();
  const Comb positions(points.Count()), corners(indices.Count());
  const int firstOfPositions = node.index + kRecordsBeforeTeeth;
  const int firstOfCorners = firstOfPositions + positions.teeth;

  WriteSensedHeader(context, node);
  WriteBox(context, points);
  out.Write(nullptr, nullptr, 0, RecordOf(&node, 1), nullptr);

  out.WriteNodeType(kXmtMesh, node.index + 1, 0);
  out.Write(kPlain, &node, RecordOf(&node, 2), nullptr, RecordOf(&node, 3), kPlain, nullptr);

  out.WriteNodeType(kXmtVectorPool, node.index + 2, positions.teeth);
  out.Write(kPlain, positions.count, positions.Capacity(), positions.shift);
  positions.WriteTeethReferences(out, firstOfPositions);

  out.WriteNodeType(kXmtIntegerPool, node.index + 3, corners.teeth);
  out.Write(kPlain, corners.count, corners.Capacity(), kBitsOfIndex, corners.shift);
  corners.WriteTeethReferences(out, firstOfCorners);

  positions.WriteTeeth(out, kXmtRealBlock, firstOfPositions, 3, [&](size_t i) {
    out.Write(context.Placed(i < points.Count() ? points[i] : Dtk_pnt()));
  });
  corners.WriteTeeth(out, kXmtIntegerBlock, firstOfCorners, 1, [&](size_t i) {
    out.Write(i < indices.Count() ? static_cast<int32_t>(indices[i] + 1) : 0);  // they count from 1
  });
}
