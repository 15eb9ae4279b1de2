// Whole writer sessions, from the start to the files: many curves in one part, and many parts.
#include <benchmark/benchmark.h>

#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/writer/SampleContent.h"
#include "ugw/writer/Assembly.h"
#include "ugw/writer/PartWriting.h"

namespace {

using namespace Dtk_Ugw;

// Runs sessions in which `fill` puts in the content and answers 0.
template <class Fill>
void MeasureSessions(benchmark::State& state, size_t workerCount, Fill fill) {
  const TemporaryFolder temporaryFiles;
  Dtk_API::StartAPI(temporaryFiles.Path().string());
  std::optional<TemporaryFolder> folder;
  for (auto _ : state) {
    state.PauseTiming();
    folder.emplace();
    state.ResumeTiming();
    Assembly writer({.path = *folder / "root.prt", .workerCount = workerCount});
    if (writer.OpenRoot() || fill(writer) || writer.End()) state.SkipWithError("not saved");
  }
  Dtk_API::StopAPI(false);
}

// Lines, circles and splines in turn. Each circle lies in a plane of its own.
Dtk_CurvePtr NthCurve(int64_t n) {
  const auto x = static_cast<double>(n);
  const Dtk_dir along(std::cos(x), std::sin(x), 0), across(-along.y, along.x, 0);
  if (n % 3 == 0) return Dtk_Line::Create({x, 0, 0}, {x, 1, 1});
  if (n % 3 == 1) return Dtk_Ellipse::CreateCircle({{x, 0, 0}, along, across}, 5);
  return Dtk_NurbsCurve::Create(2, {0, 0, 0, 1, 1, 1}, {{x, 0, 0}, {x, 1, 0}, {x, 1, 1}},
                                {1, 2, 1});
}

// Ten times the curves should take at most twelve times as long.
void SaveFreeCurves(benchmark::State& state) {
  Dtk_tab<Dtk_CurvePtr> curves;
  for (int64_t n = 0; n < state.range(); ++n) curves.PushBack(NthCurve(n));
  const Dtk_BodyPtr body = Sample::WireBody(curves);
  MeasureSessions(state, 0,
                  [&](Assembly& writer) { return WriteDtkBody(*writer.GetCurrentPart(), body); });
  state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(SaveFreeCurves)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond)->UseRealTime();

std::vector<std::byte> PlateWithHoles(int64_t count) {
  std::vector<ZEK::SolidSketch::Hole> holes;
  for (int64_t i = 0; i < count; ++i) holes.push_back({static_cast<double>(10 * i + 5), 5, 2});
  ZEK::SolidSketch plate;
  plate.Box({0, 0, 0}, {static_cast<double>(10 * count + 10), 10, 2}, holes);
  return plate.Transmit(ZEK::TransmitVersion::k18);
}

// "Time" is that of the session. "CPU" is the share of the caller's thread: no number of workers
// gets the session below that.
void Save200Parts(benchmark::State& state) {
  constexpr int kParts = 200;

  const std::vector<std::byte> plate = PlateWithHoles(state.range(0));
  MeasureSessions(state, static_cast<size_t>(state.range(1)), [&](Assembly& writer) {
    for (int i = 0; i < kParts; ++i) {
      if (writer.OpenPart("part" + std::to_string(i), {}, nullptr) ||
          AddParasolidBuffer(*writer.GetCurrentPart(), plate, nullptr) || writer.ClosePart()) {
        return 1;
      }
    }
    return 0;
  });
  state.SetItemsProcessed(state.iterations() * kParts);
}
BENCHMARK(Save200Parts)
    ->ArgNames({"holes", "workers"})
    ->ArgsProduct({{0, 100}, {0, 1, 8}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
