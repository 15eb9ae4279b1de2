// A closed spline through many points. Ten times the points may take twelve times as long.
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

#include "sources/util/curves/CurveInterpolation.h"

namespace {

void ClosedSpline(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  Dtk_CurveSamples ring{.closed = true};
  for (int i = 0; i < count; ++i) {
    const double angle = 2 * std::numbers::pi * i / (count - 1);
    ring.points.PushBack({100 * std::cos(angle), 60 * std::sin(angle), 5 * std::sin(7 * angle)});
    ring.parameters.PushBack(i + 0.3 * std::sin(i));
  }
  for (auto _ : state) {
    if (!approximate_curve_points(ring)) state.SkipWithError("no curve");
  }
}
BENCHMARK(ClosedSpline)->Arg(1000)->Arg(10000)->Unit(benchmark::kMicrosecond);

}  // namespace
