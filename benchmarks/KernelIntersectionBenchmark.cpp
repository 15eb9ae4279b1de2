// Two cubic curves of the kernel that cross ten times, with their caches built anew each time. Ten
// times the spans may take twelve times as long.
#include <benchmark/benchmark.h>

#include "include/tslib/IwBSplineCurve.h"
#include "include/tslib/IwContext.h"
#include "sources/tslib/base/IwCache.h"

namespace {

constexpr size_t kCrossings = 10;

IwBSplinePtr Wave(IwContext& context, size_t spans, double height) {
  IwControlPoints poles;
  for (size_t i = 0; i < spans + 3; ++i) {
    const double x = static_cast<double>(i) / static_cast<double>(spans + 2);
    poles.points.push_back({100 * x, height * std::cos(kCrossings * kIwPi * x), 0});
  }
  return IwBSplineCurve::CreateUniform(&context, 3, 3, std::move(poles), IwClosure::kOpen).value;
}

void KernelIntersection(benchmark::State& state) {
  IwContext context;
  const auto spans = static_cast<size_t>(state.range(0));
  const IwBSplinePtr a = Wave(context, spans, 5);
  const IwBSplinePtr b = Wave(context, spans, -3);
  for (auto _ : state) {
    IwCacheFlush(IwCacheType::kCurve, *a);
    IwCacheFlush(IwCacheType::kCurve, *b);
    const IwSolutions found =
        a->GlobalCurveIntersect(a->GetNaturalInterval(), *b, b->GetNaturalInterval(), 1e-6);
    if (found->size() != kCrossings) state.SkipWithError("not ten crossings");
  }
}
BENCHMARK(KernelIntersection)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
