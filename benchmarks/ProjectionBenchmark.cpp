// The foot of a point on a wavy bicubic surface of 100 x 100 control points, without start values.
// It may take as long as 300 points with first derivatives.
#include <benchmark/benchmark.h>

#include <array>
#include <random>
#include <vector>

#include "sources/util/projection/Dtk_PointProjSurf2.h"
#include "tests/sources/util/projection/SurfaceSamples.h"

namespace {

Dtk_SurfacePtr LargeSheet() {
  return samples::NetOf({3, 100}, {3, 100}, [](double s, double t) {
    return Dtk_pnt{100 * s, 100 * t, 3 * std::sin(25 * s) * std::cos(19 * t)};
  });
}

std::vector<Dtk_2dVector> RandomPlaces() {
  std::mt19937 generator;
  std::uniform_real_distribution<double> unit;
  std::vector<Dtk_2dVector> places(1024);
  for (Dtk_2dVector& place : places) place = {unit(generator), unit(generator)};
  return places;
}

void ProjectionYardstick(benchmark::State& state) {
  const Dtk_SurfacePtr sheet = LargeSheet();
  const std::vector<Dtk_2dVector> places = RandomPlaces();
  std::array<Dtk_dir, 4> table;
  size_t next = 0;
  for (auto _ : state) {
    const auto [u, v] = places[next++ % places.size()];
    benchmark::DoNotOptimize(sheet->EvaluateDerivatives(u, v, kFirstDerivatives, table));
  }
}
BENCHMARK(ProjectionYardstick);

// The argument is the targets' height above the surface, in tenths of a millimetre.
void Projection(benchmark::State& state) {
  const Dtk_SurfacePtr sheet = LargeSheet();
  std::vector<Dtk_pnt> targets;
  for (const auto [u, v] : RandomPlaces())
    targets.push_back(*sheet->EvaluatePoint(u, v) +
                      0.1 * double(state.range(0)) * *sheet->EvaluateNormal(u, v));
  size_t next = 0;
  for (auto _ : state) {
    Dtk_GeometricalTools::Dtk_PointProjSurf2 foot(*sheet, targets[next++ % targets.size()], 0.001,
                                                  ProjectionFlag::kAll, Dtk_Extension::kOffset);
    if (foot.Projection() != dtkNoError) state.SkipWithError("no foot");
  }
}
BENCHMARK(Projection)->Arg(0)->Arg(5)->Arg(20);

}  // namespace
