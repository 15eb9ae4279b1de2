// A point with its first derivatives on cubic B-splines, beside Open CASCADE on the same splines at
// the same parameters. Ours may take no longer.
#include <benchmark/benchmark.h>

#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <array>
#include <random>
#include <stdexcept>
#include <vector>

#include "numeric/BSplineBasis.h"
#include "numeric/KnotVector.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

constexpr int kDegree = 3;
constexpr int kOrder = kDegree + 1;  // functions that aren't zero at a parameter

std::vector<double> RandomNumbers(size_t count, double from, double to) {
  static std::mt19937 generator;
  std::uniform_real_distribution<double> distribution(from, to);
  std::vector<double> numbers(count);
  for (double& number : numbers) number = distribution(generator);
  return numbers;
}

std::vector<gp_Pnt> RandomPoles(size_t count) {
  std::vector<gp_Pnt> poles;
  for (size_t i = 0; i < count; ++i) {
    const std::vector<double> at = RandomNumbers(3, 0, 100);
    poles.emplace_back(at[0], at[1], at[2]);
  }
  return poles;
}

// Uneven knots, clamped at both ends.
DistinctKnots RandomKnots(size_t poles) {
  const std::vector<double> steps = RandomNumbers(poles - kDegree, 0.1, 1.1);
  DistinctKnots knots{{0}, {kOrder}};
  for (double step : steps) {
    knots.values.push_back(knots.values.back() + step);
    knots.multiplicities.push_back(1);
  }
  knots.multiplicities.back() = kOrder;
  return knots;
}

// Parameters all over the knots' range, one after the other.
class Parameters {
 public:
  explicit Parameters(const DistinctKnots& knots)
      : m_values(RandomNumbers(1 << 12, 0, knots.values.back())) {}
  double Next() { return m_values[m_next++ % m_values.size()]; }

 private:
  std::vector<double> m_values;
  size_t m_next = 0;
};

// Open CASCADE's arrays over the same memory.
template <class Array, class Item>
Array View(const std::vector<Item>& items) {
  return Array(items.front(), 1, static_cast<int>(items.size()));
}

// The same points, or the comparison is worth nothing.
void RequireSame(const gp_Pnt& ours, const gp_Pnt& theirs) {
  if (ours.Distance(theirs) > 1e-9) throw std::logic_error("two different splines");
}

// --- A rational curve of 100 poles ---

struct Curves {
  Curves() {
    Dtk_tab<Dtk_pnt> points;
    for (const gp_Pnt& pole : poles) points.PushBack({pole.X(), pole.Y(), pole.Z()});
    ours = Dtk_NurbsCurve::Create(kDegree, Dtk_tab<double>(ToFullKnots(knots)), points,
                                  Dtk_tab<double>(weights));
    theirs =
        new Geom_BSplineCurve(View<TColgp_Array1OfPnt>(poles), View<TColStd_Array1OfReal>(weights),
                              View<TColStd_Array1OfReal>(knots.values),
                              View<TColStd_Array1OfInteger>(knots.multiplicities), kDegree);
    const Dtk_pnt point = ours->EvaluatePoint(1).value;
    RequireSame({point.x, point.y, point.z}, theirs->Value(1));
  }

  std::vector<gp_Pnt> poles = RandomPoles(100);
  std::vector<double> weights = RandomNumbers(poles.size(), 0.5, 1.5);
  DistinctKnots knots = RandomKnots(poles.size());
  Dtk_NurbsCurvePtr ours;
  Handle(Geom_BSplineCurve) theirs;
};

const Curves& TheCurves() {
  static const Curves curves;
  return curves;
}

void CurvePoint(benchmark::State& state) {
  const Curves& curves = TheCurves();
  Parameters parameters(curves.knots);
  for (auto _ : state) {
    benchmark::DoNotOptimize(curves.ours->EvaluatePointAndTangent(parameters.Next()));
  }
}
BENCHMARK(CurvePoint);

void CurvePoint_OpenCascade(benchmark::State& state) {
  const Curves& curves = TheCurves();
  Parameters parameters(curves.knots);
  gp_Pnt point;
  gp_Vec tangent;
  for (auto _ : state) {
    curves.theirs->D1(parameters.Next(), point, tangent);
    benchmark::DoNotOptimize(point);
    benchmark::DoNotOptimize(tangent);
  }
}
BENCHMARK(CurvePoint_OpenCascade);

// --- A surface of 20 x 20 poles ---

struct Surfaces {
  static constexpr int kPoles = 20;  // in either direction

  Surfaces() {
    theirs = new Geom_BSplineSurface(
        TColgp_Array2OfPnt(poles.front(), 1, kPoles, 1, kPoles),
        View<TColStd_Array1OfReal>(knots.values), View<TColStd_Array1OfReal>(knots.values),
        View<TColStd_Array1OfInteger>(knots.multiplicities),
        View<TColStd_Array1OfInteger>(knots.multiplicities), kDegree, kDegree);
    RequireSame(OurPoint(1, 2).point, theirs->Value(1, 2));
  }

  struct Point {
    gp_XYZ point, uTangent, vTangent;
  };
  // Our basis functions in both directions; each row of the net is summed up along v first.
  Point OurPoint(double u, double v) const {
    const size_t uSpan = FindSpan(fullKnots, u), vSpan = FindSpan(fullKnots, v);
    std::array<double, 2 * kOrder> uBasis, vBasis;  // values, then derivatives
    BasisDerivatives(fullKnots, kDegree, uSpan, u, 1, uBasis);
    BasisDerivatives(fullKnots, kDegree, vSpan, v, 1, vBasis);
    Point result;
    for (size_t i = 0; i < kOrder; ++i) {
      const gp_Pnt* pole = &poles[(uSpan - kDegree + i) * kPoles + vSpan - kDegree];
      gp_XYZ value, vDerivative;
      for (size_t j = 0; j < kOrder; ++j, ++pole) {
        value += vBasis[j] * pole->XYZ();
        vDerivative += vBasis[kOrder + j] * pole->XYZ();
      }
      result.point += uBasis[i] * value;
      result.uTangent += uBasis[kOrder + i] * value;
      result.vTangent += uBasis[i] * vDerivative;
    }
    return result;
  }

  std::vector<gp_Pnt> poles = RandomPoles(kPoles * kPoles);
  DistinctKnots knots = RandomKnots(kPoles);
  std::vector<double> fullKnots = ToFullKnots(knots);
  Handle(Geom_BSplineSurface) theirs;
};

const Surfaces& TheSurfaces() {
  static const Surfaces surfaces;
  return surfaces;
}

void SurfacePoint(benchmark::State& state) {
  const Surfaces& surfaces = TheSurfaces();
  Parameters u(surfaces.knots), v(surfaces.knots);
  for (auto _ : state) benchmark::DoNotOptimize(surfaces.OurPoint(u.Next(), v.Next()));
}
BENCHMARK(SurfacePoint);

void SurfacePoint_OpenCascade(benchmark::State& state) {
  const Surfaces& surfaces = TheSurfaces();
  Parameters u(surfaces.knots), v(surfaces.knots);
  gp_Pnt point;
  gp_Vec uTangent, vTangent;
  for (auto _ : state) {
    surfaces.theirs->D1(u.Next(), v.Next(), point, uTangent, vTangent);
    benchmark::DoNotOptimize(point);
    benchmark::DoNotOptimize(uTangent);
    benchmark::DoNotOptimize(vTangent);
  }
}
BENCHMARK(SurfacePoint_OpenCascade);

}  // namespace
