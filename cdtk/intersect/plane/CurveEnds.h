// Where a common point lies on each of its curves, and where two arcs of one carrier begin and
// cease to be one. For the closed forms of the intersector; distances are plain ones.
#pragma once

#include <optional>

#include "cdtk/intersect/plane/CurvePair.h"

namespace cdtk::in_plane {

// A place on one curve.
struct Spot {
  Dtk_2dpnt point;
  double t = 0;
  uint32_t place = kInside1;  // or kStart1 or kEnd1, whichever of the curves it is
};

// At the second curve's end when it lies there, else at the first's point.
Hit HitOf(const Spot& first, const Spot& second);
Hit HitAtFirst(const Spot& first, const Spot& second);

struct CurveEnds {
  CurveEnds(const CDtk2d_Curve& of, double reach);

  // The end within the tolerance of the point, else the point itself; none when t lies outside the
  // range. On a curve that lacks an end, every point lies inside.
  std::optional<Spot> Locate(const Dtk_2dpnt& point, double t) const;
  std::optional<Spot> Locate(const Dtk_2dpnt& point) const {
    return Locate(point, curve.ParamOfPoint(point));
  }
  bool IsClosed() const {
    return curve.IsBounded() && Distance(start.point, end.point) < tolerance;
  }
  bool IsVanishingArc() const { return IsClosed() && curve.Range().Length() < kPi; }

  const CDtk2d_Curve& curve;
  double tolerance;
  Spot start, end;
};

// Where an end of the first curve is an end of the second: at most one for each of the first's.
Hits SharedEnds(const CurveEnds& a, const CurveEnds& b);

// The ends of what two curves on one carrier have in common; ends that only meet have no kOverlap.
// Circles have all of them, and a single shared end counts as an overlap. The others have two at
// most.
Hits OverlapEnds(const CurveEnds& a, const CurveEnds& b);

// The curve moved by whole periods, so that its reference point comes next to the target.
template <class Curve>
Curve MovedNextTo(Curve curve, const Dtk_2dpnt& reference, const Dtk_2dpnt& target,
                  const Dtk_2ddir& periods) {
  curve.Move(reference, reference.FoldNearPoint(target, periods, 0.5));
  return curve;
}

}  // namespace cdtk::in_plane
