// What the shapes write into a dump file, and the layout of a whole solid. Records name each other
// by the shapes' ids.
#include <limits>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

namespace {

// Stands where a record has no shape, geometry or source id to name; the ids and numbers given out
// here start at 0, so it can't clash with them.
constexpr int32_t kNone = -1;

int32_t IdOf(const CDtkTopo_Shape* shape) { return shape ? shape->id : kNone; }

// Writes one solid in a single run. All shapes get their ids in the constructor, before the first
// record, because records also point forwards: a vertex comes early, but a wire names coedges that
// are written after it. The counters start at 0 and are never reset, so an object serves for one
// Write.
class SolidDump {
 public:
  SolidDump(const CDtkTopo_Solid& solid, CDtkTools_BrepFile& file) : m_solid(solid), m_file(file) {
    for (CDtkTopo_Vertex& vertex : solid.Vertices()) Number(m_vertices, vertex);
    for (CDtkTopo_Edge& edge : solid.Edges()) Number(m_edges, edge);
    for (CDtkTopo_Face& face : solid.Faces()) {
      Number(m_faces, face);
      for (CDtkTopo_Wire& wire : face.Wires()) Number(m_wires, wire);
      for (CDtkTopo_CoEdge* coedge : face.CoEdges()) Number(m_coedges, *coedge);
    }
  }

  void Write() {
    m_file.WriteHeader();
    // The counts stand before the geometry but are known only after it. They are written here to
    // take up their room, then again at the same place with the final numbers.
    const size_t countsAt = m_file.Tell();
    WriteCounts();
    // The qualified name picks the plain shape record. A virtual call would reach
    // CDtkTopo_Solid::Write, which starts another dump, without end.
    m_solid.CDtkTopo_Shape::Write(m_file);
    WriteGeometry();
    WriteTopology();
    for (const CDtkTopo_Face* face : m_faces) {
      m_file.WriteInt2(face->id, static_cast<int32_t>(face->Kind()));
      m_file.WriteInt3(0, 0, 0);
    }
    m_file.WriteInt3(m_topologyCount, static_cast<int32_t>(BrepFamily::kTopology),
                     static_cast<int32_t>(m_solid.Kind()));
    const size_t end = m_file.Tell();
    m_file.Seek(countsAt);
    WriteCounts();
    // Back to the end, so that whatever the caller writes next doesn't land on the records after
    // the counts.
    m_file.Seek(end);
  }

 private:
  // Ids count from 0 for each kind of shape, so vertex 0 and edge 0 both exist. An id is also the
  // shape's index in its vector, and replaces the one from an earlier dump.
  template <class T>
  static void Number(std::vector<const T*>& shapes, T& shape) {
    shape.id = static_cast<int32_t>(shapes.size());
    shapes.push_back(&shape);
  }

  void WriteCounts() {
    // Geometry in space, then pcurves: with 26 records in space and 50 in all, this writes 26 and
    // 24.
    m_file.WriteInt2(m_spaceCount, m_geometryCount - m_spaceCount);
    for (const size_t count :
         {m_vertices.size(), m_edges.size(), m_faces.size(), m_wires.size(), m_coedges.size()})
      m_file.WriteInt(static_cast<int32_t>(count));
  }

  void WriteGeometryRecord(const auto* geometry, long owners) {
    // Missing geometry takes no number. WriteTopology has to skip the same ones, or all later
    // references shift.
    if (!geometry) return;
    m_file.WriteInt(m_geometryCount++);
    geometry->Write(m_file, static_cast<int>(owners));
  }

  // On a cylinder the file has the angle for u.
  void WritePCurve(const CDtkTopo_CoEdge& coedge) {
    if (!coedge.PCurve()) return;
    // Scaling works on a clone, as the solid must keep its own pcurve. With a radius of 5, a u of
    // 10 goes into the file as 2.
    const auto pcurve = coedge.PCurve()->Clone();
    if (const auto* cylinder = coedge.Surface() ? coedge.Surface()->As<CDtk3d_Cylinder>() : nullptr)
      pcurve->ScaleAxes(1 / cylinder->Radius(), 1);
    // The owners are those of the coedge's pcurve, not of the clone.
    WriteGeometryRecord(pcurve.get(), coedge.SharedPCurve().use_count());
  }

  // The order of vertices, edges, faces and coedges fixes the geometry numbers; WriteTopology
  // counts through the same order again.
  void WriteGeometry() {
    for (const auto* vertex : m_vertices) {
      m_file.WriteInt(m_geometryCount++);
      CDtkTools_WriteVertexPoint(m_file, vertex->Point());
    }
    for (const auto* edge : m_edges)
      WriteGeometryRecord(edge->Curve(), edge->SharedCurve().use_count());
    for (const auto* face : m_faces)
      WriteGeometryRecord(face->Surface(), face->SharedSurface().use_count());
    m_spaceCount = m_geometryCount;
    for (const auto* coedge : m_coedges) WritePCurve(*coedge);
  }

  void WriteShape(const CDtkTopo_Shape& shape) {
    m_file.WriteInt(m_topologyCount++);
    shape.Write(m_file);
  }

  // No number is stored with a shape; they are counted anew. With two vertices, an edge without a
  // curve and a face with a surface, the references are 0, 1, -1 and 2. Wires have no geometry, so
  // nothing follows their records.
  void WriteTopology() {
    int32_t geometry = 0;
    const auto writeWithGeometry = [&](const CDtkTopo_Shape& shape, bool hasGeometry) {
      WriteShape(shape);
      m_file.WriteInt(hasGeometry ? geometry++ : kNone);
    };
    for (const auto* vertex : m_vertices) writeWithGeometry(*vertex, true);
    for (const auto* edge : m_edges) writeWithGeometry(*edge, edge->Curve());
    for (const auto* face : m_faces) writeWithGeometry(*face, face->Surface());
    for (const auto* wire : m_wires) WriteShape(*wire);
    for (const auto* coedge : m_coedges) writeWithGeometry(*coedge, coedge->PCurve());
  }

  const CDtkTopo_Solid& m_solid;
  CDtkTools_BrepFile& m_file;
  std::vector<const CDtkTopo_Vertex*> m_vertices;
  std::vector<const CDtkTopo_Edge*> m_edges;
  std::vector<const CDtkTopo_Face*> m_faces;
  std::vector<const CDtkTopo_Wire*> m_wires;
  std::vector<const CDtkTopo_CoEdge*> m_coedges;
  int32_t m_spaceCount = 0, m_geometryCount = 0, m_topologyCount = 0;
};

}  // namespace

// The list has no count: in each pair but the last, the low number carries the top bit. Low
// numbers 5 and 7 are written as -2147483643 and 7.
void CDtkTools_Ref::Write(CDtkTools_BrepFile& file) const {
  constexpr int32_t kAnotherFollows = std::numeric_limits<int32_t>::min();  // the top bit
  if (!HasIds()) file.WriteInt2(kNone, kNone);
  // Addresses are compared, not values, so an earlier id equal to the last one still gets its
  // mark.
  for (const Id& id : m_ids)
    file.WriteInt2(&id == &m_ids.back() ? id.low : id.low | kAnotherFollows, id.high);
}

void CDtkTopo_Shape::Write(CDtkTools_BrepFile& file) const {
  file.WriteInt3(static_cast<int32_t>(BrepFamily::kTopology), static_cast<int32_t>(m_kind), id);
  int32_t count = 0;
  // The chain keeps no length, and the count has to precede the entries, hence two walks.
  for (auto* at = m_attributes.get(); at; at = at->next.get()) ++count;
  file.WriteInt3(useCount, static_cast<int32_t>(flags), count);
  for (auto* at = m_attributes.get(); at; at = at->next.get()) CDtkTopo_WriteAttribute(file, at);
}

void CDtkTopo_Vertex::Write(CDtkTools_BrepFile& file) const {
  CDtkTopo_Shape::Write(file);
  file.WriteInt(kNone);
  file.WriteDouble(tolerance);
}

void CDtkTopo_Edge::Write(CDtkTools_BrepFile& file) const {
  CDtkTopo_Shape::Write(file);
  file.WriteInt2(IdOf(StartVertex()), IdOf(EndVertex()));
  file.WriteInt3(kNone, kNone, kNone);
  file.WriteDouble(tolerance);
  sourceIds.Write(file);
}

void CDtkTopo_CoEdge::Write(CDtkTools_BrepFile& file) const {
  CDtkTopo_Shape::Write(file);
  // A coedge alone in its ring names itself as partner, not -1.
  file.WriteInt3(IdOf(m_edge), IdOf(m_partner), IdOf(m_wire));
}

void CDtkTopo_Wire::Write(CDtkTools_BrepFile& file) const {
  CDtkTopo_Shape::Write(file);
  file.WriteInt3(IdOf(m_face), IdOf(m_coedges.First()), IdOf(m_coedges.Last()));
}

void CDtkTopo_Face::Write(CDtkTools_BrepFile& file) const {
  CDtkTopo_Shape::Write(file);
  file.WriteInt3(IdOf(m_wires.First()), IdOf(m_wires.Last()),
                 m_everLinked ? m_nextSame->id : kNone);
  file.WriteInt(static_cast<int32_t>(colour));
  sourceIds.Write(file);
}

void CDtkTopo_Solid::Write(CDtkTools_BrepFile& file) const { SolidDump(*this, file).Write(); }
