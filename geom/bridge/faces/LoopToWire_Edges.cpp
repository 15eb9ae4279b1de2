// The edge of a coedge: found, made, or already used by the same loop.
#include "geom/bridge/curves/DtkToCDtk_Curve.h"
#include "geom/bridge/faces/DtkToCDtk_Edge.h"
#include "geom/bridge/faces/LoopToWire.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/topology/FaceTools.h"

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::kTolerance;

namespace {

constexpr double kSamePlace = 1e-4;   // ends of a curve that are nearer meet
constexpr double kSameCurve = 0.001;  // curves and poles that are nearer coincide

// The curve as trimmed, with its two ends moved halfway to each other. Null when they lie apart.
Dtk_NurbsCurvePtr ClosedCopy(const Dtk_CurvePtr& curve) {
  constexpr double kClosed = 1e-8;
  constexpr size_t kFewestPoints = 4;
  const Dtk_NurbsCurvePtr given = Dtk_NurbsCurvePtr::DynamicCastFrom(curve);
  if (!given || given->IsClosedWithTolerance(kClosed) || !given->IsTrimmed() ||
      Distance(given->StartPoint(), given->EndPoint()) >= kSamePlace)
    return nullptr;
  const Dtk_NurbsCurvePtr closed = given->ToNurbs();
  if (!closed || closed->GetNumPoints() < kFewestPoints) return nullptr;
  const size_t last = closed->GetNumPoints() - 1;
  const Dtk_pnt middle = closed->GetPoint(0) + (closed->GetPoint(last) - closed->GetPoint(0)) / 2;
  closed->SetPoint(0, middle);
  closed->SetPoint(last, middle);
  closed->SetClosedFlag(true);
  return closed;
}

double SeamWidth(const CDtk3d_Surf& surface, Along along) {
  constexpr double kPartOfPeriod = 0.01;
  return kPartOfPeriod * surface.GetPeriod(along).length;
}

bool Coincide(const CDtk3d_Curve& a, const CDtk3d_Curve& b) {
  const CDtk_Coincidence match = a.IsCoincident(b, kSameCurve, kSameCurve);
  return match && match.deviation < kSameCurve;
}

bool RunsFromPoleToPole(const CDtk3d_Surf& sphere, const CDtk3d_Curve& curve) {
  const CDtk3d_ParamRange& latitude = sphere.Range(kU);
  const auto isAtPole = [&](const Dtk_pnt& point) {
    return Distance(point, sphere.PointAt({latitude.boundMin, 0})) < kSameCurve ||
           Distance(point, sphere.PointAt({latitude.boundMax, 0})) < kSameCurve;
  };
  return isAtPole(curve.StartPoint()) && isAtPole(curve.EndPoint());
}

}  // namespace

LoopToWire::FoundEdge LoopToWire::FindOrMakeEdge(const Dtk_EdgePtr& source) {
  ShapeTable& shapes = m_loop.conversion.shapes;
  if (auto* edge = shapes.Find<CDtkTopo_Edge>(static_cast<int32_t>(source->GetID())))
    return {edge, false};
  return {DtkToCDtk_Edge(Solid(), source, shapes,
                         m_verifiesSense ? CurveSense::kVerify : CurveSense::kTrust),
          true};
}

void LoopToWire::SetCurve(CDtkTopo_Edge& edge, std::shared_ptr<CDtk3d_Curve> curve) {
  edge.Set(EdgeFlag::kAwaitsCurve, !curve);
  edge.SetCurve(std::move(curve));
}

bool LoopToWire::TakeEdge(Use& use) {
  if (!use.sourceEdge) {
    use.edge = &Solid().AddEdge();
    use.edge->Set(EdgeFlag::kMade | EdgeFlag::kAwaitsCurve);
    return true;
  }
  const FoundEdge found = FindOrMakeEdge(use.sourceEdge);
  use.edge = found.edge;
  if (found.isNew && !RepairNewCurve(use)) return false;
  for (CDtkTopo_CoEdge* coedge : use.edge->CoEdges()) {
    if (coedge->Wire() == m_loop.wire) return ResolveSecondUse(*coedge) && ResolveRepeat(use);
  }
  return !m_verifiesSense || ResolveRepeat(use);
}

bool LoopToWire::RepairNewCurve(Use& use) {
  CDtkTopo_Edge& edge = *use.edge;
  const Dtk_CurvePtr source = use.sourceEdge->GetCurve(Dtk_Edge::Trim::kAsStored);
  if (!edge.Curve() && m_loop.CountSourceCoedges() == 1)
    SetCurve(edge, DtkToCDtk_Curve(ClosedCopy(source)));

  const auto* nurbs = edge.Curve() ? edge.Curve()->As<CDtk3d_CNurbs>() : nullptr;
  const bool repairs = !Has(kRepairMode) || Has(kUVCurveMode | kRespaceKnots);
  if (!nurbs || !repairs || Dtk_EdgeTouchesMeshFace(use.sourceEdge)) return true;
  if (!nurbs->IsStraight(kTolerance)) {
    edge.EditCurve()->As<CDtk3d_CNurbs>()->Reparametrize(0);
    return true;
  }
  const Dtk_pnt start = nurbs->StartPoint(), end = nurbs->EndPoint();
  if (Has(kUVCurveMode) && Distance(start, end) < kSamePlace) {
    SetCurve(edge, nullptr);
    return false;
  }
  if (auto line = CDtk3d_Line::Through(start, end)) SetCurve(edge, std::move(line));
  return true;
}

// The two sides of a seam or slit cancel each other, unless the loop needs both.
bool LoopToWire::ResolveSecondUse(CDtkTopo_CoEdge& first) {
  Face().Set(FaceFlag::kToRework);
  if (m_verifiesSense && first.PCurve() && KeepsBothUses(first)) return true;
  ++m_loop.droppedDuplicates;
  m_loop.wire->RemoveCoEdge(first);
  return false;
}

bool LoopToWire::KeepsBothUses(const CDtkTopo_CoEdge& first) const {
  constexpr double kMostOfPeriod = 0.95;
  const CDtk3d_Surf& surface = Surface();
  const CDtk2d_Box box = first.PCurve()->ComputeBoundingBox();
  const Dtk_2ddir size(box.min, box.max);
  const auto isNarrow = [&](Along along) {
    return surface.Range(along).HasSeam() && Coordinate(size, along) < SeamWidth(surface, along);
  };
  if (!surface.HasDegenerateBoundary()) {
    // One side of a torus's seam is a slit as long as the other seam hasn't closed the loop.
    const auto isSlit = [&](Along across) {
      const Along along = Across(across);
      return isNarrow(across) && surface.Range(along).HasSeam() &&
             Coordinate(size, along) < kMostOfPeriod * surface.GetPeriod(along).length;
    };
    return (size.x < size.y && isSlit(kU)) || isSlit(kV);
  }
  const bool isSeam = (isNarrow(kU) && size.x < size.y) || isNarrow(kV);
  if (!isSeam) return true;
  const Along across = size.x < size.y ? kU : kV;
  if (across == kV && m_loop.IsOnSphere()) return false;

  const CDtk3d_ParamRange& range = surface.Range(across);
  const double width = SeamWidth(surface, across), middle = Coordinate(box.Center(), across);
  const double place =
      middle + ShiftIntoRange({middle, middle}, {range.min - width, range.max + width},
                              surface.GetPeriod(across).length);
  return std::abs(place - range.min) > width && std::abs(place - range.max) > width;
}

// A closed curve that lies on the one before it takes its place; two meridians of a sphere that do
// so leave nothing.
bool LoopToWire::ResolveRepeat(const Use& use) {
  CDtkTopo_CoEdge* before = m_loop.wire->GetFirstCoEdge();
  if (!use.Curve() || !before || !before->Curve()) return true;
  const CDtk3d_Curve &curve = *use.Curve(), &last = *before->Curve();
  const int count = m_loop.CountSourceCoedges();
  const bool isRepeated = count > 2 && curve.IsClosed() && last.IsClosed() && Coincide(curve, last);
  const bool isEmpty = count == 2 && m_loop.IsOnSphere() && Coincide(curve, last) &&
                       RunsFromPoleToPole(Surface(), curve);
  if (isRepeated || isEmpty) m_loop.wire->RemoveCoEdge(*before);
  return !isEmpty;
}
