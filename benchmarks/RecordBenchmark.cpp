// Two jobs on curve records whose time is to grow in step with their size.
#include <benchmark/benchmark.h>

#include <cmath>
#include <stdexcept>

#include "geom/records/curves/StraightCurve.h"
#include "geom/records/fits/ParametricFit.h"

namespace {

// A helix, each segment its Taylor polynomial.
records::parametric_curve QuinticSegments(int64_t count) {
  constexpr double kLength = 0.05;
  records::parametric_curve curve;
  for (int64_t i = 0; i < count; ++i) {
    records::parametric_segment& segment = curve.segments.emplace_back();
    // Each segment begins where the one before ended, so the curve has no gaps.
    segment.t_start = curve.t_end;
    segment.t_end = curve.t_end += kLength;
    for (int k = 0; k <= 5; ++k) {
      // The k-th derivative of the cosine at t is cos(t + k * pi / 2), and tgamma(k + 1) is k!. At
      // t = 0 this gives 1, 0, -1/2, 0, 1/24, 0. The powers count from the segment's start, not
      // from 0.
      segment.x.push_back(std::cos(segment.t_start + k * M_PI / 2) / std::tgamma(k + 1));
      segment.y.push_back(std::sin(segment.t_start + k * M_PI / 2) / std::tgamma(k + 1));
    }
    // Counted from the segment's start, this is z = t.
    segment.z = {segment.t_start, 1};
  }
  return curve;
}

void RecordFitOfQuinticSegments(benchmark::State& state) {
  const records::parametric_curve curve = QuinticSegments(state.range(0));
  for (auto _ : state)
    if (records::parametric_curve_to_b_spline(curve)->knot_multiplicities[1] != 3)
      throw std::logic_error("not fitted");
}
BENCHMARK(RecordFitOfQuinticSegments)->Arg(400)->Arg(4000)->Unit(benchmark::kMillisecond);

void RecordCollinearPoints(benchmark::State& state) {
  records::polyline straight, work;
  // Only the first coordinate is given, so the points lie on one straight line, 1 apart.
  for (int64_t i = 0; i < state.range(0); ++i) straight.points.push_back({static_cast<double>(i)});
  for (auto _ : state) {
    // The removal changes its argument, so each pass needs the full set of points again. The copy
    // is part of the time, and grows in step with the size too.
    work.points = straight.points;
    records::remove_collinear_polyline_points(work, 1e-6);
    benchmark::DoNotOptimize(work.points.data());
  }
}
BENCHMARK(RecordCollinearPoints)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

}  // namespace
