// The polyline of any curve that can be evaluated.
#include <algorithm>
#include <cmath>
#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Polyline.h"

namespace {

constexpr size_t kMostRefined = 5000;  // samples; refining stops there

struct Sample {
  double parameter;
  Dtk_pnt point;
};

// Makes up to three attempts: refining by distance and direction, then by distance alone, then
// even samples. The second helps where the tangent doesn't settle along the chord however short
// the interval gets.
class Sampler {
 public:
  Sampler(const Dtk_Curve& curve, double tolerance) : m_curve(curve), m_tolerance(tolerance) {}

  std::vector<Sample> Samples(size_t initial) const {
    const std::vector<Sample> uniform = Uniform(initial);
    if (initial >= kMostRefined) return uniform;
    std::vector<Sample> samples =
        Refine(uniform, [this](const Sample& a, const Sample& middle, const Sample& b) {
          // The order matters: IsOnChord turns down chords that are too short, so FollowsChord
          // gets one with a direction.
          return IsOnChord(a, middle, b) && FollowsChord(a, middle, b);
        });
    // Refine stops at exactly this count, so a smaller one means that each interval passed the
    // test.
    if (samples.size() < kMostRefined) return samples;
    samples = Refine(uniform, [this](const Sample& a, const Sample& middle, const Sample& b) {
      return IsOnChord(a, middle, b);
    });
    return samples.size() < kMostRefined ? samples : Uniform(kMostRefined);
  }

 private:
  Sample At(double t) const { return {t, m_curve.EvaluatePoint(t).value}; }

  std::vector<Sample> Uniform(size_t count) const {
    // The range may fall when the curve is trimmed against its direction. From 4 to 2, three
    // samples lie at 4, 3 and 2. The count must be at least 2 for the division below.
    const double start = m_curve.GetParamMin();
    const double length = m_curve.GetParamMax() - start;
    std::vector<Sample> samples;
    samples.reserve(count);
    for (size_t i = 0; i < count; ++i)
      samples.push_back(
          At(start + length * (static_cast<double>(i) / static_cast<double>(count - 1))));
    return samples;
  }

  // Halves each interval that isn't fine, from the left to the right.
  template <class IsFine>
  std::vector<Sample> Refine(const std::vector<Sample>& samples, IsFine isFine) const {
    std::vector<Sample> done{samples.front()};
    // A stack without the first sample: of 0, 1, 2 it holds 2, 1, and the back is the end of the
    // current interval.
    std::vector<Sample> ahead(samples.rbegin(), samples.rend() - 1);  // the next one is the last
    while (!ahead.empty()) {
      if (done.size() + ahead.size() < kMostRefined) {
        const Sample middle = At((done.back().parameter + ahead.back().parameter) / 2);
        if (!isFine(done.back(), middle, ahead.back())) {
          // The middle becomes the next end while the left one stays, so the left half is tested
          // before the right.
          ahead.push_back(middle);
          continue;
        }
      }
      // At the limit the remaining samples come here untested, so the polyline still reaches the
      // end of the curve.
      done.push_back(ahead.back());
      ahead.pop_back();
    }
    return done;
  }

  // The middle alone would take an S for a straight line.
  bool IsOnChord(const Sample& a, const Sample& middle, const Sample& b) const {
    // Negative on a falling range, which still puts both points inside: from 8 to 0 they lie at 6
    // and 2.
    const double quarter = (b.parameter - a.parameter) / 4;
    const auto isNear = [&](const Sample& sample) {
      return dtk_IsMidpointOnChord(a.point, sample.point, b.point, m_tolerance);
    };
    return isNear(middle) && isNear(At(a.parameter + quarter)) && isNear(At(b.parameter - quarter));
  }

  // The curve runs less than 60 degrees away from the chord, in either direction.
  bool FollowsChord(const Sample& a, const Sample& middle, const Sample& b) const {
    Dtk_dir tangent = m_curve.EvaluateTangent(middle.parameter).value;
    tangent.TryNormalize();
    // 0.5 is the cosine of 60 degrees. The absolute value is needed because tangents point to
    // rising parameters, while the samples may fall.
    return std::abs(tangent.DotProduct((b.point - a.point).GetNormalized())) > 0.5;
  }

  const Dtk_Curve& m_curve;
  double m_tolerance;
};

}  // namespace

bool dtk_IsMidpointOnChord(const Dtk_pnt& a, const Dtk_pnt& m, const Dtk_pnt& b, double tolerance) {
  constexpr double kShortestChord = 1e-7;
  Dtk_dir chord = b - a;
  // Normalize answers the former length and comes first, so the cross product has the distance
  // from the line as its length: 0.5 for M = (1, 0.5, 0) between (0, 0, 0) and (4, 0, 0). Chords
  // that are too short fail, so a closed curve gets divided although its ends meet.
  return chord.Normalize() >= kShortestChord && chord.CrossProduct(m - a).Norm() <= tolerance;
}

Dtk_PolylinePtr Dtk_Curve::Discretize(int samples, double tolerance) const {
  if (!HasPolyline(samples, tolerance)) {
    Dtk_tab<Dtk_pnt> points;
    for (const Sample& sample :
         Sampler(*this, tolerance).Samples(static_cast<size_t>(std::max(samples, 3))))
      points.PushBack(sample.point);
    // Kept only after sampling, because asking for the range can settle a trim by points, which
    // releases the forms.
    KeepPolyline(Dtk_Polyline::Create(std::move(points)), tolerance);
  }
  return CopyKeptPolyline(samples, tolerance);
}
