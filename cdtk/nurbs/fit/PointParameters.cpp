// Parameters for points that a curve shall pass, and the knots that go with them.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CurveComparison.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/nurbs/fit/PoleInterpolation.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

namespace {

using namespace cdtk;
using Params = std::vector<double>;

constexpr size_t kMostProjectedPoints = 50;

bool AreApart(std::span<const Dtk_pnt> points, bool closed) {
  const auto areOne = [](const Dtk_pnt& a, const Dtk_pnt& b) {
    // Written so that a NaN or an unbounded distance counts as one place too. Equal neighbours
    // would otherwise get equal parameters.
    return !(Distance(a, b) >= kTolerance && Distance(a, b) < kUnbounded);
  };
  return points.size() >= 2 && std::ranges::adjacent_find(points, areOne) == points.end() &&
         !(closed && areOne(points.front(), points.back()));
}

int LoweredOrder(int order, size_t count) {
  return static_cast<int>(std::min<int64_t>(order, static_cast<int64_t>(count)));
}

// The feet of the poles on their curve, over [0, 1]. On an open curve each search starts a step
// behind the last foot, and nothing comes back when one fails or goes backwards.
template <class Nurbs>
std::optional<Params> FeetOfPoles(const Nurbs& curve, bool guessesFirst) {
  const bool periodic = curve.Shape().Form().periodic;
  const int last = curve.PoleCount() - 1;
  const double end = curve.End();
  Params params;
  if (!periodic) params.push_back(0);
  // An open curve has its ends fixed at 0 and 1 and seeks only the inner feet; a ring seeks a foot
  // for each pole.
  for (int i = periodic ? 0 : 1; i <= (periodic ? last : last - 1); ++i) {
    std::optional<double> start;
    // With five poles and the last foot at 0.3 the search starts at 0.55 of the end: one part in
    // four is added, and the sum stops at 1.
    if (!periodic && (i > 1 || guessesFirst))
      start = end * std::min(params.back() + 1.0 / last, 1.0);
    const auto foot = FootOn(curve, curve.GetPole(i), start);
    if (!foot.found || (!periodic && foot.t / end < params.back())) return std::nullopt;
    params.push_back(foot.t / end);
  }
  if (!periodic) params.push_back(1);
  return params;
}

std::optional<Params> FeetInSpace(const CDtk_WeightedPoints& given, int order, bool periodic) {
  if (order != 3 && order != 4) return std::nullopt;
  // The points serve as the poles of a helper curve, of which only the feet are kept.
  const auto curve = CDtk3d_CNurbs::Make({order, given.points, given.weights, {}, {periodic}});
  return curve ? FeetOfPoles(*curve, true) : std::nullopt;
}

CDtk_Collocation OnUniformKnots(Params params, int order, bool periodic) {
  const int count = static_cast<int>(params.size());
  return {order, periodic, CDtkTools_MakeUniformKnots(count, order, periodic), std::move(params),
          true};
}

// The mean of the order - 1 parameters before an index; those of a ring go on in both directions.
double MeanBefore(const Params& params, int index, int order) {
  const int count = static_cast<int>(params.size());
  double sum = 0;
  for (int i = index - order + 1; i < index; ++i) {
    // Order 4, index 1 and parameters 0, 0.2, 0.4, 0.6, 0.8 take entries 3 and 4 from one turn
    // back and entry 0 as it is: -0.4, -0.2 and 0, with the mean -0.2.
    const int turns = i < 0 ? -1 : i / count;
    sum += params[static_cast<size_t>(i - turns * count)] + turns;
  }
  return sum / (order - 1);
}

}  // namespace

std::optional<Params> CDtkTools_ParametrizePoints(std::span<const Dtk_pnt> points, bool closed) {
  if (!AreApart(points, closed)) return std::nullopt;
  Params params{0};
  for (size_t i = 1; i < points.size(); ++i) {
    const double chord = Distance(points[i - 1], points[i]);
    // An open list adds the roots of its chords, a ring the chords themselves: open chords of 1
    // and 4 give 0, 1/3 and 1. The closing chord of a ring counts in the whole, so its last
    // parameter stays below 1.
    params.push_back(params.back() + (closed ? chord : std::sqrt(chord)));
  }
  const double whole = params.back() + (closed ? Distance(points.back(), points.front()) : 0);
  for (double& t : params) t /= whole;
  return params;
}

CDtk_Collocation CDtk_AveragedKnots(Params params, int order, bool periodic) {
  const int count = static_cast<int>(params.size());
  std::vector<double> knots;
  // The knots are still empty here, which is how a caller can tell that the order did not suit the
  // points.
  if (order < 2 || order > count) return {order, periodic, knots, std::move(params)};
  if (!periodic) {
    // Six parameters at order 4 give four knots at the start, two means and four at the end, which
    // is count + order.
    knots.assign(static_cast<size_t>(order), params.front());
    for (int i = order; i < count; ++i) knots.push_back(MeanBefore(params, i, order));
    knots.insert(knots.end(), static_cast<size_t>(order), params.back());
    return {order, false, std::move(knots), std::move(params)};
  }
  // Subtracting the seam makes the knot at index order - 1 zero. Five even parameters from 0 to
  // 0.8 at order 4 have their seam at 0.2, and the parameters 0, 0.2 and 0.4 become 0.8, 0 and
  // 0.2.
  const double seam = MeanBefore(params, order - 1, order);
  for (int i = 0; i < count + order; ++i) knots.push_back(MeanBefore(params, i, order) - seam);
  // This knot lies one turn after the zero one, so it is 1 but for rounding.
  knots.back() = 1;
  for (double& t : params) t += t < seam ? 1 - seam : -seam;
  return {order, true, std::move(knots), std::move(params)};
}

std::optional<CDtk_Collocation> CDtkTools_InterpolationParameters(const CDtk_WeightedPoints& given,
                                                                  int order, bool periodic) {
  order = LoweredOrder(order, given.points.size());
  // Needed even when feet replace the result, since this is also the test that the points lie
  // apart.
  std::optional<Params> params = CDtkTools_ParametrizePoints(given.points, periodic);
  if (!params || order < 2) return std::nullopt;
  if (given.points.size() <= kMostProjectedPoints) {
    if (auto feet = FeetInSpace(given, order, periodic))
      return OnUniformKnots(std::move(*feet), order, periodic);
  }
  return CDtk_AveragedKnots(std::move(*params), order, periodic);
}

std::optional<CDtk_Collocation> CDtkTools_InterpolationParameters(const CDtk_WeightedPoints& given,
                                                                  int order, bool periodic,
                                                                  std::vector<double> knots) {
  order = LoweredOrder(order, given.points.size());
  std::optional<Params> params = CDtkTools_ParametrizePoints(given.points, periodic);
  if (!params || !AreSoundKnots(knots, order, periodic)) return std::nullopt;
  // Feet are tried for any number of points here. Both kinds of parameters run over [0, 1] and are
  // then stretched onto the given knots: 0.25 on a range from 2 to 6 becomes 3.
  if (auto feet = FeetInSpace(given, order, periodic)) params = std::move(feet);
  const KnotRange range = KnotRangeOf(knots, order, periodic);
  for (double& t : *params) t = Stretched(t, {0, 1}, range);
  return CDtk_Collocation{order, periodic, std::move(knots), std::move(*params)};
}

// --- In the plane ---

std::optional<Params> CDtk2d_CNurbs::ChordLengthParams(const Points& points, bool periodic) {
  const std::vector<Dtk_pnt> inSpace = InSpace(points);
  if (periodic) return CDtkTools_ParametrizePoints(inSpace, true);
  // CDtkTools_ParametrizePoints makes this test itself, so only the open way needs it here.
  if (!AreApart(inSpace, false)) return std::nullopt;
  return CDtkTools_ChordLengthParams(inSpace, true);
}

std::optional<CDtk_Collocation> CDtk2d_CNurbs::ComputeInterpolationParams(const Points& points,
                                                                          int order,
                                                                          bool periodic) {
  order = LoweredOrder(order, points.size());
  std::optional<Params> params = ChordLengthParams(points, periodic);
  if (!params || order < 2) return std::nullopt;
  if (points.size() <= kMostProjectedPoints) {
    // Unlike in space, the helper curve is tried at any order from 2 up, and the first foot is
    // sought without a starting guess.
    const Ptr curve = FromPoles(order, points, {}, periodic);
    if (auto feet = curve ? FeetOfPoles(*curve, false) : std::nullopt)
      return OnUniformKnots(std::move(*feet), order, periodic);
  }
  return CDtk_AveragedKnots(std::move(*params), order, periodic);
}
