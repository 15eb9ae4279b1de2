// The rough picture from which the search starts: where the sample grids of two surfaces cut each
// other, or one grid cuts the plane z = 0. What slips between the grid lines isn't seen.
#pragma once

#include <span>
#include <vector>

#include "cdtk/intersect/search/SearchPair.h"

namespace cdtk::search {

// Row by row. `fineness` multiplies the intervals of each direction that has more than one. Nothing
// when a surface in play has no grid.
std::vector<Seed> FindSeedSegments(const SearchPair& pair, int fineness);

// Runs of seeds, each turned to start where the one before ends. They stop at seams.
using SeedRun = std::vector<Seed>;
std::vector<SeedRun> ChainSeedSegments(const SearchPair& pair, std::span<const Seed> seeds);

}  // namespace cdtk::search
