// Makes results of runs of common points: an exact iso-curve where a parameter stays constant, a
// straight piece of two points, else a NURBS curve with polygons as pcurves.
#pragma once

#include <span>
#include <vector>

#include "cdtk/intersect/search/SearchPair.h"

namespace cdtk::search {

using Results = std::vector<CDtkIntSf_Result>;

// Two or more points between which no seam lies.
struct Piece {
  std::vector<Point> points;
  ParamSet constant;  // along the whole branch
};

ParamSet ConstantParams(const SearchPair& pair, std::span<const Point> points);

// These append nothing for a piece that degenerates, and a result for each side of a seam on which
// it runs. The results are in the surfaces' own frame.
void FitPiece(const SearchPair& pair, const Piece& piece, Results& results);
// For two or more points of the marcher, which are thinned first.
void FitBranch(const SearchPair& pair, std::span<const Point> points, Results& results);

}  // namespace cdtk::search
