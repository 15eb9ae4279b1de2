/*
 * Sets and transforms vertices and drawn lines that live outside a mesh, and answers two questions
 * about points. The vertex setters share one Set, which tests the field's bit in the mask fixed at
 * construction. Positions and normals pass through float on each set, so repeated transforms round
 * each time.
 */
#include "sources/util/mesh/MeshRecords.h"

#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace {

Dtk_dir InSinglePrecision(const Dtk_pnt& p) {
  return {static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)};
}

}  // namespace

// --- Vertices ---

Dtk_mesh_vertex::Dtk_mesh_vertex(uint32_t fields, const Dtk_MeshVertex& values) : m_fields(fields) {
  // The setters do the filtering here too: values for fields outside the mask are dropped.
  SetPosition(values.position);
  SetNormal(values.normal);
  SetColor(values.color);
  SetU(values.u);
  SetV(values.v);
}

template <class T>
int Dtk_mesh_vertex::Set(uint32_t field, T& target, const T& value) {
  if ((m_fields & field) == 0) return 1;
  target = value;
  return dtkNoError;
}

int Dtk_mesh_vertex::SetPosition(const Dtk_pnt& position) {
  // T is named because the rounded value is a Dtk_dir while the target is a Dtk_pnt.
  return Set<Dtk_pnt>(kPosition, m_values.position, InSinglePrecision(position));
}
int Dtk_mesh_vertex::SetNormal(const Dtk_dir& normal) {
  return Set(kNormal, m_values.normal, InSinglePrecision(normal));
}
int Dtk_mesh_vertex::SetColor(const Dtk_RGB& color) { return Set(kColor, m_values.color, color); }
int Dtk_mesh_vertex::SetU(float u) { return Set(kTexture, m_values.u, u); }
int Dtk_mesh_vertex::SetV(float v) { return Set(kTexture, m_values.v, v); }

int Dtk_mesh_vertex::Transform(const Dtk_transfo& transform) {
  SetPosition(transform.TransformPoint(GetPosition()));
  // For a class without normals this answers 1, which is ignored.
  SetNormal(transform.TransformDir(GetNormal()));
  return dtkNoError;
}

// --- Lines ---

uint32_t Dtk_mesh_line_record::GetIndex(size_t i) const {
  return i < indices.Count() ? indices[i] : UINT32_MAX;
}

Dtk_Result<Dtk_pnt> Dtk_mesh_line_record::GetPoint(size_t i) const {
  if (i >= points.Count()) return {1};
  return {dtkNoError, points[i]};
}

Dtk_Result<Dtk_pnt> Dtk_mesh_line_record::PopPoint() {
  if (points.IsEmpty()) return {1};
  const Dtk_pnt last = points[points.Count() - 1];
  points.PopBack();
  return {dtkNoError, last};
}

Dtk_mesh_line_record Dtk_mesh_line_record::CreateTransformedCopy(
    const Dtk_transfo& transform) const {
  // The copy lacks the bytes in data, and its indices still name the same vertices.
  Dtk_mesh_line_record copy = *this;
  for (Dtk_pnt& point : copy.points) point = transform.TransformPoint(point);
  return copy;
}

// --- Points ---

Dtk_dir dtk_NewMidPoint(const Dtk_pnt& p, const Dtk_pnt& q) {
  return 0.5 * (Dtk_dir(p) + Dtk_dir(q));
}

bool dtk_ArePointsCollinear(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c) {
  constexpr double kTolerance = 1e-5;
  const Dtk_dir u = b - a, w = c - a;
  // The difference is |u||w|(1 - |cos|), so it grows with the lengths. For u = (1,0,0), w =
  // (1,1,0) it is about 0.41.
  return std::abs(u.Norm() * w.Norm() - std::abs(u.DotProduct(w))) < kTolerance;
}
