#include "cdtk/faces/NaturalBoundary.h"

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

namespace {

// Counter-clockwise. Each starts at the corner of its own number.
enum Side : size_t { kBottom, kRightSide, kTop, kLeftSide };
constexpr std::array kSides{kBottom, kRightSide, kTop, kLeftSide};

constexpr int32_t kFirstSideCode = 12;

using SideCurves = std::array<std::shared_ptr<CDtk3d_Curve>, 4>;

std::array<Dtk_2dpnt, 4> CornersOf(const CDtk3d_Surf& surface) {
  const CDtk3d_ParamRange &u = surface.Range(kU), &v = surface.Range(kV);
  return {{{u.min, v.min}, {u.max, v.min}, {u.max, v.max}, {u.min, v.max}}};
}

Along DirectionOf(Side side) { return side == kBottom || side == kTop ? kU : kV; }

// Whether the side is the opposite one over again. Two that are points stay two, even in one place.
bool RepeatsSeam(const CDtk3d_Surf& surface, Side side) {
  if (side < kTop) return false;
  const CDtk3d_ParamRange& across = surface.Range(Across(DirectionOf(side)));
  return across.IsPeriodic() ? std::abs(across.Length() - across.period) <= cdtk::kTolerance
                             : across.closed && !across.HasPointBoundary();
}

SideCurves CurvesOfSides(const CDtk3d_Surf& surface) {
  using cdtk::Coordinate;
  const auto corners = CornersOf(surface);
  SideCurves curves;
  for (const Side side : kSides) {
    const Dtk_2dpnt &from = corners[side], &to = corners[(side + 1) % 4];
    const Along along = DirectionOf(side), fixed = Across(along);
    curves[side] = RepeatsSeam(surface, side)
                       ? curves[side - 2]
                       : surface.IsoCurve(fixed, Coordinate(from, fixed), Coordinate(from, along),
                                          Coordinate(to, along));
  }
  return curves;
}

// The two corners of a side that is a point share a vertex; of each two sides one is looked at.
std::array<CDtkTopo_Vertex*, 4> MakeCornerVertices(CDtkTopo_Solid& solid,
                                                   const CDtk3d_Surf& surface,
                                                   const SideCurves& curves) {
  std::array<size_t, 4> standsFor{0, 1, 2, 3};
  for (const size_t firstOfTwo : {kBottom, kTop}) {
    const size_t side = curves[firstOfTwo] ? firstOfTwo + 1 : firstOfTwo;
    if (curves[side]) continue;
    const size_t dropped = (side + 1) % 4, kept = standsFor[side];
    for (size_t& corner : standsFor) corner = corner == dropped ? kept : corner;
  }
  const auto corners = CornersOf(surface);
  std::array<CDtkTopo_Vertex*, 4> made{}, vertices{};
  for (const size_t corner : kSides) {
    if (standsFor[corner] == corner)
      made[corner] = &solid.MakeVertex(surface.PointAt(corners[corner]));
  }
  for (const size_t corner : kSides) vertices[corner] = made[standsFor[corner]];
  return vertices;
}

std::array<CDtkTopo_Edge*, 4> MakeSideEdges(CDtkTopo_Solid& solid, const CDtk3d_Surf& surface) {
  const SideCurves curves = CurvesOfSides(surface);
  const auto vertices = MakeCornerVertices(solid, surface, curves);
  std::array<CDtkTopo_Edge*, 4> edges{};
  for (const Side side : kSides) {
    edges[side] = RepeatsSeam(surface, side)
                      ? edges[side - 2]
                      : &solid.MakeEdge(vertices[side], vertices[(side + 1) % 4], curves[side],
                                        EdgeFlag::kMade | EdgeFlag::kPlaced);
    if (!curves[side]) ++edges[side]->useCount;
  }
  return edges;
}

}  // namespace

std::array<std::unique_ptr<CDtk2d_Curve>, 4> CDtkTopo_MakeParamBoxLines(const CDtk3d_Surf& surface,
                                                                        BoxLines order) {
  static constexpr size_t kCornersOfLines[5][4][2] = {{{0, 1}, {1, 2}, {2, 3}, {3, 0}},
                                                      {{1, 0}, {1, 2}, {2, 3}, {0, 3}},
                                                      {{3, 2}, {3, 0}, {0, 1}, {2, 1}},
                                                      {{0, 3}, {0, 1}, {1, 2}, {3, 2}},
                                                      {{0, 1}, {0, 3}, {3, 2}, {1, 2}}};
  const auto corners = CornersOf(surface);
  std::array<std::unique_ptr<CDtk2d_Curve>, 4> lines;
  for (size_t i = 0; i < lines.size(); ++i) {
    const auto [from, to] = kCornersOfLines[static_cast<size_t>(order)][i];
    lines[i] = CDtk2d_Line::Through(corners[from], corners[to]);
    if (lines[i]) lines[i]->SetPeriods(surface.GetPeriods());
  }
  return lines;
}

bool BuildNaturalBoundary(CDtkTopo_Face& face, int32_t faceId, const CDtkTools_Ref& sourceIds) {
  const CDtk3d_Surf* surface = face.Surface();
  CDtkTopo_Solid* solid = face.GetSolid();
  if (!solid || !surface || !surface->Range(kU).IsFinite() || !surface->Range(kV).IsFinite())
    return false;

  auto pcurves = CDtkTopo_MakeParamBoxLines(*surface);
  const auto edges = MakeSideEdges(*solid, *surface);
  CDtkTopo_Wire& wire = face.AddWire();
  wire.Set(WireFlag::kReversed | WireFlag::kInLoops);
  int32_t sideCode = kFirstSideCode;
  for (const Side side : kSides) {
    CDtkTopo_CoEdge& coedge =
        wire.AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(edges[side], std::move(pcurves[side])));
    coedge.Set(CoEdgeFlag::kReversed | CoEdgeFlag::kInLoop);
    if (RepeatsSeam(*surface, side)) {
      coedge.TurnAgainstEdge();
    } else if (faceId >= 0) {
      edges[side]->sourceIds = sourceIds;
      edges[side]->sourceIds.AddId(faceId, sideCode++);
    }
  }
  if (wire.GetSignedArea() < 0) wire.Reverse();
  return true;
}
