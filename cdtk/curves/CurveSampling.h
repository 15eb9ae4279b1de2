// Points along a curve, in space or in the plane, so close that it strays from no chord by more
// than a tolerance. The step grows where the curve is flat and shrinks where it bends, down to a
// smallest one: then a chord is taken as it comes, so the walk always ends.
#pragma once

#include <cstddef>
#include <functional>
#include <limits>
#include <optional>
#include <vector>

#include "cdtk/base/CurveValues.h"
#include "cdtk/base/Tolerances.h"

namespace cdtk {

// The usual smallest step on a curve in the plane, as a part of the range that is sampled.
inline constexpr double kSmallestStepPart = 0.005;

struct SamplingPlan {
  Dtk_Range range;
  double tolerance = 0;
  std::optional<Dtk_Range> curved{};  // outside of it the curve is straight: one chord at each end
  std::vector<double> knots{};  // rising; between them the curve may do what no step would show
  bool closed = false;          // then there are three points at least
  double firstStepPart = 0.1, smallestStepPart = kSmallestStepPart;  // of the range
  double evenness = 0;  // the least ratio of the two ways from a chord's ends to the curve's middle
  size_t refinedPoints = std::numeric_limits<size_t>::max();  // behind so many, no step shrinks
};

// None for a range without an end; the first point alone for one that doesn't rise.
template <class Pnt>
CDtk_Samples<Pnt> SampleCurve(const std::function<Pnt(double)>& pointAt, const SamplingPlan& plan);

// Parameter i of `steps` equal steps over the range. The last one is its end exactly.
inline double EvenParam(const Dtk_Range& range, int i, int steps) {
  return i == steps ? range.end : range.start + i * (range.Length() / steps);
}

template <class Curve>
CDtk_Samples<typename Curve::Point> EvenSamples(const Curve& curve, const Dtk_Range& range,
                                                int steps) {
  CDtk_Samples<typename Curve::Point> samples;
  for (int i = 0; i <= steps; ++i) {
    samples.params.push_back(EvenParam(range, i, steps));
    samples.points.push_back(curve.PointAt(samples.params.back()));
  }
  return samples;
}

template <class Pnt>
double PolylineLength(const std::vector<Pnt>& points) {
  double length = 0;
  for (size_t i = 1; i < points.size(); ++i) length += Distance(points[i - 1], points[i]);
  return length;
}

template <class Pnt>
Pnt Midpoint(const Pnt& a, const Pnt& b) {
  return a + 0.5 * (b - a);
}

inline std::vector<Dtk_pnt> InSpace(const std::vector<Dtk_2dpnt>& points) {
  std::vector<Dtk_pnt> images;
  for (const Dtk_2dpnt& point : points) images.push_back(InSpace(point));
  return images;
}
inline std::vector<Dtk_2dpnt> InPlane(const std::vector<Dtk_pnt>& points) {
  std::vector<Dtk_2dpnt> images;
  for (const Dtk_pnt& point : points) images.push_back(InPlane(point));
  return images;
}

}  // namespace cdtk
