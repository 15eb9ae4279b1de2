// Near a pole the parameters of a sphere turn much faster than a branch that passes it.
#pragma once

#include "cdtk/intersect/search/SearchPair.h"

namespace cdtk::search {

// Solvers walk over a pole and down the other side. This gives the point its own parameters again.
void ReturnOverPole(const CDtk3d_Surf& surface, CDtk3d_SurfPoint& at);
inline void ReturnOverPoles(const std::array<const CDtk3d_Surf*, 2>& surfaces,
                            CDtk3d_PointPair& at) {
  for (const size_t side : {0u, 1u}) ReturnOverPole(*surfaces[side], at[side]);
}

// The points, and others between them where a pcurve would stray from the branch.
std::vector<Point> WithPointsForPCurves(const SearchPair& pair, std::vector<Point> points);

}  // namespace cdtk::search
