// Points and vertices as keys: equal when every number is. No tolerance anywhere.
#pragma once

#include <compare>
#include <cstdint>

#include "sources/util/BaseTypes/Dtk_map.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/mesh/VertexFormat.h"

// By x, then y, then z. -0.0 equals 0.0, and not-a-number lies behind all numbers.
struct Dtk_pnt_exact_compare {
  bool operator()(const Dtk_pnt& a, const Dtk_pnt& b) const;
};

// By position, normal, the extra pair, the texture coordinates, and last by colour.
struct Dtk_mesh_UniquePointNorm : Dtk_MeshVertex {
  std::weak_ordering operator<=>(const Dtk_mesh_UniquePointNorm& other) const;
};

// Tables without repetitions. The number of the value is appended to the indices; a new value goes
// to the end of the table.
using Dtk_PointNumbers = Dtk_map<Dtk_pnt, uint32_t, Dtk_pnt_exact_compare>;
void Dtk_mesh_FindOrAddPoint(Dtk_PointNumbers& numbers, Dtk_tab<Dtk_pnt>& points,
                             Dtk_tab<uint32_t>& indices, const Dtk_pnt& point);
using Dtk_VertexNumbers = Dtk_map<Dtk_mesh_UniquePointNorm, uint32_t>;
void Dtk_mesh_FindOrAddVertex(Dtk_VertexNumbers& numbers, Dtk_tab<Dtk_MeshVertex>& vertices,
                              Dtk_tab<uint32_t>& indices, const Dtk_MeshVertex& vertex);
