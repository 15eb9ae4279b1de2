// A pcurve has to run along the edge's curve. Which of the two is wrong depends on where they come
// from.
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "geom/bridge/faces/DtkToCDtk_Edge.h"
#include "geom/bridge/faces/LoopToWire.h"
#include "geom/bridge/surfaces/CDtk_SurfToDtkSurface.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/topology/EdgeQueries.h"

using cdtk::Coordinate;
using cdtk::Distance;
using cdtk::kCoarseTolerance;
using cdtk::kTolerance;

namespace {

constexpr double kShortestProjected = 1e-5;
constexpr double kClearlyBetter = 0.8;

double LengthOf(const CDtk3d_Curve& curve) { return curve.GetLength(kCoarseTolerance); }

// How far a pcurve may stray: less for a short curve, more for a huge one.
double ToleranceFor(const CDtk3d_Curve& curve, double usual) {
  constexpr double kPartOfLength = 0.1, kHugeLength = 10'000, kForHuge = 1;
  const double length = LengthOf(curve);
  return length > kHugeLength ? kForHuge : std::min(usual, kPartOfLength * length);
}

bool LacksSenses(const Dtk_Loop& loop) {
  return loop.GetInfo() && loop.GetInfo()->FindAttribute("__OldParasolidMissingSens");
}

}  // namespace

LoopToWire::Next LoopToWire::Reconcile(Use& use) {
  const CDtk3d_Curve* curve = use.Curve();
  if (!use.pcurve) return curve ? MakePCurve(use) : GiveUpGeometry(use);
  if (!curve) return Next::kCompleteGeometry;
  const bool isChecked = Has(kTrustPCurves | kRespaceKnots);
  if (!Has(kKeepLoopGeometry) && (isChecked || m_verifiesSense || LacksSenses(*m_loop.source)))
    TurnAlongCurve(use);
  if (!isChecked && IsRefutedByNeighbour(use)) return RenewPCurve(use);
  if (!isChecked && !(use.projected && Has(kSplitAtOuterLoops))) return Next::kCompleteGeometry;
  return CheckDeviation(use);
}

// The given pcurve leads far away from the edge's curve, but that of another face along it.
bool LoopToWire::IsRefutedByNeighbour(const Use& use) const {
  constexpr double kFarAway = 1, kAtCurve = 0.01;
  if (use.projected || !use.sourceEdge || Has(kKeepLoopGeometry | kUVCurveMode)) return false;
  const CDtk3d_Curve& curve = *use.Curve();
  const auto middleOf = [](const auto& any) { return any.PointAt((any.Start() + any.End()) / 2); };
  const double limit = std::max(kFarAway, use.sourceEdge->GetTolerance().value);
  if (Distance(Surface().PointAt(middleOf(*use.pcurve)), middleOf(curve)) <= limit) return false;
  if (Deviation(*use.pcurve, curve) <= limit) return false;
  for (size_t i = 0; i < use.sourceEdge->GetNumCoedges(); ++i) {
    const Dtk_CoedgePtr other = use.sourceEdge->GetCoedge(i).value;
    const auto point =
        other && other != use.source ? Dtk_TopologyTools::MiddleInFace(*other) : std::nullopt;
    if (point &&
        Distance(curve.ProjectPoint(*point, std::nullopt, kTolerance).P, *point) <= kAtCurve)
      return true;
  }
  return false;
}

double LoopToWire::UsualMiss(const Use& use) const {
  const CDtk2d_Box box = use.pcurve->ComputeBoundingBox();
  bool leaves = false;
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = Surface().Range(along);
    const double margin = SeamTolerance(along) / 2;
    leaves |= LeavesRange(box, along, {range.min - margin, range.max + margin}, 0);
  }
  return leaves && use.projected && IsPreciseSurface() ? kPreciseMiss : kLargestMiss;
}

// An open pcurve is only turned when it then fits.
void LoopToWire::TurnAlongCurve(Use& use) const {
  const CDtk3d_Curve& curve = *use.Curve();
  if (!RunsAgainst(*use.pcurve, CourseOf(curve), kTolerance)) return;
  use.pcurve->Reverse();
  if (curve.IsClosed()) return;
  constexpr double kPartOfLength = 0.1;
  const double tolerance = std::min(UsualMiss(use), kPartOfLength * LengthOf(curve));
  if (Deviation(*use.pcurve, curve) > tolerance) use.pcurve->Reverse();
}

LoopToWire::Next LoopToWire::CheckDeviation(Use& use) {
  const double tolerance = ToleranceFor(*use.Curve(), UsualMiss(use));
  double deviation = Deviation(*use.pcurve, *use.Curve());
  if (deviation > tolerance) {
    if (use.projected && IsFarOff(use, deviation)) {
      Face().Set(FaceFlag::kToRework);
      ++m_loop.lostCoedges;
      return Next::kDone;
    }
    if (FitsOtherOffset(deviation, tolerance))
      deviation = TryOtherOffset(use, tolerance, deviation);
    else if (use.projected && Has(kUVCurveMode))
      deviation = TryOtherTube(use, tolerance, deviation);
  }
  if (deviation <= tolerance) return AcceptPCurve(use);
  return use.projected ? RejectProjectedPCurve(use, tolerance, deviation) : RejectGivenPCurve(use);
}

// On planes and cylinders the projection can't miss a curve that lies on them.
bool LoopToWire::IsFarOff(const Use& use, double deviation) const {
  constexpr double kPartOfLength = 0.25, kFarFromPlane = 100, kRadii = 2.5;
  if (deviation >= kUnbounded) return false;
  const double beside = deviation - std::abs(2 * Surface().OffsetDistance());
  if (Surface().Kind() == CDtk3d_Kind::kPlan)
    return beside > std::max(kPartOfLength * LengthOf(*use.Curve()), kFarFromPlane);
  const auto* cylinder = Surface().As<CDtk3d_Cylinder>();
  return cylinder && beside > kRadii * cylinder->Radius();
}

// The surface may have been moved to the wrong side

bool LoopToWire::FitsOtherOffset(double deviation, double tolerance) const {
  constexpr double kNoOffset = 1e-6;
  const double offset = std::abs(Surface().OffsetDistance());
  return offset > kNoOffset && std::abs(deviation - 2 * offset) < tolerance;
}

double LoopToWire::TryOtherOffset(const Use& use, double tolerance, double deviation) {
  const double offset = Surface().OffsetDistance();
  const ProjectionSurface target = m_loop.conversion.Projection();
  Face().EditSurface()->SetOffset(-offset);
  const double other = Deviation(*use.pcurve, *use.Curve());
  if (other >= tolerance) {
    Face().EditSurface()->SetOffset(offset);
    return deviation;
  }
  if (const auto* old = dtk_Cast<Dtk_OffsetSurface>(target.surface.get())) {
    const Dtk_SurfacePtr turned =
        Dtk_OffsetSurface::Create(old->GetBaseSurface(), -old->GetDistance());
    if (old->HasDomain()) turned->TrimByDomain(old->GetDomain());
    m_loop.conversion.keptProjection = {turned, target.mapping};
  }
  return other;
}

double LoopToWire::TryOtherTube(Use& use, double tolerance, double deviation) {
  const auto* torus = Surface().As<CDtk3d_Torus>();
  if (!torus || torus->MinorRadius() >= torus->MajorRadius()) return deviation;
  const auto turned = std::make_shared<CDtk3d_Torus>(
      CDtk3d_Torus::Periodic(-torus->MinorRadius(), torus->MajorRadius(), *torus->GetPosition()));
  turned->SetOffset(torus->OffsetDistance());
  turned->SetParamTransform(torus->GetParamTransform());
  for (const Along along : kBothDirections)
    turned->SetRange(along, torus->Range(along).min, torus->Range(along).max);

  const std::shared_ptr<CDtk3d_Surf> old = Face().SharedSurface();
  Face().SetSurface(turned);
  const PCurve pcurve = ProjectExactly(*use.Curve());
  const double other = pcurve ? Deviation(*pcurve, *use.Curve()) : kUnbounded;
  if (other > tolerance) {
    Face().SetSurface(old);
    return deviation;
  }
  use.SetPCurve(pcurve);
  const auto clone = turned->Clone();
  const Dtk_SurfacePtr image =
      CDtk_SurfToDtkSurface(*clone, m_loop.conversion.options | kRenewCurves);
  if (image) m_loop.conversion.keptProjection = {image, clone->GetParamTransform()};
  return other;
}

// Judgement

LoopToWire::Next LoopToWire::AcceptPCurve(Use& use) {
  if (Has(kKeepLoopGeometry)) {
    if (RunsAgainst(*use.pcurve, CourseOf(*use.Curve()), kTolerance)) TurnCoedge(use);
  } else if (auto* nurbs = use.pcurve->As<CDtk2d_CNurbs>();
             nurbs && Has(kRespaceKnots) && nurbs->HasBadKnots()) {
    return RenewPCurve(use);
  }
  use.edge->Clear(EdgeFlag::kAwaitsCurve);
  return Next::kCompleteGeometry;
}

// The first face to use an edge may doubt its curve; the others follow those before them.
LoopToWire::Next LoopToWire::RejectGivenPCurve(Use& use) {
  if (!Has(kKeepLoopGeometry) && Has(kRespaceKnots)) return RenewPCurve(use);
  const CDtkTopo_CoEdge* other = use.edge->GetCoEdge();
  if (!other) {
    SetCurve(*use.edge, nullptr);
    use.edge->SetStartVertex(nullptr);
    use.edge->SetEndVertex(nullptr);
    return Next::kCompleteGeometry;
  }
  if (other->PCurve() && other->Surface() && RunsAgainst(*use.pcurve, CourseOf(*other), kTolerance))
    TurnCoedge(use);
  return Next::kCompleteGeometry;
}

LoopToWire::Next LoopToWire::RejectProjectedPCurve(Use& use, double tolerance, double deviation) {
  constexpr double kHardlyWorse = 1.2, kTrustedPart = 0.5, kFarOff = 10;
  const CDtk3d_Curve& curve = *use.Curve();
  bool isTaken = false;
  if (PCurve exact = ProjectExactly(curve)) {
    const double other = Deviation(*exact, curve);
    if (other < (Has(kSplitAtOuterLoops) ? kHardlyWorse : kClearlyBetter) * deviation) {
      use.SetPCurve(std::move(exact));
      isTaken = other <= tolerance;
    } else if (deviation > kFarOff * tolerance && IsFarOutsideNet(*use.pcurve)) {
      ++m_loop.lostCoedges;
      return Next::kDone;
    } else {
      isTaken = true;
    }
  } else if (LengthOf(curve) >= kTrustedPart * deviation) {
    isTaken = true;
  } else {
    Face().Set(FaceFlag::kToRework);
    return Next::kDone;
  }
  if (!isTaken && !Has(kKeepLoopGeometry) && Has(kRespaceKnots)) return RenewPCurve(use);
  return Next::kCompleteGeometry;
}

bool LoopToWire::IsFarOutsideNet(const CDtk2d_Curve& pcurve) const {
  const auto* nurbs = Surface().As<CDtk3d_SNurbs>();
  if (!nurbs) return false;
  const CDtk2d_Box box = pcurve.ComputeBoundingBox();
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = nurbs->Range(along);
    const bool isOneSpan =
        nurbs->Order(along) == 2 || nurbs->Order(along) == nurbs->PoleCount(along);
    if (LeavesRange(box, along, {range.min, range.max}, isOneSpan ? 10 : 1)) return true;
  }
  return false;
}

// A new pcurve

LoopToWire::Next LoopToWire::RenewPCurve(Use& use) {
  if (use.given == use.pcurve) use.given = nullptr;
  use.pcurve = nullptr;
  return MakePCurve(use);
}

LoopToWire::Next LoopToWire::GiveUpGeometry(const Use& use) {
  if (!use.sourceEdge || !IsAtPole(*use.sourceEdge, Surface())) Face().Set(FaceFlag::kInvalidTrim);
  use.edge->Set(EdgeFlag::kAwaitsCurve);
  return Next::kDone;
}

LoopToWire::Next LoopToWire::MakePCurve(Use& use) {
  const CDtk3d_Curve& curve = *use.Curve();
  PCurve pcurve = BestImage(use);
  if (pcurve && m_loop.CountSourceCoedges() > 1 && pcurve->IsClosed()) {
    AddOwnWire(use, pcurve);
    return Next::kDone;
  }
  m_loop.pcurveComputed = true;
  if (pcurve && use.given && Surface().HasSeam())
    MoveNearGiven(*use.given, *pcurve);
  else if (!pcurve && MayProject(use))
    pcurve = Project(curve);
  if (!pcurve) return GiveUpPCurve(use);
  if (Has(kRespaceKnots) && IsFarOutsideMargins(*pcurve)) {
    pcurve = use.projected ? nullptr : Project(curve);
    if (!pcurve) {
      Face().Set(FaceFlag::kToRework);
      return Next::kDone;
    }
  }
  use.pcurve = std::move(pcurve);
  return Next::kAddToWire;
}

bool LoopToWire::MayProject(const Use& use) const {
  return !use.projected && LengthOf(*use.Curve()) > kShortestProjected &&
         !(m_loop.IsOnSphere() && use.given);
}

// When the image strays, what the model had may be better.
LoopToWire::PCurve LoopToWire::BestImage(Use& use) {
  constexpr int kSamples = 10;
  const CDtk3d_Curve& curve = *use.Curve();
  PCurve image = ProjectExactly(curve);
  if (!image || !MayProject(use)) return image;
  const double deviation = Deviation(*image, curve, kSamples);
  if (deviation <= ToleranceFor(curve, kPreciseMiss)) return image;
  use.projected = !use.given;
  const PCurve other = use.given ? use.given : Project(curve);
  return other && Deviation(*other, curve, kSamples) < kClearlyBetter * deviation ? other : image;
}

LoopToWire::Next LoopToWire::GiveUpPCurve(Use& use) {
  constexpr int kFewCoedges = 3;
  constexpr double kNoLength = 0.001;
  const double length = LengthOf(*use.Curve());
  const int count = m_loop.CountSourceCoedges();
  if (m_loop.IsOnSphere() && Has(kRepairMode)) {
    Face().Set(FaceFlag::kToRework);
    m_loop.lostCoedges += length > kRealLength || count <= kFewCoedges;
    return Next::kDone;
  }
  if (use.given) {
    use.pcurve = use.given;
    return Next::kAddToWire;
  }
  Face().Set(FaceFlag::kToRework);
  if (length > kRealLength || (count < kFewCoedges && length > kNoLength)) {
    Face().Set(FaceFlag::kInvalidLoops);
    ++m_loop.lostCoedges;
  }
  return Next::kDone;
}

// A closed curve among others is a loop by itself.
void LoopToWire::AddOwnWire(const Use& use, const PCurve& pcurve) {
  CDtkTopo_Wire& wire =
      Face().AddWire(std::make_unique<CDtkTopo_Wire>(Solid().Model(), m_loop.wire->flags));
  wire.AddCoEdge(MakeCoEdge(use, use.edge, pcurve));
}

// An image of a seam may lie on its other side.
void LoopToWire::MoveNearGiven(const CDtk2d_Curve& given, CDtk2d_Curve& pcurve) const {
  constexpr double kNarrow = 0.01, kHalf = 0.5;
  const auto middleOf = [](const CDtk2d_Curve& curve) {
    return curve.PointAt((curve.Start() + curve.End()) / 2);
  };
  const CDtk2d_Box box = pcurve.ComputeBoundingBox();
  const Dtk_2ddir size(box.min, box.max), gap(middleOf(pcurve), middleOf(given));
  Dtk_2ddir shift;
  for (const Along along : kBothDirections) {
    if (!Surface().Range(along).HasSeam()) continue;
    const double period = Surface().GetPeriod(along).length, distance = Coordinate(gap, along);
    if (Coordinate(size, along) < kNarrow * period && std::abs(distance) > kHalf * period)
      Coordinate(shift, along) = std::copysign(period, distance);
  }
  pcurve.Translate(shift);
}

bool LoopToWire::IsFarOutsideMargins(const CDtk2d_Curve& pcurve) const {
  constexpr double kStraightMargin = 1000, kMargin = 10;
  const CDtk3d_Surf& surface = Surface();
  if (surface.Kind() != CDtk3d_Kind::kSNurbs) return false;
  const CDtk2d_Box box = pcurve.ComputeBoundingBox();
  for (const Along along : kBothDirections) {
    const CDtk3d_ParamRange& range = surface.Range(along);
    if (range.HasSeam() || surface.Range(Across(along)).HasPointBoundary()) continue;
    const double margin = surface.Order(along) == 2 ? kStraightMargin : kMargin;
    if (LeavesRange(box, along, {range.min, range.max}, margin)) return true;
  }
  return false;
}
