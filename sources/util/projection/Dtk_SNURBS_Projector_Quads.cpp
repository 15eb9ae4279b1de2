// Starts inside the cells of a grid, which count as flat.
#include <algorithm>
#include <cmath>

#include "numeric/SortLaterFirst.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"

namespace Dtk_GeometricalTools {
namespace {

using Cell = ProjectorGrid::Cell;

bool IsFraction(double value) { return 0 <= value && value <= 1; }

Dtk_2dVector PlaceIn(const Dtk_Domain& box, const Dtk_2dVector& fractions) {
  return {ValueAt(RangeOf(box, Along::kU), fractions.u),
          ValueAt(RangeOf(box, Along::kV), fractions.v)};
}

// The plane of corner + a first + b second.
struct CornerPlane {
  Dtk_pnt corner;
  Dtk_dir first, second;

  Dtk_dir Normal() const { return first.CrossProduct(second); }
  Dtk_2dVector FootOf(const Dtk_pnt& target) const {
    // The dual vector takes out the height above the plane and lets the edges be skew or of any
    // length; it needs a normal that isn't zero. With first = (2, 0, 0), second = (0, 4, 0), the
    // corner at the origin and the target (1, 1, 5), the fractions are 0.5 and 0.25.
    const Dtk_dir dual = Normal() / Normal().SquareNorm(), place = target - corner;
    return {Dtk_dir::TripleProduct(dual, place, second),
            Dtk_dir::TripleProduct(dual, first, place)};
  }
};

// Where the target's foot lies in the plane of the cell's first corner, as fractions of the cell.
std::optional<Dtk_2dVector> PlaneApprox(const ProjectorGrid& grid, const Cell& cell,
                                        const Dtk_pnt& target) {
  const Dtk_pnt& corner = grid.At(cell.i, cell.j).Point;
  const CornerPlane plane{corner, grid.At(cell.i + 1, cell.j).Point - corner,
                          grid.At(cell.i, cell.j + 1).Point - corner};
  // The fourth corner is left out, so the cell counts as a parallelogram. Nothing comes back where
  // the two edges are parallel or one has no length, as at a pole; FootOf would divide by zero
  // there.
  return plane.Normal().TryNormalize() ? std::optional(plane.FootOf(target)) : std::nullopt;
}

// Of the cell's corners, its edges and its two triangles.
Dtk_pnt QuadClosestPoint(const ProjectorGrid& grid, const Cell& cell, const Dtk_pnt& target) {
  constexpr double kNoSquaredEdge = 1e-10, kNoSquaredNormal = 1e-5;
  const auto [i, j] = cell;
  // The corners go round the cell, so neighbours in the array share an edge and the fan from
  // corner 0 gives the two triangles.
  const std::array corners{grid.At(i, j).Point, grid.At(i + 1, j).Point,
                           grid.At(i + 1, j + 1).Point, grid.At(i, j + 1).Point};
  Dtk_pnt closest = corners[0];
  // The strict comparison lets no point win that is not a number. If the first corner is one, it
  // stays, and RankQuads drops the cell.
  const auto offer = [&](const Dtk_pnt& point) {
    if ((point - target).SquareNorm() < (closest - target).SquareNorm()) closest = point;
  };
  std::ranges::for_each(corners, offer);
  for (size_t k = 0; k < corners.size(); ++k) {
    const Dtk_dir edge = corners[(k + 1) % corners.size()] - corners[k];
    const double t = Dtk_LineParameterOfPoint({corners[k], edge}, target);
    // Only the inside of an edge is offered, since its ends are in already; the length test also
    // throws out the t of an edge without length.
    if (edge.SquareNorm() > kNoSquaredEdge && 0 < t && t < 1) offer(corners[k] + t * edge);
  }
  for (size_t k = 1; k + 1 < corners.size(); ++k) {
    const CornerPlane plane{corners[0], corners[k] - corners[0], corners[k + 1] - corners[0]};
    // A sliver has no usable plane; its corners and edges have been offered before.
    if (plane.Normal().SquareNorm() < kNoSquaredNormal) continue;
    const auto [a, b] = plane.FootOf(target);
    if (a > 0 && b > 0 && a + b < 1) offer(plane.corner + a * plane.first + b * plane.second);
  }
  return closest;
}

struct QuadKey {
  Cell cell;
  double squaredDistance;
};

// The nearest cell first.
std::vector<QuadKey> RankQuads(const ProjectorGrid& grid, const Dtk_pnt& target) {
  std::vector<QuadKey> keys;
  for (const Cell& cell : grid.Cells()) {
    const double square = (QuadClosestPoint(grid, cell, target) - target).SquareNorm();
    if (std::isfinite(square)) keys.push_back({cell, square});
  }
  SortLaterFirst(std::span(keys), &QuadKey::squaredDistance);
  return keys;
}

struct QuadCandidate {
  enum class Inside { kBoth, kOnlyV, kOnlyU };  // which fractions are; the best first

  Cell cell;
  Dtk_2dVector fractions;
  // Pairs compare their first part first, so a cell with both fractions inside comes before every
  // cell with only one, whatever the second part.
  std::pair<Inside, double> rank;
};

// The cells that have the target's foot between two of their opposite edges, the best first.
std::vector<QuadCandidate> FindCandidates(const ProjectorGrid& grid, const Dtk_pnt& target) {
  using enum QuadCandidate::Inside;
  std::vector<QuadCandidate> candidates;
  for (const Cell& cell : grid.Cells()) {
    const std::optional<Dtk_2dVector> foot = PlaneApprox(grid, cell, target);
    if (!foot) continue;
    // A foot at (0.3, 0.6) gives kBoth, (1.4, 0.6) kOnlyV and (0.3, -2) kOnlyU; with both
    // fractions outside, the cell is dropped.
    if (IsFraction(foot->v))
      candidates.push_back({cell, *foot, {IsFraction(foot->u) ? kBoth : kOnlyV, foot->u}});
    else if (IsFraction(foot->u))
      candidates.push_back({cell, *foot, {kOnlyU, foot->v}});
  }
  SortLaterFirst(std::span(candidates), &QuadCandidate::rank);
  return candidates;
}

}  // namespace

// --- The whole surface as one cell ---

std::optional<ProjectorGrid> Dtk_SNURBS_Projector::CornerGrid() const {
  const Dtk_Domain box = Domain();
  if (m_surface.GetType() == DTK_TYPE_NURBS_SURFACE)
    return MakeGrid({box.uMin, box.uMax}, {box.vMin, box.vMax});
  const auto* extrusion = dtk_Cast<Dtk_LinearExtrusionSurface>(&m_surface);
  if (!extrusion) return std::nullopt;
  const Dtk_TypeId profile = extrusion->GetCurve()->GetType();
  // An extrusion is straight along v, so one unit of it gives the same plane as its whole length;
  // the same goes for u on a straight profile.
  if (profile == DTK_TYPE_NURBS_CURVE) return MakeGrid({box.uMin, box.uMax}, {0, 1});
  if (profile == DTK_TYPE_LINE) return MakeGrid({0, 1}, {0, 1});
  return std::nullopt;
}

bool Dtk_SNURBS_Projector::QuickPlane() {
  // A closed surface has the same points at both ends, so its corners span no plane.
  if (m_surface.IsUClosed() || m_surface.IsVClosed()) return false;
  std::optional<ProjectorGrid>& grid = KeptGrid(GridKind::kCorners);
  if (!grid) grid = CornerGrid();
  if (!grid || grid->Cells().empty()) return false;
  const std::optional<Dtk_2dVector> foot = PlaneApprox(*grid, {}, m_request.m_Target);
  if (!foot || !IsFraction(foot->u) || !IsFraction(foot->v)) return false;
  if (!NewtonFrom(PlaceIn(grid->BoxOf({}), *foot))) return false;
  // Only this search's copy changes; the sides kept with the samples stay. A foot on an offset
  // surface that lies outside the natural domain is refused although Newton's method accepted it.
  m_sides.box = m_surface.GetNaturalDomain().value;
  return m_offset == 0 || Contains(m_sides.box, m_request.UV());
}

// --- The nearest cells, each narrowed down to its nearest ninth again and again ---

bool Dtk_SNURBS_Projector::AffineQuads(const ProjectorGrid& grid) {
  constexpr size_t kCellsToTry = 3;
  constexpr int kDepth = 3;
  const std::vector<QuadKey> ranked = RankQuads(grid, m_request.m_Target);
  return std::ranges::any_of(
      std::span(ranked).first(std::min(kCellsToTry, ranked.size())),
      [&](const QuadKey& key) { return AffineQuad(grid, key.cell, kDepth); });
}

bool Dtk_SNURBS_Projector::AffineQuad(const ProjectorGrid& grid, const Cell& cell, int depth) {
  // Four samples make three intervals each way, hence the nine cells. A cell 27 wide is narrowed
  // to 9, 3 and 1, and the run starts from the first corner of the last.
  constexpr size_t kFinerSamples = 4;
  if (depth == 0) return NewtonFrom(grid.At(cell.i, cell.j).Place);
  const Dtk_Domain box = grid.BoxOf(cell);
  const ProjectorGrid finer = MakeGrid(EvenValues({box.uMin, box.uMax}, kFinerSamples),
                                       EvenValues({box.vMin, box.vMax}, kFinerSamples));
  const std::vector<QuadKey> ranked = RankQuads(finer, m_request.m_Target);
  return !ranked.empty() && AffineQuad(finer, ranked.front().cell, depth - 1);
}

// --- Every cell that may hold the foot, cut at the knots ---

bool Dtk_SNURBS_Projector::MultipleCandidateQuickKnots(const ProjectorGrid& grid, int depth) {
  // Calls SubDecoupeFinish, which calls back with a depth one lower, until it reaches 0 and
  // Newton's method starts from the foot in the cell. The first success ends all levels.
  return std::ranges::any_of(
      FindCandidates(grid, m_request.m_Target), [&](const QuadCandidate& candidate) {
        return SubDecoupeFinish(grid.BoxOf(candidate.cell), candidate.fractions, depth);
      });
}

bool Dtk_SNURBS_Projector::SubDecoupeFinish(const Dtk_Domain& cell, const Dtk_2dVector& fractions,
                                            int depth) {
  constexpr double kSameKnot = 1e-11;
  if (depth < 1) return NewtonFrom(PlaceIn(cell, fractions));
  const auto knots = [&](Along along) {
    const Dtk_tab<double> values = Dtk_UV3D_Convert::CollectSurfaceKnots(
        m_surface, along, {RangeOf(cell, along), true, kSameKnot});
    return std::vector(values.begin(), values.end());
  };
  return MultipleCandidateQuickKnots(EvaluateGrid(knots(Along::kU), knots(Along::kV)), depth - 1);
}

}  // namespace Dtk_GeometricalTools
