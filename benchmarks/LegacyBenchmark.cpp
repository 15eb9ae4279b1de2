// The legacy back end beside the default one: time and memory in step with the size of the model.
#include "benchmarks/SaveAssembly.h"
#include "tests/PeakMemory.h"

namespace {

using namespace ZEK;

// A strip of triangles without normals.
MemoryModel OneMesh(int triangles) {
  MemoryModel model;
  auto& part = model.Add<MemoryPart>(u"Strip");
  model.SetRoot(part);
  auto& mesh = model.AddTo<MemoryPolygonMesh>(part);
  auto& corners = mesh.polygonSets.emplace_back().vertexIndices;
  // Each triangle after the first adds one vertex, so n triangles need n + 2.
  for (uint32_t i = 0; i < static_cast<uint32_t>(triangles) + 2; ++i) {
    mesh.vertices.push_back({0.01 * i, i % 2 ? 1.0 : 0, 0});
    // Odd triangles swap their first two corners, so that all of them turn the same way: i = 2
    // gives 0, 1, 2 and i = 3 gives 2, 1, 3.
    if (i >= 2) corners.insert(corners.end(), {i - 2 + i % 2, i - 1 - i % 2, i});
  }
  return model;
}

MemoryModel Assembly(int parts) { return ManyParts(parts, /*haveLines=*/true); }

void SaveThroughBackEnd(benchmark::State& state, MemoryModel (*make)(int)) {
  // The switch is static and outlives this function. It is set back after the loop, so that later
  // benchmarks run with the default back end.
  NXConsumerOptions::SetUseLegacyToolkit(state.range(1) != 0);
  for (auto _ : state) {
    state.PauseTiming();
    const TemporaryFolder folder;
    const PeakMemory memory;
    MemoryModel model = make(static_cast<int>(state.range(0)));
    state.ResumeTiming();
    SaveInto(folder, std::move(model), state);
    // Each iteration overwrites the counter, so the last one is reported.
    state.counters["peakMB"] = memory.Bytes() / 1e6;
  }
  NXConsumerOptions::SetUseLegacyToolkit(false);
}

// The product makes four runs: both sizes, each with legacy 0 and 1. The size arrives as range(0)
// and the switch as range(1).
BENCHMARK_CAPTURE(SaveThroughBackEnd, assembly, Assembly)
    ->ArgNames({"parts", "legacy"})
    ->ArgsProduct({{1000, 2000}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(SaveThroughBackEnd, mesh, OneMesh)
    ->ArgNames({"triangles", "legacy"})
    ->ArgsProduct({{100'000, 1'000'000}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime();

}  // namespace
