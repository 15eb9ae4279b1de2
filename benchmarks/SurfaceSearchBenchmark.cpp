// The general search for the intersection of two patches, on grids of about 62,500 cells each and
// of 250,000. The second may take ten times as long.
#include <benchmark/benchmark.h>

#include "cdtk/intersect/search/CDtkIntSf_GeneralIntersector.h"
#include "tests/cdtk/surfaces/Patches.h"

namespace {

void SearchTwoGrids(benchmark::State& state) {
  const auto bowl = Quadric{.xx = 0.02, .yy = 0.02, .halfX = 50, .halfY = 50}.Patch();
  const auto dome = Quadric{.xx = -0.02, .yy = -0.02, .halfX = 50, .halfY = 50}.Patch();
  dome->Translate({1.3, 2.1, 40});
  const CDtkIntSf_GeneralIntersector intersector({.surfaces = {bowl.get(), dome.get()}});
  const int cells = bowl->Range(kU).intervals * bowl->Range(kV).intervals;
  const auto fineness = static_cast<int>(state.range(0) * std::lround(std::sqrt(62'500.0 / cells)));
  for (auto _ : state) {
    const auto found = intersector.March(fineness);
    if (found.results.empty() || found.flaws > 0)
      state.SkipWithError("the loop wasn't found whole");
  }
  state.counters["cells"] = cells * fineness * fineness;
}
BENCHMARK(SearchTwoGrids)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

}  // namespace
