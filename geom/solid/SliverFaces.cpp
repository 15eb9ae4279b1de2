#include "geom/solid/SliverFaces.h"

#include <algorithm>
#include <array>

#include "cdtk/faces/EdgeSplitting.h"
#include "cdtk/faces/LoopMeasures.h"
#include "cdtk/tools/CDtkTools_CurveDeviation.h"
#include "cdtk/tools/CDtkTools_SplitCurve.h"
#include "geom/bridge/faces/LostFaces.h"
#include "geom/solid/Purge.h"

namespace {

using cdtk::Distance;

struct Side {
  CDtkTopo_CoEdge* coedge = nullptr;
  CDtkTopo_Edge* edge = nullptr;
  double length = 0;  // 0 without a curve

  explicit Side(CDtkTopo_CoEdge* use) : coedge(use), edge(use->Edge()) {
    if (use->Curve()) length = use->Curve()->GetLength(cdtk::kCoarseTolerance);
  }
};

struct Triangle {
  const Side &base, &keeper, &giver;
};

bool IsSmall(const CDtkTopo_Face& face) {
  constexpr double kSmallArea = 1;
  const int count = face.CountCoEdges();
  return face.CountWires() == 1 && (count == 2 || count == 3) &&
         std::abs(GetSignedArea(face)) < kSmallArea;
}

// Against the loop, from its last coedge.
std::vector<Side> SidesOf(const CDtkTopo_Face& face) {
  std::vector<CDtkTopo_CoEdge*> loop = face.Wires().First()->Loop();
  std::ranges::reverse(loop);
  const bool isComplete = std::ranges::all_of(
      loop, [](const auto* use) { return use->GetStartVertex() && use->GetEndVertex(); });
  return isComplete ? std::vector<Side>(loop.begin(), loop.end()) : std::vector<Side>();
}

double DistanceTo(const CDtk3d_Curve& curve, const Dtk_pnt& point) {
  const double t = std::clamp(curve.ParamOfPoint(point), curve.Start(), curve.End());
  return Distance(curve.PointAt(t), point);
}

// The first of the two long sides keeps what both had.
std::optional<Triangle> FindShortSide(const std::vector<Side>& sides) {
  constexpr double kMuchLonger = 5, kLeastRatio = 0.8, kLargestRatio = 1.25;
  constexpr size_t kRoles[3][3] = {{2, 0, 1}, {1, 0, 2}, {0, 1, 2}};
  for (const auto& [base, keeper, giver] : kRoles) {
    const double shortest = sides[base].length, a = sides[keeper].length, b = sides[giver].length;
    if (a > kMuchLonger * shortest && b > kMuchLonger * shortest && a > kLeastRatio * b &&
        a < kLargestRatio * b)
      return Triangle{sides[base], sides[keeper], sides[giver]};
  }
  return std::nullopt;
}

// Neither leaves the other, nor goes on beyond it.
bool Match(const CDtk3d_Curve& a, const CDtk3d_Curve& b, double tolerance) {
  constexpr int kSamples = 10;
  return CDtkTools_MaxCurveDeviation(a, b, kSamples) < tolerance &&
         CDtkTools_MaxCurveDeviation(b, a, kSamples) < tolerance;
}

bool IsNarrowBetween(const CDtkTopo_CoEdge& a, const CDtkTopo_CoEdge& b, double tolerance) {
  const CDtk3d_Surf* surface = a.Surface();
  if (!surface || !a.PCurve() || !b.PCurve()) return true;
  const Dtk_2dpnt from = a.GetMidPoint2d(), to = b.GetMidPoint2d();
  return DistanceTo(*a.Curve(), surface->PointAt(from + (to - from) / 2)) < tolerance;
}

// Sides lie on each other also where the face goes round its surface, from seam to seam.
bool IsGapBetween(const CDtkTopo_CoEdge& a, const CDtkTopo_CoEdge& b, double tolerance) {
  return a.Curve() && b.Curve() && Match(*a.Curve(), *b.Curve(), tolerance) &&
         IsNarrowBetween(a, b, tolerance);
}

class SliverRemoval {
 public:
  SliverRemoval(CDtkTopo_Solid& solid, double tolerance)
      : m_solid(solid), m_tolerance(tolerance), m_faceCount(solid.CountFaces()) {}

  void Run() {
    for (CDtkTopo_Face& face : m_solid.Faces()) {
      if (m_faceCount < 2) break;
      if (IsSmall(face)) Examine(face);
    }
    if (m_hadTriangles) RenumberAndPurge(m_solid);
  }

 private:
  void Examine(CDtkTopo_Face& face) {
    constexpr double kPointLike = 0.01;
    const std::vector<Side> sides = SidesOf(face);
    if (sides.size() == 2) {
      if (IsGap(sides[0], sides[1])) CloseLens(face, sides[0], sides[1]);
      return;
    }
    if (std::ranges::all_of(sides, [](const Side& side) { return side.length <= kPointLike; }))
      return;
    const std::optional<Triangle> needle = FindShortSide(sides);
    if (needle && IsGap(needle->keeper, needle->giver)) return Collapse(face, *needle);
    const auto longest = std::ranges::max_element(sides, {}, &Side::length);
    if (std::ranges::count(sides, longest->length, &Side::length) == 1)
      FoldOnto(face, sides, static_cast<size_t>(longest - sides.begin()));
  }

  // Tests

  bool IsGap(const Side& a, const Side& b) const {
    return a.edge != b.edge && IsGapBetween(*a.coedge, *b.coedge, m_tolerance);
  }

  // Work

  void CloseLens(CDtkTopo_Face& face, const Side& keeper, const Side& giver) {
    DropLoop(face);
    Give(*giver.edge, *keeper.edge);
    m_solid.RemoveFace(face);
  }

  void Collapse(CDtkTopo_Face& face, const Triangle& needle) {
    CDtkTopo_Edge& base = *needle.base.edge;
    CDtkTopo_Vertex &start = *base.StartVertex(), &end = *base.EndVertex();
    if (&start != &end) {
      const Dtk_pnt middle = start.Point() + (end.Point() - start.Point()) / 2;
      for (CDtkTopo_Vertex* vertex : {&start, &end}) vertex->SetPoint(middle);
      start.LinkCoincident(end);
    }
    DropLoop(face);
    Give(*needle.giver.edge, *needle.keeper.edge);
    for (CDtkTopo_Edge* edge : {&base, &base.NextSameEdge()}) edge->SetCurve(nullptr);
    base.Set(EdgeFlag::kSmooth);
    RemoveIfUnused(base);
    RemoveTriangle(face);
  }

  // The two others lie along the longest side, if each matches its part of it.
  void FoldOnto(CDtkTopo_Face& face, const std::vector<Side>& sides, size_t longest) {
    const Side& whole = sides[longest];
    const Side &next = sides[(longest + 2) % 3], &previous = sides[(longest + 1) % 3];
    const Side& atStart = whole.coedge->IsReversed() ? next : previous;
    const Side& atEnd = whole.coedge->IsReversed() ? previous : next;
    const CDtk3d_Curve *first = atStart.edge->Curve(), *second = atEnd.edge->Curve();
    CDtkTopo_Vertex& apex = *next.coedge->GetEndVertex();
    const auto pieces = CutAt(*whole.edge->Curve(), apex.Point());
    if (pieces.Count() != 2 || (!first && !second)) return;
    if (!first) return FoldBesidePoint(face, sides, atStart, IsGap(whole, atEnd));
    if (!second) return FoldBesidePoint(face, sides, atEnd, IsGap(whole, atStart));
    const Side& longer = next.length > previous.length ? next : previous;
    if (!Match(*pieces.first, *first, m_tolerance) ||
        !Match(*pieces.second, *second, m_tolerance) ||
        !IsNarrowBetween(*whole.coedge, *longer.coedge, m_tolerance))
      return;
    DropLoop(face);
    GiveParts(*whole.edge, apex, atStart, atEnd);
    RemoveTriangle(face);
  }

  // A side without a curve goes with the face, and the two others become one.
  void FoldBesidePoint(CDtkTopo_Face& face, const std::vector<Side>& sides, const Side& point,
                       bool othersMatch) {
    if (!othersMatch) return;
    const Side& giver = &point == &sides[1] ? sides[0] : sides[1];
    const Side& keeper = &point == &sides[2] ? sides[0] : sides[2];
    DropLoop(face);
    Give(*giver.edge, *keeper.edge);
    RemoveIfUnused(*point.edge);
    RemoveTriangle(face);
  }

  // None unless the point's foot is an inner one.
  static CDtkTools_CurvePieces CutAt(const CDtk3d_Curve& curve, const Dtk_pnt& point) {
    const CDtk3d_Foot foot = curve.ProjectPoint(point, std::nullopt, cdtk::kTolerance);
    const bool isInside = foot.found && foot.t > curve.Start() + cdtk::kTolerance &&
                          foot.t < curve.End() - cdtk::kTolerance;
    return isInside ? CDtkTools_SplitCurveAtPoint(curve, foot.P) : CDtkTools_CurvePieces();
  }

  void GiveParts(CDtkTopo_Edge& whole, CDtkTopo_Vertex& apex, const Side& atStart,
                 const Side& atEnd) {
    constexpr double kAtEnd = 0.001;
    CDtkTopo_Edge* rest =
        whole.IsUnused() ? nullptr : SplitEdgeAtVertex(m_solid, whole, apex, kAtEnd);
    if (rest) {
      Give(*rest, *atEnd.edge);
      Give(whole, *atStart.edge);
    } else {
      Give(whole, atStart.length > atEnd.length ? *atStart.edge : *atEnd.edge);
    }
  }

  // Its further coedge, of the neighbour beyond.
  void Give(CDtkTopo_Edge& from, CDtkTopo_Edge& to) {
    if (CDtkTopo_CoEdge* coedge = from.GetCoEdge()) coedge->MoveToEdge(to);
    RemoveIfUnused(from);
  }

  void RemoveIfUnused(CDtkTopo_Edge& edge) {
    if (edge.IsUnused()) m_solid.RemoveEdge(edge);
  }

  void DropLoop(CDtkTopo_Face& face) {
    NoteRemovedOnPurpose(face);
    face.RemoveWire(*face.Wires().First());
    --m_faceCount;
  }

  void RemoveTriangle(CDtkTopo_Face& face) {
    m_solid.RemoveFace(face);
    m_hadTriangles = true;
  }

  CDtkTopo_Solid& m_solid;
  double m_tolerance;
  int m_faceCount;
  bool m_hadTriangles = false;
};

}  // namespace

void RemoveSliverFaces(CDtkTopo_Solid& solid, double tolerance) {
  SliverRemoval(solid, tolerance).Run();
}

void NoteIfWithoutArea(const CDtkTopo_Face& face) {
  constexpr double kWidest = 0.01;  // that sewing closes
  const std::vector<CDtkTopo_CoEdge*> sides = face.CoEdges();
  const CDtk3d_Surf* surface = face.Surface();
  if (sides.size() != 2 || !surface) return;
  // A whole ball's seam: its curves in (u, v) may not be a period apart yet.
  if (surface->HasSeam() && sides[0]->Edge() == sides[1]->Edge()) return;
  if (IsGapBetween(*sides[0], *sides[1], kWidest)) NoteWithoutArea(face);
}
