// The sense of a loop: an outer one encloses a positive area, a hole a negative one.
#include "cdtk/loops/CoEdgePairs.h"
#include "cdtk/loops/Spikes.h"
#include "cdtk/surfaces/Winding.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "geom/bridge/faces/WireRepair.h"

using cdtk::Distance;
using cdtk::kCoarseTolerance;

namespace {

constexpr double kNoArea = 1e-6;

// The face's flags say how far the ends lie apart.
bool IsClosed(WireRepair& repair, double tolerance) {
  constexpr double kBroken = 0.1;
  const Dtk_2dpnt start = repair.Wire().GetFirstCoEdge()->GetStartPoint2d();
  const Dtk_2dpnt end = repair.Wire().GetLastCoEdge()->GetEndPoint2d();
  if (Distance(start, end) < tolerance) return true;
  repair.loop.Face().Set(FaceFlag::kInvalidLoops);
  if (repair.DistanceInSpace(start, end) > kBroken) repair.loop.Face().Set(FaceFlag::kBrokenLoop);
  return false;
}

bool IsOnlyLoop(const WalkedLoop& loop) { return loop.conversion.source->GetNumLoops() == 1; }

// Two meridians that lie on each other are one slit, and the sphere is whole.
bool ResolveSlitOnSphere(WireRepair& repair) {
  constexpr int kSlit = 2;
  const CDtk2d_Box box = repair.Wire().GetUVBox();
  if (repair.Wire().CountCoEdges() > kSlit || box.max.x - box.min.x > cdtk::kPi - kNoArea) {
    TakeBackWire(repair.loop);
    return false;
  }
  repair.Wire().GetLastCoEdge()->ToggleReversed();
  return true;
}

// Either the face looks the other way, or the loop was stored backwards. Where neighbours or seams
// leave that open, the face is marked. False when the wire was taken back.
bool ResolveNegativeArea(WireRepair& repair, double area) {
  const WalkedLoop& loop = repair.loop;
  CDtkTopo_Face& face = loop.Face();
  if (!IsOnlyLoop(loop)) {
    if (loop.Has(kRenewCurves)) face.Toggle(FaceFlag::kSameSense);
    return true;
  }
  if (loop.hasForeignEdge && repair.Surface().HasSeam()) {
    if (loop.Has(kRenewCurves))
      face.Toggle(FaceFlag::kSameSense);
    else if (loop.droppedDuplicates != 0 && HasTwoSeams(repair.Surface()))
      face.Set(FaceFlag::kSenseByArea);
    else
      face.Set(FaceFlag::kSenseDoubtful);
    return true;
  }
  const auto* sphere = repair.Surface().As<CDtk3d_Sphere>();
  if (sphere && sphere->Radius() > 1 && std::abs(area) < kNoArea)
    area *= sphere->Radius() * sphere->Radius();
  if (sphere && !loop.hasForeignEdge && std::abs(area) < kNoArea)
    return ResolveSlitOnSphere(repair);
  if (face.Has(FaceFlag::kLoopSenseNotGiven))
    repair.Wire().Reverse();
  else
    face.Toggle(FaceFlag::kSameSense);
  return true;
}

// A loop of which nobody knows whether it is outer.
bool RemoveFolds(WireRepair& repair) {
  constexpr double kShortestEdge = 1e-5, kTolerance = 0.001;
  if (repair.Wire().CountCoEdges() == 2) RemoveSpikes(repair.Wire(), kShortestEdge, kTolerance);
  if (!repair.Wire().CoEdges().IsEmpty()) return true;
  TakeBackWire(repair.loop);
  return false;
}

}  // namespace

bool OrientWire(WireRepair& repair) {
  constexpr double kClosed = 0.001;
  constexpr int kFewestForPairs = 3;
  const WalkedLoop& loop = repair.loop;
  bool keptNegativeArea = false;
  if (!repair.isSettled) {
    const Dtk_Mark outer = loop.source->IsOuter();
    if (outer == Dtk_Mark::kUnset) return RemoveFolds(repair);
    if (IsClosed(repair, kClosed)) {
      const double area = repair.Wire().GetSignedArea();
      if (area > 0 && outer == Dtk_Mark::kNo) repair.Wire().Reverse();
      if (area < 0 && outer == Dtk_Mark::kYes) {
        keptNegativeArea = !IsOnlyLoop(loop) && !loop.Has(kRenewCurves);
        if (!ResolveNegativeArea(repair, area)) return false;
      }
    }
    repair.isSettled = true;
  }
  if (repair.Wire().CountCoEdges() < kFewestForPairs) return true;
  repair.removedPairs =
      RemovePartnerPairs(repair.Wire()) > 0 || RemoveSeamPairs(repair.Wire(), kCoarseTolerance) > 0;
  if (repair.removedPairs && keptNegativeArea && loop.droppedDuplicates != 0 &&
      HasTwoSeams(repair.Surface()))
    loop.Face().Set(FaceFlag::kSenseByArea);
  return true;
}

void CheckWireSense(WireRepair& repair) {
  const WalkedLoop& loop = repair.loop;
  const Dtk_Mark outer = loop.source->IsOuter();
  const CDtk3d_Surf& surface = repair.Surface();
  if (repair.isSettled || repair.removedPairs || outer == Dtk_Mark::kUnset ||
      (loop.IsOnSphere() && loop.hasForeignEdge) || !IsClosed(repair, kCoarseTolerance))
    return;
  const double area = repair.Wire().GetSignedArea();
  const bool isWrong = outer == Dtk_Mark::kYes ? area < 0 : area > 0;
  if (!isWrong || !IsOnlyLoop(loop)) return;
  if (!loop.hasForeignEdge || (!loop.IsOnSphere() && !HasTwoSeams(surface)))
    loop.Face().Toggle(FaceFlag::kSameSense);
  else
    loop.Face().Set(FaceFlag::kSenseDoubtful);
}

void RemoveCusps(CDtkTopo_Wire& wire) {
  constexpr double kNoLength = 1e-6, kMeets = 0.001, kTinyPart = 0.01, kBackwards = -0.97;
  const CDtk3d_Surf& surface = *wire.Face()->Surface();
  const auto lengthOf = [](const CDtkTopo_CoEdge& coedge) {
    return coedge.PCurve() ? coedge.PCurve()->GetLength(kCoarseTolerance) : 0;
  };
  const auto isCusp = [&](const CDtkTopo_CoEdge& before, const CDtkTopo_CoEdge& after) {
    const auto [shorter, longer] = std::minmax({lengthOf(before), lengthOf(after)});
    const Dtk_2dpnt joint = before.GetEndPoint2d();
    return shorter > kNoLength && shorter < kTinyPart * longer &&
           Distance(joint, after.GetStartPoint2d()) < kMeets && surface.IsSingular(joint, kMeets) &&
           after.GetTangent2d(EdgeEnd::kStart).DotProduct(before.GetTangent2d(EdgeEnd::kEnd)) <
               kBackwards;
  };
  // From the joint between the last and the first coedge backwards.
  CDtkTopo_CoEdge* after = wire.GetFirstCoEdge();
  for (int joints = wire.CountCoEdges(); joints > 0 && wire.CountCoEdges() > 1; --joints) {
    CDtkTopo_CoEdge& before = wire.GetPreviousCoEdge(*after);
    if (!isCusp(before, *after)) {
      after = &before;
    } else if (lengthOf(*after) <= lengthOf(before)) {
      wire.RemoveCoEdge(*after);
      after = &before;
    } else {
      wire.RemoveCoEdge(before);
    }
  }
}
