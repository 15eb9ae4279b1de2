// Turning a group into a vertex of the solid.
#include <algorithm>
#include <span>

#include "cdtk/faces/CDtkTopo_FaceSection.h"
#include "cdtk/faces/CoEdgeSplitting.h"
#include "cdtk/faces/EdgeSplitting.h"
#include "cdtk/intersect/plane/CurvePair.h"

namespace {

using cdtk::Distance;
using cdtk::kTolerance;

constexpr double kExactCrossing = 1e-5;  // of a straight cut and an exact pcurve

// No other face uses it yet, though one may have the same curve.
bool IsLoose(const CDtkTopo_Edge& edge) { return edge.CountCoEdges() == 1; }

// On a closed curve the search for the vertex needs a start.
std::optional<double> ParamOnClosedEdge(const CDtkTopo_SectionPoint& point,
                                        const CDtkTopo_CoEdge& coedge) {
  const CDtk3d_Curve* curve = coedge.Curve();
  const CDtk2d_Curve* pcurve = coedge.PCurve();
  if (point.coedge != &coedge || !curve || !curve->IsClosed() || !pcurve || !pcurve->IsClosed())
    return std::nullopt;
  const double share = (point.onCoEdge - pcurve->Start()) / pcurve->Range().Length();
  return std::lerp(curve->Start(), curve->End(), share);
}

void MarkHalves(CDtkTopo_Edge& first, CDtkTopo_Edge& second,
                const std::optional<Dtk_dir>& direction) {
  for (CDtkTopo_Edge* half : {&first, &second})
    half->Set(direction ? EdgeFlag::kPlaced : EdgeFlag::kCutBySection);
  if (!direction) return;
  const bool firstIsAhead = first.GetEndTangent(EdgeEnd::kEnd).DotProduct(*direction) >= 0;
  first.Set(EdgeFlag::kBehindCut, !firstIsAhead);
  second.Set(EdgeFlag::kBehindCut, firstIsAhead);
}

}  // namespace

void CDtkTopo_FaceSection::SplitEdgesAtGroupOriented(Group& group, CDtkTopo_Solid* solid,
                                                     double tolerance,
                                                     const std::optional<Dtk_dir>& direction) {
  if (!solid) solid = m_face.GetSolid();
  if (!solid || group.first == group.end) return;
  if (!group.vertex) {
    const std::span points(m_points.data() + group.first, group.end - group.first);
    const auto crossing = std::ranges::find_if(points, &Point::coedge);
    const size_t place =
        crossing != points.end() ? static_cast<size_t>(crossing - points.begin()) : 0;
    MoveOntoLooseEdge(group.first + place);
    group.vertex = &solid->MakeVertex(points[place].point);
    for (Point& point : points) point.vertex = group.vertex;
  }
  for (size_t i = group.first; i < group.end; ++i) {
    if (CDtkTopo_CoEdge* coedge = CoEdgeToSplit(i, group))
      SplitEdgeAtPoint(m_points[i], *coedge, *group.vertex, *solid, tolerance, direction);
  }
}

void CDtkTopo_FaceSection::SplitEdgesAtGroup(Group& group, CDtkTopo_Solid* solid,
                                             double tolerance) {
  if (!solid) solid = m_face.GetSolid();
  for (size_t i = group.first; solid && i < group.end; ++i) {
    CDtkTopo_CoEdge* coedge = CoEdgeToSplit(i, group);
    if (!coedge) continue;
    Point& first = m_points[group.first];
    if (Distance(first.point, coedge->GetStartVertex()->Point()) < tolerance ||
        Distance(first.point, coedge->GetEndVertex()->Point()) < tolerance)
      return;
    if (!group.vertex) first.vertex = group.vertex = &solid->MakeVertex(first.point);
    SplitEdgeAtPoint(m_points[i], *coedge, *group.vertex, *solid, tolerance, std::nullopt);
  }
}

void CDtkTopo_FaceSection::MoveOntoLooseEdge(size_t index) {
  const CDtkTopo_CoEdge* coedge = FindCarryingCoEdge(index);
  const CDtk3d_Curve* curve = coedge ? coedge->Curve() : nullptr;
  if (!curve || !IsLoose(*coedge->Edge())) return;
  Point& point = m_points[index];
  const CDtk3d_Foot foot =
      curve->ProjectPoint(point.point, ParamOnClosedEdge(point, *coedge), kTolerance);
  if (foot.found) point.point = foot.P;
}

CDtkTopo_CoEdge* CDtkTopo_FaceSection::CoEdgeToSplit(size_t index, Group& group) {
  CDtkTopo_CoEdge* coedge =
      m_points[index].Has(SectionFlag::kInner) ? FindCarryingCoEdge(index) : nullptr;
  if (!coedge || !coedge->GetStartVertex() || !coedge->GetEndVertex()) return nullptr;
  if (!group.splitEdge) group.splitEdge = coedge->Edge();
  return coedge;
}

void CDtkTopo_FaceSection::SplitEdgeAtPoint(Point& point, CDtkTopo_CoEdge& coedge,
                                            CDtkTopo_Vertex& vertex, CDtkTopo_Solid& solid,
                                            double tolerance,
                                            const std::optional<Dtk_dir>& direction) {
  const CDtk2d_Curve* pcurve = coedge.PCurve();
  CDtkTopo_Edge& edge = *coedge.Edge();
  // Next to a vertex of a loose edge, a piece would be left that no other face has there.
  if (m_cut->Kind() == CDtk2d_Kind::kLine && pcurve && !cdtk::in_plane::IsFreeForm(*pcurve) &&
      !IsLoose(edge))
    tolerance = std::min(tolerance, kExactCrossing);
  CDtkTopo_Edge* rest =
      SplitAtVertex(edge, vertex, solid, tolerance, ParamOnClosedEdge(point, coedge));
  if (!rest) return;
  MarkHalves(edge, *rest, direction);

  const bool moved = Distance(point.point, vertex.Point()) > kTolerance;
  if (moved) point.point = vertex.Point();
  for (CDtkTopo_CoEdge* use : coedge.RingMembers()) {
    if (use == &coedge && !moved) {
      Split(*use, rest, point.onCoEdge, point.uv);
    } else {
      Split(*use, rest, point.onCoEdge, point.point);
    }
  }
}

CDtkTopo_CoEdge* CDtkTopo_FaceSection::FindCarryingCoEdge(size_t index) {
  Point& point = m_points[index];
  CDtkTopo_CoEdge* met = point.coedge;
  if (!met) return nullptr;
  if (const CDtk2d_Curve* pcurve = met->PCurve();
      pcurve && point.onCoEdge > pcurve->Start() - kTolerance &&
      point.onCoEdge < pcurve->End() + kTolerance &&
      Distance(pcurve->PointAt(point.onCoEdge), point.uv) < ReachOf(*pcurve))
    return met;

  // The pieces that were cut off follow in the direction of its edge.
  const CDtkTopo_Wire& wire = *met->Wire();
  CDtkTopo_CoEdge *best = met, *at = met;
  double nearest = kUnbounded;
  do {
    const auto location = IsPointOnCoEdge(*at, point.uv);
    if (location && location->distance < nearest &&
        (at->Curve() || !at->Edge() || nearest == kUnbounded)) {
      best = at;
      nearest = location->distance;
      point.onCoEdge = location->t;
    }
    at = met->IsReversed() ? &wire.GetPreviousCoEdge(*at) : &wire.GetNextCoEdge(*at);
  } while (at != met && nearest >= kTolerance);
  return best;
}
