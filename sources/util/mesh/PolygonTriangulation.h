// Triangles for any polygon with holes.
#pragma once

#include <span>
#include <vector>

#include "sources/util/mesh/Dtk_TriangulationGraph.h"

// Square to the loop, by the right hand, and as long as the area that it encloses.
Dtk_dir AreaVector(std::span<const Dtk_pnt> loop);

// A constrained Delaunay triangulation in the plane of the outline, which is the first loop. Inside
// is what lies in the outline and in no other loop, whichever way they run. They may touch and
// cross, each other and themselves. Every corner stays, also on a straight line; where two corners
// are at one place, the first stands for both. A point is added only where edges cross, on the one
// that was there first. An outline without area has no triangles.
Dtk_TriangulationGraph TriangulateLoops(std::span<const std::vector<Dtk_pnt>> loops);
