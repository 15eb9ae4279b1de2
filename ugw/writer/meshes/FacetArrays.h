// The triangles of a mesh, face by face, in the numbering of facet data.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "sources/util/mesh/Dtk_mesh_face.h"

namespace Dtk_Ugw {

struct FacetArrays {
  std::vector<Dtk_pnt> points;  // each once, in the order of their first use
  std::vector<Dtk_dir> normals;
  std::vector<uint32_t> cornerPoints, cornerNormals;  // three for each triangle
};

// Serves all faces of a mesh, whose vertices it numbers anew for each body. Where the mesh has no
// normals, each triangle gets its own: a zero one when its corners lie on a line.
class FacetCollector {
 public:
  // Points are multiplied by the scale.
  FacetCollector(const Dtk_mesh& mesh, double scale);

  // The triangles of these faces of the mesh, which must name vertices that it has.
  FacetArrays Collect(std::span<const size_t> faces);

 private:
  struct Use {
    uint32_t body = 0;  // the last one that used the vertex, counted from 1
    uint32_t number = 0;
  };

  uint32_t NumberOf(uint32_t vertex, FacetArrays& arrays);

  const Dtk_mesh& m_mesh;
  const double m_scale;
  const bool m_hasNormals;
  uint32_t m_body = 0;
  std::vector<Use> m_uses;  // of each vertex
};

}  // namespace Dtk_Ugw
