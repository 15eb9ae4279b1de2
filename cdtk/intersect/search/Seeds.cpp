#include "cdtk/intersect/search/Seeds.h"

#include <algorithm>

#include "cdtk/intersect/search/CellCrossings.h"
#include "cdtk/surfaces/SampleGrid.h"
#include "numeric/BoxPairs.h"

namespace cdtk::search {
namespace {

using Seeds = std::vector<Seed>;

// Cells that stay further apart aren't looked at.
constexpr double kCellReach = 0.01;

// The cells of a surface, numbered row by row.
class Cells {
 public:
  Cells(const CDtk3d_Surf& surface, int fineness) {
    m_grid = surface.BuildSampleGrid();
    if (!m_grid || fineness == 1) return;
    std::array<GridLines, 2> lines;
    for (const Along along : kBothDirections) {
      CDtk3d_ParamRange range = surface.Range(along);
      if (range.intervals > 1) range.intervals *= fineness;
      lines[along] = GridLines::Of(range, surface.KnotDomain(along));
    }
    std::vector<CDtkTools_FloatPnt> points;
    for (const double v : lines[kV].params) {
      for (const double u : lines[kU].params) points.emplace_back(surface.PointAt({u, v}));
    }
    m_finer = std::make_unique<SampleGrid>(std::move(lines), std::move(points));
    m_grid = m_finer.get();
  }

  size_t Count() const { return m_grid ? Columns() * m_grid->Lines(kV).Intervals() : 0; }

  Cell operator[](size_t number) const {
    Cell cell;
    for (size_t k = 0; k < cell.size(); ++k) {
      const SampleGrid::Index index{number % Columns() + k % 2, number / Columns() + k / 2};
      cell[k] = {m_grid->ParamsAt(index), m_grid->At(index).Widened()};
    }
    return cell;
  }

  std::vector<AxisBox> Boxes(double margin) const {
    std::vector<AxisBox> boxes(Count());
    for (size_t number = 0; number < boxes.size(); ++number) {
      CDtk3d_Box box;
      for (const CellCorner& corner : (*this)[number]) box.AddPoint(corner.point);
      box.Enlarge(margin);
      boxes[number] = {{box.min.x, box.min.y, box.min.z}, {box.max.x, box.max.y, box.max.z}};
    }
    return boxes;
  }

 private:
  size_t Columns() const { return m_grid->Lines(kU).Intervals(); }

  const SampleGrid* m_grid;
  std::unique_ptr<SampleGrid> m_finer;
};

// A seed along a seam goes to the start of the range. Where a surface is cut with itself, a seed
// that has the same parameters on both sides is no intersection.
void AddSeed(const SearchPair& pair, Seed seed, Seeds& seeds) {
  const double tolerance = pair.InPlaneFrame() ? kTolerance : kCrossEpsilon;
  for (const Param param : pair.Params()) {
    const CDtk3d_ParamRange& range = pair.Range(param);
    double &start = ValueOf(seed.start.uv, param), &end = ValueOf(seed.end.uv, param);
    const double low = std::min(start, end), high = std::max(start, end);
    if (pair.IsClosed(param) && high > range.max - tolerance &&
        (low < range.min + tolerance || low > range.max - tolerance))
      start = end = range.min;
  }
  const auto isTrivial = [&](const Seed::End& end) {
    return Distance(end.uv[0], end.uv[1]) <= tolerance;
  };
  if (pair.IsSameSurface() && isTrivial(seed.start) && isTrivial(seed.end)) return;
  seeds.push_back(seed);
}

void AddSeedBetween(const SearchPair& pair, const CellCrossing& from, const CellCrossing& to,
                    Seeds& seeds) {
  if (from.edge == to.edge) return;
  Seed seed{from.end, to.end};
  for (const Param param : kPairParams) {
    double &start = ValueOf(seed.start.uv, param), &end = ValueOf(seed.end.uv, param);
    if (from.undefined.Count() == 1 && from.undefined.Has(param)) start = end;
    if (to.undefined.Count() == 1 && to.undefined.Has(param)) end = start;
  }
  AddSeed(pair, seed, seeds);
}

// Four distinct crossings are two branches: they are paired so that the chords follow the tangents.
bool AddTwoBranches(const SearchPair& pair, const CellCrossings& at, Seeds& seeds) {
  constexpr double kDistinct = 0.01;
  if (at.size() != 4) return false;
  std::array<Dtk_dir, 4> tangents;
  for (size_t i = 0; i < at.size(); ++i) {
    for (size_t j = 0; j < i; ++j) {
      if (at[i].edge == at[j].edge || Distance(at[i].point, at[j].point) <= kDistinct) return false;
    }
    tangents[i] = pair.IntersectionDirection(at[i].end.uv);
  }
  const auto fit = [&](size_t i, size_t j) {
    const Dtk_dir chord = (at[j].point - at[i].point).GetNormalized();
    return std::abs(chord.DotProduct(tangents[i] + tangents[j]));
  };
  using Pairing = std::array<size_t, 4>;
  const Pairing best =
      std::ranges::max({Pairing{0, 1, 2, 3}, Pairing{0, 2, 1, 3}, Pairing{0, 3, 1, 2}}, {},
                       [&](const Pairing& p) { return fit(p[0], p[1]) + fit(p[2], p[3]); });
  AddSeedBetween(pair, at[best[0]], at[best[1]], seeds);
  AddSeedBetween(pair, at[best[2]], at[best[3]], seeds);
  return true;
}

// The first edge that lies in the plane, and the first such edge next to it.
bool AddEdgesInPlane(const SearchPair& pair, const Cell& cell, Seeds& seeds) {
  struct Edge {
    size_t from, to;
    Along fixed;
  };
  constexpr Edge kEdges[] = {{0, 1, kV}, {0, 2, kU}, {3, 1, kU}, {3, 2, kV}};
  const size_t side = pair.Main();
  int count = 0;
  for (const auto& [from, to, fixed] : kEdges) {
    if (std::max(std::abs(cell[from].point.z), std::abs(cell[to].point.z)) >= kCrossEpsilon)
      continue;
    Seed seed{{.fixed = {side, fixed}}, {.fixed = {side, fixed}}};
    seed.start.uv[side] = cell[from].uv;
    seed.end.uv[side] = cell[to].uv;
    AddSeed(pair, seed, seeds);
    if (++count == 2) break;
  }
  return count > 0;
}

bool StaysOnOneSide(const Cell& cell) {
  const auto heightOf = [](const CellCorner& corner) { return corner.point.z; };
  return heightOf(std::ranges::min(cell, {}, heightOf)) > kCellReach ||
         heightOf(std::ranges::max(cell, {}, heightOf)) < -kCellReach;
}

void SeedPlaneCell(const SearchPair& pair, const Cell& cell, Seeds& seeds) {
  if (StaysOnOneSide(cell)) return;
  if (AddEdgesInPlane(pair, cell, seeds)) return;
  const CellCrossings at = CrossPlane(pair, cell);
  if (at.size() >= 2 && !AddTwoBranches(pair, at, seeds)) AddSeedBetween(pair, at[0], at[1], seeds);
}

void SeedCellPair(const SearchPair& pair, const Cell& first, const Cell& second, Seeds& seeds) {
  const CellCrossings at = CrossCells(pair, first, second);
  if (at.size() < 2 || AddTwoBranches(pair, at, seeds)) return;
  const CellCrossing *from = &at[0], *to = &at[1];
  for (size_t i = 0; i < at.size(); ++i) {
    for (size_t j = i + 1; j < at.size(); ++j) {
      if (Distance(at[i].point, at[j].point) <= Distance(from->point, to->point)) continue;
      from = &at[i];
      to = &at[j];
    }
  }
  AddSeedBetween(pair, *from, *to, seeds);
}

}  // namespace

std::vector<Seed> FindSeedSegments(const SearchPair& pair, int fineness) {
  Seeds seeds;
  const Cells main(pair.Surface(pair.Main()), fineness);
  if (pair.InPlaneFrame()) {
    for (size_t number = 0; number < main.Count(); ++number)
      SeedPlaneCell(pair, main[number], seeds);
    return seeds;
  }
  const Cells other(pair.Surface(1), fineness);
  for (const auto [first, second] : BoxPairs(main.Boxes(kCellReach), other.Boxes(0))) {
    if (!pair.IsSameSurface() || first != second)
      SeedCellPair(pair, main[first], other[second], seeds);
  }
  return seeds;
}

}  // namespace cdtk::search
