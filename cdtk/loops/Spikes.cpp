/*
 * Deletes spikes from loops: places where a coedge runs back over the one before it. At each joint
 * the pair is tested for opposite tangents, then for whether it returns to its starting vertex. If
 * so, both coedges go; if not, the longer one is cut first and its remainder stays in the loop.
 * Either way the two edges that lay on each other are merged, so that whatever else uses them
 * shares one edge.
 */
#include "cdtk/loops/Spikes.h"

#include "cdtk/faces/EdgeSplitting.h"
#include "cdtk/loops/CoEdgePairs.h"
#include "cdtk/loops/LoopWalk.h"
#include "cdtk/tools/CDtkTools_CurveDeviation.h"

namespace {

using cdtk::Distance;

bool TurnsBack(const CDtkTopo_CoEdge& previous, const CDtkTopo_CoEdge& next) {
  constexpr double kStraightBack = 0.001;  // on the cosine: 2.5 degrees
  // Tangents (1, 0) and (-1, 0) give 1, a spike; a loop that goes straight on gives -1.
  const double cosine =
      -previous.GetTangent2d(EdgeEnd::kEnd).DotProduct(next.GetTangent2d(EdgeEnd::kStart));
  return std::abs(1 - cosine) < kStraightBack;
}

void MergeEdges(CDtkTopo_Edge& edge, CDtkTopo_Edge& other) {
  if (edge.IsUnused() || other.IsUnused()) return;
  // If either edge lacks a curve there is nothing to compare, and they are taken to run the same
  // way.
  const bool sameSense =
      !edge.Curve() || !other.Curve() || edge.Curve()->IsSameSense(*other.Curve());
  edge.TakeCoEdges(other, sameSense);
  edge.LinkVertices(other, sameSense);
  Reclassify(edge);
}

class SpikeRemoval {
 public:
  SpikeRemoval(CDtkTopo_Wire& wire, double shortestEdge, double tolerance)
      : m_wire(wire),
        m_surface(*wire.Face()->Surface()),
        m_shortest(shortestEdge),
        m_tolerance(tolerance),
        m_count(wire.CountCoEdgesWithCurve()) {}

  void Run() {
    if (m_count == 0 || m_count == 1 || m_count == 3) return;
    VisitJoints(m_wire, [this](CDtkTopo_CoEdge& previous, CDtkTopo_CoEdge& next) {
      return m_count > 0 && Remove(previous, next);
    });
  }

 private:
  // This one and the two below it: whether the loop is shorter now.
  bool Remove(CDtkTopo_CoEdge& previous, CDtkTopo_CoEdge& next) {
    // Two coedges of the same edge are passed over, since there would be no second edge to merge.
    // The pcurves are checked before TurnsBack asks for tangents in (u, v).
    if (!previous.Edge() || !next.Edge() || previous.Edge() == next.Edge() || !previous.PCurve() ||
        !next.PCurve() || !TurnsBack(previous, next))
      return false;
    CDtkTopo_Vertex *start = previous.GetStartVertex(), *end = next.GetEndVertex();
    if (!start || !end) return false;
    return start->IsCoincident(end, m_shortest) ? RemoveClosed(previous, next)
                                                : RemoveOpen(previous, next);
  }

  // Both edges are equally long.
  bool RemoveClosed(CDtkTopo_CoEdge& previous, CDtkTopo_CoEdge& next) {
    if (!LieOnEachOther(previous, next)) return false;
    // Fetched while the coedges are still in place. Linking the two afterwards joins the loop
    // again where the spike stood.
    CDtkTopo_Vertex &start = *previous.GetStartVertex(), &end = *next.GetEndVertex();
    Delete(previous, next);
    end.LinkCoincident(start);
    m_count -= 2;
    return true;
  }

  bool LieOnEachOther(const CDtkTopo_CoEdge& previous, const CDtkTopo_CoEdge& next) const {
    // Two straight pcurves are compared at their ends alone, in space: the start of one with the
    // end of the other, as they run in opposite directions.
    if (previous.PCurve()->Kind() == CDtk2d_Kind::kLine &&
        next.PCurve()->Kind() == CDtk2d_Kind::kLine) {
      const auto gap = [&](EdgeEnd end) {
        return Distance(m_surface.PointAt(previous.GetPoint2d(end)),
                        m_surface.PointAt(next.GetPoint2d(Opposite(end))));
      };
      return std::max(gap(EdgeEnd::kStart), gap(EdgeEnd::kEnd)) < m_shortest;
    }
    // Whichever coedge has a curve serves as the measure for the other's pcurve. If neither has
    // one, the pair stays.
    const double limit = m_count <= 3 ? m_shortest : m_tolerance;
    if (previous.Curve()) return Deviation(next, previous) < limit;
    return next.Curve() && Deviation(previous, next) < limit;
  }

  // The other coedge must have a curve, and the first a pcurve.
  double Deviation(const CDtkTopo_CoEdge& coedge, const CDtkTopo_CoEdge& other) const {
    constexpr int kSamples = 3;
    return CDtkTools_MaxPCurveDeviationSimple(*coedge.PCurve(), *other.Curve(), m_surface,
                                              kSamples);
  }

  // One edge is longer, and keeps what lies beyond the other one's end.
  bool RemoveOpen(CDtkTopo_CoEdge& previous, CDtkTopo_CoEdge& next) {
    CDtkTopo_Solid* solid = m_wire.Face()->GetSolid();
    if (!previous.Curve() || !next.Curve() || !solid) return false;
    const double length = previous.Curve()->GetLength(m_tolerance);
    const double nextLength = next.Curve()->GetLength(m_tolerance);
    for (const double each : {length, nextLength}) {
      // With lengths of 4 and 0.6 and a limit of 1, the limit falls to 0.3, so that it stays below
      // the shorter edge. It remains lowered for the later joints of this wire.
      if (m_shortest > each) m_shortest = each / 2;
    }
    // The longer coedge is cut at the vertex where the shorter one leaves the spike. With equal
    // lengths, previous is cut.
    const bool cutsNext = nextLength > length;
    CDtkTopo_CoEdge &whole = cutsNext ? previous : next, &cut = cutsNext ? next : previous;
    if (Deviation(whole, cut) >= m_shortest) return false;
    CDtkTopo_CoEdge* rest = SplitCoEdgeAtVertex(
        *solid, cut, cutsNext ? *previous.GetStartVertex() : *next.GetEndVertex());
    if (!rest) return false;
    // The coedge keeps the part at its edge's start.
    CDtkTopo_CoEdge& doubled = cut.IsReversed() == cutsNext ? *rest : cut;
    cutsNext ? Delete(whole, doubled) : Delete(doubled, whole);
    return true;
  }

  void Delete(CDtkTopo_CoEdge& previous, CDtkTopo_CoEdge& next) {
    // The edges are read before their coedges leave the wire. The first one takes over the coedges
    // of the second.
    CDtkTopo_Edge &edge = *previous.Edge(), &other = *next.Edge();
    m_wire.RemoveCoEdge(previous);
    m_wire.RemoveCoEdge(next);
    MergeEdges(edge, other);
  }

  CDtkTopo_Wire& m_wire;
  const CDtk3d_Surf& m_surface;
  double m_shortest, m_tolerance;
  int m_count;  // of the coedges with a curve
};

}  // namespace

// A wire that loses its last coedge here is left to the caller to delete.
void RemoveSpikes(CDtkTopo_Wire& wire, double shortestEdge, double tolerance) {
  if (wire.Face() && wire.Face()->Surface()) SpikeRemoval(wire, shortestEdge, tolerance).Run();
}

void RemoveWireSpikes(CDtkTopo_Face& face, double shortestEdge, double tolerance) {
  for (CDtkTopo_Wire& wire : face.Wires()) {
    RemoveSpikes(wire, shortestEdge, tolerance);
    if (wire.CoEdges().IsEmpty()) face.RemoveWire(wire);
  }
}
