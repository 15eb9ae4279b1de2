// Whether a point lies in the solid that a closed shell bounds.
#pragma once

#include <optional>
#include <vector>

#include "cdtk/faces/PointInFace.h"
#include "cdtk/topology/CDtkTopo_Shell.h"

enum class ShellPlace { kInside = 1, kOnFace = 2, kOnEdge = 3, kOnVertex = 4, kOutside = 5 };

// By the nearest face on the ray along +x. On an edge or vertex of a face without kInClosedShell
// the point counts as outside.
ShellPlace ClassifyPoint(const CDtkTopo_Shell& shell, const Dtk_pnt& point, double tolerance);

// What a ray along +x meets of a face. Faces with kInvalidTrim, and those whose surface collapses
// under its offset, are met nowhere.
struct RayHit {
  double x = 0;  // more than that of the point less the tolerance
  Dtk_2dpnt uv{};
  PointClass on{};       // never outside the face
  bool touches = false;  // the surface, without crossing it
};
struct RayOnFace {
  std::vector<RayHit> hits{};
  std::optional<PointPlace> start{};  // when the ray runs in the surface, from a point of the face
};
// Only as far as `farthest`.
RayOnFace IntersectRayAlongX(const CDtkTopo_Face& face, const Dtk_pnt& point, double farthest,
                             double tolerance);
