#include "geom/solid/IntersectingLoops.h"

#include <set>

#include "cdtk/faces/LoopMeasures.h"
#include "cdtk/faces/LoopNesting.h"
#include "cdtk/faces/OuterLoops.h"
#include "cdtk/faces/PointInFace.h"
#include "cdtk/loops/ConvertedLoops.h"
#include "cdtk/loops/LoopCrossings.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "geom/solid/Purge.h"

namespace {

bool IsHole(const CDtkTopo_Wire& wire) { return wire.GetSignedArea() < 0; }

// Where its middle lies.
PointClass PlaceIn(const CDtkTopo_Face& face, const CDtkTopo_CoEdge& coedge) {
  constexpr double kOnBorder = 1e-4;
  const CDtk2d_Curve* pcurve = coedge.PCurve();
  if (!pcurve) return {PointPlace::kOnEdge};
  return ClassifyPoint(face, pcurve->PointAt(pcurve->Range().Middle()), kOnBorder);
}

// Whether a coedge that was found there has the face on the same side as the boundary.
bool RepeatsBoundary(const CDtkTopo_CoEdge& coedge, const PointClass& at) {
  if (at.place != PointPlace::kOnEdge || !at.coedge) return false;
  const FaceSide own = GetSideDirection(*coedge.Face(), coedge, coedge.PCurve()->Range().Middle());
  return own.inwards.DotProduct(at.side.inwards) > 0;
}

using Parts = std::set<const CDtkTopo_CoEdge*>;

// Those of the other loops that lie inside this one, and for an outer loop also those along it.
// Where holes run along each other, the first has the boundary.
Parts PartsInside(CDtkTopo_Wire& loop, const std::vector<CDtkTopo_Wire*>& loops) {
  Parts inside;
  CDtkTopo_Face& face = *loop.Face();
  const bool isHole = IsHole(loop);
  const auto alone = face.CloneWithoutWires();
  alone->AddWire(face.RemoveWire(loop));
  bool isLater = false;
  for (const CDtkTopo_Wire* other : loops) {
    if (other == &loop) {
      isLater = true;
      continue;
    }
    for (const CDtkTopo_CoEdge& coedge : other->CoEdges()) {
      const PointClass at = PlaceIn(*alone, coedge);
      const bool isRepeated = RepeatsBoundary(coedge, at);
      if (isHole ? at.place == PointPlace::kInside || (isRepeated && isLater)
                 : at.place != PointPlace::kOutside && !isRepeated)
        inside.insert(&coedge);
    }
  }
  face.AddWire(alone->RemoveWire(loop));
  return inside;
}

// Of loops that have been cut where they cross, only those parts bound the face that lie in no
// hole, and inside an outer loop. The others would lead astray what puts them together.
void RemovePartsThatBoundNothing(CDtkTopo_Face& face) {
  std::vector<CDtkTopo_Wire*> loops;
  for (CDtkTopo_Wire& wire : face.Wires()) {
    if (wire.Has(WireFlag::kCrossing) || !IsHole(wire)) loops.push_back(&wire);
  }
  Parts inHole, inOuterLoop;
  for (CDtkTopo_Wire* loop : loops)
    (IsHole(*loop) ? inHole : inOuterLoop).merge(PartsInside(*loop, loops));
  for (CDtkTopo_Wire* loop : loops) {
    if (!loop->Has(WireFlag::kCrossing)) continue;  // an island in a hole stays
    const bool isHole = IsHole(*loop);
    for (CDtkTopo_CoEdge* coedge : loop->Loop()) {
      if (inHole.contains(coedge) || (isHole && !inOuterLoop.contains(coedge)))
        loop->RemoveCoEdge(*coedge);
    }
  }
}

}  // namespace

int RepairIntersectingLoops(CDtkTopo_Solid& solid, const LoopChecks& checks, double tolerance) {
  constexpr double kRebuildTolerance = 0.01;
  int failures = 0;
  for (CDtkTopo_Face& face : solid.Faces()) {
    failures += checks.selfIntersections && !CheckWireSelfIntersections(face, tolerance);
    failures += checks.mutualIntersections && !CheckWireIntersections(face, tolerance);
  }
  if (failures == 0) return 0;

  RenumberAndPurge(solid, EdgeCurves::kFitToVertices);
  std::vector<CDtkTopo_Face*> severalFaces;
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (!face.Has(FaceFlag::kCrossingLoops)) continue;
    const bool crossedEachOther = face.CountWires(WireFlag::kCrossing) > 1;
    if (crossedEachOther && GetSignedArea(face) > 0) RemovePartsThatBoundNothing(face);
    RebuildLoops(face, LoopMode::kLeaveDomain, kRebuildTolerance);
    if (OrientWires(face) > 1) severalFaces.push_back(&face);
  }
  for (CDtkTopo_Face* face : severalFaces) SplitByOuterLoops(*face, LoopSenses::kTrust);
  return failures;
}
