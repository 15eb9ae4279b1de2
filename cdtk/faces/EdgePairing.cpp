#include "cdtk/faces/EdgePairing.h"

#include "cdtk/faces/FaceSense.h"

namespace {

// The coedge that runs with its edge first. None unless they lie on two faces, with their pcurves.
std::optional<std::array<CDtkTopo_CoEdge*, 2>> PairOn(const CDtkTopo_Edge& edge) {
  CDtkTopo_CoEdge* first = edge.GetCoEdge();
  if (!first || first->Partner().Face() == first->Face()) return std::nullopt;
  CDtkTopo_CoEdge* second = &first->Partner();
  if (!second->IsReversed()) std::swap(first, second);
  if (!first->Surface() || !second->Surface() || !first->PCurve() || !second->PCurve())
    return std::nullopt;
  return std::array{first, second};
}

// The faces around the edge: s1 and s2 share it now, s4 is the one that s1 may get instead.
bool ArePairedWrongly(const FaceSide& s1, const FaceSide& s2, const FaceSide& s3,
                      const FaceSide& s4, const Dtk_dir& tangent) {
  constexpr double kNoAngle = 1e-8, kParallel = 0.99;
  const auto angleToFirst = [&](const FaceSide& from) {
    return AngleAroundAxis({from.inwards, s1.inwards, tangent}, kNoAngle);
  };
  const auto alongFirst = [&](const FaceSide& side) { return side.inwards.DotProduct(s1.inwards); };
  const auto looksLikeFirst = [&](const FaceSide& side) {
    return side.normal.DotProduct(s1.normal) > 0;
  };
  const double fourth = alongFirst(s4);
  if (angleToFirst(s2) < angleToFirst(s4) &&
      (std::abs(fourth) < kParallel || (fourth < 0 && looksLikeFirst(s4))))
    return true;
  const auto isParallel = [&](const FaceSide& side) {
    return std::abs(alongFirst(side)) > kParallel;
  };
  return isParallel(s2) && isParallel(s3) && isParallel(s4) &&
         s2.normal.DotProduct(s1.normal) < 0 && looksLikeFirst(s4);
}

}  // namespace

void CDtk_RepairEdgePairing(CDtkTopo_Edge& edge, CDtkTopo_Edge& other) {
  const auto pair = PairOn(edge);
  auto otherPair = PairOn(other);
  if (!edge.Curve() || !pair || !otherPair) return;
  if (other.Curve() && !edge.Curve()->IsSameSense(*other.Curve()))
    std::swap((*otherPair)[0], (*otherPair)[1]);
  const CDtk3d_Curve& curve = *edge.Curve();
  const double t = curve.Range().Middle();
  const Dtk_pnt middle = curve.PointAt(t);
  const auto sideOf = [&](const CDtkTopo_CoEdge* coedge) {
    return GetSideAtPoint(*coedge, middle);
  };
  const auto [c1, c2] = *pair;
  const auto [c3, c4] = *otherPair;
  if (!ArePairedWrongly(sideOf(c1), sideOf(c2), sideOf(c3), sideOf(c4),
                        curve.DerivativeAt(t).GetNormalized()))
    return;
  c2->MoveToEdge(other);
  c4->MoveToEdge(edge);
}
