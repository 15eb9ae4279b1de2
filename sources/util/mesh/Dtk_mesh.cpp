/*
 * Keeps the vertices of a mesh in one packed byte buffer and its faces in a list, and carries both
 * through copies and transforms. The vertex count is the buffer's size divided by the layout's
 * stride, so buffer and layout have to change together. Access to a vertex passes a range check,
 * then Record finds its bytes and the layout packs or unpacks the fields. Faces point back to
 * their mesh: adding a face sets that pointer and DropFaces clears it. Transform moves the
 * vertices first and then turns and updates the faces.
 */
#include "sources/util/mesh/Dtk_mesh.h"

#include <algorithm>
#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/Dtk_mesh_face.h"
#include "sources/util/mesh/MeshRecords.h"

namespace {

constexpr float kSmallestTextureCoordinate = 1e-8f;

// By the inverse transpose, so that it stays at right angles to the surface; of length 1.
Dtk_dir TransformNormal(const Dtk_transfo& transform, const Dtk_dir& normal) {
  const Dtk_dir &x = transform.GetXdir(), &y = transform.GetYdir(), &z = transform.GetZdir();
  // The cross products of the image axes are the inverse transpose times the determinant. Scaling
  // x by 2 gives (1,0,0), (0,2,0) and (0,0,2), so the normal (1,1,0) becomes (1,2,0), still at
  // right angles to the surface direction (1,-1,0), which becomes (2,-1,0).
  const Dtk_dir image =
      normal.x * y.CrossProduct(z) + normal.y * z.CrossProduct(x) + normal.z * x.CrossProduct(y);
  // A mirror has a negative determinant, which would point the image the wrong way, hence the
  // minus; the determinant's size goes with the normalizing.
  return (transform.IsRightHanded() ? image : -image).GetNormalized();
}

void TransformFaceAttributes(const Dtk_transfo& transform, Dtk_mesh_face& face) {
  const Dtk_dir normal = face.GetNormalAttribute();
  if (normal.Norm() > 0)
    face.SetNormalAttribute(normal.Norm() * TransformNormal(transform, normal));
  const Dtk_mesh_cylinder_data cylinder = face.GetCylinderData();
  if (cylinder.axis.Norm() == 0) return;
  const Dtk_dir axis = transform.TransformDir(cylinder.axis).GetNormalized();
  // The radius goes through as a vector across the axis, so a scale along the axis leaves it alone
  // and a uniform one changes it in proportion.
  const Dtk_dir radius = cylinder.radius * cylinder.axis.AnyPerpendicular();
  face.SetCylinderData({cylinder.axis.Norm() * axis, transform.TransformPoint(cylinder.centre),
                        transform.TransformDir(radius).Norm()});
}

}  // namespace

Dtk_meshPtr Dtk_mesh::Create(uint32_t format, uint8_t creationFlag) {
  return new Dtk_mesh(format, creationFlag);
}

// Positions are added to whatever is asked for, so even format 0 has a stride, by which
// GetNumVertices divides.
Dtk_mesh::Dtk_mesh(uint32_t format, uint8_t creationFlag)
    : m_creationFlag(creationFlag), m_layout(Dtk_VertexLayout::Of(format | kPosition)) {}

Dtk_mesh::Dtk_mesh(const Dtk_mesh& other) : Dtk_mesh(kPosition, other.m_creationFlag) {
  *this = other;
}

Dtk_mesh& Dtk_mesh::operator=(const Dtk_mesh& other) {
  // Without this a mesh assigned to itself would drop its faces before copying them.
  if (&other == this) return *this;
  SetInfo(other.GetInfo());
  m_meshId = other.m_meshId;
  m_creationFlag = other.m_creationFlag;
  m_usesTexture = other.m_usesTexture;
  m_layout = other.m_layout;
  m_vertices = other.m_vertices;
  DropFaces();
  AddFaceCopies(other, 0);
  return *this;
}

// A face may outlive the mesh when somebody else holds it, and its m_mesh would then point to a
// destroyed mesh.
Dtk_mesh::~Dtk_mesh() { DropFaces(); }

size_t Dtk_mesh::GetSize() const {
  size_t size = Dtk_Entity::GetSize() + sizeof(Dtk_mesh) - sizeof(Dtk_Entity) + m_vertices.size();
  for (const auto& face : m_faces) size += face->GetSize();
  return size;
}

// --- Vertices ---

void Dtk_mesh::SetVertexFormat(uint32_t format) {
  const Dtk_VertexLayout layout = Dtk_VertexLayout::Of(format);
  if (layout == m_layout || layout.stride == 0) return;
  const size_t count = GetNumVertices();
  std::vector<std::byte> vertices(count * layout.stride);
  for (size_t i = 0; i < count; ++i)
    layout.Write(vertices.data() + i * layout.stride, m_layout.Read(Record(i)));
  // Only now, as the loop still reads through the old layout. For ten vertices that grow from 12
  // to 24 bytes, the new stride over the old 120 bytes would count five.
  m_vertices = std::move(vertices);
  m_layout = layout;
}

uint32_t Dtk_mesh::AddVertex(const Dtk_MeshVertex& vertex) {
  // Taken before the buffer grows, the count is the new index; SetVertexData accepts it only after
  // the resize. Growing may move the buffer, so a span from GetVertexBuffer may not outlast this
  // call.
  const size_t i = GetNumVertices();
  m_vertices.resize(m_vertices.size() + m_layout.stride);
  SetVertexData(i, vertex);
  return static_cast<uint32_t>(i);
}

void Dtk_mesh::ReserveVertices(size_t count) {
  // The count is the total, not an addition. With room for 1000 bytes, a request for 1100 reserves
  // 2000.
  const size_t size = count * m_layout.stride;
  // At least the double, so that a caller may reserve for each piece that it adds.
  if (size > m_vertices.capacity()) m_vertices.reserve(std::max(size, 2 * m_vertices.capacity()));
}

Dtk_MeshVertex Dtk_mesh::GetVertexData(size_t i) const {
  return i < GetNumVertices() ? m_layout.Read(Record(i)) : Dtk_MeshVertex();
}

Dtk_pnt Dtk_mesh::GetVertex(size_t i) const {
  return i < GetNumVertices() ? m_layout.ReadPosition(Record(i)) : Dtk_pnt();
}

Dtk_dir Dtk_mesh::GetNormal(size_t i) const {
  return i < GetNumVertices() ? m_layout.ReadNormal(Record(i)) : Dtk_dir();
}

Dtk_Result<Dtk_pnt> Dtk_mesh::GetVertexPosition(size_t i) const {
  return {StatusOfRead(i, kPosition), GetVertex(i)};
}

Dtk_Result<Dtk_dir> Dtk_mesh::GetVertexNormal(size_t i, const Dtk_mesh_face* face) const {
  // The vertex and the format decide first: the face's normal isn't given for a missing vertex or
  // in a format without normals.
  if (const int status = StatusOfRead(i, kNormal)) return {status};
  const Dtk_dir ofFace = face ? face->GetNormalAttribute() : Dtk_dir();
  return {dtkNoError, ofFace.Norm() > 0 ? ofFace : GetNormal(i)};
}

Dtk_Result<Dtk_RGB> Dtk_mesh::GetVertexColor(size_t i) const {
  return {StatusOfRead(i, kColor), GetVertexData(i).color};
}

Dtk_Result<std::array<float, 2>> Dtk_mesh::GetTextureCoordinates(size_t i) const {
  const Dtk_MeshVertex vertex = GetVertexData(i);
  return {StatusOfRead(i, kTexture), {vertex.u, vertex.v}};
}

bool Dtk_mesh::CanStoreVertexData(const Dtk_MeshVertexData& vertices) const {
  uint32_t fields = 0;
  if (!vertices.positions.IsEmpty()) fields |= kPosition;
  if (!vertices.normals.IsEmpty()) fields |= kNormal;
  if (!vertices.colors.IsEmpty()) fields |= kColor;
  // Texture coordinates count as given only when both lists have entries, and then need the flag
  // that NoteTextureCoordinates sets, not just the field in the format.
  return HasVertexFormat(fields) && (vertices.u.IsEmpty() || vertices.v.IsEmpty() || m_usesTexture);
}

bool Dtk_mesh::CanStoreVertexValues(uint32_t fields, float u, float v) const {
  return HasVertexFormat(fields) && (u == 0 || v == 0 || m_usesTexture);
}

int Dtk_mesh::FindFlatPentagonCorner(std::span<const uint32_t, 5> vertices) const {
  // Each corner with its two neighbours round the pentagon, tried in the order 1, 2, 3, 4, 0. For
  // (0,0), (1,0), (2,0), (2,2), (0,2) the first triple is already on a line, and the answer is 1.
  constexpr struct {
    int corner;
    size_t a, b, c;
  } kTriples[] = {{1, 0, 1, 2}, {2, 1, 2, 3}, {3, 2, 3, 4}, {4, 0, 3, 4}, {0, 0, 1, 4}};
  const auto at = [&](size_t i) { return GetVertex(vertices[i]); };
  for (const auto& [corner, a, b, c] : kTriples)
    if (dtk_ArePointsCollinear(at(a), at(b), at(c))) return corner;
  return -1;
}

Dtk_MeshAnswer Dtk_mesh::CanReach(size_t i, uint32_t field) const {
  if (!HasVertexFormat(field)) return Dtk_MeshAnswer::kNoSuchField;
  return i < GetNumVertices() ? Dtk_MeshAnswer::kDone : Dtk_MeshAnswer::kNoSuchVertex;
}

void Dtk_mesh::NoteTextureCoordinates(float u, float v) {
  // The flag is only raised here, so writing zeros later doesn't take it back.
  if (HasVertexFormat(kTexture) && std::max(std::abs(u), std::abs(v)) > kSmallestTextureCoordinate)
    m_usesTexture = true;
}

Dtk_MeshAnswer Dtk_mesh::SetVertexData(size_t i, const Dtk_MeshVertex& vertex) {
  if (i >= GetNumVertices()) return Dtk_MeshAnswer::kNoSuchVertex;
  m_layout.Write(Record(i), vertex);
  NoteTextureCoordinates(vertex.u, vertex.v);
  return Dtk_MeshAnswer::kDone;
}

Dtk_MeshAnswer Dtk_mesh::SetVertexPosition(size_t i, const Dtk_pnt& position) {
  const Dtk_MeshAnswer answer = CanReach(i, kPosition);
  if (answer == Dtk_MeshAnswer::kDone) m_layout.WritePosition(Record(i), position);
  return answer;
}

Dtk_MeshAnswer Dtk_mesh::SetVertexNormal(size_t i, const Dtk_dir& normal) {
  if (i >= GetNumVertices()) return Dtk_MeshAnswer::kNoSuchVertex;
  m_layout.WriteNormal(Record(i), normal);
  return Dtk_MeshAnswer::kDone;
}

Dtk_MeshAnswer Dtk_mesh::SetVertexColor(size_t i, const Dtk_RGB& color) {
  const Dtk_MeshAnswer answer = CanReach(i, kColor);
  if (answer == Dtk_MeshAnswer::kDone) m_layout.WriteColor(Record(i), color);
  return answer;
}

Dtk_MeshAnswer Dtk_mesh::SetTextureCoordinates(size_t i, float u, float v) {
  const Dtk_MeshAnswer answer = CanReach(i, kTexture);
  if (answer != Dtk_MeshAnswer::kDone) return answer;
  m_layout.WriteTextureCoordinates(Record(i), u, v);
  NoteTextureCoordinates(u, v);
  return answer;
}

// --- Faces ---

Dtk_mesh_facePtr Dtk_mesh::GetMeshFace(size_t i) const {
  return i < m_faces.Count() ? m_faces[i] : nullptr;
}

Dtk_mesh_facePtr Dtk_mesh::AddMeshFace() {
  const Dtk_mesh_facePtr face = new Dtk_mesh_face(this);
  m_faces.PushBack(face);
  return face;
}

int Dtk_mesh::AddMeshFace(const Dtk_mesh_facePtr& face) {
  if (!face) return 1;
  // The indices stay as they are and must already suit this mesh; MoveTo is what shifts them.
  face->m_mesh = this;
  m_faces.PushBack(face);
  return dtkNoError;
}

// firstVertex is where the other mesh's vertices begin here: with 100, a triangle (0,1,2) is
// copied as (100,101,102).
void Dtk_mesh::AddFaceCopies(const Dtk_mesh& other, uint32_t firstVertex) {
  const size_t count = other.m_faces.Count();  // the other mesh may be this one
  for (size_t i = 0; i < count; ++i)
    m_faces.PushBack(new Dtk_mesh_face(*other.m_faces[i], *this, firstVertex));
}

void Dtk_mesh::DropFaces() {
  // A face handed to another mesh by AddMeshFace points there by now and keeps that pointer.
  for (const auto& face : m_faces)
    if (face->m_mesh == this) face->m_mesh = nullptr;
  m_faces.Clear();
}

size_t Dtk_mesh::GetNumPrimitives() const {
  size_t count = 0;
  for (const auto& face : m_faces) count += face->GetNumPrimitives();
  return count;
}

Dtk_Result<Dtk_Box> Dtk_mesh::GetBoundingBox() const {
  const size_t count = GetNumVertices();
  if (count == 0) return {1};
  Dtk_Box box;
  for (size_t i = 0; i < count; ++i) box.Merge(GetVertex(i));
  return {dtkNoError, box};
}

// --- Attributes ---

Dtk_RGB Dtk_mesh::GetColor() const { return GetInfo() ? GetInfo()->GetColor() : Dtk_RGB(); }

void Dtk_mesh::SetDefaultColor(const Dtk_RGB& color) {
  if (EditInfo().GetColorId() < 0) EditInfo().SetColor(color);
}

Dtk_MaterialPtr Dtk_mesh::GetInfoAttachment() const {
  return GetInfo() ? GetInfo()->GetMaterial() : nullptr;
}

void Dtk_mesh::SetInfoAttachment(const Dtk_MaterialPtr& material) {
  EditInfo().SetMaterial(material);
}

// --- Moving ---

int Dtk_mesh::Transform(const Dtk_transfo& transform) {
  if (transform.IsIdentity()) return dtkNoError;
  for (size_t i = 0; i < GetNumVertices(); ++i) {
    SetVertexPosition(i, transform.TransformPoint(GetVertex(i)));
    SetVertexNormal(i, TransformNormal(transform, GetNormal(i)));
  }
  for (const auto& face : m_faces) {
    // A mirror turns the corner order round while TransformNormal keeps normals outside, so the
    // order is turned back to agree. This also leaves the face with triangles in place of strips.
    if (!transform.IsRightHanded()) face->ReverseSurface();
    TransformFaceAttributes(transform, *face);
  }
  return dtkNoError;
}

Dtk_meshPtr Dtk_mesh::CreateTransformedCopy(const Dtk_transfo& transform) const {
  // The copy has its own faces with cloned attribute sets, so moving it doesn't touch the normals
  // and cylinders of this mesh.
  const Dtk_meshPtr copy = CreateCopy(*this);
  copy->Transform(transform);
  return copy;
}
