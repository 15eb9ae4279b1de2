// The offset of a wavy cubic curve within 1e-6. Ten times the spans may take twelve times as long.
#include <benchmark/benchmark.h>

#include "include/tslib/IwBSplineCurve.h"
#include "include/tslib/IwContext.h"

namespace {

void KernelOffset(benchmark::State& state) {
  IwContext context;
  IwControlPoints poles;
  for (int i = 0; i < state.range() + 3; ++i)
    poles.points.push_back({10.0 * i, 2 * std::sin(i), 0});
  const auto basis = IwBSplineCurve::CreateUniform(&context, 3, 3, poles, IwClosure::kOpen);
  for (auto _ : state) {
    const auto offset = IwApproximateOffsetCurve(*basis.value, &context, 1e-6, {0, 0, 1}, 1);
    if (!offset) return state.SkipWithError("no offset");
    state.counters["spans"] = static_cast<double>(offset.value->GetBreakPointCount() - 1);
  }
}
BENCHMARK(KernelOffset)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
