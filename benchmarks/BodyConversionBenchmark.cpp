// From a body with faces to its transmit data. The time grows in step with the body, and is at most
// ten times that of copying it.
#include <benchmark/benchmark.h>

#include <cmath>
#include <filesystem>
#include <stdexcept>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/xt/BodyBuilder.h"
#include "xt/writer/DtkParasolidWriter.h"

namespace {

// Square holes have four walls each.
Dtk_BodyPtr Plate(int64_t holes, bool areRound) {
  const auto columns = static_cast<int64_t>(std::ceil(std::sqrt(holes)));
  const double width = 3.0 * static_cast<double>(columns) + 2;
  std::vector<Contour> contours = {RectangleContour({-2, -2, 0}, width, width)};
  for (int64_t i = 0; i < holes; ++i) {
    const double x = 3.0 * static_cast<double>(i % columns),
                 y = 3.0 * static_cast<double>(i / columns);
    contours.push_back(
        areRound ? RoundHole({x, y, 0}, 1)
                 : PolygonContour({{x, y, 0}, {x, y + 1, 0}, {x + 1, y + 1, 0}, {x + 1, y, 0}}));
  }
  BodyBuilder builder;
  return builder.Solid(builder.Prism(contours, 0, 1));
}

void Write(benchmark::State& state, const Dtk_BodyPtr& body) {
  Dtk_API::StartAPI(std::filesystem::temp_directory_path().string());
  DtkParasolidWriter writer;
  for (auto _ : state) {
    std::vector<std::byte> data;
    if (writer.OpenBuffer(data) || writer.WriteBody(body) || writer.EndWrite(XtEndMode::kWrite))
      throw std::runtime_error("the body wasn't written");
  }
  Dtk_API::StopAPI(false);
}

void WriteFaces(benchmark::State& state) { Write(state, Plate(state.range(0) / 4, false)); }
void WriteHoles(benchmark::State& state) { Write(state, Plate(state.range(0), true)); }

void CopyFaces(benchmark::State& state) {
  const Dtk_BodyPtr body = Plate(state.range(0) / 4, false);
  for (auto _ : state) benchmark::DoNotOptimize(Dtk_Body::CreateCopy(*body));
}

BENCHMARK(WriteFaces)->Arg(50'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(CopyFaces)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteHoles)->Arg(5'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
