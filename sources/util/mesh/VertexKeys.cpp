#include "sources/util/mesh/VertexKeys.h"

#include <cmath>

namespace {

std::weak_ordering Compare(double a, double b) {
  if (std::isnan(a) || std::isnan(b)) return std::isnan(a) <=> std::isnan(b);
  return std::weak_order(a, b);
}

std::weak_ordering Compare(const Dtk_pnt& a, const Dtk_pnt& b) {
  if (const auto order = Compare(a.x, b.x); order != 0) return order;
  if (const auto order = Compare(a.y, b.y); order != 0) return order;
  return Compare(a.z, b.z);
}

template <class Numbers, class Value>
void FindOrAdd(Numbers& numbers, Dtk_tab<Value>& values, Dtk_tab<uint32_t>& indices,
               const Value& value) {
  const auto next = static_cast<uint32_t>(values.Count());
  const auto [entry, isNew] = numbers.try_emplace({value}, next);
  if (isNew) values.PushBack(value);
  indices.PushBack(entry->second);
}

}  // namespace

bool Dtk_pnt_exact_compare::operator()(const Dtk_pnt& a, const Dtk_pnt& b) const {
  return Compare(a, b) < 0;
}

std::weak_ordering Dtk_mesh_UniquePointNorm::operator<=>(
    const Dtk_mesh_UniquePointNorm& other) const {
  if (const auto order = Compare(position, other.position); order != 0) return order;
  if (const auto order = Compare(normal, other.normal); order != 0) return order;
  for (const auto number : {&Dtk_MeshVertex::extraFirst, &Dtk_MeshVertex::extraSecond,
                            &Dtk_MeshVertex::u, &Dtk_MeshVertex::v})
    if (const auto order = Compare(this->*number, other.*number); order != 0) return order;
  return color <=> other.color;
}

void Dtk_mesh_FindOrAddPoint(Dtk_PointNumbers& numbers, Dtk_tab<Dtk_pnt>& points,
                             Dtk_tab<uint32_t>& indices, const Dtk_pnt& point) {
  FindOrAdd(numbers, points, indices, point);
}

void Dtk_mesh_FindOrAddVertex(Dtk_VertexNumbers& numbers, Dtk_tab<Dtk_MeshVertex>& vertices,
                              Dtk_tab<uint32_t>& indices, const Dtk_MeshVertex& vertex) {
  FindOrAdd(numbers, vertices, indices, vertex);
}
