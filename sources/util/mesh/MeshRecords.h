// Small records that belong to the interface of the meshes, and two questions about points.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "sources/util/mesh/Dtk_mesh.h"

// Vertex indices of a polyline, with an id.
class Dtk_MeshPolyline : public Dtk_Object {
 public:
  bool IsOfType(Dtk_TypeId id) const override { return Dtk_Object::IsOfType(id); }

  size_t GetNumIndices() const { return m_indices.Count(); }
  uint32_t GetIndex(size_t i) const { return m_indices[i]; }
  void AddIndex(uint32_t index) { m_indices.PushBack(index); }
  int32_t GetId() const { return m_id; }  // -1 without one
  void SetId(int32_t id) { m_id = id; }

 private:
  Dtk_IndexTab m_indices;
  int32_t m_id = -1;
};

// A vertex outside a mesh, in single precision. Each class adds fields to the one before. A field
// that the class lacks reads as in a fresh vertex; setting it answers 1 and changes nothing.
class Dtk_mesh_vertex {
 public:
  explicit Dtk_mesh_vertex(const Dtk_MeshVertex& values = {})
      : Dtk_mesh_vertex(kPosition, values) {}

  const Dtk_pnt& GetPosition() const { return m_values.position; }
  const Dtk_dir& GetNormal() const { return m_values.normal; }
  const Dtk_RGB& GetColor() const { return m_values.color; }
  float GetU() const { return m_values.u; }
  float GetV() const { return m_values.v; }
  int SetPosition(const Dtk_pnt& position);
  int SetNormal(const Dtk_dir& normal);
  int SetColor(const Dtk_RGB& color);
  int SetU(float u);
  int SetV(float v);
  int Transform(const Dtk_transfo& transform);  // the normal keeps the transform's scale

 protected:
  Dtk_mesh_vertex(uint32_t fields, const Dtk_MeshVertex& values);

 private:
  template <class T>
  int Set(uint32_t field, T& target, const T& value);

  uint32_t m_fields;
  Dtk_MeshVertex m_values;
};

class Dtk_mesh_vertex_norm : public Dtk_mesh_vertex {
 public:
  explicit Dtk_mesh_vertex_norm(const Dtk_MeshVertex& values = {})
      : Dtk_mesh_vertex(kPosition | kNormal, values) {}
};

class Dtk_mesh_vertex_norm_color : public Dtk_mesh_vertex {
 public:
  explicit Dtk_mesh_vertex_norm_color(const Dtk_MeshVertex& values = {})
      : Dtk_mesh_vertex(kPosition | kNormal | kColor, values) {}
};

class Dtk_mesh_vertex_norm_color_uv : public Dtk_mesh_vertex {
 public:
  explicit Dtk_mesh_vertex_norm_color_uv(const Dtk_MeshVertex& values = {})
      : Dtk_mesh_vertex(kPosition | kNormal | kColor | kTexture, values) {}
};

// A drawn line: points, or indices of vertices.
struct Dtk_mesh_line_record {
  // Bytes that only the original keeps.
  struct Data {
    std::vector<std::byte> bytes;

    Data() = default;
    Data(const Data&) {}
    Data& operator=(const Data&) = delete;
  };

  int32_t kind = 3;
  uint32_t value = 0;
  Dtk_IndexTab indices;
  Dtk_tab<Dtk_pnt> points;
  Dtk_RGB color;
  uint32_t secondValue = 0;
  int32_t style = -1;
  float width = 0.13f;
  Data data;

  uint32_t GetIndex(size_t i) const;             // 0xFFFFFFFF beyond the end
  Dtk_Result<Dtk_pnt> GetPoint(size_t i) const;  // status 1 beyond the end
  Dtk_Result<Dtk_pnt> PopPoint();                // the last one; status 1 when there is none
  Dtk_mesh_line_record CreateTransformedCopy(const Dtk_transfo& transform) const;
};

Dtk_dir dtk_NewMidPoint(const Dtk_pnt& p, const Dtk_pnt& q);

// On one line within 1e-5, or two of them the same.
bool dtk_ArePointsCollinear(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c);
