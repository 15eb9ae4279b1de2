// The stages that lead from runs of seeds to pieces that can be fitted, in their order. Where a
// solver fails, a point is left out and the stage goes on.
#pragma once

#include "cdtk/intersect/search/Fit.h"
#include "cdtk/intersect/search/Seeds.h"

namespace cdtk::search {

// Two points without a length between them.
inline bool IsSpeck(const SearchPair& pair, std::span<const Point> points) {
  return points.size() == 2 && Gap(points[0], points[1]) < 10 * pair.PointTolerance();
}

// The ends of the seeds as exact points.
Chain SeedChain(const SearchPair& pair, const SeedRun& run);

// Starts loops at a crossing or near a border, joins chains that continue each other, and parts
// those that turn round beyond a border. What is left has two points or more, along N0 x N1.
std::vector<Chain> CleanChains(const SearchPair& pair, std::vector<Chain> chains);

// Where a chain ends or turns just short of a border, the point on that border.
void AddBoundaryPoints(const SearchPair& pair, Chain& chain);

// Adds points until the chords keep the tolerance, 10,000 at most, and drops needless ones. A chain
// without length loses all.
void RefineChain(const SearchPair& pair, Chain& chain);

// Cut at crossings, borders and seams, with their ends on their own side of a seam.
std::vector<Piece> OutputChain(const SearchPair& pair, const Chain& chain);

// Chords that stray from a surface, points at which a chain leaves its branch and comes back, and
// ends that nothing explains: signs of too coarse a grid.
class FlawCount {
 public:
  explicit FlawCount(const SearchPair& pair) : m_pair(pair) {}
  void Add(const Piece& piece);
  size_t Total() const;

 private:
  double Limit() const { return 2 * m_pair.Tolerance(); }
  bool Strays(const Point& from, const Point& to) const;
  bool IsOnBorder(const Point& point) const;

  const SearchPair& m_pair;
  size_t m_strayChords = 0, m_turns = 0;
  std::vector<Point> m_ends;
};

}  // namespace cdtk::search
