#include "geom/solid/ClosedFaces.h"

#include <algorithm>

#include "cdtk/faces/EdgeSplitting.h"
#include "cdtk/loops/IsoSplitting.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "geom/bridge/curves/CDtkToDtk_Curve.h"
#include "geom/bridge/curves/DtkToCDtk_Curve.h"
#include "geom/bridge/curves/DtkToCDtk_PCurve.h"
#include "geom/bridge/curves/UVCurveSmoothing.h"
#include "geom/solid/Purge.h"
#include "sources/util/BaseTypes/text/Messages.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

constexpr double kNearEnd = 1e-4;

// Without those that the work on them adds.
std::vector<CDtkTopo_Edge*> EdgesOf(const CDtkTopo_Solid& solid) {
  std::vector<CDtkTopo_Edge*> edges;
  for (CDtkTopo_Edge& edge : solid.Edges()) edges.push_back(&edge);
  return edges;
}

// A curve with a small gap isn't marked as closed, though its edge has one vertex.
bool IsRing(const CDtkTopo_Edge& edge) {
  return edge.Curve()->IsClosed() ||
         (edge.StartVertex() == edge.EndVertex() && ClosesByItself(*edge.Curve()));
}

bool SplitIfClosed(CDtkTopo_Edge& edge) {
  const CDtk3d_Curve* curve = edge.Curve();
  return curve && IsRing(edge) && SplitAtParameter(edge, curve->Range().Middle(), kNearEnd);
}

// Where the curve in space is smooth, one that was fitted in (u, v) may still meet itself in a
// corner.
bool ClosesWithCornerInUV(const CDtkTopo_Edge& edge) {
  constexpr double kSmooth = 1e-7;  // sine
  return std::ranges::any_of(edge.CoEdges(), [](const CDtkTopo_CoEdge* coedge) {
    if (!coedge->PCurve() ||
        !coedge->GetStartPoint2d().IsEqual(coedge->GetEndPoint2d(), cdtk::kTolerance))
      return false;
    const Dtk_2ddir start = coedge->GetTangent2d(EdgeEnd::kStart);
    const Dtk_2ddir end = coedge->GetTangent2d(EdgeEnd::kEnd);
    return start.DotProduct(end) <= 0 || std::abs(start.CrossProduct(end)) > kSmooth;
  });
}

template <class Nurbs>
bool HasCornerKnot(const Nurbs& curve) {
  const DistinctKnots knots = GroupKnots(curve.GetKnots(), curve.Order(), cdtk::kTolerance);
  const auto& times = knots.multiplicities;
  return times.size() > 2 && std::any_of(times.begin() + 1, times.end() - 1, [&](int multiplicity) {
           return multiplicity >= curve.Order() - 1;
         });
}

// Null where a corner stays. Other parameters change what the limits of the smoothing mean.
std::unique_ptr<CDtk3d_CNurbs> WithoutCornerKnots(const CDtk3d_CNurbs& curve) {
  const Dtk_NurbsCurvePtr converted = CDtkToDtk_NurbsCurve(curve);
  if (!converted) return nullptr;
  for (const double range : {0.0, 1.0, 10.0}) {
    if (range > 0) converted->Reparametrize(0, range);
    if (const Dtk_NurbsCurvePtr smooth = converted->GetTrimmedCopyLimitingMultiplicity())
      return DtkToCDtk_NurbsCurve(*smooth);
  }
  return nullptr;
}

// The way back would smooth them too late: the tolerances have to know what that changes.
void SmoothPCurves(const CDtkTopo_Edge& edge) {
  for (CDtkTopo_CoEdge* coedge : edge.CoEdges()) {
    const auto* pcurve = coedge->PCurve() ? coedge->PCurve()->As<CDtk2d_CNurbs>() : nullptr;
    const CDtk3d_Surf* const surface = coedge->Surface();
    if (!pcurve || !surface || !HasCornerKnot(*pcurve)) continue;
    const Dtk_CurvePtr curve = CDtkToDtk_PCurve(pcurve, surface);
    if (!curve) continue;
    if (!coedge->IsReversed()) curve->Reverse();
    const Dtk_CurvePtr smoothed = WithRoundedKnots(SmoothedUVCurve(curve, *surface), *surface);
    if (!coedge->IsReversed()) smoothed->Reverse();
    auto smooth = DtkToCDtk_PCurve(smoothed, surface);
    if (!smooth) continue;
    smooth->SetPeriods(pcurve->Periods());
    coedge->SetPCurve(std::move(smooth));
  }
}

}  // namespace

int SplitPeriodicFaces(CDtkTopo_Solid& solid, double tolerance) {
  int count = 0;
  for (CDtkTopo_Face& face : solid.Faces()) {
    const int made = SplitPeriodicFace(face, tolerance);
    if (made < 0) dtk_TraceMessage(" Error : Split Face Invalid ");
    count += std::max(made, 0);
  }
  RemoveEmptyShells(solid);
  RenumberAndPurge(solid);
  return count;
}

int SplitClosedEdges(CDtkTopo_Solid& solid) {
  return static_cast<int>(
      std::ranges::count_if(EdgesOf(solid), [](auto* edge) { return SplitIfClosed(*edge); }));
}

int FixNurbsEdges(CDtkTopo_Solid& solid) {
  int count = 0;
  for (CDtkTopo_Edge* edge : EdgesOf(solid)) {
    SmoothPCurves(*edge);
    const auto* curve = edge->Curve() ? edge->Curve()->As<CDtk3d_CNurbs>() : nullptr;
    if (!curve || curve->Order() < 3 || curve->IsRational()) {
      if (ClosesWithCornerInUV(*edge)) count += SplitIfClosed(*edge);
      continue;
    }
    if (HasCornerKnot(*curve)) {
      if (auto smooth = WithoutCornerKnots(*curve)) edge->SetCurve(std::move(smooth));
    }
    count += SplitIfClosed(*edge);
  }
  return count;
}
