// Large bodies through all repairs of the default road. Twice as large may take 2.3 times as long,
// and as much more memory; a thread of ten times as many turns 12 times as long.
#include <benchmark/benchmark.h>

#include "benchmarks/Plate.h"
#include "geom/bodies/DtkToCDtk_Body.h"
#include "tests/PeakMemory.h"
#include "tests/xt/WoundStrip.h"

namespace {

Dtk_BodyPtr Cubes(int64_t count) {
  BodyBuilder builder;
  for (int64_t i = 0; i < count; ++i) {
    const double x = 2.0 * static_cast<double>(i % 100), y = 2.0 * static_cast<double>(i / 100);
    builder.Solid(builder.Block({x, y, 0}, {1, 1, 1}));
  }
  return builder.Body();
}

void Repair(benchmark::State& state, const Dtk_BodyPtr& body) {
  constexpr ConversionOptions kForWriter = 0x3220004;
  const PeakMemory memory;
  for (auto _ : state) {
    const RepairedBody repaired = DtkToCDtk_Body(body, {.options = kForWriter});
    if (!repaired.body || repaired.lostFaces > 0) state.SkipWithError("faces were lost");
  }
  state.counters["memory"] = benchmark::Counter(memory.Bytes());
}

void RepairHoles(benchmark::State& state) { Repair(state, Plate(state.range(0), Holes::kRound)); }
void RepairCubes(benchmark::State& state) { Repair(state, Cubes(state.range(0))); }
void RepairThread(benchmark::State& state) {
  Repair(state, WoundStrip(static_cast<int>(state.range(0)), {.hasUVCurves = state.range(1) != 0}));
}

BENCHMARK(RepairHoles)->Arg(5'000)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(RepairCubes)->Arg(10'000)->Arg(20'000)->Unit(benchmark::kMillisecond);
BENCHMARK(RepairThread)
    ->ArgNames({"turns", "inUV"})
    ->ArgsProduct({{40, 400}, {false, true}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
