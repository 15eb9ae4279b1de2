/*
 * Builds the poles of single Bezier segments from polylines, and turns chains of such segments
 * into smoother B-splines. A segment comes from samples at even steps of length, out of which its
 * inner poles are computed. Smoothing first brings the three poles at each joint into line, then
 * derives the parameter lengths of the segments from the legs there, and only then removes the
 * poles that the lower knot multiplicity has no room for. Knots and poles must change together, or
 * their numbers no longer match.
 */
#include "cdtk/nurbs/fit/BezierChain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

constexpr double kNoLeg = 1e-13;  // the length of a leg between poles that are one
// Below degree 3 the joints at the two ends of a segment would move the same inner pole.
constexpr int kLowestSmoothDegree = 3;

// --- One segment ---

std::vector<Dtk_pnt> EvenSamples(size_t degree, std::span<const Dtk_pnt> points,
                                 std::span<const double> lengths) {
  std::vector<Dtk_pnt> samples{points.front()};
  size_t j = 1;
  for (size_t i = 1; i < degree; ++i) {
    // For lengths 0, 1, 4 and degree 4 the ways are 1, 2 and 3: the first meets point 1, the
    // second lies a third of the way from point 1 to point 2. Since the ways rise, j never has to
    // go back. A chord without length gives its starting point.
    const double way = std::lerp(lengths.front(), lengths.back(),
                                 static_cast<double>(i) / static_cast<double>(degree));
    while (j + 1 < points.size() && lengths[j] < way) ++j;
    const double chord = lengths[j] - lengths[j - 1];
    const double fraction = chord > 0 ? (way - lengths[j - 1]) / chord : 0;
    samples.push_back(points[j - 1] + fraction * (points[j] - points[j - 1]));
  }
  samples.push_back(points.back());
  return samples;
}

// The inner poles of the segment that is at the samples at even parameters, as factors of these.
constexpr double kCubicFactors[2][4] = {{-5. / 6, 3, -1.5, 1. / 3}, {1. / 3, -1.5, 3, -5. / 6}};
// Each row sums to 1, as it must for the result not to depend on the origin. With the cubic rows,
// samples at heights 0, 1, 1, 0 give inner poles at 1.5, and that segment passes through height 1
// at a third and two thirds.
constexpr double kQuarticFactors[3][5] = {{-13. / 12, 4, -3, 4. / 3, -0.25},
                                          {13. / 18, -32. / 9, 20. / 3, -32. / 9, 13. / 18},
                                          {-0.25, 4. / 3, -3, 4, -13. / 12}};

// Works with differences from the first sample, so factors[0] isn't read: it is implied by the sum
// of 1.
Dtk_pnt Combine(std::span<const Dtk_pnt> samples, std::span<const double> factors) {
  Dtk_pnt sum = samples[0];
  for (size_t i = 1; i < samples.size(); ++i) sum += factors[i] * (samples[i] - samples[0]);
  return sum;
}

Dtk_pnt InnerPole(std::span<const Dtk_pnt> samples, size_t i) {
  if (samples.size() == 4) return Combine(samples, kCubicFactors[i - 1]);
  if (samples.size() == 5) return Combine(samples, kQuarticFactors[i - 1]);
  // Doubles the distance of a sample from the middle of its neighbours: heights 0, 1, 0 give a
  // pole at 2. This is exact for degree 2 and a guess from degree 5 on.
  return Combine(samples.subspan(i - 1, 3), std::array{-0.5, 2.0, -0.5});  // pushed by its bulge
}

// --- The joints ---

// Segments meet with equal derivatives when their parameter lengths are as the legs at the joint.
// From 0 to 1; a joint without legs has equal lengths on its two sides.
std::vector<double> BreaksByLegs(std::span<const Dtk_pnt> poles, size_t degree) {
  // The first segment has length 1, and each joint scales the next one by its legs. Legs of 1 and
  // 2 give breaks 0, 1, 3, which become 0, 1/3, 1; both sides then have the same leg per parameter
  // length.
  std::vector<double> breaks{0, 1};
  double length = 1;
  for (size_t j = degree; j + 1 < poles.size(); j += degree) {
    const double before = (poles[j] - poles[j - 1]).Norm();
    const double after = (poles[j + 1] - poles[j]).Norm();
    if (std::min(before, after) > kNoLeg) length *= after / before;
    breaks.push_back(breaks.back() + length);
  }
  const double whole = breaks.back();
  for (double& value : breaks) value /= whole;
  return breaks;
}

// Aligns the joints and gives the chain its new knots. Answers the breaks.
std::vector<double> AlignAndSetKnots(CDtk_BezierChain& chain, int continuity) {
  // Has to come before the breaks, since it moves the neighbours of the joints and so changes the
  // legs. The blend of 0 leaves the joints in place.
  CDtk_AlignBezierJoints(chain.poles, chain.degree, 0);
  std::vector<double> breaks = BreaksByLegs(chain.poles, static_cast<size_t>(chain.degree));
  chain.knots = CDtk_MakeKnotsFromBreaks(chain.degree, continuity, breaks);
  return breaks;
}

// The pole that stands for the three at a joint: between what the two sides ask for.
Dtk_pnt CommonPole(std::span<const Dtk_pnt> poles, size_t joint, double before, double after) {
  const auto asked = [&](size_t outer, size_t inner, double length) {
    // Extends the leg next to the joint's own across both segments, as equal second derivatives
    // require. With lengths 1 and 2 the left leg is stretched by 3 and the right one by 1.5;
    // CommonPole takes the middle of the two ends.
    return poles[inner].ScaleAbout(poles[outer], length > 0 ? (before + after) / length : 2);
  };
  return asked(joint - 2, joint - 1, before).ScaleAbout(asked(joint + 2, joint + 1, after), 0.5);
}

}  // namespace

std::vector<Dtk_pnt> CDtk_BezierFromPolyline(int degree, std::span<const Dtk_pnt> points,
                                             std::span<const double> lengths) {
  if (degree < 1 || points.size() < 2 || lengths.size() != points.size()) return {};
  const std::vector<Dtk_pnt> samples = EvenSamples(static_cast<size_t>(degree), points, lengths);
  std::vector<Dtk_pnt> poles = samples;
  // Reads from `samples`, not from the poles already replaced, since each inner pole also depends
  // on its neighbours' samples.
  for (size_t i = 1; i + 1 < poles.size(); ++i) poles[i] = InnerPole(samples, i);
  return poles;
}

std::vector<double> CDtk_MakeKnotsFromBreaks(int degree, int continuity,
                                             std::span<const double> breaks) {
  std::vector<double> knots;
  for (size_t i = 0; i < breaks.size(); ++i) {
    const bool isEnd = i == 0 || i + 1 == breaks.size();
    // Degree 3 with continuity 1 and breaks 0, 0.5, 1 gives 4 + 2 + 4 knots, which suits 6 poles.
    // A continuity of the degree or more makes an inner break vanish.
    const int multiplicity = isEnd ? degree + 1 : std::max(degree - continuity, 0);
    knots.insert(knots.end(), static_cast<size_t>(multiplicity), breaks[i]);
  }
  return knots;
}

std::vector<double> CDtk_MakeBreakKnots(int degree, int continuity, int segments) {
  std::vector<double> breaks{0};
  // Dividing each time, instead of adding up steps, makes the last break exactly 1.
  for (int i = 1; i <= segments; ++i) breaks.push_back(static_cast<double>(i) / segments);
  return CDtk_MakeKnotsFromBreaks(degree, continuity, breaks);
}

CDtk_Joint CDtk_AlignJoint(const CDtk_Joint& joint, double blend) {
  const double before = (joint.before - joint.at).Norm();
  const double both = before + (joint.after - joint.at).Norm();
  // Splits the chord in the proportion of the two legs; legs without length use its middle to
  // avoid a division by zero. For (0,0), (1,1), (2,0) the kink is (0,1): blend 0 lifts both
  // neighbours by 1, blend 1 lowers the middle to (1,0).
  const Dtk_pnt onChord = joint.after.ScaleAbout(joint.before, both < kNoLeg ? 0.5 : before / both);
  const Dtk_dir kink = joint.at - onChord;
  return {joint.before + (1 - blend) * kink, joint.at - blend * kink,
          joint.after + (1 - blend) * kink};
}

void CDtk_AlignBezierJoints(std::span<Dtk_pnt> poles, int degree, double blend) {
  if (degree < kLowestSmoothDegree) return;
  const size_t step = static_cast<size_t>(degree);
  // Stops before the chain's last pole, which is an end and no joint.
  for (size_t j = step; j + 1 < poles.size(); j += step) {
    const CDtk_Joint aligned = CDtk_AlignJoint({poles[j - 1], poles[j], poles[j + 1]}, blend);
    poles[j - 1] = aligned.before;
    poles[j] = aligned.at;
    poles[j + 1] = aligned.after;
  }
}

bool CDtk_MakeBezierChainC1(CDtk_BezierChain& chain) {
  if (chain.degree < kLowestSmoothDegree) return false;
  AlignAndSetKnots(chain, 1);
  std::vector<Dtk_pnt> kept;
  for (size_t i = 0; i < chain.poles.size(); ++i) {
    const bool isEnd = i == 0 || i + 1 == chain.poles.size();
    // The aligned joint lies between its neighbours where the knots put it anyway, so it can go.
    // Two cubic segments shrink from 7 poles to 6.
    if (isEnd || i % static_cast<size_t>(chain.degree) != 0) kept.push_back(chain.poles[i]);
  }
  chain.poles = std::move(kept);
  return true;
}

bool CDtk_MakeBezierChainC2(CDtk_BezierChain& chain) {
  if (chain.degree < kLowestSmoothDegree) return false;
  const std::vector<double> breaks = AlignAndSetKnots(chain, 2);
  const size_t degree = static_cast<size_t>(chain.degree);
  const std::vector<Dtk_pnt>& poles = chain.poles;
  std::vector<Dtk_pnt> kept{poles[0], poles[1]};
  // One pole replaces the three around each joint, so a cubic chain of n segments ends up with n +
  // 3 poles. The loop reads the aligned chain and writes to `kept`, because neighbouring joints of
  // a cubic share the poles between them.
  for (size_t i = 2; i + 2 < poles.size(); ++i) {
    const size_t s = i / degree, place = i % degree;
    if (place == 0)
      kept.push_back(CommonPole(poles, i, breaks[s] - breaks[s - 1], breaks[s + 1] - breaks[s]));
    else if (place != 1 && place != degree - 1)
      kept.push_back(poles[i]);
  }
  kept.insert(kept.end(), poles.end() - 2, poles.end());
  chain.poles = std::move(kept);
  return true;
}
