// The boundary of each face of a mesh, as polylines on the face.
#include <algorithm>
#include <utility>
#include <vector>

#include "sources/util/BaseTypes/Dtk_map.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"

namespace {

using Edge = std::pair<uint32_t, uint32_t>;  // from one vertex to another
using Edges = Dtk_set<Edge>;

// Those that the triangles use more often one way than the other.
Edges FindOpenEdges(const Dtk_mesh_face& face) {
  Dtk_map<Edge, int> surplus;  // of uses from the smaller vertex to the larger
  for (size_t i = 0; i < face.GetNumTriangles(); ++i) {
    const auto [a, b, c] = face.GetTriangleIndices(i);
    for (const auto& [from, to] : {Edge(a, b), Edge(b, c), Edge(c, a)})
      surplus[std::minmax(from, to)] += from < to ? 1 : -1;
  }
  Edges open;
  for (const auto& [edge, uses] : surplus) {
    if (edge.first == edge.second || uses == 0) continue;
    open.insert(uses > 0 ? edge : Edge(edge.second, edge.first));
  }
  return open;
}

// The vertices that a polyline has passed.
class Chain {
 public:
  explicit Chain(uint32_t start) : m_vertices{start}, m_places{{start, 0}} {}

  uint32_t End() const { return m_vertices.back(); }
  bool HasEdges() const { return m_vertices.size() > 1; }
  Dtk_IndexTab Vertices() const { return Dtk_IndexTab(m_vertices); }

  // Where the chain comes back to one of its own vertices, the closed part is cut off and returned.
  Dtk_IndexTab Add(uint32_t vertex) {
    const auto [place, isNew] = m_places.try_emplace(vertex, m_vertices.size());
    m_vertices.push_back(vertex);
    if (isNew) return {};
    const auto start = m_vertices.begin() + place->second;
    const Dtk_IndexTab loop(std::vector<uint32_t>(start, m_vertices.end()));
    for (auto passed = start + 1; passed + 1 != m_vertices.end(); ++passed) m_places.erase(*passed);
    m_vertices.erase(start + 1, m_vertices.end());
    return loop;
  }

 private:
  std::vector<uint32_t> m_vertices;
  Dtk_map<uint32_t, std::ptrdiff_t> m_places;
};

// Polylines without a vertex that they pass twice: boundaries that touch stay apart.
Dtk_tab<Dtk_IndexTab> ChainEdges(Edges edges) {
  Dtk_tab<Dtk_IndexTab> polylines;
  while (!edges.empty()) {
    Chain chain(edges.begin()->first);
    for (auto edge = edges.begin(); edge != edges.end() && edge->first == chain.End();
         edge = edges.lower_bound({chain.End(), 0})) {
      const Dtk_IndexTab loop = chain.Add(edge->second);
      edges.erase(edge);
      if (!loop.IsEmpty()) polylines.PushBack(loop);
    }
    if (chain.HasEdges()) polylines.PushBack(chain.Vertices());
  }
  return polylines;
}

}  // namespace

void Dtk_mesh::AddBoundaryPolylines() {
  ConvertAllToTriangles();
  for (const auto& face : m_faces)
    for (const Dtk_IndexTab& polyline : ChainEdges(FindOpenEdges(*face)))
      face->AddPolyline(polyline);
}
