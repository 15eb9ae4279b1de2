#include "cdtk/loops/GapFilling.h"

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/Winding.h"

namespace {

using cdtk::Coordinate;
using cdtk::Distance;

constexpr double kOneParam = 1e-8;
constexpr double kCurveTolerance = 0.005;
constexpr uint32_t kEdgeFlags = EdgeFlag::kMade | EdgeFlag::kBehindCut | EdgeFlag::kSplitApart;

// Where the loop goes on from `end` at `start`: these are the ends of the two coedges.
struct Joint {
  CDtkTopo_CoEdge& next;
  Dtk_2dpnt start, end;
  CDtkTopo_Vertex &startVertex, &endVertex;

  Dtk_2ddir Step() const { return end - start; }
};

class GapFiller {
 public:
  GapFiller(CDtkTopo_Wire& wire, CDtkTopo_Solid* solid, JumpsInSpace jumps, double uvTolerance,
            double tolerance)
      : m_wire(wire),
        m_surface(*wire.Face()->Surface()),
        m_solid(solid),
        m_fillsJumps(jumps == JumpsInSpace::kFill),
        m_uvTolerance(uvTolerance),
        m_tolerance(tolerance) {}

  int Fill() {
    bool closed = true;
    for (CDtkTopo_CoEdge* next = m_wire.CoEdges().First(); next;) {
      CDtkTopo_CoEdge* previous = &m_wire.GetPreviousCoEdge(*next);
      closed &= Close(*next, *previous);
      next = previous == m_wire.CoEdges().First() ? nullptr : previous;
    }
    if (closed) m_wire.Clear(WireFlag::kOpen);
    return m_added;
  }

 private:
  // This one and all below it: false when the joint stays open.
  bool Close(CDtkTopo_CoEdge& next, const CDtkTopo_CoEdge& previous) {
    CDtkTopo_Vertex *start = next.GetStartVertex(), *end = previous.GetEndVertex();
    if (!start || !end) return false;
    const Joint joint{next, next.GetStartPoint2d(), previous.GetEndPoint2d(), *start, *end};
    const bool sameParams =
        joint.start.CompareOnSurface(&m_surface, joint.end, m_uvTolerance) == kSameParams;
    if (!sameParams && IsWoundUp(joint)) return false;
    const bool jumps = JumpsInParameters(joint);
    if (!jumps && start->Point().IsEqual(end->Point(), m_tolerance))
      return sameParams || CloseAtOnePoint(joint);
    if (sameParams) {
      start->LinkCoincident(*end);
      return true;
    }
    return (m_fillsJumps || jumps) && joint.Step().Norm() > kOneParam && FillJump(joint);
  }

  // No piece that is missing from a sound loop goes round and round its surface.
  bool IsWoundUp(const Joint& joint) const {
    constexpr double kMostTurnsOfGap = 5;
    CDtk2d_Box box;
    box.AddPoint(joint.start);
    box.AddPoint(joint.end);
    return CDtk_WindsTooOften(m_surface, box, kMostTurnsOfGap);
  }

  // On a surface without seams and poles.
  bool JumpsInParameters(const Joint& joint) const {
    return !m_surface.HasSeam() && !m_surface.HasDegenerateBoundary() && IsFarApart(joint);
  }

  // By more than half a period, or half the width of a surface that closes nowhere.
  bool IsFarApart(const Joint& joint) const {
    for (const Along along : kBothDirections) {
      const auto period = m_surface.GetPeriod(along);
      if (m_surface.HasSeam() && !period) continue;
      const double width = period.length;  // 0: it has no end
      if (width > 0 && std::abs(Coordinate(joint.Step(), along)) > width / 2) return true;
    }
    return false;
  }

  bool IsPole(const Dtk_2dpnt& uv) const {
    return m_surface.IsSingular(uv, std::max(m_tolerance, cdtk::kCoarseTolerance));
  }

  // The vertices lie in one place, but (u, v) has a gap.
  bool CloseAtOnePoint(const Joint& joint) {
    const bool fromPole = IsPole(joint.start), toPole = IsPole(joint.end);
    if (!fromPole && !toPole) {
      if (!m_fillsJumps) return false;
      if (&joint.startVertex == &joint.endVertex) return !m_surface.HasSeam() || !IsFarApart(joint);
    }
    if (m_fillsJumps && fromPole && toPole && IsNarrow()) return false;

    auto line = LineBetween(joint.start, joint.end);
    if (!line) return true;
    auto curve = fromPole || toPole ? nullptr : m_surface.Make3dCurve(*line, kCurveTolerance);
    if (fromPole && toPole) joint.endVertex.LinkCoincident(joint.startVertex);
    AddBridge(joint.next, m_solid,
              {&joint.startVertex, &joint.endVertex, std::move(line), std::move(curve)});
    ++m_added;
    return true;
  }

  bool IsNarrow() const {
    constexpr double kNarrow = 0.01;
    const CDtk2d_Box box = m_wire.GetUVBox();
    return box.max.x - box.min.x < kNarrow || box.max.y - box.min.y < kNarrow;
  }

  // From one vertex to the other: straight, or from a pole along its line first.
  bool FillJump(const Joint& joint) {
    const bool fromPole = IsPole(joint.start), toPole = IsPole(joint.end);
    if (fromPole == toPole)
      return AddStraight(joint.next, joint, MovedOverSeams(joint), joint.end) != nullptr;

    const Along poleAt = m_surface.Range(kU).HasPointBoundary() ? kU : kV;
    const Dtk_2dpnt &pole = fromPole ? joint.start : joint.end,
                    &other = fromPole ? joint.end : joint.start;
    const Dtk_2dpnt corner =
        cdtk::Uv(poleAt, Coordinate(pole, poleAt), Coordinate(other, Across(poleAt)));
    if (Distance(joint.start, corner) <= kOneParam)
      return AddStraight(joint.next, joint, joint.start, joint.end) != nullptr;

    const auto addPiece = [&](CDtkTopo_CoEdge& next, const Dtk_2dpnt& from, const Dtk_2dpnt& to,
                              bool alongPole) {
      return alongPole
                 ? AddAlongPole(next, fromPole ? joint.startVertex : joint.endVertex, from, to)
                 : AddStraight(next, joint, from, to);
    };
    CDtkTopo_CoEdge* first = addPiece(joint.next, joint.start, corner, fromPole);
    if (Distance(corner, joint.end) <= kOneParam) return first != nullptr;
    const CDtkTopo_CoEdge* second =
        addPiece(first ? *first : joint.next, corner, joint.end, toPole);
    return first && second;
  }

  Dtk_2dpnt MovedOverSeams(const Joint& joint) const {
    constexpr double kMostOfPeriod = 0.8;
    Dtk_2dpnt start = joint.start;
    for (const Along along : kBothDirections) {
      const auto period = m_surface.GetPeriod(along);
      const double step = Coordinate(joint.Step(), along);
      if (period && std::abs(step) > kMostOfPeriod * period.length)
        Coordinate(start, along) += std::copysign(period.length, step);
    }
    return start;
  }

  std::unique_ptr<CDtk2d_Line> LineBetween(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const {
    auto line = CDtk2d_Line::Through(from, to);
    if (line) line->SetPeriods(m_surface.GetPeriods());
    return line;
  }

  // These two return null when the points are one.

  CDtkTopo_CoEdge* AddStraight(CDtkTopo_CoEdge& next, const Joint& joint, const Dtk_2dpnt& from,
                               const Dtk_2dpnt& to) {
    auto line = LineBetween(from, to);
    if (!line) return nullptr;
    std::unique_ptr<CDtk3d_Curve> curve;
    if (&joint.startVertex != &joint.endVertex)
      curve = m_surface.Make3dCurve(*line, kCurveTolerance);
    if (curve && IsShorterThanItsMiss(joint, *curve)) curve = nullptr;
    return Add(next, {&joint.startVertex, &joint.endVertex, std::move(line), std::move(curve),
                      kEdgeFlags});
  }

  CDtkTopo_CoEdge* AddAlongPole(CDtkTopo_CoEdge& next, CDtkTopo_Vertex& vertex,
                                const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
    auto line = LineBetween(from, to);
    return line ? Add(next, {&vertex, &vertex, std::move(line), nullptr, kEdgeFlags}) : nullptr;
  }

  CDtkTopo_CoEdge* Add(CDtkTopo_CoEdge& next, LoopBridge bridge) {
    ++m_added;
    return &AddBridge(next, m_solid, std::move(bridge));
  }

  // When the vertices are no farther apart than the curve misses one of them, they become one. A
  // longer gap keeps its curve: to move a vertex across it would tear the edges there.
  bool IsShorterThanItsMiss(const Joint& joint, const CDtk3d_Curve& curve) const {
    constexpr double kUnchecked = 1e-4;
    const double atStart = Distance(curve.StartPoint(), joint.startVertex.Point());
    const double atEnd = Distance(curve.EndPoint(), joint.endVertex.Point());
    const double miss = std::max(atStart, atEnd);
    if (m_tolerance <= kUnchecked || miss <= m_tolerance ||
        Distance(joint.startVertex.Point(), joint.endVertex.Point()) > miss)
      return false;
    CDtkTopo_Vertex& moved = atEnd > atStart ? joint.endVertex : joint.startVertex;
    CDtkTopo_Vertex& kept = atEnd > atStart ? joint.startVertex : joint.endVertex;
    moved.SetPoint(kept.Point());
    moved.LinkCoincident(kept);
    return true;
  }

  CDtkTopo_Wire& m_wire;
  const CDtk3d_Surf& m_surface;
  CDtkTopo_Solid* m_solid;
  bool m_fillsJumps;
  double m_uvTolerance, m_tolerance;
  int m_added = 0;
};

}  // namespace

int CloseAlongBoundary(CDtkTopo_Wire& wire, CDtkTopo_Solid* solid, JumpsInSpace jumps,
                       double uvTolerance, double tolerance) {
  if (!wire.Face() || !wire.Face()->Surface()) return 0;
  return GapFiller(wire, solid, jumps, uvTolerance, tolerance).Fill();
}

CDtkTopo_CoEdge& AddBridge(CDtkTopo_CoEdge& next, CDtkTopo_Solid* solid, LoopBridge bridge) {
  auto edge = std::make_unique<CDtkTopo_Edge>(bridge.start, bridge.end, std::move(bridge.curve));
  edge->Set(bridge.edgeFlags);
  // Without a solid the model keeps it.
  CDtkTopo_Edge& added =
      solid ? solid->AddEdge(std::move(edge)) : *next.Face()->Model().edges.Append(std::move(edge));
  return next.Wire()->AddCoEdge(
      std::make_unique<CDtkTopo_CoEdge>(
          &added, std::move(bridge.pcurve),
          CoEdgeFlag::kReversed | CoEdgeFlag::kActive | CoEdgeFlag::kInLoop),
      LoopSide::kBefore, next);
}
