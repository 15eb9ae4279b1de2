#include "cdtk/intersect/plane/CurveEnds.h"

namespace cdtk::in_plane {
namespace {

// Whether the curves leave a shared end to the same side.
bool RunOnTogether(const CurveEnds& a, const CurveEnds& b, const Hit& shared) {
  const bool sameSense = a.curve.TangentAt(shared.t1).DotProduct(b.curve.TangentAt(shared.t2)) > 0;
  const bool sameEnd = ((shared.flags & kStart1) != 0) == ((shared.flags & kStart2) != 0);
  return sameSense == sameEnd;
}

// The ends of `a` that aren't among `taken` and lie strictly inside `b`.
Hits EndsInside(const CurveEnds& a, const CurveEnds& b, uint32_t taken) {
  Hits hits;
  for (const Spot& end : {a.start, a.end}) {
    if (!a.curve.IsBounded() || (taken & end.place)) continue;
    const double t = b.curve.ParamOfPoint(end.point);
    if (!b.curve.IsBounded() || (b.curve.Start() < t && t < b.curve.End()))
      hits.push_back({end.point, end.t, t, end.place | kInside2 | kOverlap});
  }
  return hits;
}

}  // namespace

Hit HitAtFirst(const Spot& first, const Spot& second) {
  return {first.point, first.t, second.t, first.place | OnOtherCurve(second.place)};
}

Hit HitOf(const Spot& first, const Spot& second) {
  Hit hit = HitAtFirst(first, second);
  if (second.place != kInside1) hit.point = second.point;
  return hit;
}

CurveEnds::CurveEnds(const CDtk2d_Curve& of, double reach)
    : curve(of), tolerance(reach), start{{}, of.Start(), kStart1}, end{{}, of.End(), kEnd1} {
  if (!curve.IsBounded()) return;
  start.point = curve.StartPoint();
  end.point = curve.EndPoint();
}

std::optional<Spot> CurveEnds::Locate(const Dtk_2dpnt& point, double t) const {
  if (curve.IsBounded()) {
    if (Distance(point, start.point) < tolerance) return start;
    if (Distance(point, end.point) < tolerance) return end;
    if (!(start.t <= t && t <= end.t)) return std::nullopt;
  }
  return Spot{point, t};
}

Hits SharedEnds(const CurveEnds& a, const CurveEnds& b) {
  Hits hits;
  if (!a.curve.IsBounded() || !b.curve.IsBounded()) return hits;
  for (const Spot& own : {a.start, a.end}) {
    for (const Spot& other : {b.start, b.end}) {
      if (!(Distance(own.point, other.point) < a.tolerance)) continue;
      hits.push_back(HitAtFirst(own, other));
      break;
    }
  }
  return hits;
}

Hits OverlapEnds(const CurveEnds& a, const CurveEnds& b) {
  Hits hits = SharedEnds(a, b);
  const bool bothClosed = a.IsClosed() && b.IsClosed();
  uint32_t taken = 0;
  for (Hit& hit : hits) {
    taken |= hit.flags;
    if (hits.size() == 1 || bothClosed || RunOnTogether(a, b, hit)) hit.flags |= kOverlap;
  }
  // The two ends of a closed curve are one point, and the other curve's far end is still to come.
  const bool sharesSeamOnly = hits.size() == 2 && a.IsClosed() && !bothClosed;
  if (hits.size() == 2 && !sharesSeamOnly) return hits;

  for (const Hit& hit : EndsInside(a, b, taken)) hits.push_back(hit);
  for (const Hit& hit : EndsInside(b, a, OnOtherCurve(taken))) hits.push_back(hit.Swapped());
  if (a.curve.Kind() == CDtk2d_Kind::kCircle || sharesSeamOnly) return hits;
  if (hits.size() > 2) hits.resize(2);
  if (hits.size() == 1) hits[0].flags &= ~kOverlap;
  return hits;
}

}  // namespace cdtk::in_plane
