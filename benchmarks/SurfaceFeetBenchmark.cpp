// 10,000 points of a rational bicubic surface with 60 x 60 poles, inverted without start values,
// beside Open CASCADE with its tree search. Both build their grids inside the measured time.
#include <benchmark/benchmark.h>

#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_BSplineSurface.hxx>
#include <random>
#include <vector>

#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"

namespace {

// With single inner knots, 60 poles of degree 3 make 57 spans, so both parameters run from 0 to
// 57.
constexpr int kPoles = 60, kDegree = 3, kSpans = kPoles - kDegree;
constexpr int kPoints = 10'000;
constexpr double kBackOnPoint = 1e-6;

// Holds one random surface in both libraries' forms, with points evaluated on it. The generator is
// default-made and so starts from the same seed each time, which gives both benchmarks the same
// sheet and points.
struct Sheet {
  Sheet() {
    std::mt19937 generator;
    std::uniform_real_distribution<double> unit;
    TColgp_Array2OfPnt poles(1, kPoles, 1, kPoles);
    TColStd_Array2OfReal weights(1, kPoles, 1, kPoles);
    // The first index runs fastest in the flat lists of poles and weights, and both lists must
    // keep the same order.
    for (int j = 1; j <= kPoles; ++j) {
      for (int i = 1; i <= kPoles; ++i) {
        poles(i, j) = gp_Pnt(i, j, unit(generator));
        net.poles.push_back({1.0 * i, 1.0 * j, poles(i, j).Z()});
        net.weights.push_back(weights(i, j) = 0.5 + unit(generator));
      }
    }
    TColStd_Array1OfReal knots(0, kSpans);
    TColStd_Array1OfInteger counts(0, kSpans);
    std::vector<double> fullKnots;
    for (int k = 0; k <= kSpans; ++k) {
      // The remainder is 0 only at k = 0 and k = 57, so the end knots count four times and the 56
      // inner ones once: 4 + 56 + 4 = 64, which is 60 poles + degree 3 + 1.
      counts(k) = k % kSpans == 0 ? kDegree + 1 : 1;
      fullKnots.insert(fullKnots.end(), static_cast<size_t>(counts(k)), knots(k) = k);
    }
    net.directions.fill({kPoles, kDegree + 1, fullKnots});
    theirs =
        new Geom_BSplineSurface(poles, weights, knots, knots, counts, counts, kDegree, kDegree);
    for (int i = 0; i < kPoints; ++i)
      points.push_back(theirs->Value(kSpans * unit(generator), kSpans * unit(generator)));
  }

  CDtk3d_NetData net;
  Handle(Geom_BSplineSurface) theirs;
  std::vector<gp_Pnt> points;
};

void SurfaceFeet(benchmark::State& state) {
  const Sheet sheet;
  const auto surface = CDtk3d_SNurbs::Make(sheet.net);
  for (auto _ : state) {
    // The surface outlives the iterations, so a grid left from one pass would serve the next. The
    // other benchmark makes a new projector each time instead.
    surface->ClearSampleGrid();
    int missed = 0;
    for (const gp_Pnt& p : sheet.points) {
      const Dtk_pnt point{p.X(), p.Y(), p.Z()};
      const auto foot = surface->ProjectPoint(point, std::nullopt, cdtk::kTolerance);
      // The points were evaluated on the surface, so a foot farther away than the bound counts as
      // a miss. The test for no foot comes first, as it guards the dereference.
      missed += !foot || cdtk::Distance(foot->P, point) > kBackOnPoint;
    }
    state.counters["missed"] = missed;
  }
}
BENCHMARK(SurfaceFeet)->Unit(benchmark::kMillisecond);

void SurfaceFeet_OpenCascade(benchmark::State& state) {
  const Sheet sheet;
  for (auto _ : state) {
    GeomAPI_ProjectPointOnSurf projector;
    projector.Init(sheet.theirs, 0, kSpans, 0, kSpans, Extrema_ExtAlgo_Tree);
    projector.SetExtremaFlag(Extrema_ExtFlag_MIN);
    int missed = 0;
    for (const gp_Pnt& point : sheet.points) {
      projector.Perform(point);
      // LowerDistance needs at least one solution, so the count is tested before it.
      missed += projector.NbPoints() == 0 || projector.LowerDistance() > kBackOnPoint;
    }
    state.counters["missed"] = missed;
  }
}
BENCHMARK(SurfaceFeet_OpenCascade)->Unit(benchmark::kMillisecond);

}  // namespace
