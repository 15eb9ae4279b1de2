#include "cdtk/loops/Junctions.h"

#include <limits>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/faces/CoEdgeSplitting.h"
#include "cdtk/faces/MeetingPoint.h"
#include "cdtk/intersect/plane/CurvePair.h"
#include "cdtk/loops/GapFilling.h"

namespace {

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::in_plane::IsFreeForm;
using enum EdgeEnd;

// Where two coedges of a loop follow each other.
struct Joint {
  Joint(CDtkTopo_CoEdge& before, CDtkTopo_CoEdge& behind)
      : previous(before),
        next(behind),
        end(before.GetEndPoint2d()),
        start(behind.GetStartPoint2d()) {}

  CDtkTopo_Vertex* EndVertex() const { return previous.GetEndVertex(); }
  CDtkTopo_Vertex* StartVertex() const { return next.GetStartVertex(); }
  bool HasTwoVertices() const {
    return EndVertex() && StartVertex() && EndVertex() != StartVertex();
  }

  CDtkTopo_CoEdge &previous, &next;
  Dtk_2dpnt end, start;  // of the first coedge, and of the second
};

struct CoEdgeTip {
  CDtkTopo_CoEdge& coedge;
  EdgeEnd end;

  CDtkTopo_Vertex* Vertex() const { return coedge.GetVertex(end); }
};

// A vertex at a branching edge takes the other one's place, and stands for itself from then on. The
// first such one counts.
void UniteVertices(const CoEdgeTip& first, const CoEdgeTip& second) {
  CDtkTopo_Vertex *a = first.Vertex(), *b = second.Vertex();
  if (!a || !b || a == b) return;
  if (a->Has(VertexFlag::kAtBranchingEdge)) {
    second.coedge.SetVertex(second.end, a);
    a->UnlinkCoincident();
  } else if (b->Has(VertexFlag::kAtBranchingEdge)) {
    first.coedge.SetVertex(first.end, b);
    b->UnlinkCoincident();
  } else {
    b->LinkCoincident(*a);
  }
}

enum class BridgeCurve { kMake, kNone };

void BridgeGap(const Joint& joint, BridgeCurve wanted, double tolerance) {
  if (!joint.HasTwoVertices()) return;
  const CDtk3d_Surf* surface = joint.next.Surface();
  std::shared_ptr<CDtk2d_Curve> line = CDtk2d_Line::Through(joint.start, joint.end);
  if (!line) return joint.EndVertex()->LinkCoincident(*joint.StartVertex());
  if (surface) line->SetPeriods(surface->GetPeriods());
  std::shared_ptr<CDtk3d_Curve> curve;
  if (surface && wanted == BridgeCurve::kMake) curve = surface->Make3dCurve(*line, tolerance);
  AddBridge(joint.next, joint.next.Face()->GetSolid(),
            {joint.StartVertex(), joint.EndVertex(), std::move(line), std::move(curve)});
}

// By pcurves

class JunctionCloser {
 public:
  JunctionCloser(CDtkTopo_Wire& wire, GapBridges bridges, double tolerance)
      : m_wire(wire),
        m_face(*wire.Face()),
        m_surface(m_face.Surface()),
        m_bridges(bridges == GapBridges::kLines),
        m_tolerance(tolerance) {}

  void Run() {
    const std::vector<CDtkTopo_CoEdge*> loop = m_wire.Loop();
    if (loop.size() < 2) return CheckSingleCoEdge(*loop.front());
    MeasureLoop(loop.size());
    for (size_t i = loop.size(); i-- > 0 && loop[i]->PCurve();) {
      CDtkTopo_CoEdge& next = *loop[(i + 1) % loop.size()];
      if (next.PCurve()) Close(Corner(*loop[i], next, *this));
    }
  }

 private:
  struct Corner : Joint {
    Corner(CDtkTopo_CoEdge& before, CDtkTopo_CoEdge& behind, const JunctionCloser& closer)
        : Joint(before, behind),
          back(before.GetTangent2d(kEnd)),
          onward(-behind.GetTangent2d(kStart)),
          cosine(onward.DotProduct(back)),
          gapInPlane(Distance(end, start)),
          gap(closer.GapBetween(end, start)) {}

    bool IsSmooth() const {  // or turns straight back
      constexpr double kParallel = 0.98;
      return std::abs(cosine) >= kParallel;
    }

    Dtk_2ddir back, onward;  // unit vectors: along the first coedge from its end, along the second
    double cosine;
    double gapInPlane, gap;
  };

  // In space, where there is a surface.
  double GapBetween(const Dtk_2dpnt& a, const Dtk_2dpnt& b) const {
    return m_surface ? Distance(m_surface->PointAt(a), m_surface->PointAt(b)) : Distance(a, b);
  }

  void CheckSingleCoEdge(const CDtkTopo_CoEdge& coedge) {
    const CDtkTopo_Vertex* vertex = coedge.GetStartVertex();
    if (vertex && vertex == coedge.GetEndVertex()) return;
    if (GapBetween(coedge.GetEndPoint2d(), coedge.GetStartPoint2d()) > m_tolerance)
      m_face.Set(FaceFlag::kInvalidLoops);
  }

  void MeasureLoop(size_t count) {
    constexpr double kSmallArea = 0.01, kNearPart = 0.1;
    constexpr double kLargeBox = 50, kWideGapPart = 0.01, kWideGap = 0.5;
    m_hasTwoCoEdges = count == 2;
    m_isSliver = m_hasTwoCoEdges && std::abs(m_wire.GetSignedArea(AreaOrigin::kZero)) <= kSmallArea;
    const CDtk2d_Box box = m_wire.GetUVBox();
    m_near = (box.max - box.min) * kNearPart;
    m_wideGap = !m_surface                   ? m_near.Norm()
                : box.Diagonal() < kLargeBox ? kWideGap
                                             : kWideGapPart * box.Diagonal();
  }

  void Close(const Corner& corner) {
    if (corner.gap > m_tolerance && corner.gap < m_wideGap) {
      if (!m_isSliver) CloseGap(corner);
    } else if (corner.gap > m_wideGap) {
      CloseWideGap(corner);
    } else if (corner.IsSmooth()) {
      Unite(corner);
    }
  }

  void CloseWideGap(const Corner& corner) {
    if (corner.IsSmooth() || !m_bridges) {
      if (corner.HasTwoVertices()) m_face.Set(FaceFlag::kInvalidLoops);
      return;
    }
    constexpr double kMeetingTolerance = 0.001;
    const bool isFree = IsFree(corner.next) && IsFree(corner.previous);
    if (const auto meeting = FindMeetingPoint(corner.next, corner.previous, kMeetingTolerance)) {
      MoveEnds(corner, *meeting, isFree ? SpaceUpdate::kFollow : SpaceUpdate::kLeave);
      if (isFree) Unite(corner);
    } else if (isFree) {
      BridgeGap(corner, BridgeCurve::kMake, kBridgeTolerance);
    } else {
      Unite(corner);
    }
  }

  static bool IsFree(const CDtkTopo_CoEdge& coedge) {
    return coedge.Edge() && coedge.Edge()->GetAdjacentFace();
  }

  void CloseGap(const Corner& corner) {
    if (corner.IsSmooth()) return CloseSmoothGap(corner);
    const auto crossing = FindCrossing(corner);
    if (!crossing) return CloseCornerByKinds(corner);
    MoveEnds(corner, *crossing, SpaceUpdate::kLeave);
    Unite(corner);
  }

  std::optional<Dtk_2dpnt> FindCrossing(const Corner& corner) const {
    constexpr double kOvershoot = 1e-6, kReachInPlane = 5, kSamePlace = 0.01;
    const auto crossing = FindCrossingAtEnds(
        {corner.end, corner.start, corner.back, corner.onward}, m_surface,
        {.leastInside = -kOvershoot,
         .mostGaps = m_surface ? std::numeric_limits<double>::infinity() : kReachInPlane,
         .mostFolding = kSamePlace});
    return crossing && LiesInside(*corner.previous.PCurve(), *crossing) &&
                   LiesInside(*corner.next.PCurve(), *crossing)
               ? crossing
               : std::nullopt;
  }

  static bool LiesInside(const CDtk2d_Curve& pcurve, const Dtk_2dpnt& uv) {
    const double t = pcurve.ParamOfPoint(uv);
    return t > pcurve.Start() && t < pcurve.End();
  }

  static void MoveEnds(const Corner& corner, const Dtk_2dpnt& uv, SpaceUpdate update) {
    MovePoint(corner.next, kStart, uv, update);
    MovePoint(corner.previous, kEnd, uv, update);
  }

  // A pcurve whose end can be bent follows the other one.
  void CloseCornerByKinds(const Corner& corner) {
    const CDtk2d_Curve &previous = *corner.previous.PCurve(), &next = *corner.next.PCurve();
    const bool bothLines = previous.Kind() == CDtk2d_Kind::kLine && next.Kind() == previous.Kind();
    if (bothLines || (IsFreeForm(previous) && IsFreeForm(next))) return MeetHalfway(corner);
    const auto canFollow = [&](const CDtk2d_Curve& pcurve) {
      constexpr double kLargestPart = 0.25;
      return IsFreeForm(pcurve) &&
             corner.gapInPlane < kLargestPart * pcurve.GetLength(cdtk::kCoarseTolerance);
    };
    if (canFollow(next)) {
      ReshapeTo(corner.next, kStart, corner.end);
    } else if (canFollow(previous)) {
      ReshapeTo(corner.previous, kEnd, corner.start);
    } else if (m_hasTwoCoEdges && m_surface) {
      return BridgeGap(corner, BridgeCurve::kMake, kBridgeTolerance);
    }
    Unite(corner);
  }

  // An edge that is straight in space keeps its end.
  void MeetHalfway(const Corner& corner) {
    const Dtk_2ddir step = corner.start - corner.end;
    const bool isNear = std::abs(step.x) < m_near.x && std::abs(step.y) < m_near.y;
    const bool previousStays = IsStraightInSpace(corner.previous);
    const bool nextStays = IsStraightInSpace(corner.next);
    if (!isNear || (previousStays && nextStays)) {
      const bool hasPole = m_surface && m_surface->HasDegenerateBoundary();
      return BridgeGap(corner, hasPole ? BridgeCurve::kNone : BridgeCurve::kMake, kBridgeTolerance);
    }
    const Dtk_2dpnt meeting = nextStays       ? corner.start
                              : previousStays ? corner.end
                                              : corner.end + step / 2;
    if (!nextStays) ReshapeTo(corner.next, kStart, meeting);
    if (!previousStays) ReshapeTo(corner.previous, kEnd, meeting);
    Unite(corner);
  }

  static bool IsStraightInSpace(const CDtkTopo_CoEdge& coedge) {
    return coedge.Curve() && coedge.Curve()->Kind() == CDtk3d_Kind::kLine;
  }

  // With a piece of its own for a gap that the two can't be said to bridge themselves: one ahead of
  // the loop, or one beside it where it turns back.
  void CloseSmoothGap(const Corner& corner) {
    constexpr double kWorthAnEdge = 0.05, kSideways = 0.5;
    const double along = (corner.end - corner.start).Normalized().DotProduct(corner.back);
    const bool needsPiece =
        corner.cosine < 0 ? along > 0 : corner.cosine > 0 && std::abs(along) < kSideways;
    if (m_bridges && m_surface && corner.gap > kWorthAnEdge && needsPiece)
      return BridgeGap(corner, BridgeCurve::kMake, kBridgeTolerance);
    Unite(corner);
  }

  static void Unite(const Corner& corner) {
    UniteVertices({corner.next, kStart}, {corner.previous, kEnd});
  }

  static constexpr double kBridgeTolerance = 0.005;

  CDtkTopo_Wire& m_wire;
  CDtkTopo_Face& m_face;
  const CDtk3d_Surf* m_surface;  // may be null
  bool m_bridges;
  double m_tolerance;
  bool m_hasTwoCoEdges = false;
  bool m_isSliver = false;  // two coedges with next to nothing between them
  Dtk_2ddir m_near;         // in (u, v), as a part of the loop's box
  double m_wideGap = 0;
};

// By vertices

class VertexLinker {
 public:
  VertexLinker(CDtkTopo_Face& face, double tolerance)
      : m_face(face), m_surface(*face.Surface()), m_tolerance(tolerance) {}

  void Run(const CDtkTopo_Wire& wire) {
    const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
    if (loop.empty() || !loop.front()->Has(CoEdgeFlag::kInLoop)) return;
    for (size_t i = loop.size(); i-- > 0 && loop[i]->Has(CoEdgeFlag::kInLoop);) {
      const bool isLooseEnd = i + 1 == loop.size() && wire.Has(WireFlag::kOpen);
      if (!isLooseEnd) Close({*loop[i], *loop[(i + 1) % loop.size()]});
    }
  }

 private:
  void Close(const Joint& joint) {
    if (!joint.HasTwoVertices()) return;
    constexpr double kNearInSpace = 0.01, kOneParam = 1e-5;
    const double gap = Distance(joint.StartVertex()->Point(), joint.EndVertex()->Point());
    const bool bothFree = joint.previous.IsAlone() && joint.next.IsAlone();
    if (bothFree ? MayBeOnePoint(joint, gap) : gap < kNearInSpace) {
      Unite(joint);
    } else if (m_surface.HasSeam() || m_surface.HasDegenerateBoundary() ||
               IsClosed(joint.previous) || IsClosed(joint.next)) {
      if (gap > m_tolerance) m_face.Set(FaceFlag::kInvalidLoops);
    } else if (Distance(joint.start, joint.end) <= kOneParam) {
      Unite(joint);
    } else {
      BridgeGap(joint, BridgeCurve::kMake, cdtk::kCoarseTolerance);
    }
  }

  static bool IsClosed(const CDtkTopo_CoEdge& coedge) {
    return coedge.GetStartVertex() == coedge.GetEndVertex();
  }

  bool MayBeOnePoint(const Joint& joint, double gap) const {
    constexpr double kNearInUV = 0.01, kNearInSpace = 0.1;
    const bool isNear = !IsClosed(joint.previous) && !IsClosed(joint.next) &&
                        Distance(joint.start, joint.end) < kNearInUV && gap < kNearInSpace;
    return (gap < m_tolerance || isNear) &&
           (m_surface.HasDegenerateBoundary() || IsWithinHalfPeriod(joint.end - joint.start));
  }

  bool IsWithinHalfPeriod(const Dtk_2ddir& step) const {
    for (const Along along : kBothDirections) {
      const double width = m_surface.GetPeriod(along).length;  // 0: it has no end
      if (width > 0 && std::abs(Coordinate(step, along)) >= width / 2) return false;
    }
    return true;
  }

  static void Unite(const Joint& joint) {
    UniteVertices({joint.previous, kEnd}, {joint.next, kStart});
  }

  CDtkTopo_Face& m_face;
  const CDtk3d_Surf& m_surface;
  double m_tolerance;
};

}  // namespace

void CloseJunctions(CDtkTopo_Wire& wire, GapBridges bridges, double tolerance) {
  if (wire.Face() && wire.Has(WireFlag::kInLoops) && !wire.CoEdges().IsEmpty())
    JunctionCloser(wire, bridges, tolerance).Run();
}

void CloseWireJunctions(CDtkTopo_Face& face, GapBridges bridges, double tolerance) {
  for (CDtkTopo_Wire& wire : face.Wires()) CloseJunctions(wire, bridges, tolerance);
}

void CloseLoopJunctions(CDtkTopo_Face& face, double tolerance) {
  if (!face.Surface()) return;
  face.Clear(FaceFlag::kInvalidLoops);
  VertexLinker linker(face, tolerance);
  for (const CDtkTopo_Wire& wire : face.Wires()) linker.Run(wire);
}
