/*
 * Stores the index lists of one face, from triangles and polygons to polylines and points, while
 * the positions stay in the mesh that m_mesh points to. Methods that take vertices append them to
 * that mesh, shift the given indices by the number of the first new one and then store them, so a
 * caller counts from 0 within what it hands over; without a mesh they refuse. VisitSurface and
 * VisitAll run over the lists for counting, bounding and shifting. Name, colour, normal, type and
 * cylinder data live in an attribute set that the first write creates.
 */
#include "sources/util/mesh/Dtk_mesh_face.h"

#include <algorithm>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/PolygonTriangulation.h"

namespace {

const Dtk_string kNormalKey = "norm";
const Dtk_string kTypeKey = "type";
const Dtk_string kCylinderAxis = "cd_axis";
const Dtk_string kCylinderCentre = "cd_center";
const Dtk_string kCylinderRadius = "cd_rad";

constexpr size_t kFewestCorners = 3;
constexpr int kRefused = 1;

template <class T>
T ElementOrDefault(const Dtk_tab<T>& elements, size_t i) {
  // Lets the attribute lists be shorter than the positions: with four positions and two colours,
  // the last two vertices get a default colour.
  return i < elements.Count() ? elements[i] : T();
}

void Shift(Dtk_IndexTab& indices, uint32_t offset) {
  for (uint32_t& index : indices) index += offset;
}

Dtk_IndexTab Shifted(Dtk_IndexTab indices, uint32_t offset) {
  Shift(indices, offset);
  return indices;
}

Dtk_Val FindAttribute(const Dtk_InfoPtr& info, const Dtk_string& key) {
  return info ? info->FindAttribute(key).value : Dtk_Val();
}

}  // namespace

template <class Face, class Visit>
void Dtk_mesh_face::VisitSurface(Face& face, const Visit& visit) {
  // A new kind of surface element has to be visited here too, or MoveTo would leave its indices
  // unshifted and the counts and the box would miss it.
  visit(face.m_triangles);
  for (auto* elements : {&face.m_polygons, &face.m_strips, &face.m_fans})
    for (auto& indices : *elements) visit(indices);
  for (auto& loops : face.m_polygonsWithHoles)
    for (auto& loop : loops) visit(loop);
}

template <class Face, class Visit>
void Dtk_mesh_face::VisitAll(Face& face, const Visit& visit) {
  VisitSurface(face, visit);
  // Polylines and points stay out of VisitSurface, so CountUsedVertices passes over them.
  for (auto& polyline : face.m_polylines) visit(polyline);
  visit(face.m_points);
}

Dtk_mesh_face::Dtk_mesh_face(const Dtk_mesh_face& other, Dtk_mesh& mesh, uint32_t firstVertex)
    : Dtk_mesh_face(other) {
  // Without the clone, a normal or colour set on the copy could show on the original as well.
  if (m_info) m_info = m_info->Clone();
  MoveTo(mesh, firstVertex);
}

size_t Dtk_mesh_face::GetSize() const {
  size_t size = sizeof(Dtk_mesh_face) + (m_info ? m_info->GetSize() : 0);
  VisitAll(*this, [&](const Dtk_IndexTab& indices) {
    size += sizeof indices + indices.Count() * sizeof(uint32_t);
  });
  for (const Dtk_InfoPtr& info : m_polylineInfos)
    if (info) size += info->GetSize();
  return size;
}

// --- Adding ---

uint32_t Dtk_mesh_face::AppendVertices(const Dtk_MeshVertexData& vertices) {
  // The callers have checked m_mesh. The number of positions alone decides how many vertices are
  // added, and the old count is the offset for indices that start from 0.
  const size_t first = m_mesh->GetNumVertices(), count = vertices.positions.Count();
  m_mesh->ReserveVertices(first + count);
  for (size_t i = 0; i < count; ++i)
    m_mesh->AddVertex({.position = vertices.positions[i],
                       .normal = ElementOrDefault(vertices.normals, i),
                       .color = ElementOrDefault(vertices.colors, i),
                       .u = ElementOrDefault(vertices.u, i),
                       .v = ElementOrDefault(vertices.v, i)});
  return static_cast<uint32_t>(first);
}

int Dtk_mesh_face::AddElement(Dtk_tab<Dtk_IndexTab>& elements, const Dtk_IndexTab& indices) {
  // Indices aren't compared with the vertices of the mesh; GetBoundingBox skips those beyond the
  // end.
  if (!m_mesh || indices.Count() < kFewestCorners) return kRefused;
  elements.PushBack(indices);
  return dtkNoError;
}

int Dtk_mesh_face::AddElementWithVertices(Dtk_tab<Dtk_IndexTab>& elements,
                                          const Dtk_IndexTab& indices,
                                          const Dtk_MeshVertexData& vertices) {
  // Checked before AppendVertices, since a refusal by AddElement would come after the vertices had
  // gone into the mesh.
  if (!m_mesh || std::min(indices.Count(), vertices.positions.Count()) < kFewestCorners)
    return kRefused;
  // If the mesh had 100 vertices, {0, 1, 2, 3} is stored as {100, 101, 102, 103}.
  return AddElement(elements, Shifted(indices, AppendVertices(vertices)));
}

int Dtk_mesh_face::AddTriangles(const Dtk_IndexTab& indices) {
  // An empty list passes and adds nothing.
  if (indices.Count() % 3 != 0) return kRefused;
  m_triangles.Append(indices);
  return dtkNoError;
}

int Dtk_mesh_face::AddTrianglesWithVertices(const Dtk_IndexTab& indices,
                                            const Dtk_MeshVertexData& vertices) {
  if (!m_mesh || indices.Count() % 3 != 0) return kRefused;
  return AddTriangles(Shifted(indices, AppendVertices(vertices)));
}

int Dtk_mesh_face::AddPolygon(const Dtk_IndexTab& indices) {
  return AddElement(m_polygons, indices);
}

int Dtk_mesh_face::AddPolygonWithVertices(const Dtk_IndexTab& indices,
                                          const Dtk_MeshVertexData& vertices) {
  return AddElementWithVertices(m_polygons, indices, vertices);
}

int Dtk_mesh_face::AddTriangleStrip(const Dtk_IndexTab& indices) {
  return AddElement(m_strips, indices);
}

int Dtk_mesh_face::AddTriangleStripWithVertices(const Dtk_IndexTab& indices,
                                                const Dtk_MeshVertexData& vertices) {
  return AddElementWithVertices(m_strips, indices, vertices);
}

int Dtk_mesh_face::AddTriangleFan(const Dtk_IndexTab& indices) {
  return AddElement(m_fans, indices);
}

int Dtk_mesh_face::AddTriangleFanWithVertices(const Dtk_IndexTab& indices,
                                              const Dtk_MeshVertexData& vertices) {
  return AddElementWithVertices(m_fans, indices, vertices);
}

// Stored with whatever loops come, even none; the first is the outline from which
// GetPolygonWithHolesNormal works.
int Dtk_mesh_face::AddPolygonWithHoles(const Loops& loops) {
  if (!m_mesh) return kRefused;
  m_polygonsWithHoles.PushBack(loops);
  return dtkNoError;
}

int Dtk_mesh_face::AddPolygonWithHolesAndVertices(const Loops& loops,
                                                  const Dtk_MeshVertexData& vertices) {
  if (vertices.positions.Count() < kFewestCorners) return kRefused;
  return AddPolygonsWithHolesAndVertices({loops}, vertices);
}

int Dtk_mesh_face::AddPolygonsWithHolesAndVertices(const Dtk_tab<Loops>& polygons,
                                                   const Dtk_MeshVertexData& vertices) {
  if (!m_mesh) return kRefused;
  // The polygons share the vertices, which are appended once, so one offset serves every loop.
  const uint32_t first = AppendVertices(vertices);
  for (Loops loops : polygons) {
    for (Dtk_IndexTab& loop : loops) Shift(loop, first);
    m_polygonsWithHoles.PushBack(std::move(loops));
  }
  return dtkNoError;
}

void Dtk_mesh_face::AddPolyline(const Dtk_IndexTab& indices) { m_polylines.PushBack(indices); }

int Dtk_mesh_face::AddPolylineWithVertices(const Dtk_IndexTab& indices,
                                           const Dtk_MeshVertexData& vertices) {
  if (!m_mesh) return kRefused;
  AddPolyline(Shifted(indices, AppendVertices(vertices)));
  return dtkNoError;
}

void Dtk_mesh_face::AddPolylineInfo(const Dtk_InfoPtr& info) { m_polylineInfos.PushBack(info); }

void Dtk_mesh_face::AddPoint(uint32_t index) { m_points.PushBack(index); }

void Dtk_mesh_face::AddPoints(const Dtk_IndexTab& indices) { m_points.Append(indices); }

int Dtk_mesh_face::AddPointsWithVertices(const Dtk_IndexTab& indices,
                                         const Dtk_MeshVertexData& vertices) {
  if (!m_mesh) return kRefused;
  AddPoints(Shifted(indices, AppendVertices(vertices)));
  return dtkNoError;
}

int Dtk_mesh_face::AddVertices(const Dtk_MeshVertexData& vertices) {
  if (!m_mesh) return kRefused;
  AppendVertices(vertices);
  return dtkNoError;
}

// --- Elements ---

std::array<uint32_t, 3> Dtk_mesh_face::GetTriangleIndices(size_t i) const {
  // Three entries in a row make a triangle, so i = 2 reads entries 6, 7 and 8. The index isn't
  // checked here: i has to be below GetNumTriangles().
  return {m_triangles[3 * i], m_triangles[3 * i + 1], m_triangles[3 * i + 2]};
}

size_t Dtk_mesh_face::GetNumPrimitives() const {
  // A strip or fan counts as one whatever its length: two triangles and a strip of ten corners
  // make 3.
  return GetNumTriangles() + m_polygons.Count() + m_strips.Count() + m_fans.Count() +
         m_polygonsWithHoles.Count();
}

size_t Dtk_mesh_face::CountUsedVertices(Count count) const {
  size_t total = 0;
  VisitSurface(*this, [&](const Dtk_IndexTab& indices) { total += indices.Count(); });
  // Two triangles (0,1,2) and (0,2,3) have six indices, but only four different vertices.
  if (count == Count::kIndices) return total;
  Dtk_IndexTab used;
  used.Reserve(total);
  VisitSurface(*this, [&](const Dtk_IndexTab& indices) { used.Append(indices); });
  // std::unique drops only equal neighbours, so the indices must be sorted first.
  std::sort(used.begin(), used.end());
  return static_cast<size_t>(std::unique(used.begin(), used.end()) - used.begin());
}

Dtk_pnt Dtk_mesh_face::Position(uint32_t vertex) const {
  return m_mesh ? m_mesh->GetVertex(vertex) : Dtk_pnt();
}

Dtk_dir Dtk_mesh_face::GetTriangleNormal(size_t i) const {
  const auto [a, b, c] = GetTriangleIndices(i);
  const Dtk_pnt corner = Position(a);
  // By the right-hand rule: (0,0,0), (1,0,0), (0,1,0) gives (0,0,1), and swapping the last two
  // corners turns it round.
  Dtk_dir normal = (Position(b) - corner).CrossProduct(Position(c) - corner);
  normal.TryNormalize();
  return normal;
}

// That of the enclosed area, so inward corners don't turn it round. Zero when there is none.
Dtk_dir Dtk_mesh_face::LoopNormal(const Dtk_IndexTab& loop) const {
  std::vector<Dtk_pnt> corners;
  for (const uint32_t vertex : loop) corners.push_back(Position(vertex));
  Dtk_dir area = AreaVector(corners);
  return area.TryNormalize() ? area : Dtk_dir();
}

Dtk_dir Dtk_mesh_face::GetPolygonNormal(size_t i) const {
  return i < m_polygons.Count() ? LoopNormal(m_polygons[i]) : Dtk_dir();
}

Dtk_dir Dtk_mesh_face::GetPolygonWithHolesNormal(size_t i) const {
  if (i >= m_polygonsWithHoles.Count() || m_polygonsWithHoles[i].IsEmpty()) return {};
  return LoopNormal(m_polygonsWithHoles[i][0]);
}

Dtk_Result<Dtk_Box> Dtk_mesh_face::GetBoundingBox() const {
  // Zero without a mesh, so the test below lets no index through to m_mesh. It also keeps out
  // indices beyond the end, for which GetVertex would give the origin and stretch the box.
  const size_t count = m_mesh ? m_mesh->GetNumVertices() : 0;
  Dtk_Box box;
  VisitAll(*this, [&](const Dtk_IndexTab& indices) {
    for (const uint32_t index : indices)
      if (index < count) box.Merge(m_mesh->GetVertex(index));
  });
  return {box.IsEmpty() ? 1 : dtkNoError, box};
}

void Dtk_mesh_face::ReverseTriangle(size_t i) {
  std::swap(m_triangles[3 * i + 1], m_triangles[3 * i + 2]);
}

void Dtk_mesh_face::ReverseSurface() {
  // Of a reversed strip every second triangle would turn the old way.
  ConvertToTriangles(
      {.strips = true, .fans = false, .polygons = false, .polygonsWithHoles = false});
  // Runs after the conversion, so that the triangles made from strips are turned as well.
  for (size_t i = 0; i < GetNumTriangles(); ++i) ReverseTriangle(i);
  const auto reverse = [](Dtk_IndexTab& corners) {  // the first one stays: it is a fan's centre
    // A fan {c, 1, 2, 3} becomes {c, 3, 2, 1}: the same triangles, each turned round. An empty
    // list has no begin() + 1 to start from.
    if (!corners.IsEmpty()) std::reverse(corners.begin() + 1, corners.end());
  };
  for (auto* elements : {&m_polygons, &m_fans})
    for (Dtk_IndexTab& corners : *elements) reverse(corners);
  // Holes are reversed with their outline, so their direction relative to each other stays.
  for (Loops& loops : m_polygonsWithHoles)
    for (Dtk_IndexTab& loop : loops) reverse(loop);
}

void Dtk_mesh_face::MoveTo(Dtk_mesh& mesh, uint32_t firstVertex) {
  m_mesh = &mesh;
  // Adds to the present indices, so a second call would shift them again.
  VisitAll(*this, [&](Dtk_IndexTab& indices) { Shift(indices, firstVertex); });
}

// --- Attributes ---

Dtk_Info& Dtk_mesh_face::EditInfo() {
  // Made at the first write; the getters don't call this, so reading leaves a face without a set
  // as it was.
  if (!m_info) m_info = Dtk_Info::Create();
  return *m_info;
}

int32_t Dtk_mesh_face::GetId() const { return m_info ? m_info->GetId() : -1; }
int32_t Dtk_mesh_face::GetColorId() const { return m_info ? m_info->GetColorId() : -1; }

Dtk_RGB Dtk_mesh_face::GetColor() const { return m_info ? m_info->GetColor() : Dtk_RGB(); }
void Dtk_mesh_face::SetColor(const Dtk_RGB& color) {
  // A colour with a negative red is passed over, so it neither replaces the present colour nor
  // creates a set.
  if (color.red >= 0) EditInfo().SetColor(color);
}

Dtk_string Dtk_mesh_face::GetName() const { return m_info ? m_info->GetName() : u""; }
int Dtk_mesh_face::SetName(const Dtk_string& name) {
  // Refused before EditInfo, which would otherwise create a set for nothing.
  if (name.IsNull()) return 1;
  EditInfo().SetName(name);
  return dtkNoError;
}

Dtk_dir Dtk_mesh_face::GetNormalAttribute() const {
  // A missing attribute gives the zero vector, which the mesh's GetVertexNormal and Transform take
  // as none.
  return FindAttribute(m_info, kNormalKey).GetDir().value_or(Dtk_dir());
}
void Dtk_mesh_face::SetNormalAttribute(const Dtk_dir& normal) {
  EditInfo().AddAttribute(kNormalKey, normal);
}

int32_t Dtk_mesh_face::GetTypeAttribute() const {
  // A stored 0 and a missing type look the same to the caller.
  return FindAttribute(m_info, kTypeKey).GetInt().value_or(0);
}
void Dtk_mesh_face::SetTypeAttribute(int32_t type) { EditInfo().AddAttribute(kTypeKey, type); }

Dtk_mesh_cylinder_data Dtk_mesh_face::GetCylinderData() const {
  // A zero axis stands for no cylinder: the mesh tests it before it transforms the data.
  return {FindAttribute(m_info, kCylinderAxis).GetDir().value_or(Dtk_dir()),
          FindAttribute(m_info, kCylinderCentre).GetPnt().value_or(Dtk_pnt()),
          FindAttribute(m_info, kCylinderRadius).GetDouble().value_or(0)};
}
void Dtk_mesh_face::SetCylinderData(const Dtk_mesh_cylinder_data& data) {
  EditInfo().AddAttribute(kCylinderAxis, data.axis);
  EditInfo().AddAttribute(kCylinderCentre, data.centre);
  EditInfo().AddAttribute(kCylinderRadius, data.radius);
}
