// From a body with faces that needs no repair to its transmit data. The time grows in step with the
// body, and is at most ten times that of copying it.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <stdexcept>

#include "benchmarks/Plate.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/entities/Dtk_Info.h"
#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/writer/DtkParasolidWriter.h"

namespace {

void Write(benchmark::State& state, const Dtk_BodyPtr& body) {
  Dtk_API::StartAPI(std::filesystem::temp_directory_path().string());
  body->EditInfo().AddAttribute(kXtPreparedMark, 1);
  DtkParasolidWriter writer;
  for (auto _ : state) {
    std::vector<std::byte> data;
    if (writer.OpenBuffer(data) || writer.WriteBody(body) || writer.EndWrite(XtEndMode::kWrite))
      throw std::runtime_error("the body wasn't written");
  }
  Dtk_API::StopAPI(false);
}

void WriteFaces(benchmark::State& state) {
  Write(state, Plate(state.range(0) / 4, Holes::kSquare));
}
void WriteHoles(benchmark::State& state) { Write(state, Plate(state.range(0), Holes::kRound)); }

void CopyFaces(benchmark::State& state) {
  const Dtk_BodyPtr body = Plate(state.range(0) / 4, Holes::kSquare);
  for (auto _ : state) benchmark::DoNotOptimize(Dtk_Body::CreateCopy(*body));
}

BENCHMARK(WriteFaces)->Arg(50'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(CopyFaces)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteHoles)->Arg(5'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
