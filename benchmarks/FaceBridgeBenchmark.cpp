// Faces of the model on their way into the geometry library. Ten times as many may take twelve
// times as long.
#include <benchmark/benchmark.h>

#include <optional>

#include "benchmarks/Plate.h"
#include "geom/bodies/SolidsFromBody.h"
#include "sources/util/topology/Dtk_Shell.h"

namespace {

// Each time a new body: the first conversion settles where its curves end. Neither making the
// bodies nor taking them down counts.
void ConvertFaces(benchmark::State& state) {
  constexpr ConversionOptions kForWriter = 0x3220004;
  constexpr int64_t kOutside = 6;
  struct Bodies {
    explicit Bodies(int64_t faces) : plate(Plate(faces - kOutside, Holes::kRound)) {}

    Dtk_BodyPtr plate;
    CDtkTopo_Model model;
    CDtkTopo_Solid solid{model};
    ShapeTable shapes;
  };
  std::optional<Bodies> bodies;
  for (auto _ : state) {
    state.PauseTiming();
    bodies.emplace(state.range(0));
    state.ResumeTiming();
    CDtk_AddShellFaces(bodies->solid, bodies->plate->GetShells()[0], bodies->shapes, kForWriter);
    state.PauseTiming();
    if (bodies->solid.CountFaces() != state.range(0)) state.SkipWithError("faces were lost");
    bodies.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(ConvertFaces)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
