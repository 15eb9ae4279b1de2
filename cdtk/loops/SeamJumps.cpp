/*
 * Fits the loops of a face to a surface with periods. Loops of different wires that meet at a
 * vertex, and at one place in (u, v), are spliced together; a loop that ends whole periods from
 * its start is taken apart into several wires. Both jobs first collect the coedges back to front,
 * because the wires change during the work. The other functions delete doubled coedges on a
 * natural bound, hand the surface's periods to the pcurves and look for pcurves on a bound.
 */
#include "cdtk/loops/SeamJumps.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "cdtk/faces/ParameterOrigin.h"
#include "cdtk/loops/LoopSplicing.h"

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::kTwoPi;

namespace {

std::vector<CDtkTopo_CoEdge*> LoopBackwards(const CDtkTopo_Wire& wire) {
  std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
  std::ranges::reverse(loop);
  return loop;
}

// Loops that touch

constexpr double kTouching = 0.05;    // in (u, v)
constexpr double kSamePlace = 0.001;  // of a period

// A coedge that ends at a vertex, and how many do so at the same place, itself included.
struct Arrival {
  CDtkTopo_CoEdge* coedge = nullptr;
  int count = 1;
};
using ArrivalsAt = std::unordered_map<const CDtkTopo_Vertex*, std::vector<Arrival>>;

// Vertices are also listed in the order they are first met, since the map has no fixed order and
// the merging should not depend on it. Two arrivals at one place end with a count of 2 each, three
// with 3. A coedge that starts and ends at the vertex raises no count on its own turn, but a later
// arrival can still count it.
ArrivalsAt CollectArrivals(const CDtkTopo_Face& face,
                           std::vector<const CDtkTopo_Vertex*>& verticesInOrder) {
  ArrivalsAt arrivalsAt;
  for (const CDtkTopo_Wire& wire : face.Wires()) {
    for (CDtkTopo_CoEdge* coedge : LoopBackwards(wire)) {
      const CDtkTopo_Vertex* vertex = coedge->GetEndVertex();
      if (!vertex) continue;
      std::vector<Arrival>& arrivals = arrivalsAt[vertex];
      if (arrivals.empty()) verticesInOrder.push_back(vertex);
      Arrival arrival{coedge};
      for (Arrival& earlier : arrivals) {
        if (coedge->GetStartVertex() == vertex ||
            Distance(coedge->GetEndPoint2d(), earlier.coedge->GetEndPoint2d()) >= kTouching)
          continue;
        ++earlier.count;
        ++arrival.count;
      }
      arrivals.push_back(arrival);
    }
  }
  return arrivalsAt;
}

// Directions without a seam are ignored, so on a surface that has none, two points always match.
// With a period of 2 pi the values may differ by about 0.0063.
bool IsSamePlace(const CDtk3d_Surf& surface, const Dtk_2dpnt& p, const Dtk_2dpnt& q) {
  return std::ranges::all_of(kBothDirections, [&](Along along) {
    const CDtk3d_ParamRange& range = surface.Range(along);
    return !range.HasSeam() ||
           std::abs(Coordinate(p - q, along)) <= kSamePlace * range.WrapLength();
  });
}

void MergeLoopsAtVertex(const CDtk3d_Surf& surface, std::vector<Arrival>& arrivals) {
  for (auto first = arrivals.begin(); first != arrivals.end(); ++first) {
    CDtkTopo_Wire* wire = first->coedge->Wire();
    // The other loop is put in just before this coedge, so the place to match is its start and not
    // the end of the first arrival. The wire is read anew for each arrival, because an earlier
    // splice may have changed it.
    CDtkTopo_CoEdge& next = wire->GetNextCoEdge(*first->coedge);
    const auto touches = [&](const Arrival& other) {
      return other.coedge->Wire() != wire &&
             IsSamePlace(surface, other.coedge->GetEndPoint2d(), next.GetStartPoint2d());
    };
    if (first->count != 2) continue;
    const auto second = std::find_if(first + 1, arrivals.end(), touches);
    if (second == arrivals.end()) continue;
    SpliceLoop(next, LoopSide::kBefore, *second->coedge);
    // With a count of 1, neither can start another merge at this vertex.
    first->count = second->count = 1;
  }
}

// Jumps

// A part of a loop whose end is its start, whole periods away.
struct Turn {
  // In loop order: the part starts where first starts and ends where last ends.
  CDtkTopo_CoEdge &first, &last;
  unsigned match;  // bits of SurfaceMatch
};

// A tenth of the shorter period, for example 0.63 when both are 2 pi. Without a seam it would stay
// unbounded, so the caller checks for one beforehand.
double JumpTolerance(const CDtk3d_Surf& surface) {
  constexpr double kShareOfPeriod = 0.1;
  double period = kUnbounded;
  for (const Along along : kBothDirections) {
    if (surface.Range(along).HasSeam())
      period = std::min(period, surface.Range(along).WrapLength());
  }
  return kShareOfPeriod * period;
}

bool LiesBesideOtherFace(const CDtkTopo_CoEdge& coedge) {
  const CDtkTopo_Face* beside = coedge.Partner().Face();
  return beside && beside != coedge.Face();
}

// By a period across the direction in which the part goes round, away from the face: that comes to
// lie between it and the other side of the seam.
Dtk_2ddir StepBeside(const CDtk3d_Surf& surface, const Turn& turn, bool isSameSense) {
  const Dtk_2ddir ahead = turn.last.GetEndPoint2d() - turn.first.GetStartPoint2d();
  const double side = isSameSense ? 1 : -1;
  // On a same-sense face with a u period of 2 pi, a part that rises in v gets a step of -2 pi in
  // u. If the direction across has no seam, the step is zero.
  if ((turn.match & kPeriodsApartInV) && surface.Range(kU).HasSeam())
    return {(ahead.y > 0 ? -side : side) * surface.Range(kU).WrapLength(), 0};
  if ((turn.match & kPeriodsApartInU) && surface.Range(kV).HasSeam())
    return {0, (ahead.x < 0 ? -side : side) * surface.Range(kV).WrapLength()};
  return {};
}

// False when the whole wire has to go.
bool SplitWireAtSeamJumps(CDtkTopo_Wire& wire, double tolerance) {
  CDtkTopo_Face& face = *wire.Face();
  const CDtk3d_Surf& surface = *face.Surface();
  const std::vector<CDtkTopo_CoEdge*> backwards = LoopBackwards(wire);
  bool isFirst = true;
  // The part under test reaches from backwards[i] to backwards[begin] in loop order. In a loop a,
  // b, c, d with a jump between the start of c and the end of d, these two leave together, and the
  // test goes on with b alone.
  for (size_t begin = 0, i = 0; i < backwards.size(); ++i) {
    const Turn turn{*backwards[i], *backwards[begin],
                    backwards[i]->GetStartPoint2d().CompareOnSurface(
                        &surface, backwards[begin]->GetEndPoint2d(), tolerance)};
    if (!(turn.match & kAcrossSeam)) continue;
    // No coedge has moved yet at the first jump, so the wire can still go as a whole.
    if (isFirst && LiesBesideOtherFace(turn.first)) return false;

    CDtkTopo_Wire& part = face.AddWire();
    part.flags = WireFlag::kReversed | (wire.flags & WireFlag::kInLoops);
    for (; begin <= i; ++begin) part.AddCoEdge(wire.RemoveCoEdge(*backwards[begin]));
    if (isFirst) part.TranslatePCurves(StepBeside(surface, turn, face.IsSameSense()));
    isFirst = false;
  }
  return !wire.CoEdges().IsEmpty();
}

void MoveTubeSeamToLoops(CDtkTopo_Face& face) {
  constexpr double kNearlyWholeTurn = 0.99 * kTwoPi;
  if (face.Surface()->Kind() != CDtk3d_Kind::kTorus) return;
  // Taken before the pcurves get their periods, which happens on a torus even if the origin stays.
  // Loops from u = 1 to 7.28 span more than 6.22, so u then counts from 1.
  const CDtk2d_Box box = face.GetUVBox();
  SetPCurvePeriods(face);
  const bool goesRound = box.valid && box.max.x - box.min.x > kNearlyWholeTurn;
  if (goesRound) MoveParameterOrigin(face, kU, box.min.x);
}

bool RunsAlongBound(const CDtkTopo_CoEdge& coedge, const CDtk3d_Surf& surface, Along fixed) {
  const Dtk_Range bounds = surface.GetParamBounds(fixed);
  return coedge.PCurve() && coedge.PCurve()->IsOnIsoBoundary(fixed == kU, bounds.start, bounds.end);
}

}  // namespace

void MergeLoopsAtSharedVertices(CDtkTopo_Face& face) {
  if (!face.Surface() || face.CountWires() < 2) return;
  std::vector<const CDtkTopo_Vertex*> verticesInOrder;
  ArrivalsAt arrivalsAt = CollectArrivals(face, verticesInOrder);
  for (const CDtkTopo_Vertex* vertex : verticesInOrder)
    MergeLoopsAtVertex(*face.Surface(), arrivalsAt[vertex]);
  face.RemoveEmptyWires();
}

void SplitWiresAtSeamJumps(CDtkTopo_Face& face) {
  if (!face.Surface() || !face.Surface()->HasSeam()) return;
  const double tolerance = JumpTolerance(*face.Surface());
  // Splitting adds wires to the face, so the present ones are listed first, and the new parts are
  // not split again.
  std::vector<CDtkTopo_Wire*> wires;
  for (CDtkTopo_Wire& wire : face.Wires()) wires.push_back(&wire);
  for (CDtkTopo_Wire* wire : wires) {
    if (!SplitWireAtSeamJumps(*wire, tolerance)) face.RemoveWire(*wire);
  }
  MoveTubeSeamToLoops(face);
}

void RemoveSeamCoEdges(CDtkTopo_Face& face, Along fixed) {
  if (!face.Surface()) return;
  std::unordered_set<const CDtkTopo_CoEdge*> removed;
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
    // A partner may come up later in the same walk, when it has already left its wire. It need not
    // run along the bound itself, but a coedge without one stays.
    if (removed.contains(coedge) || !RunsAlongBound(*coedge, *face.Surface(), fixed)) continue;
    CDtkTopo_CoEdge* partner = face.FindOtherCoEdgeOnEdge(*coedge);
    if (!partner) continue;
    removed.insert(partner);
    for (CDtkTopo_CoEdge* side : {coedge, partner}) side->Wire()->RemoveCoEdge(*side);
  }
  face.RemoveEmptyWires();
}

void SetPCurvePeriods(CDtkTopo_Face& face) {
  if (!face.Surface()) return;
  const Dtk_2ddir periods = face.Surface()->GetPeriods();
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
    if (coedge->PCurve()) coedge->EditPCurve()->SetPeriods(periods);
  }
}

bool SeamAllowsShift(const CDtkTopo_Face& face, Along fixed) {
  return face.Surface() && std::ranges::any_of(face.CoEdges(), [&](const auto* coedge) {
           return RunsAlongBound(*coedge, *face.Surface(), fixed);
         });
}
