// Any two curves in a plane: candidates from their samples, each of them solved for.
#include <algorithm>

#include "cdtk/intersect/CurveSearch.h"
#include "cdtk/intersect/plane/EvenPlane.h"
#include "cdtk/intersect/plane/Routines.h"

namespace cdtk::in_plane {
namespace {

// Within it all chords of a tiny curve would meet everything, and always at their ends.
double SearchTolerance(const CurvePair& pair) {
  constexpr double kShareOfSize = 0.01;
  double tolerance = kCoarseTolerance;
  for (const CDtk2d_Curve* curve : {&pair.curve1, &pair.curve2}) {
    if (curve->IsBounded())
      tolerance = std::min(tolerance, kShareOfSize * curve->ComputeBoundingBox().Diagonal());
  }
  return std::min(std::max(tolerance, pair.tolerance), kCoarseTolerance);
}

Outcome SearchAndRefine(const CurvePair& pair) {
  CurvePair coarse = pair;
  coarse.tolerance = SearchTolerance(pair);
  Outcome candidates = SearchBySampling(coarse);
  if (candidates.hits.empty()) return candidates;
  SortAndThin(candidates.hits, &Hit::t1);
  return pair.RefineResults(candidates.hits);
}

// Scaling changes the parameters of lines and of Hermite curves.
double ParamBeforeScaling(const CDtk2d_Curve& curve, const Hit& hit) {
  if (hit.flags & kStart1) return curve.Start();
  if (hit.flags & kEnd1) return curve.End();
  const bool changes = curve.Kind() == CDtk2d_Kind::kLine || curve.Kind() == CDtk2d_Kind::kHermite;
  return changes ? curve.ParamOfPoint(hit.point) : hit.t1;
}

Outcome SearchInEvenPlane(const CurvePair& pair, const EvenPlane& even) {
  const auto scaled1 = even.Scaled(pair.curve1), scaled2 = even.Scaled(pair.curve2);
  Outcome outcome =
      SearchAndRefine({*scaled1, *scaled2, pair.tolerance, pair.surface, even.toSurface});
  for (Hit& hit : outcome.closest) {
    hit.point = Stretched(hit.point, even.toSurface);
    if (hit.flags & kClosest1) hit.t1 = ParamBeforeScaling(pair.curve1, hit);
    if (hit.flags & kClosest2) hit.t2 = ParamBeforeScaling(pair.curve2, hit.Swapped());
  }
  for (Hit& hit : outcome.hits) {
    hit.point = Stretched(hit.point, even.toSurface);
    hit.t1 = ParamBeforeScaling(pair.curve1, hit);
    hit.t2 = ParamBeforeScaling(pair.curve2, hit.Swapped());
  }
  // The scaled plane hides gaps, and between its nodes a scaled curve of nodes is another one.
  return outcome.hits.empty() ? outcome : pair.RefineResults(outcome.hits);
}

// Where curves touch, solutions stop on either side of the place, on a large surface well apart.
// Between them the curves are no farther from each other than there.
bool AreOneTouch(const CurvePair& pair, const Hit& a, const Hit& b) {
  constexpr double kWidest = 1e-4;  // of the range; along an overlap hits are farther apart
  constexpr uint32_t kInside = kInside1 | kInside2;
  const auto gapAt = [&](double share) {
    return pair.Distance(pair.curve1.PointAt(std::lerp(a.t1, b.t1, share)),
                         pair.curve2.PointAt(std::lerp(a.t2, b.t2, share)));
  };
  return (a.flags & b.flags & kInside) == kInside &&
         std::abs(b.t1 - a.t1) < kWidest * pair.curve1.Range().Length() &&
         std::abs(b.t2 - a.t2) < kWidest * pair.curve2.Range().Length() &&
         gapAt(kUnevenPart) <= std::max(gapAt(0), gapAt(1));
}

// Of two hits at one place, the later one stays when it lies inside the first curve. A touch is
// measured from its first hit, or the dense hits of a long overlap would all be one.
Hits WithoutDuplicates(const CurvePair& pair, Hits hits) {
  constexpr double kNearInPlane = 0.1, kOnePoint = 0.001;
  std::ranges::stable_sort(hits, {}, &Hit::t1);
  Hits kept;
  const Hit* first = nullptr;  // at the place of the last one kept
  for (const Hit& hit : hits) {
    if (kept.empty() || Distance(kept.back().point, hit.point) > kNearInPlane ||
        (pair.Distance(kept.back().point, hit.point) > kOnePoint &&
         !AreOneTouch(pair, *first, hit))) {
      kept.push_back(hit);
      first = &hit;
    } else if (hit.flags & kInside1) {
      kept.back() = hit;
    }
  }
  return kept;
}

}  // namespace

Outcome IntersectGeneral(const CurvePair& pair) {
  if (!pair.curve1.IsBounded() && !pair.curve2.IsBounded()) return {Status::kRefused};
  const auto scales = [](const CDtk2d_Curve& curve) {
    return (IsFreeForm(curve) || curve.Kind() == CDtk2d_Kind::kLine) && !curve.HasOffset();
  };
  const bool mayScale = pair.surface && scales(pair.curve1) && scales(pair.curve2);
  const auto even = mayScale ? EvenPlane::Of(*pair.surface) : std::nullopt;
  Outcome outcome = even ? SearchInEvenPlane(pair, *even) : SearchAndRefine(pair);
  outcome.hits = WithoutDuplicates(pair, std::move(outcome.hits));
  return outcome;
}

}  // namespace cdtk::in_plane
