// 10,000 points projected without a start value on a rational cubic of 200 poles, in the geometry
// library and in Open CASCADE. Ours may take no longer.
#include <benchmark/benchmark.h>

#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <cmath>
#include <random>
#include <stdexcept>
#include <vector>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace {

// Compares two point projections onto the same curve. Coil makes the curve and the points, and
// Theirs turns the curve into its Open CASCADE twin. Each benchmark builds its own Coil before the
// timed loop, and then projects every point once per iteration. The second one also checks that
// both libraries find the same foot for the last point.
constexpr int kPoles = 200, kPoints = 10000;

// A bumpy coil, and points around it.
struct Coil {
  // The generator keeps its default seed, so both benchmarks get the same curve and the same
  // points. Another order of the calls to bump would change them.
  Coil() {
    std::mt19937 generator;
    std::uniform_real_distribution<double> bump(-1, 1);
    const auto near = [&](const Dtk_pnt& p) {
      return p + Dtk_dir{bump(generator), bump(generator), bump(generator)};
    };
    std::vector<Dtk_pnt> poles;
    std::vector<double> weights;
    for (int i = 0; i < kPoles; ++i) {
      // Each pole is 0.1 radians further round a circle of radius 50 and 0.5 higher, so 200 poles
      // make about three turns.
      poles.push_back(near({50 * std::cos(0.1 * i), 50 * std::sin(0.1 * i), 0.5 * i}));
      // Weights lie between 0.5 and 1.5, and so stay positive.
      weights.push_back(1 + bump(generator) / 2);
    }
    curve = CDtk3d_CNurbs::FromPoles(4, poles, weights);
    // The parameters lie between 10 and 190, at a distance from the bounds 0 and kPoles that the
    // other projector is given.
    for (int i = 0; i < kPoints; ++i)
      points.push_back(near(curve->PointAt(kPoles * (0.5 + 0.45 * bump(generator)))));
  }

  Handle(Geom_BSplineCurve) Theirs() const {
    // Open CASCADE wants each knot value once, with its multiplicity beside it.
    const DistinctKnots knots = ToDistinctKnots(curve->GetKnots());
    const int count = static_cast<int>(knots.values.size());
    TColgp_Array1OfPnt poles(0, kPoles - 1);
    for (int i = 0; i < kPoles; ++i) poles(i) = AsTheirs(curve->GetPole(i));
    // The braces make arrays over the existing weights, knots and multiplicities, counted from 1.
    // Only the poles had to be converted to another point type. The 3 is the degree, where
    // FromPoles takes the order 4.
    return new Geom_BSplineCurve(poles, {curve->Shape().Weights()[0], 1, kPoles},
                                 {knots.values[0], 1, count}, {knots.multiplicities[0], 1, count},
                                 3);
  }
  static gp_Pnt AsTheirs(const Dtk_pnt& p) { return {p.x, p.y, p.z}; }

  CDtk3d_CNurbs::Ptr curve;
  std::vector<Dtk_pnt> points;
};

void CurveFeet(benchmark::State& state) {
  const Coil coil;
  for (auto _ : state) {
    const CDtk3d_CNurbs fresh(coil.curve->Shape());  // nothing is kept yet
    for (const Dtk_pnt& point : coil.points)
      benchmark::DoNotOptimize(fresh.ProjectPoint(point, std::nullopt, 1e-7));
  }
}
BENCHMARK(CurveFeet)->Unit(benchmark::kMillisecond);

void CurveFeet_OpenCascade(benchmark::State& state) {
  const Coil coil;
  GeomAPI_ProjectPointOnCurve projector;
  projector.Init(coil.Theirs(), 0, kPoles);
  for (auto _ : state) {
    for (const Dtk_pnt& point : coil.points) projector.Perform(Coil::AsTheirs(point));
  }
  // After the loop the projector still holds the result for the last point, so that is the one to
  // compare.
  const Dtk_pnt foot = coil.curve->ProjectPoint(coil.points.back(), std::nullopt, 1e-7).P;
  if (projector.NearestPoint().Distance(Coil::AsTheirs(foot)) > 1e-5)
    throw std::logic_error("two different feet");
}
BENCHMARK(CurveFeet_OpenCascade)->Unit(benchmark::kMillisecond);

}  // namespace
