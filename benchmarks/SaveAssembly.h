// Saving an assembly of as many parts as the benchmark's argument says, each with a box.
#pragma once

#include <benchmark/benchmark.h>

#include <optional>

#include "framework/Translation.h"
#include "host/NXConsumer.h"
#include "tests/TemporaryFolder.h"
#include "tests/plugin/ManyParts.h"

// Runs a translation of a model into a folder and reports a failure to the benchmark. SaveAssembly
// makes a new folder and a new model for each iteration while the clock stands still, and then
// times SaveInto alone. The model is moved in and used up, so it can't serve twice. AssemblySizes
// sets the part counts that SaveAssembly reads as its argument.
inline void SaveInto(const TemporaryFolder& folder, ZEK::MemoryModel model,
                     benchmark::State& state) {
  const ZEK::NXConsumerOptions options;
  auto consumer = std::make_unique<ZEK::NXConsumer>(ZEK::UTF8String(folder / "root.prt"), &options);
  if (!ZEK::Translation::Run(std::move(model), std::move(consumer))) {
    state.SkipWithError("not everything was saved");
  }
}

inline void SaveAssembly(benchmark::State& state) {
  std::optional<TemporaryFolder> folder;
  for (auto _ : state) {
    state.PauseTiming();
    // This removes the previous folder object and makes a new one, both outside the measured time.
    folder.emplace();
    ZEK::MemoryModel model = ManyParts(static_cast<int>(state.range(0)), /*haveLines=*/false);
    state.ResumeTiming();
    SaveInto(*folder, std::move(model), state);
  }
}

inline void AssemblySizes(benchmark::internal::Benchmark* benchmark) {
  // Real time also counts the waiting for the disk, which processor time would leave out.
  benchmark->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond)->UseRealTime();
}
