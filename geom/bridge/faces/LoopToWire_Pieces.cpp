// An edge that no other loop uses is cut where it has corners: each piece becomes an edge.
#include "cdtk/faces/OldPeriod.h"
#include "geom/bridge/faces/LoopToWire.h"

using cdtk::Distance;
using cdtk::kCoarseTolerance;

namespace {

constexpr double kShortImage = 1e-4;

template <class Curve>
auto EndOf(const Curve& curve, EdgeEnd end) {
  return curve.PointAt(ParamAt(curve, end));
}

// Corners are found by angles, which say little where one range is much longer than the other.
Dtk_2ddir EveningFactors(const CDtk3d_Surf& surface, const CDtk2d_CNurbs& pcurve) {
  constexpr double kEvenLength = 10, kLongest = 10'000, kMostUneven = 5;
  const double u = surface.Range(kU).Length(), v = surface.Range(kV).Length();
  const auto [shorter, longer] = std::minmax({u, v});
  const bool isUneven = pcurve.Order() > 2 && shorter > cdtk::kTolerance && longer < kLongest &&
                        longer > kMostUneven * shorter;
  return isUneven ? Dtk_2ddir(kEvenLength / u, kEvenLength / v) : Dtk_2ddir(1, 1);
}

}  // namespace

// The pieces follow each other in the order of the walk, which enters each at the same end.
struct LoopToWire::Pieces {
  const Use& use;
  int count;
  EdgeEnd entry = use.reversed ? EdgeEnd::kStart : EdgeEnd::kEnd;
  uint32_t edgeFlags = use.edge->flags & ~EdgeFlag::kAwaitsCurve;
  CDtkTopo_Vertex* joint = use.edge->Vertex(entry);
  CDtkTopo_Vertex* last = use.edge->Vertex(Opposite(entry));
  std::vector<CDtkTopo_CoEdge*> placed{};

  // Of a list that runs along the edge.
  size_t IndexOf(int step) const {
    return static_cast<size_t>(entry == EdgeEnd::kStart ? step : count - 1 - step);
  }
  bool IsLast(int step) const { return step == count - 1; }
  Dtk_2dpnt ReachedUV() const { return EndOf(*placed.back()->PCurve(), Opposite(entry)); }
};

bool LoopToWire::CutAtCorners(Use& use) {
  if (!use.isFree) return true;
  if (Has(kCutAtCorners) && use.pcurve && use.pcurve->As<CDtk2d_CNurbs>()) return CutPCurve(use);
  const bool cutsCurve = (Has(kCutAtCorners) || use.cutsInSpace) && !Has(kKeepLoopGeometry) &&
                         (!use.pcurve || !Has(kKeepPCurves));
  return !cutsCurve || !use.Curve() || !use.Curve()->As<CDtk3d_CNurbs>() || CutCurve(use);
}

void LoopToWire::PlacePiece(Pieces& pieces, bool isLast, const std::shared_ptr<CDtk3d_Curve>& curve,
                            const PCurve& pcurve) {
  const Use& use = pieces.use;
  CDtkTopo_Edge& edge = pieces.placed.empty() ? *use.edge : Solid().AddEdge();
  edge.flags = pieces.edgeFlags;
  edge.sourceEntityId = use.sourceEdge ? static_cast<int32_t>(use.sourceEdge->GetID()) : 0;
  edge.SetCurve(curve);

  const auto setVertex = [&](EdgeEnd end, CDtkTopo_Vertex* vertex) {
    if (!vertex) vertex = &Solid().AddVertex();
    vertex->SetPoint(curve ? EndOf(*curve, end) : Surface().PointAt(EndOf(*pcurve, end)));
    vertex->Clear(VertexFlag::kAwaitsCurve);
    edge.SetVertex(end, vertex);
    return vertex;
  };
  setVertex(pieces.entry, pieces.joint);
  pieces.joint = setVertex(Opposite(pieces.entry), isLast ? pieces.last : nullptr);

  CDtkTopo_CoEdge& coedge = m_loop.wire->AddCoEdge(MakeCoEdge(use, &edge, pcurve));
  coedge.Set(CoEdgeFlag::kPiece);
  pieces.placed.push_back(&coedge);
}

// Along its pcurve

bool LoopToWire::CutPCurve(Use& use) {
  const auto& nurbs = *use.pcurve->As<CDtk2d_CNurbs>();
  const Dtk_2ddir factors = EveningFactors(Surface(), nurbs);
  const auto even = nurbs.Copy();
  even->ScaleAxes(factors.x, factors.y);
  auto parts = even->SplitAtCorners(kSlightCorner);
  for (const auto& part : parts) part->ScaleAxes(1 / factors.x, 1 / factors.y);
  if (parts.size() == 1) use.SetPCurve(std::move(parts.front()));
  if (parts.size() < 2) return true;

  Pieces pieces{.use = use, .count = static_cast<int>(parts.size())};
  for (int step = 0; step < pieces.count; ++step) {
    PCurve part = std::move(parts[pieces.IndexOf(step)]);
    ReplacePolylineBySpline(part);
    std::shared_ptr<CDtk3d_Curve> curve = ImageOf(*part);
    const bool isShort = !curve || curve->GetLength(kCoarseTolerance) < kShortImage;
    if (isShort && Surface().IsSingular(MiddleOf(*part), kShortImage)) curve = nullptr;
    if (isShort && Has(kRepairMode) && !KeepsShortPiece(*part, curve != nullptr)) continue;
    if (curve && IsPolyline(*part) && !Has(kKeepPolylines)) {
      if (PCurve exact = ProjectExactly(*curve)) part = std::move(exact);
    }
    PlacePiece(pieces, pieces.IsLast(step), curve, part);
  }
  return false;
}

bool LoopToWire::KeepsShortPiece(const CDtk2d_Curve& pcurve, bool hasCurve) {
  constexpr double kMargin = 0.2;  // lengths of the bounds
  const CDtk3d_Surf& surface = Surface();
  const auto isSingular = [&](const Dtk_2dpnt& uv) { return surface.IsSingular(uv, kShortImage); };
  const Dtk_2dpnt middle = MiddleOf(pcurve);
  if (!isSingular(middle)) return hasCurve;
  if (surface.Kind() != CDtk3d_Kind::kSNurbs) return false;
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = surface.Range(along);
    const double margin = range.HasSeam() ? 0 : kMargin;
    if (LeavesRange({middle, middle, true}, along, {range.boundMin, range.boundMax}, margin))
      return false;
  }
  if (!isSingular(pcurve.StartPoint()) || !isSingular(pcurve.EndPoint())) return true;
  Face().Set(FaceFlag::kToRework);
  return false;
}

// Along its curve in space

bool LoopToWire::CutCurve(Use& use) {
  constexpr double kNoLength = 1e-6;
  auto parts = use.Curve()->As<CDtk3d_CNurbs>()->SplitAtCorners(kSlightCorner);
  if (parts.empty()) return true;
  m_loop.pcurveComputed = true;
  if (parts.size() == 1) {
    if (use.given == use.pcurve) use.given = nullptr;
    use.pcurve = Project(*parts.front());
    if (!use.pcurve) use.pcurve = ProjectExactly(*parts.front());
    use.edge->SetCurve(std::move(parts.front()));
    return true;
  }
  Pieces pieces{.use = use, .count = static_cast<int>(parts.size())};
  for (int step = 0; step < pieces.count; ++step) {
    const std::shared_ptr<CDtk3d_Curve> part = std::move(parts[pieces.IndexOf(step)]);
    const double length = part->GetLength(kCoarseTolerance);
    if (length < kNoLength) continue;
    if (const PCurve pcurve = ImageOfPiece(*part, length)) {
      if (!pieces.placed.empty()) JoinInUV(pieces, *pcurve);
      PlacePiece(pieces, pieces.IsLast(step), part, pcurve);
    } else if (length > kRealLength) {
      ++m_loop.lostCoedges;
    }
  }
  return false;
}

LoopToWire::PCurve LoopToWire::ImageOfPiece(const CDtk3d_Curve& piece, double length) {
  constexpr double kPartOfLength = 0.1, kClearlyBetter = 0.8;
  const PCurve image = Project(piece);
  if (!image) return ProjectExactly(piece);
  const double deviation = Deviation(*image, piece);
  if (deviation <= (length < kRealLength ? kPartOfLength * length : kLargestMiss)) return image;
  const PCurve exact = ProjectExactly(piece);
  return exact && Deviation(*exact, piece) < kClearlyBetter * deviation ? exact : image;
}

// A jump over more than half of a range is a seam that the surface doesn't know of.
void LoopToWire::JoinInUV(const Pieces& pieces, CDtk2d_Curve& pcurve) const {
  constexpr double kJoined = 0.001, kAtPole = 0.01;
  const CDtk3d_Surf& surface = Surface();
  const Dtk_2dpnt from = EndOf(pcurve, pieces.entry), to = pieces.ReachedUV();
  if (Distance(from, to) <= kJoined || surface.IsSingular(from, kAtPole) ||
      surface.IsSingular(to, kAtPole))
    return;
  const Dtk_2ddir gap(from, to);
  if (surface.HasSeam()) return pcurve.Translate(gap);

  const Dtk_2dpnt end = EndOf(pcurve, Opposite(pieces.entry));
  if (!SpansHalfOfRange(surface, gap))
    return pieces.entry == EdgeEnd::kStart ? pcurve.SetLimits(to, end) : pcurve.SetLimits(end, to);
  const CDtk2d_Box ranges = surface.GetExactParamBox();
  if (ranges.ContainsPoint(to, 0) && ranges.ContainsPoint(end + gap, 0))
    return pcurve.Translate(gap);
  for (CDtkTopo_CoEdge* coedge : pieces.placed) coedge->EditPCurve()->Translate(-gap);
}
