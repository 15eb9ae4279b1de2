// Where the edges of one cell of a sample grid pass through the plane z = 0, or through a cell of
// the other surface.
#pragma once

#include <vector>

#include "cdtk/intersect/search/SearchPair.h"

namespace cdtk::search {

// In a cell, smaller heights, lengths, areas and shares of an edge are none.
inline constexpr double kCrossEpsilon = 1e-6;

struct CellCorner {
  Dtk_2dpnt uv;
  Dtk_pnt point;
};
using Cell = std::array<CellCorner, 4>;  // (i, j), (i + 1, j), (i, j + 1), (i + 1, j + 1)

struct CellCrossing {
  Seed::End end;
  Dtk_pnt point;       // on the main surface
  int edge = 0;        // tells the edges of both cells apart
  ParamSet undefined;  // where an edge is one point, its parameter may have any value
};
using CellCrossings = std::vector<CellCrossing>;  // at most four, no two in one place

// In the order bottom, left, top, right.
CellCrossings CrossPlane(const SearchPair& pair, const Cell& cell);
// Each cell is taken as two triangles.
CellCrossings CrossCells(const SearchPair& pair, const Cell& first, const Cell& second);

}  // namespace cdtk::search
