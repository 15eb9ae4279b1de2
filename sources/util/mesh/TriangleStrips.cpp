// Triangles joined to strips: each further vertex of a strip makes a triangle with the two before.
#include <algorithm>
#include <vector>

#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"

namespace {

// The triangles of a face, found by their edges. Each is taken once.
class TrianglePool {
 public:
  explicit TrianglePool(const Dtk_IndexTab& corners);

  bool IsFree(uint32_t triangle) const { return !m_isTaken[triangle]; }
  void Take(uint32_t triangle) { m_isTaken[triangle] = true; }
  void Return(uint32_t triangle) { m_isTaken[triangle] = false; }

  // Lengthens the strip as long as a free triangle fits. The answer is what it took.
  std::vector<uint32_t> Grow(Dtk_IndexTab& strip);

 private:
  struct Edge {
    uint32_t from, to, triangle, opposite;

    bool Joins(const Edge& other) const { return from == other.from && to == other.to; }
    auto operator<=>(const Edge&) const = default;
  };
  const Edge* FindFree(uint32_t from, uint32_t to) const;

  std::vector<Edge> m_edges;  // sorted
  std::vector<bool> m_isTaken;
};

TrianglePool::TrianglePool(const Dtk_IndexTab& corners) : m_isTaken(corners.Count() / 3) {
  m_edges.reserve(corners.Count());
  for (uint32_t triangle = 0; triangle < m_isTaken.size(); ++triangle) {
    const uint32_t* c = corners.data() + 3 * size_t{triangle};
    if (c[0] == c[1] || c[1] == c[2] || c[2] == c[0]) continue;  // no strip can hold it
    for (const Edge& edge : {Edge{c[0], c[1], triangle, c[2]}, Edge{c[1], c[2], triangle, c[0]},
                             Edge{c[2], c[0], triangle, c[1]}})
      m_edges.push_back(edge);
  }
  std::sort(m_edges.begin(), m_edges.end());
}

const TrianglePool::Edge* TrianglePool::FindFree(uint32_t from, uint32_t to) const {
  const Edge wanted{from, to, 0, 0};
  for (auto edge = std::lower_bound(m_edges.begin(), m_edges.end(), wanted);
       edge != m_edges.end() && edge->Joins(wanted); ++edge)
    if (IsFree(edge->triangle)) return &*edge;
  return nullptr;
}

std::vector<uint32_t> TrianglePool::Grow(Dtk_IndexTab& strip) {
  std::vector<uint32_t> taken;
  while (true) {
    const size_t length = strip.Count();
    uint32_t from = strip[length - 2], to = strip[length - 1];
    if (length % 2 == 1) std::swap(from, to);  // every second triangle of a strip is turned round
    const Edge* edge = FindFree(from, to);
    if (!edge) return taken;
    strip.PushBack(edge->opposite);
    Take(edge->triangle);
    taken.push_back(edge->triangle);
  }
}

struct Strip {
  Dtk_IndexTab vertices;
  std::vector<uint32_t> added;  // triangles beside the first
};

// Tries the triangle's three edges for a way out.
Strip StartAt(TrianglePool& pool, const Dtk_mesh_face& face, uint32_t triangle) {
  const auto [a, b, c] = face.GetTriangleIndices(triangle);
  pool.Take(triangle);
  for (const Dtk_IndexTab& start : {Dtk_IndexTab{a, b, c}, {b, c, a}, {c, a, b}}) {
    Strip strip{start, {}};
    strip.added = pool.Grow(strip.vertices);
    if (!strip.added.empty()) return strip;
  }
  return {{a, b, c}, {}};
}

}  // namespace

void Dtk_mesh_face::ConvertToTriangleStrips() {
  if (!m_mesh) return;
  ConvertToTriangles({.strips = false});
  MergeDuplicateVertices();
  TrianglePool pool(m_triangles);
  for (uint32_t triangle = 0; triangle < GetNumTriangles(); ++triangle) {
    while (pool.IsFree(triangle)) {
      Strip strip = StartAt(pool, *this, triangle);
      if (strip.added.size() == 1) {
        // The neighbour may lead further, back over this triangle or past it.
        pool.Return(triangle);
        strip = StartAt(pool, *this, strip.added[0]);
      }
      m_strips.PushBack(strip.vertices);
    }
  }
  m_triangles.Clear();
}

void Dtk_mesh::ConvertToTriangleStrips() {
  for (const auto& face : m_faces) face->ConvertToTriangleStrips();
}
