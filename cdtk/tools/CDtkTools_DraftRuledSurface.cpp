/*
 * Builds a ruled wall between two rails: one through samples of the profile, the other through the
 * same samples pushed out along a side direction. The ends' tangents and sides are settled first,
 * and a smoothly closed profile gets one mean of each before any point is pushed. The lean at the
 * two ends is then measured against the draft and blended over the samples between. Both rails
 * carry the same parameters, so that points of one ruling stay paired, and a step that fails makes
 * the whole result null.
 */
#include "cdtk/tools/CDtkTools_DraftRuledSurface.h"

#include <algorithm>
#include <numeric>

#include "cdtk/nurbs/fit/ThroughPoints.h"

using namespace cdtk;

namespace {

constexpr double kSameAngle = 1e-8;

// Fewer than two points come back as an empty set, which the caller turns into null. A curved
// profile with only two or three samples is sampled again at six even parameters, since so few
// would flatten it; a line keeps its two.
CDtk3d_Samples SamplesOf(const CDtk3d_Curve& profile, double tolerance) {
  constexpr size_t kFewestOnCurve = 4;
  constexpr int kEvenSteps = 5;
  const Dtk_Range range = profile.Range();
  CDtk3d_Samples samples = profile.Discretize(range.start, range.end, tolerance);
  if (samples.points.size() < 2) return {};
  if (profile.Kind() != CDtk3d_Kind::kLine && samples.points.size() < kFewestOnCurve) {
    samples = {};
    for (int i = 0; i <= kEvenSteps; ++i) {
      samples.params.push_back(std::lerp(range.start, range.end, 1.0 * i / kEvenSteps));
      samples.points.push_back(profile.PointAt(samples.params.back()));
    }
  }
  return samples;
}

// Parameters that are spaced like the roots of the chords, over the profile's range.
std::vector<double> SpacedParams(const CDtk3d_Samples& samples) {
  auto spaced = CDtkTools_ParametrizePoints(samples.points, false);
  if (!spaced) return samples.params;
  MapKnots(*spaced, samples.params.front(), samples.params.back());
  return std::move(*spaced);
}

// A derivative shorter than kTolerance gives no usable direction, so the chord beside that end
// stands in.
Dtk_dir TangentOr(const CDtk3d_Curve& profile, double t, const Dtk_dir& chord) {
  Dtk_dir tangent = profile.DerivativeAt(t);
  return tangent.Normalize() < kTolerance ? chord.GetNormalized() : tangent;
}

// The part of a tangent that is square to the pull, of length 1.
std::optional<Dtk_dir> LevelPart(const Dtk_dir& tangent, const Dtk_dir& pull) {
  // The double cross product takes the pull's share out of the tangent: (0.6, 0, 0.8) with pull
  // (0, 0, 1) gives (0, -0.6, 0), then (0.6, 0, 0), and at length 1 (1, 0, 0). The sign of the
  // pull cancels out.
  const Dtk_dir sideways = tangent.CrossProduct(pull);
  if (sideways.Norm() < kTolerance) return std::nullopt;
  return pull.CrossProduct(sideways).GetNormalized();
}

// What turns the drafted pull into a side: about the level tangent, and then towards it.
struct Lean {
  double about = 0, towards = 0;
};

// Splits the turn from the drafted pull to the given side into two angles. RailPointsOf must apply
// them in the same order, because the second axis depends on the result of the first turn.
Lean LeanOf(const Dtk_dir& side, const Dtk_dir& drafted, const Dtk_dir& level) {
  const auto angle = [](const Dtk_Turn& turn) {
    // The remainder lies within half a turn either way, so 350 degrees becomes -10 and blending
    // takes the short way round.
    return std::remainder(AngleAroundAxis(turn, kSameAngle), kTwoPi);
  };
  Dtk_dir upright = side - side.DotProduct(level) * level;
  // A side along the level tangent leaves nothing upright, so the drafted pull serves as the start
  // of the second turn.
  if (upright.Normalize() < kTolerance) upright = drafted;
  return {angle({drafted, upright, level}), angle({upright, side, level.CrossProduct(upright)})};
}

// With length 10, a limit met at 4 ends the ruling at 4, while one at -4 lies behind the point and
// is passed over. So are a plane parallel to the direction and one that the point already lies on.
Dtk_pnt Pushed(const Dtk_pnt& point, const Dtk_dir& direction, const CDtkTools_Draft& draft) {
  double length = draft.length;
  for (const Dtk_Plane& limit : draft.limits) {
    const double slope = limit.normal.DotProduct(direction);
    if (std::abs(slope) <= kTolerance) continue;
    const double way = limit.normal.DotProduct(limit.point - point) / slope;
    if (std::abs(way) > kTolerance && way * draft.length > 0) length = std::min(length, way);
  }
  return point + length * direction;
}

// The two sets grow only together, so equal indices belong to one ruling.
struct RailPoints {
  CDtk3d_Samples base, top;

  void Add(double t, const Dtk_pnt& onBase, const Dtk_pnt& onTop) {
    base.params.push_back(t);
    top.params.push_back(t);
    base.points.push_back(onBase);
    top.points.push_back(onTop);
  }
};

// Both end tangents must be set. The first and last points use the given sides directly, and only
// those between are computed from the blend.
std::optional<RailPoints> RailPointsOf(const CDtk3d_Curve& profile, const CDtk3d_Samples& samples,
                                       const CDtk_EndTangents<Dtk_dir>& tangents,
                                       const CDtkTools_Draft& draft) {
  const auto firstLevel = LevelPart(*tangents.start, draft.pull);
  const auto lastLevel = LevelPart(*tangents.end, draft.pull);
  if (!firstLevel || !lastLevel) return std::nullopt;
  // When the start side points against the drafted pull, the whole wall is built on the reversed
  // pull. Otherwise the lean at the start would be a turn of more than 90 degrees.
  const bool isFlipped =
      draft.startSide.DotProduct(draft.pull.Rotate(*firstLevel, draft.angle)) < 0;
  const Dtk_dir pull = isFlipped ? -draft.pull : draft.pull;
  const Lean first = LeanOf(draft.startSide, pull.Rotate(*firstLevel, draft.angle), *firstLevel);
  const Lean last = LeanOf(draft.endSide, pull.Rotate(*lastLevel, draft.angle), *lastLevel);

  const auto& [points, params] = samples;
  const std::vector<double> spaced = SpacedParams(samples);
  RailPoints rails;
  rails.Add(params.front(), points.front(), Pushed(points.front(), draft.startSide, draft));
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    const auto level = LevelPart(profile.DerivativeAt(params[i]).GetNormalized(), draft.pull);
    // Where the profile runs along the pull there is no level direction to turn about, so the
    // sample is left out and the rails bridge the gap.
    if (!level) continue;
    // The share runs from 0 at the start to 1 at the end. With leans of 0.1 and 0.3 about the
    // tangent, a sample at 0.5 adds 0.2 to the draft angle.
    const double share = (spaced[i] - spaced.front()) / (spaced.back() - spaced.front());
    const Dtk_dir upright =
        pull.Rotate(*level, draft.angle + std::lerp(first.about, last.about, share));
    const Dtk_dir side =
        upright.Rotate(level->CrossProduct(upright), std::lerp(first.towards, last.towards, share));
    const Dtk_pnt top = Pushed(points[i], side, draft);
    // A top that coincides with the one before it, as limits can cause, is dropped with its base
    // point, so that the top rail doesn't have to stand still between two parameters.
    if (Distance(top, rails.top.points.back()) > kTolerance) rails.Add(spaced[i], points[i], top);
  }
  rails.Add(params.back(), points.back(), Pushed(points.back(), draft.endSide, draft));
  return rails;
}

// Takes the samples by value because it may add to them. Two points go through with 2 in place of
// 3, and the tangents are then left out.
CDtk3d_CNurbs::Ptr RailThrough(CDtk3d_Samples samples, const CDtk_EndTangents<Dtk_dir>& tangents) {
  auto& [points, params] = samples;
  if (points.size() == 2) return CDtk_InterpolateAtParams(std::move(samples), 2);
  if (tangents.Any()) {  // each takes the place of a point
    // The later place is filled first, so that the insertion near the start can't shift it. Four
    // points become six, with one new midpoint next to each end.
    for (const size_t i : {points.size() - 1, size_t{1}}) {
      const auto at = static_cast<ptrdiff_t>(i);
      points.insert(points.begin() + at, points[i - 1] + (points[i] - points[i - 1]) / 2);
      params.insert(params.begin() + at, std::midpoint(params[i - 1], params[i]));
    }
  }
  return CDtk_InterpolateAtParams(std::move(samples), 3, tangents);
}

// Both ends get the same direction, so that the rail closes without a kink.
CDtk_EndTangents<Dtk_dir> SeamTangents(const Dtk_dir& first, const Dtk_dir& last) {
  const Dtk_dir mean = (first.GetNormalized() + last.GetNormalized()).GetNormalized();
  return {mean, mean};
}

}  // namespace

CDtk3d_SRuled::Ptr CDtkTools_MakeDraftRuledSurface(const CDtk3d_Curve& profile,
                                                   CDtkTools_Draft draft) {
  constexpr double kSmoothSeam = 0.05;
  const auto firstChord = [](const std::vector<Dtk_pnt>& p) { return p[1] - p[0]; };
  const auto lastChord = [](const std::vector<Dtk_pnt>& p) { return p.back() - p.end()[-2]; };
  const CDtk3d_Samples samples = SamplesOf(profile, draft.tolerance);
  if (samples.points.empty()) return nullptr;
  CDtk_EndTangents<Dtk_dir> tangents{
      TangentOr(profile, profile.Start(), firstChord(samples.points)),
      TangentOr(profile, profile.End(), lastChord(samples.points))};
  // The tangents have length 1, so 0.05 is the sine of about 2.9 degrees. A closed profile with a
  // sharper corner, unless it is periodic, is treated as open and keeps its two sides.
  const bool isRing =
      profile.IsClosed() &&
      (profile.IsPeriodic() || CrossNorm(*tangents.start, *tangents.end) < kSmoothSeam);
  // This has to come before RailPointsOf, which reads both. With one common side, the first and
  // last rulings of a ring fall together.
  if (isRing) {
    tangents = SeamTangents(*tangents.start, *tangents.end);
    draft.startSide = draft.endSide = (draft.startSide + draft.endSide).GetNormalized();
  }
  const std::optional<RailPoints> rails = RailPointsOf(profile, samples, tangents, draft);
  if (!rails) return nullptr;

  const auto base = RailThrough(rails->base, tangents);
  // The profile's tangents don't hold for the leaning top rail. A ring takes the mean of its own
  // end chords instead, and an open rail follows its points alone.
  const auto top = RailThrough(
      rails->top, isRing ? SeamTangents(firstChord(rails->top.points), lastChord(rails->top.points))
                         : CDtk_EndTangents<Dtk_dir>{});
  auto ruled = base && top ? CDtk3d_SRuled::Make(*base, *top) : nullptr;
  if (ruled) ruled->SetRange(kU, 0, 1);
  return ruled;
}
