// Faces of the model on their way into the geometry library. Ten times as many may take twelve
// times as long.
#include <benchmark/benchmark.h>

#include "benchmarks/Plate.h"
#include "geom/bridge/bodies/SolidsFromBody.h"
#include "sources/util/topology/Dtk_Shell.h"

namespace {

// Each time a new body: the first conversion settles where its curves end.
void ConvertFaces(benchmark::State& state) {
  constexpr ConversionOptions kForWriter = 0x3220004;
  constexpr int64_t kOutside = 6;
  for (auto _ : state) {
    state.PauseTiming();
    const Dtk_BodyPtr plate = Plate(state.range(0) - kOutside, Holes::kRound);
    const auto model = std::make_unique<CDtkTopo_Model>();
    auto solid = std::make_unique<CDtkTopo_Solid>(*model);
    ShapeTable shapes;
    state.ResumeTiming();
    CDtk_AddShellFaces(*solid, plate->GetShells()[0], shapes, kForWriter);
    state.PauseTiming();
    if (solid->CountFaces() != state.range(0)) state.SkipWithError("faces were lost");
    solid.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(ConvertFaces)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
