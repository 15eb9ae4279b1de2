// A face of a mesh: triangles, strips, fans and polygons, and the lines and points on it.
#pragma once

#include <array>
#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/mesh/Dtk_mesh.h"

// Vertices handed over together with elements. The indices beside them count from 0. Only positions
// are needed.
struct Dtk_MeshVertexData {
  Dtk_tab<Dtk_pnt> positions{};
  Dtk_tab<Dtk_dir> normals{};
  Dtk_tab<Dtk_RGB> colors{};
  Dtk_tab<float> u{}, v{};
};

// The cylinder that a face lies on.
struct Dtk_mesh_cylinder_data {
  Dtk_dir axis;
  Dtk_pnt centre;
  double radius = 0;
};

// Elements name the mesh's vertices; an index without vertex reads as one at the origin. What adds
// elements answers 0, or 1 and adds nothing when they can't be: too few indices, triangles whose
// indices aren't a multiple of three, or a face without mesh where one is needed.
class Dtk_mesh_face : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_MESH_FACE;
  using Loops = Dtk_tab<Dtk_IndexTab>;  // the outline, then the holes

  explicit Dtk_mesh_face(Dtk_mesh* mesh) : m_mesh(mesh) {}
  // A copy for a mesh in which the other face's vertices begin at this index. Its own attribute set
  // is copied too.
  Dtk_mesh_face(const Dtk_mesh_face& other, Dtk_mesh& mesh, uint32_t firstVertex);
  // Of the same mesh, which doesn't hold it: the mesh must outlive it. Attribute sets are shared.
  static Dtk_mesh_facePtr CreateCopy(const Dtk_mesh_face& other) {
    return new Dtk_mesh_face(other);
  }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_mesh* GetMesh() const { return m_mesh; }  // null once the mesh is gone

  // --- Adding ---
  int AddTriangles(const Dtk_IndexTab& indices);
  int AddTrianglesWithVertices(const Dtk_IndexTab& indices, const Dtk_MeshVertexData& vertices);
  int AddPolygon(const Dtk_IndexTab& indices);
  int AddPolygonWithVertices(const Dtk_IndexTab& indices, const Dtk_MeshVertexData& vertices);
  int AddTriangleStrip(const Dtk_IndexTab& indices);
  int AddTriangleStripWithVertices(const Dtk_IndexTab& indices, const Dtk_MeshVertexData& vertices);
  int AddTriangleFan(const Dtk_IndexTab& indices);
  int AddTriangleFanWithVertices(const Dtk_IndexTab& indices, const Dtk_MeshVertexData& vertices);
  int AddPolygonWithHoles(const Loops& loops);
  int AddPolygonWithHolesAndVertices(const Loops& loops, const Dtk_MeshVertexData& vertices);
  int AddPolygonsWithHolesAndVertices(const Dtk_tab<Loops>& polygons,
                                      const Dtk_MeshVertexData& vertices);
  void AddPolyline(const Dtk_IndexTab& indices);
  int AddPolylineWithVertices(const Dtk_IndexTab& indices, const Dtk_MeshVertexData& vertices);
  void AddPolylineInfo(const Dtk_InfoPtr& info);  // of the polyline with the same number
  void AddPoint(uint32_t index);
  void AddPoints(const Dtk_IndexTab& indices);
  int AddPointsWithVertices(const Dtk_IndexTab& indices, const Dtk_MeshVertexData& vertices);
  int AddVertices(const Dtk_MeshVertexData& vertices);

  // --- Elements ---
  size_t GetNumTriangles() const { return m_triangles.Count() / 3; }
  std::array<uint32_t, 3> GetTriangleIndices(size_t i) const;
  const Dtk_IndexTab& GetTriangles() const { return m_triangles; }
  const Dtk_tab<Dtk_IndexTab>& GetPolygons() const { return m_polygons; }
  const Dtk_tab<Dtk_IndexTab>& GetTriangleStrips() const { return m_strips; }
  const Dtk_tab<Dtk_IndexTab>& GetTriangleFans() const { return m_fans; }
  const Dtk_tab<Loops>& GetPolygonsWithHoles() const { return m_polygonsWithHoles; }
  const Dtk_tab<Dtk_IndexTab>& GetPolylines() const { return m_polylines; }
  const Dtk_tab<Dtk_InfoPtr>& GetPolylineInfos() const { return m_polylineInfos; }
  const Dtk_IndexTab& GetPoints() const { return m_points; }
  size_t GetNumPrimitives() const;  // triangles and all other elements with a surface
  enum class Count { kIndices, kDistinct };
  size_t CountUsedVertices(Count count) const;
  Dtk_dir GetTriangleNormal(size_t i) const;
  Dtk_dir GetPolygonNormal(size_t i) const;
  Dtk_dir GetPolygonWithHolesNormal(size_t i) const;
  Dtk_Result<Dtk_Box> GetBoundingBox() const;  // status 1 when the face uses no vertex
  void ReverseTriangle(size_t i);

  // --- Triangles ---
  // These four leave the elements in place. Polygons may add vertices to the mesh; those with holes
  // give theirs flat normals, and answer 1 when there are none.
  int StripsToTriangles(Dtk_IndexTab& triangles) const;
  int FansToTriangles(Dtk_IndexTab& triangles) const;
  int PolygonsToTriangles(Dtk_IndexTab& triangles) const;
  int PolygonsWithHolesToTriangles(Dtk_IndexTab& triangles) const;
  void ConvertToTriangles(const Dtk_mesh::Kinds& kinds);
  void ConvertAllToTriangles() { ConvertToTriangles(Dtk_mesh::Kinds()); }
  void ConvertToTriangleStrips();
  void ComputeVertexNormals();
  void MergeDuplicateVertices();

  // --- Attributes; setters make an attribute set when there is none ---
  const Dtk_InfoPtr& GetInfo() const { return m_info; }
  void SetInfo(const Dtk_InfoPtr& info) { m_info = info; }
  Dtk_Info& EditInfo();
  int32_t GetId() const;       // -1 without one
  int32_t GetColorId() const;  // -1 without one
  Dtk_RGB GetColor() const;
  void SetColor(const Dtk_RGB& color);  // an undefined one changes nothing
  Dtk_string GetName() const;
  int SetName(const Dtk_string& name);
  Dtk_dir GetNormalAttribute() const;
  void SetNormalAttribute(const Dtk_dir& normal);
  int32_t GetTypeAttribute() const;
  void SetTypeAttribute(int32_t type);
  Dtk_mesh_cylinder_data GetCylinderData() const;
  void SetCylinderData(const Dtk_mesh_cylinder_data& data);

  // The other face's elements in place of the own ones: all of them, or those with a surface and
  // the mesh whose vertices they name.
  void AssignTables(const Dtk_mesh_face& other);
  void AssignSurfaceElements(const Dtk_mesh_face& other);
  int TransferBinary(Dtk_SerialFile& file);

 private:
  friend class Dtk_mesh;

  uint32_t AppendVertices(const Dtk_MeshVertexData& vertices);  // the first one's index
  int AddElement(Dtk_tab<Dtk_IndexTab>& elements, const Dtk_IndexTab& indices);
  int AddElementWithVertices(Dtk_tab<Dtk_IndexTab>& elements, const Dtk_IndexTab& indices,
                             const Dtk_MeshVertexData& vertices);
  void CopySurface(const Dtk_mesh_face& other);
  void AppendElements(const Dtk_mesh_face& other);
  void MoveTo(Dtk_mesh& mesh, uint32_t firstVertex);  // whose vertices now begin there
  void ReverseSurface();                              // turns the inside out
  Dtk_pnt Position(uint32_t vertex) const;
  Dtk_dir LoopNormal(const Dtk_IndexTab& loop) const;

  // Calls visit with each index table: those of elements with a surface, or all.
  template <class Face, class Visit>
  static void VisitSurface(Face& face, const Visit& visit);
  template <class Face, class Visit>
  static void VisitAll(Face& face, const Visit& visit);

  Dtk_mesh* m_mesh;  // not held
  Dtk_IndexTab m_triangles;
  Dtk_tab<Dtk_IndexTab> m_polygons, m_strips, m_fans;
  Dtk_tab<Loops> m_polygonsWithHoles;
  Dtk_tab<Dtk_IndexTab> m_polylines;
  Dtk_IndexTab m_points;
  Dtk_tab<Dtk_InfoPtr> m_polylineInfos;
  Dtk_InfoPtr m_info;
};
