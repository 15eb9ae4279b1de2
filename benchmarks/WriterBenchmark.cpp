// Sessions of 200 parts, from the start to the files, with any number of save threads.
//
// "Time" is that of the session. "CPU" is the share of the caller's thread, which takes the content
// in and makes the records: no number of workers gets the session below that.
#include <benchmark/benchmark.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "framework/SolidSketch.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_Line.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/writer/SampleContent.h"
#include "ugw/writer/session/Assembly.h"
#include "ugw/writer/session/PartWriting.h"
#include "ugw/writer/structure/LayerData.h"

namespace {

using namespace Dtk_Ugw;

using Fill = std::function<int(NewPart&)>;  // answers 0 unless it fails

Fill Line() {
  return [body = Sample::WireBody({Dtk_Line::Create({0, 0, 0}, {1, 1, 1})})](NewPart& part) {
    return WriteDtkBody(part, body);
  };
}

Fill Plate(int holeCount) {
  std::vector<ZEK::SolidSketch::Hole> holes;
  for (int i = 0; i < holeCount; ++i) holes.push_back({10.0 * i + 5, 5, 2});
  ZEK::SolidSketch plate;
  plate.Box({0, 0, 0}, {10.0 * holeCount + 10, 10, 2}, holes);
  return [data = plate.Transmit(ZEK::TransmitVersion::k18)](NewPart& part) {
    return AddParasolidBuffer(part, data, nullptr);
  };
}

// A solid with a colour, a curve and layers.
Fill Mixed() {
  const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(257);
  layers->AddLayerFilter("SOLIDS", "All solids", false, false)->SelectLayer(7);
  return [cube = Sample::Cube(10), line = Line(), layers](NewPart& part) {
    const Dtk_InfoPtr info = Sample::Info("cube");
    info->SetLayer(7);
    info->SetColor({200, 50, 0});
    return AddParasolidBuffer(part, cube, info) || line(part) ||
           SetLayers(part, layers, {0, 1}, {0, 1});
  };
}

bool SaveParts(const Assembly::Settings& settings, const Fill& fill) {
  constexpr int kParts = 200;

  Assembly writer(settings);
  bool hasFailed = writer.OpenRoot();
  for (int i = 0; i < kParts && !hasFailed; ++i) {
    hasFailed = writer.OpenPart("part" + std::to_string(i), {}, nullptr) ||
                fill(*writer.GetCurrentPart()) || writer.ClosePart();
  }
  return !hasFailed && writer.End() == 0;
}

void Save200Parts(benchmark::State& state, const Fill& fill) {
  const TemporaryFolder temporaryFiles;
  Dtk_API::StartAPI(temporaryFiles.Path().string());
  const auto workerCount = static_cast<size_t>(state.range());
  std::optional<TemporaryFolder> folder;
  for (auto _ : state) {
    state.PauseTiming();
    folder.emplace();
    state.ResumeTiming();
    if (!SaveParts({.path = *folder / "root.prt", .workerCount = workerCount}, fill)) {
      state.SkipWithError("not saved");
    }
  }
  Dtk_API::StopAPI(false);
}

void WorkerCounts(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgName("workers")->Arg(0)->Arg(1)->Arg(8);
  benchmark->Unit(benchmark::kMillisecond)->UseRealTime();
}

BENCHMARK_CAPTURE(Save200Parts, mixed, Mixed())->Apply(WorkerCounts);
BENCHMARK_CAPTURE(Save200Parts, line, Line())->Apply(WorkerCounts);
BENCHMARK_CAPTURE(Save200Parts, box, Plate(0))->Apply(WorkerCounts);
BENCHMARK_CAPTURE(Save200Parts, plate, Plate(100))->Apply(WorkerCounts);

}  // namespace
