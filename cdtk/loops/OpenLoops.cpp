#include "cdtk/loops/OpenLoops.h"

#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/faces/CDtkTopo_FaceSection.h"
#include "cdtk/faces/LoopMeasures.h"
#include "cdtk/faces/PeriodPlacement.h"
#include "cdtk/intersect/CDtkIntSf_Intersection.h"
#include "cdtk/loops/CDtkTopo_TrimTools.h"
#include "cdtk/loops/LoopSplicing.h"
#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/topology/CDtkTopo_Solid.h"

using cdtk::Distance;
using cdtk::kTolerance;

namespace {

bool IsOpen(const CDtkTopo_Wire& wire) {
  return wire.Has(WireFlag::kOpen) && !wire.CoEdges().IsEmpty();
}
Dtk_2dpnt StartOf(const CDtkTopo_Wire& wire) { return wire.GetFirstCoEdge()->GetStartPoint2d(); }
Dtk_2dpnt EndOf(const CDtkTopo_Wire& wire) { return wire.GetLastCoEdge()->GetEndPoint2d(); }

// Joining

// An open loop by its two ends.
struct OpenEnds {
  CDtkTopo_CoEdge *first = nullptr, *last = nullptr;
};

std::vector<OpenEnds> CollectOpenLoops(const CDtkTopo_Face& face) {
  std::vector<OpenEnds> ends;
  for (const CDtkTopo_Wire& wire : face.Wires()) {
    if (!IsOpen(wire)) continue;
    const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
    ends.push_back({loop.front(), loop.back()});
    for (CDtkTopo_CoEdge* end : {loop.front(), loop.back()}) end->Clear(CoEdgeFlag::kJoinMark);
  }
  return ends;
}

// One that ends at a pole comes first.
void StartAtPole(std::vector<OpenEnds>& ends, const CDtk3d_Surf& surface, double tolerance) {
  const auto endsAtPole = [&](const OpenEnds& loop) {
    return surface.IsSingular(loop.last->GetEndPoint2d(), tolerance);
  };
  const auto found = std::ranges::find_if(ends, endsAtPole);
  if (found != ends.end()) std::swap(*found, ends.front());
}

void JoinNearestEnds(std::vector<OpenEnds> ends) {
  std::vector<CDtkTopo_CoEdge*> lasts;
  for (const OpenEnds& loop : ends) lasts.push_back(loop.last);
  for (size_t i = 0; i < ends.size(); ++i) {
    CDtkTopo_CoEdge* own = std::exchange(lasts[i], nullptr);
    const auto nearest = CDtkTopo_TrimTools::FindNearestPreviousCoEdge(*ends[i].first, lasts);
    lasts[i] = own;
    if (!nearest || nearest->index < i) continue;
    CDtkTopo_TrimTools::PrependLoop(*ends[i].first->Wire(), *lasts[nearest->index]->Wire());
    lasts[nearest->index] = own;
    lasts[i] = nullptr;
  }
}

// Loose ends

// An end of a loose edge at which no other edge goes on.
struct FreeEnd {
  CDtkTopo_CoEdge& coedge;
  EdgeEnd end;   // of the coedge
  bool isSpike;  // the loop turns back there, on the same edge
};

std::vector<FreeEnd> FindFreeEnds(CDtkTopo_CoEdge& coedge) {
  using enum EdgeEnd;
  const CDtkTopo_Wire& wire = *coedge.Wire();
  const CDtk3d_Curve* curve = coedge.Curve();
  if (!curve || curve->IsClosed() || !coedge.Edge()->Has(EdgeFlag::kLoose) || !coedge.PCurve())
    return {};
  const CDtkTopo_CoEdge& previous = wire.GetPreviousCoEdge(coedge);
  if (&previous != &coedge && previous.Edge() == coedge.Edge()) return {{coedge, kStart, true}};
  std::vector<FreeEnd> ends;
  if (wire.Has(WireFlag::kOpen)) {
    if (&coedge == wire.GetLastCoEdge()) ends.push_back({coedge, kEnd, false});
    if (&coedge == wire.GetFirstCoEdge()) ends.push_back({coedge, kStart, false});
  }
  return ends;
}

class EndExtension {
 public:
  EndExtension(CDtkTopo_Face& face, const FreeEnd& at, double contactTolerance)
      : m_face(face),
        m_at(at),
        m_edgeEnd(at.coedge.OnEdge(at.end)),
        m_point(at.coedge.Curve()->PointAt(ParamAt(*at.coedge.Curve(), m_edgeEnd))),
        m_uv(at.coedge.GetPoint2d(at.end)),
        m_contactTolerance(contactTolerance) {}

  // False when there is no loop ahead.
  bool Run(double gapTolerance) {
    std::optional<CDtkIntSf_Result> path = FindPath();
    if (!path) return false;
    CDtkTopo_FaceSection section(m_face, *path->pcurves[0], gapTolerance);
    const double start = section.Cut().ParamOfPoint(m_uv);
    const auto contact = std::ranges::find_if(section.Points(), [&](const auto& point) {
      return point.coedge && point.onCut > start + kTolerance && !IsOwnEnd(point);
    });
    if (contact == section.Points().end()) return false;

    constexpr double kSameVertex = 0.001;
    CDtkTopo_SectionPoint target = *contact;
    target.uv = section.GetUVOnCut(target);
    CDtkTopo_SectionGroup group = section.GetGroup(target.group);
    section.SplitEdgesAtGroupOriented(group, m_face.GetSolid(), kSameVertex);
    if (!group.vertex) return false;
    if (Distance(target.point, m_point) <= m_contactTolerance)
      Edge().SetVertex(m_edgeEnd, group.vertex);
    else
      AddExtension(*path, target, *group.vertex);
    return true;
  }

 private:
  CDtkTopo_Edge& Edge() const { return *m_at.coedge.Edge(); }

  bool IsOwnEnd(const CDtkTopo_SectionPoint& point) const {
    return point.coedge->Edge() == &Edge() && Distance(point.point, m_point) < m_contactTolerance;
  }

  // Where the surface meets the plane through the edge's tangent and the normal. It runs on from
  // the edge; its pcurve on the surface comes first.
  std::optional<CDtkIntSf_Result> FindPath() const {
    const CDtk3d_Surf& surface = *m_face.Surface();
    const Dtk_dir ahead = -Edge().GetEndTangent(m_edgeEnd).GetNormalized();
    Dtk_dir across = surface.Normal(m_uv).CrossProduct(ahead);
    if (across.Normalize() <= kTolerance) return std::nullopt;
    const CDtk3d_Plan plane(CDtk3d_Axis3(m_point, across));
    CDtkIntSf_Intersection common({.surfaces = {&surface, &plane}, .reference = &m_point});
    if (common.Count() == 0) return std::nullopt;
    CDtkIntSf_Result path = std::move(std::move(common).TakeResults().front());
    if (path.curve->DerivativeAt(path.curve->ParamOfPoint(m_point)).DotProduct(ahead) < 0)
      path.Reverse();
    MoveNextToEdge(*path.pcurves[0]);
    return path;
  }

  // The face may lie across a seam, and the path in another period.
  void MoveNextToEdge(CDtk2d_Curve& pcurve) const {
    const CDtk3d_Surf& surface = *m_face.Surface();
    const Dtk_2dpnt from =
        surface.ProjectPointOnPCurve(pcurve, m_point, std::nullopt, kTolerance).uv;
    pcurve.Translate(from.FoldNearPoint(m_uv, surface.GetPeriods(), 0.5) - from);
  }

  void AddExtension(const CDtkIntSf_Result& path, const CDtkTopo_SectionPoint& target,
                    CDtkTopo_Vertex& vertex) {
    std::shared_ptr<CDtk2d_Curve> pcurve = path.pcurves[0]->Clone();
    pcurve->SetLimits(m_uv, target.uv);
    std::shared_ptr<CDtk3d_Curve> curve = path.curve->Clone();
    curve->SetLimits(m_point, target.point);
    CDtkTopo_Edge& edge =
        m_face.GetSolid()->MakeEdge(Edge().Vertex(m_edgeEnd), &vertex, std::move(curve),
                                    EdgeFlag::kMade | EdgeFlag::kBehindCut | EdgeFlag::kPlaced |
                                        EdgeFlag::kSmooth | EdgeFlag::kLoose);
    // The loop comes back to an end at which it starts.
    if (m_at.isSpike || m_at.end == EdgeEnd::kStart) AddCoEdge(edge, pcurve, true);
    if (m_at.isSpike || m_at.end == EdgeEnd::kEnd) AddCoEdge(edge, pcurve, false);
  }

  void AddCoEdge(CDtkTopo_Edge& edge, const std::shared_ptr<CDtk2d_Curve>& pcurve, bool reversed) {
    auto coedge = std::make_unique<CDtkTopo_CoEdge>(
        &edge, pcurve, CoEdgeFlag::kActive | CoEdgeFlag::kJoinMark | CoEdgeFlag::kInLoop);
    coedge->Set(CoEdgeFlag::kReversed, reversed);
    m_face.AddCoEdgeToSeparateWire(std::move(coedge), StoredAt::kBack);
  }

  CDtkTopo_Face& m_face;
  FreeEnd m_at;
  EdgeEnd m_edgeEnd;
  Dtk_pnt m_point;
  Dtk_2dpnt m_uv;
  double m_contactTolerance;
};

// Poles

bool IsSamePoint(const CDtkTopo_Vertex* a, const CDtkTopo_Vertex* b) {
  return a && b && Distance(a->Point(), b->Point()) < kTolerance;
}

bool StandsForPole(const CDtkTopo_CoEdge& coedge) { return coedge.Edge() && !coedge.Curve(); }

std::unique_ptr<CDtk2d_Curve> LineOn(const CDtkTopo_Face& face, const Dtk_2dpnt& from,
                                     const Dtk_2dpnt& to) {
  auto line = CDtk2d_Line::Through(from, to);
  if (line) line->SetPeriods(face.Surface()->GetPeriods());
  return line;
}

// The open loop's coedge at that pole. One that ends and starts there is closed by a new one.
CDtkTopo_CoEdge* FindOrAddCoEdgeAtPole(CDtkTopo_Wire& open, const CDtkTopo_Vertex* pole) {
  for (CDtkTopo_CoEdge* coedge : open.Loop()) {
    if (StandsForPole(*coedge) && IsSamePoint(coedge->Edge()->StartVertex(), pole)) return coedge;
  }
  CDtkTopo_CoEdge &first = *open.GetFirstCoEdge(), &last = *open.GetLastCoEdge();
  CDtkTopo_Solid* solid = open.Face()->GetSolid();
  if (!solid || !open.Has(WireFlag::kOpen) || !IsSamePoint(last.GetEndVertex(), pole) ||
      !IsSamePoint(first.GetStartVertex(), pole))
    return nullptr;
  auto line = LineOn(*open.Face(), first.GetStartPoint2d(), last.GetEndPoint2d());
  if (!line) return nullptr;
  CDtkTopo_Edge& edge = solid->MakeEdge(first.GetStartVertex(), first.GetStartVertex(), nullptr,
                                        EdgeFlag::kMade | EdgeFlag::kBehindCut | EdgeFlag::kPlaced);
  ++edge.useCount;
  auto coedge = std::make_unique<CDtkTopo_CoEdge>(
      &edge, std::move(line), CoEdgeFlag::kReversed | CoEdgeFlag::kActive | CoEdgeFlag::kInLoop);
  return &open.AddCoEdge(std::move(coedge), LoopSide::kAfter, last);
}

// From a point of the pole to another one; false when they are one.
bool SpanPole(CDtkTopo_CoEdge& coedge, const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
  auto line = LineOn(*coedge.Face(), to, from);
  if (!line) return false;
  coedge.SetPCurve(std::move(line));
  coedge.Set(CoEdgeFlag::kReversed);
  return true;
}
void SpanPoleOrDrop(CDtkTopo_CoEdge& coedge, const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
  if (!SpanPole(coedge, from, to)) coedge.Wire()->RemoveCoEdge(coedge);
}

// Whether all points there are one, also where the part in use ends just before them.
bool IsPole(const CDtk3d_Surf& surface, Along along, double across) {
  const CDtk3d_ParamRange& round = surface.Range(along);
  const auto pointAt = [&](double t) { return surface.PointAt(cdtk::Uv(along, t, across)); };
  return Distance(pointAt(round.min), pointAt(round.min + round.WrapLength() / 2)) < kTolerance;
}

// The direction that goes round both poles of a surface; none without them.
std::optional<Along> RoundPoles(const CDtk3d_Surf& surface) {
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& across = surface.Range(Across(along));
    if (surface.Range(along).HasSeam() &&
        (across.startIsPoint || IsPole(surface, along, across.boundMin)) &&
        (across.endIsPoint || IsPole(surface, along, across.boundMax)))
      return along;
  }
  return std::nullopt;
}

// A loop by its two coedges at the poles, and what runs between them.
struct PoleToPole {
  CDtkTopo_Wire& wire;
  CDtkTopo_CoEdge &there, &back;
  std::vector<CDtkTopo_CoEdge*> between;

  void Move(const Dtk_2ddir& step) const {
    for (CDtkTopo_CoEdge* coedge : between)
      if (coedge->PCurve()) coedge->EditPCurve()->Translate(step);
    for (CDtkTopo_CoEdge* pole : {&there, &back})
      SpanPole(*pole, wire.GetPreviousCoEdge(*pole).GetEndPoint2d(),
               wire.GetNextCoEdge(*pole).GetStartPoint2d());
  }
};

std::optional<PoleToPole> FindPoleToPole(CDtkTopo_Wire& wire) {
  const std::vector<CDtkTopo_CoEdge*> loop = wire.Loop();
  const auto isPole = [](const CDtkTopo_CoEdge* coedge) { return StandsForPole(*coedge); };
  if (std::ranges::count_if(loop, isPole) != 2) return std::nullopt;
  const auto there = std::ranges::find_if(loop, isPole);
  const auto back = std::find_if(there + 1, loop.end(), isPole);
  if (IsSamePoint((*there)->GetStartVertex(), (*back)->GetStartVertex())) return std::nullopt;
  return PoleToPole{wire, **there, **back, {there + 1, back}};
}

}  // namespace

void JoinOpenWiresAtEnds(CDtkTopo_Face& face, double gapTolerance) {
  for (CDtkTopo_Wire& wire : face.Wires()) {
    for (CDtkTopo_Wire* other = face.GetNextWire(wire); other && IsOpen(wire);
         other = face.GetNextWire(*other)) {
      if (!IsOpen(*other)) continue;
      if (Distance(StartOf(wire), EndOf(*other)) < gapTolerance)
        SpliceLoop(*wire.GetFirstCoEdge(), LoopSide::kBefore, *other->GetLastCoEdge());
      else if (Distance(EndOf(wire), StartOf(*other)) < gapTolerance)
        SpliceLoop(*wire.GetLastCoEdge(), LoopSide::kAfter, *other->GetFirstCoEdge());
    }
  }
  face.RemoveEmptyWires();
}

int JoinOpenWires(CDtkTopo_Face& face, double gapTolerance, double tolerance, JumpsInSpace jumps) {
  constexpr double kSliver = 0.001;
  if (face.Wires().IsEmpty() || !face.Surface()) return 0;
  std::vector<OpenEnds> ends = CollectOpenLoops(face);
  if (ends.size() > 1) {
    StartAtPole(ends, *face.Surface(), tolerance);
    JoinNearestEnds(std::move(ends));
  }

  int bridges = 0;
  bool areClosed = true;
  for (CDtkTopo_Wire& wire : face.Wires()) {
    if (!wire.Has(WireFlag::kOpen)) {
      areClosed &= !wire.Has(WireFlag::kAcrossUSeam | WireFlag::kAcrossVSeam);
      continue;
    }
    const int added = CloseAlongBoundary(wire, face.GetSolid(), jumps, gapTolerance, tolerance);
    if (wire.CountCoEdges() == 2 && !wire.Has(WireFlag::kOpen) &&
        std::abs(wire.GetSignedArea()) < kSliver) {
      face.RemoveWire(wire);
      continue;
    }
    bridges += added;
    areClosed &= !wire.Has(WireFlag::kOpen);
  }
  return areClosed ? std::max(1, bridges) : 0;
}

int SplitEdgesAtLoopContacts(CDtkTopo_Face& face, double gapTolerance, double contactTolerance) {
  JoinOpenWiresAtEnds(face, gapTolerance);
  if (!face.Surface() || !face.GetSolid()) return 0;
  int count = 0;
  for (CDtkTopo_Wire& wire : face.Wires()) {
    std::vector<CDtkTopo_CoEdge*> backwards = wire.Loop();
    std::ranges::reverse(backwards);
    for (CDtkTopo_CoEdge* coedge : backwards) {
      for (const FreeEnd& end : FindFreeEnds(*coedge))
        count += EndExtension(face, end, contactTolerance).Run(gapTolerance);
    }
  }
  return count;
}

void RepairOpenLoops(CDtkTopo_Face& face) {
  if (!face.Surface() || face.CountWires() != 2) return;
  CDtkTopo_Wire *open = face.Wires().First(), *closed = face.Wires().Last();
  if (!open->Has(WireFlag::kOpen)) std::swap(open, closed);
  if (open->CoEdges().IsEmpty()) return;
  std::vector<CDtkTopo_CoEdge*> backwards = closed->Loop();
  std::ranges::reverse(backwards);
  for (CDtkTopo_CoEdge* arrival : backwards) {
    if (!StandsForPole(*arrival)) continue;
    CDtkTopo_CoEdge* departure = FindOrAddCoEdgeAtPole(*open, arrival->Edge()->StartVertex());
    if (!departure) continue;
    // The loop goes along the pole to the open one, round that, and along the pole on its way.
    const Dtk_2dpnt comes = arrival->GetStartPoint2d(), goes = arrival->GetEndPoint2d();
    const Dtk_2dpnt leaves = departure->GetEndPoint2d(), returns = departure->GetStartPoint2d();
    SpliceLoop(*arrival, LoopSide::kBefore, open->GetPreviousCoEdge(*departure));
    SpanPoleOrDrop(*departure, comes, leaves);
    SpanPoleOrDrop(*arrival, returns, goes);
    face.RemoveWire(*open);
    return;
  }
}

void PassPolesOnOtherSide(CDtkTopo_Face& face) {
  const auto along = face.Surface() ? RoundPoles(*face.Surface()) : std::nullopt;
  if (!along || GetSignedArea(face) >= 0) return;
  const double turn = face.Surface()->Range(*along).WrapLength();
  for (CDtkTopo_Wire& wire : face.Wires()) {
    const auto loop = FindPoleToPole(wire);
    if (!loop) continue;
    loop->Move(Dtk_2ddir(cdtk::Uv(*along, turn, 0)));
    if (wire.GetSignedArea() < 0) loop->Move(Dtk_2ddir(cdtk::Uv(*along, -2 * turn, 0)));
    const double start = cdtk::SideOf(wire.GetUVBox(), *along).start;
    for (CDtkTopo_Wire& hole : face.Wires())
      if (&hole != &wire) FitIntoPeriod(hole, *along, {start, start + turn}, kTolerance);
    return;
  }
}
