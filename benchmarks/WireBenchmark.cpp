// A part of free curves, from the host's calls to the disk. Ten times the curves may take twelve
// times as long.
#include <benchmark/benchmark.h>

#include <cmath>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/writer/SampleContent.h"
#include "ugw/writer/WriterInterface.h"

namespace {

// In turn a line, a polyline, and a circle in a plane of its own.
Dtk_CurvePtr MakeCurve(int64_t number) {
  const auto x = static_cast<double>(number);
  switch (number % 3) {
    case 0:
      return Dtk_Line::Create({x, 0, 0}, {x, 1, 0});
    case 1:
      return Dtk_Polyline::Create({{x, 0, 0}, {x, 1, 0}, {x, 1, 1}});
    default:
      return Dtk_Ellipse::CreateCircle({{x, 0, 0}, {0, std::sin(x), std::cos(x)}, {1, 0, 0}}, 5);
  }
}

bool SavePart(const Dtk_string& path, const std::vector<Dtk_BodyPtr>& bodies) {
  bool isWhole = DtkUgw_StartWriter(path, 60, /*metric=*/1, /*threaded=*/0) == 0;
  for (const Dtk_BodyPtr& body : bodies) isWhole &= DtkUgw_WriteDtkBody(body) == 0;
  return DtkUgw_EndWriter() == 0 && isWhole;
}

void SaveFreeCurves(benchmark::State& state) {
  const TemporaryFolder folder;
  Dtk_API::StartAPI(folder.Path().string());
  std::vector<Dtk_BodyPtr> bodies;
  for (int64_t i = 0; i < state.range(); ++i) bodies.push_back(Sample::WireBody({MakeCurve(i)}));
  for (auto _ : state) {
    if (!SavePart(folder / "curves.prt", bodies)) state.SkipWithError("not everything was saved");
  }
  bodies.clear();
  Dtk_API::StopAPI(false);
}
BENCHMARK(SaveFreeCurves)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
