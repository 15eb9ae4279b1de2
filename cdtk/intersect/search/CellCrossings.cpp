#include "cdtk/intersect/search/CellCrossings.h"

#include <algorithm>

namespace cdtk::search {
namespace {

constexpr size_t kMostCrossings = 4;

bool IsZero(double value) { return std::abs(value) < kCrossEpsilon; }

// The share of the way between two heights at which 0 is passed. None when both are 0.
std::optional<double> ZeroBetween(double from, double to) {
  if (std::abs(from - to) <= kCrossEpsilon) return std::nullopt;
  if (IsZero(from)) return 0;
  if (IsZero(to)) return 1;
  return from * to < 0 ? std::optional(from / (from - to)) : std::nullopt;
}

// Why a triangle has no area: its edge along u or along v is one point, or it is a line.
enum class Collapse { kNone, kAlongU, kAlongV, kFlat };

// Half a cell. From a, b lies along u and c along v.
struct Triangle {
  Triangle(const Cell& cell, size_t surface, bool isUpper)
      : a(cell[isUpper ? 3 : 0]),
        b(cell[isUpper ? 2 : 1]),
        c(cell[isUpper ? 1 : 2]),
        opposite(cell[isUpper ? 0 : 3]),
        side(surface),
        firstEdge(6 * static_cast<int>(surface) + (isUpper ? 3 : 0)),
        sistersFirstEdge(firstEdge + (isUpper ? -3 : 3)),
        collapse(CollapseOf(a, b, c)),
        sistersCollapse(CollapseOf(opposite, c, b)) {
    const Dtk_dir alongU = b.point - a.point, alongV = c.point - a.point;
    if (collapse != Collapse::kNone) return;
    toLocal = CDtk3d_Matrix(alongU, alongV, alongU.CrossProduct(alongV).GetNormalized()).Inverse();
  }

  static Collapse CollapseOf(const CellCorner& p, const CellCorner& q, const CellCorner& r) {
    const Dtk_dir alongU = q.point - p.point, alongV = r.point - p.point;
    if (IsZero(alongU.Norm())) return Collapse::kAlongU;
    if (IsZero(alongV.Norm())) return Collapse::kAlongV;
    return IsZero(CrossNorm(alongU, alongV)) ? Collapse::kFlat : Collapse::kNone;
  }

  // The shares of the two edges from a, and the height.
  Dtk_dir Local(const Dtk_pnt& point) const {
    const Dtk_dir way = point - a.point;
    return way.x * toLocal.GetRow(0) + way.y * toLocal.GetRow(1) + way.z * toLocal.GetRow(2);
  }

  CellCorner a, b, c, opposite;
  size_t side;
  int firstEdge, sistersFirstEdge;  // the edge along u; then come that along v and the diagonal
  Collapse collapse, sistersCollapse;
  CDtk3d_Matrix toLocal;
};

struct Hit {
  double t = 0;      // along the edge
  Dtk_2dpnt shares;  // in the triangle
};

std::optional<Hit> CrossTriangle(const Triangle& triangle, const CellCorner& from,
                                 const CellCorner& to) {
  constexpr double kMargin = 0.001;
  const Dtk_pnt p = triangle.Local(from.point), q = triangle.Local(to.point);
  const auto t = ZeroBetween(p.z, q.z);
  if (!t) return std::nullopt;
  const Dtk_2dpnt at = InPlane(Between(p, q, *t));
  if (std::min(at.x, at.y) < -kMargin || std::max({at.x, at.y, at.x + at.y}) > 1 + kMargin)
    return std::nullopt;
  return Hit{*t, at};
}

// Beside a sister without area, the diagonal is the cell's own border.
void PlaceInTriangle(CellCrossing& crossing, const Triangle& triangle, Dtk_2dpnt shares) {
  const Collapse sister = triangle.sistersCollapse;
  if (IsZero(shares.x + shares.y - 1) &&
      (sister == Collapse::kAlongU || sister == Collapse::kAlongV)) {
    const Along lost = sister == Collapse::kAlongU ? kU : kV;
    if (IsZero(Coordinate(shares, Across(lost)) - 1)) {
      crossing.undefined.Add({triangle.side, lost});
      shares = Uv(lost, 0, 1);
    } else {
      Coordinate(shares, lost) = 1;
    }
  }
  crossing.end.uv[triangle.side] = {std::lerp(triangle.a.uv.x, triangle.b.uv.x, shares.x),
                                    std::lerp(triangle.a.uv.y, triangle.c.uv.y, shares.y)};
}

struct Edge {
  const CellCorner *from, *to;
  int number;
};

// The border of the cell that a hit on the diagonal belongs to.
Edge BorderFor(const Triangle& triangle, const Edge& diagonal, double t) {
  const CellCorner *a = &triangle.a, *b = &triangle.b, *c = &triangle.c, *d = &triangle.opposite;
  if (triangle.sistersCollapse == Collapse::kAlongU)
    return IsZero(t) ? Edge{c, a, triangle.firstEdge + 1}
                     : Edge{d, b, triangle.sistersFirstEdge + 1};
  if (triangle.sistersCollapse == Collapse::kAlongV)
    return IsZero(t - 1) ? Edge{a, b, triangle.firstEdge} : Edge{c, d, triangle.sistersFirstEdge};
  return diagonal;
}

void PlaceOnEdge(CellCrossing& crossing, const Triangle& triangle, Edge edge, double t) {
  const size_t side = triangle.side;
  if (triangle.sistersCollapse == Collapse::kAlongU && edge.from == &triangle.c && IsZero(t))
    crossing.undefined.Add({side, kU});
  if (triangle.sistersCollapse == Collapse::kAlongV && edge.to == &triangle.b && IsZero(t - 1))
    crossing.undefined.Add({side, kV});
  if (edge.number == triangle.firstEdge + 2) edge = BorderFor(triangle, edge, t);
  crossing.edge = edge.number;
  crossing.end.uv[side] = Between(edge.from->uv, edge.to->uv, t);
  crossing.end.fixed = {side, IsZero(edge.from->uv.x - edge.to->uv.x) ? kU : kV};
}

void AddEdgesThrough(const SearchPair& pair, const Triangle& own, const Triangle& other,
                     CellCrossings& crossings) {
  const std::array<Edge, 3> edges{{{&own.a, &own.b, own.firstEdge},
                                   {&own.c, &own.a, own.firstEdge + 1},
                                   {&own.c, &own.b, own.firstEdge + 2}}};
  for (const Edge& edge : std::span(edges).first(own.sistersCollapse == Collapse::kNone ? 2 : 3)) {
    if (crossings.size() == kMostCrossings) return;
    const auto hit = CrossTriangle(other, *edge.from, *edge.to);
    if (!hit) continue;
    CellCrossing crossing;
    PlaceInTriangle(crossing, other, hit->shares);
    PlaceOnEdge(crossing, own, edge, hit->t);
    crossing.point = pair.Surface(0).PointAt(crossing.end.uv[0]);
    const auto isThere = [&](const CellCrossing& known) {
      return Distance(known.point, crossing.point) <= kCrossEpsilon;
    };
    if (std::ranges::none_of(crossings, isThere)) crossings.push_back(crossing);
  }
}

}  // namespace

CellCrossings CrossPlane(const SearchPair& pair, const Cell& cell) {
  constexpr std::array<std::array<size_t, 2>, 4> kEdges{{{0, 1}, {0, 2}, {3, 2}, {3, 1}}};
  const size_t side = pair.Main();
  CellCrossings crossings;
  for (size_t edge = 0; edge < kEdges.size(); ++edge) {
    const CellCorner &from = cell[kEdges[edge][0]], &to = cell[kEdges[edge][1]];
    const auto t = ZeroBetween(from.point.z, to.point.z);
    if (!t) continue;
    const Dtk_2dpnt uv = Between(from.uv, to.uv, *t);
    const auto isThere = [&](const CellCrossing& known) {
      return Distance(known.end.uv[side], uv) <= kTolerance;
    };
    if (std::ranges::any_of(crossings, isThere)) continue;
    CellCrossing& crossing = crossings.emplace_back();
    crossing.end.uv[side] = uv;
    crossing.end.fixed = {side, edge % 2 == 0 ? kV : kU};
    crossing.point = pair.Surface(side).PointAt(uv);
    crossing.edge = static_cast<int>(edge);
  }
  return crossings;
}

CellCrossings CrossCells(const SearchPair& pair, const Cell& first, const Cell& second) {
  const Triangle lower(first, 0, false), upper(first, 0, true);
  const Triangle otherLower(second, 1, false), otherUpper(second, 1, true);
  CellCrossings crossings;
  const auto intersect = [&](const Triangle& a, const Triangle& b) {
    if (a.collapse != Collapse::kNone || b.collapse != Collapse::kNone) return;
    AddEdgesThrough(pair, a, b, crossings);
    AddEdgesThrough(pair, b, a, crossings);
  };
  intersect(lower, otherLower);
  intersect(lower, otherUpper);
  intersect(upper, otherUpper);
  intersect(upper, otherLower);
  return crossings;
}

}  // namespace cdtk::search
