// A mesh: vertices in one packed buffer, and faces that name them by index.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/mesh/VertexFormat.h"

using Dtk_IndexTab = Dtk_tab<uint32_t>;
struct Dtk_MeshVertexData;

// Reads and writes outside the format or beyond the last vertex have no effect and say so.
enum class Dtk_MeshAnswer : int { kDone = 0, kNoSuchVertex = 1, kNoSuchField = 2 };

// A copy shares the attribute set; its faces have copies of theirs. Several files hold the class:
// vertices and faces here; joining, colours and scales in MeshMerging; triangles in FaceTriangles
// and TriangleStrips; what follows from triangles in VertexNormals and BoundaryPolylines; files in
// MeshStream and StlFile.
class Dtk_mesh : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_MESH;

  static Dtk_meshPtr Create(uint32_t format, uint8_t creationFlag = 1);  // positions always
  static Dtk_meshPtr CreateCopy(const Dtk_mesh& other) { return new Dtk_mesh(other); }
  Dtk_mesh& operator=(const Dtk_mesh& other);  // the entity's id and the attached object stay

  // --- Format ---
  uint32_t GetVertexFormat() const { return m_layout.format; }
  bool HasVertexFormat(uint32_t mask) const { return m_layout.Has(mask); }
  // Kept fields keep their values. A format without any field changes nothing.
  void SetVertexFormat(uint32_t format);
  const Dtk_VertexLayout& GetLayout() const { return m_layout; }

  // --- Vertices ---
  size_t GetNumVertices() const { return m_vertices.size() / m_layout.stride; }
  uint32_t AddVertex(const Dtk_MeshVertex& vertex);  // its index
  void ReserveVertices(size_t count);
  Dtk_MeshVertex GetVertexData(size_t i) const;  // absent fields as in a fresh vertex
  Dtk_pnt GetVertex(size_t i) const;             // zero beyond the end
  Dtk_dir GetNormal(size_t i) const;             // zero without normals
  // These tell a zero from a missing value: their status is a Dtk_MeshAnswer. The normal attribute
  // of a face goes before the vertex's.
  Dtk_Result<Dtk_pnt> GetVertexPosition(size_t i) const;
  Dtk_Result<Dtk_dir> GetVertexNormal(size_t i, const Dtk_mesh_face* face = nullptr) const;
  Dtk_Result<Dtk_RGB> GetVertexColor(size_t i) const;
  Dtk_Result<std::array<float, 2>> GetTextureCoordinates(size_t i) const;
  // Whether the format holds what is given; texture coordinates only once the mesh uses them.
  bool CanStoreVertexData(const Dtk_MeshVertexData& vertices) const;
  bool CanStoreVertexValues(uint32_t fields, float u, float v) const;  // 0 is none
  // Which of five vertices lies on one line with its two neighbours; -1 when none does.
  int FindFlatPentagonCorner(std::span<const uint32_t, 5> vertices) const;
  Dtk_MeshAnswer SetVertexData(size_t i, const Dtk_MeshVertex& vertex);
  Dtk_MeshAnswer SetVertexPosition(size_t i, const Dtk_pnt& position);
  Dtk_MeshAnswer SetVertexNormal(size_t i, const Dtk_dir& normal);  // done without normals
  Dtk_MeshAnswer SetVertexColor(size_t i, const Dtk_RGB& color);
  Dtk_MeshAnswer SetTextureCoordinates(size_t i, float u, float v);
  std::span<const std::byte> GetVertexBuffer() const { return m_vertices; }
  bool UsesTextureCoordinates() const { return m_usesTexture; }  // one above 1e-8 was written
  void ScalePositions(double factor);

  // --- Faces ---
  size_t GetNumMeshFaces() const { return m_faces.Count(); }
  Dtk_mesh_facePtr GetMeshFace(size_t i) const;  // null beyond the end
  const Dtk_tab<Dtk_mesh_facePtr>& GetMeshFaces() const { return m_faces; }
  Dtk_mesh_facePtr AddMeshFace();  // a new one
  // From now on its indices name the vertices of this mesh. 1 for null.
  int AddMeshFace(const Dtk_mesh_facePtr& face);
  size_t GetNumPrimitives() const;
  Dtk_Result<Dtk_Box> GetBoundingBox() const;  // status 1 without a vertex

  // --- Attributes ---
  uint32_t GetMeshId() const { return m_meshId; }
  void SetMeshId(uint32_t id) { m_meshId = id; }
  uint8_t GetCreationFlag() const { return m_creationFlag; }
  Dtk_RGB GetColor() const;  // undefined without one
  void SetDefaultColor(const Dtk_RGB& color);
  Dtk_MaterialPtr GetInfoAttachment() const;  // what the attribute set holds; null without one
  void SetInfoAttachment(const Dtk_MaterialPtr& material);
  const Dtk_SmartPtr<Dtk_Object>& GetAttachedObject() const { return m_attached; }
  void SetAttachedObject(const Dtk_SmartPtr<Dtk_Object>& object) { m_attached = object; }

  // --- Triangles ---
  struct Kinds {
    bool strips = true, fans = true, polygons = true, polygonsWithHoles = true;
  };
  void ConvertToTriangles(const Kinds& kinds);
  void ConvertAllToTriangles() { ConvertToTriangles(Kinds()); }
  void ConvertToTriangleStrips();
  void ComputeVertexNormals();
  bool ComputeTextureCoordinates();  // false when the format has none
  void AddBoundaryPolylines();

  // --- Other meshes ---
  void Append(const Dtk_mesh& other);
  void AppendWithAttributes(const Dtk_mesh& other);
  void Absorb(Dtk_mesh& other);  // takes its faces; it is empty afterwards
  static Dtk_meshPtr MergeAll(const Dtk_tab<Dtk_meshPtr>& meshes);  // they are empty afterwards
  void MergeFacesByColor();
  Dtk_meshPtr CreateTransformedCopy(const Dtk_transfo& transform) const;

  // --- Files ---
  int TransferBinaryFile(const Dtk_string& path, uint32_t mode);
  int TransferBinary(Dtk_SerialFile& file);
  // How many elements were no triangles and stayed out; 1 also when the file can't be completed.
  uint32_t WriteStl(const Dtk_string& path, bool asText) const;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;  // a mirror keeps the outside outside

 private:
  Dtk_mesh(uint32_t format, uint8_t creationFlag);
  Dtk_mesh(const Dtk_mesh& other);
  ~Dtk_mesh() override;

  std::byte* Record(size_t i) { return m_vertices.data() + i * m_layout.stride; }
  const std::byte* Record(size_t i) const { return m_vertices.data() + i * m_layout.stride; }
  Dtk_MeshAnswer CanReach(size_t i, uint32_t field) const;
  int StatusOfRead(size_t i, uint32_t field) const { return static_cast<int>(CanReach(i, field)); }
  void NoteTextureCoordinates(float u, float v);
  void AddVerticesOf(const Dtk_mesh& other);
  void AddFaceCopies(const Dtk_mesh& other, uint32_t firstVertex);
  void DropFaces();  // those that somebody still holds forget the mesh

  uint32_t m_meshId = 0;
  uint8_t m_creationFlag;
  bool m_usesTexture = false;
  Dtk_VertexLayout m_layout;
  std::vector<std::byte> m_vertices;
  Dtk_tab<Dtk_mesh_facePtr> m_faces;
  Dtk_SmartPtr<Dtk_Object> m_attached;
};
