// A point with its first derivatives on cubic B-splines, beside Open CASCADE on the same splines at
// the same parameters. Ours may take no longer.
#include <benchmark/benchmark.h>

#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_Array2OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <array>
#include <random>
#include <stdexcept>
#include <vector>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "numeric/KnotVector.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

namespace {

// Times the evaluation of random cubic splines in the project's own classes and in Open CASCADE.
// Curves, Surfaces and LibrarySurfaces each draw poles and knots, build both sides from them, and
// compare one point before anything is measured. The functions whose names begin with The keep one
// such set for the whole run, so the benchmarks for both sides share it. Parameters supplies
// numbers drawn beforehand, which leaves little but the evaluation in the timed loops.
constexpr int kDegree = 3;
constexpr int kOrder = kDegree + 1;  // functions that aren't zero at a parameter

std::vector<double> RandomNumbers(size_t count, double from, double to) {
  // The generator is shared by all calls and starts from its default seed. What a call returns
  // therefore depends on the calls before it, and running only some of the benchmarks gives other
  // splines.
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
  // A cubic with n poles has n - 3 spans: 100 poles give 97 steps and 98 distinct knots. The
  // multiplicities add up to 4 + 96 + 4 = 104, which is poles plus order, as a B-spline requires.
  // Steps of at least 0.1 keep the knots strictly increasing.
  const std::vector<double> steps = RandomNumbers(poles - kDegree, 0.1, 1.1);
  DistinctKnots knots{{0}, {kOrder}};
  for (double step : steps) {
    knots.values.push_back(knots.values.back() + step);
    knots.multiplicities.push_back(1);
  }
  // The loop gave the last knot a multiplicity of 1; the clamped end needs the full order.
  knots.multiplicities.back() = kOrder;
  return knots;
}

// Parameters all over the knots' range, one after the other.
class Parameters {
 public:
  // The 4096 values are drawn here, so that the timed loops don't pay for the random numbers.
  explicit Parameters(const DistinctKnots& knots)
      : m_values(RandomNumbers(1 << 12, 0, knots.values.back())) {}
  // After the last value it starts again with the first.
  double Next() { return m_values[m_next++ % m_values.size()]; }

 private:
  std::vector<double> m_values;
  size_t m_next = 0;
};

// Open CASCADE's arrays over the same memory.
template <class Array, class Item>
Array View(const std::vector<Item>& items) {
  // The array counts from 1 and doesn't own its items, so the vector must outlive it and mustn't
  // be empty.
  return Array(items.front(), 1, static_cast<int>(items.size()));
}

// The same points, or the comparison is worth nothing.
void RequireSame(const gp_Pnt& ours, const gp_Pnt& theirs) {
  // The tolerance leaves room for rounding on coordinates of up to 100.
  if (ours.Distance(theirs) > 1e-9) throw std::logic_error("two different splines");
}

// --- A rational curve: of 100 poles in the model, of 200 in the geometry library ---

struct Curves {
  explicit Curves(size_t poleCount) : poles(RandomPoles(poleCount)) {
    Dtk_tab<Dtk_pnt> points;
    for (const gp_Pnt& pole : poles) points.PushBack({pole.X(), pole.Y(), pole.Z()});
    // The model takes every knot as often as its multiplicity says, 104 values for 100 poles,
    // while Open CASCADE takes the distinct ones.
    ours = Dtk_NurbsCurve::Create(kDegree, Dtk_tab<double>(ToFullKnots(knots)), points,
                                  Dtk_tab<double>(weights));
    theirs =
        new Geom_BSplineCurve(View<TColgp_Array1OfPnt>(poles), View<TColStd_Array1OfReal>(weights),
                              View<TColStd_Array1OfReal>(knots.values),
                              View<TColStd_Array1OfInteger>(knots.multiplicities), kDegree);
    // Parameter 1 is inside the range for each size used here: even 57 steps of 0.1, the least for
    // 60 poles, reach 5.7.
    const Dtk_pnt point = ours->EvaluatePoint(1).value;
    RequireSame({point.x, point.y, point.z}, theirs->Value(1));
  }

  std::vector<gp_Pnt> poles;
  // Members are initialised in the order of their declaration, so poles has to stay before weights
  // and knots, which ask for its size.
  std::vector<double> weights = RandomNumbers(poles.size(), 0.5, 1.5);
  DistinctKnots knots = RandomKnots(poles.size());
  Dtk_NurbsCurvePtr ours;
  Handle(Geom_BSplineCurve) theirs;
};

// Each pole count gets a set of its own, built at the first call. The benchmarks call this before
// their loops, so building it isn't timed.
template <size_t kPoles>
const Curves& TheCurves() {
  static const Curves curves(kPoles);
  return curves;
}

void CurvePoint(benchmark::State& state) {
  const Curves& curves = TheCurves<100>();
  Parameters parameters(curves.knots);
  for (auto _ : state) {
    benchmark::DoNotOptimize(curves.ours->EvaluatePointAndTangent(parameters.Next()));
  }
}
BENCHMARK(CurvePoint);

void LibraryCurvePoint(benchmark::State& state) {
  const Curves& curves = TheCurves<200>();
  // This constructor data starts with the order, 4, where Dtk_NurbsCurve::Create takes the degree,
  // 3.
  CDtk3d_NurbsData data{kOrder, {}, curves.weights, ToFullKnots(curves.knots)};
  for (const gp_Pnt& pole : curves.poles) data.poles.push_back({pole.X(), pole.Y(), pole.Z()});
  const std::unique_ptr<CDtk3d_Curve> curve = CDtk3d_CNurbs::Make(data);
  const Dtk_pnt point = curve->PointAt(1);
  // The check is made here, because Curves compares only the model's curve with Open CASCADE's.
  RequireSame({point.x, point.y, point.z}, curves.theirs->Value(1));
  Parameters parameters(curves.knots);
  CDtk3d_CurvePoint at;
  for (auto _ : state) {
    // The 1 asks for the first derivative besides the point.
    curve->Evaluate(at, parameters.Next(), 1);
    benchmark::DoNotOptimize(at);
  }
}
BENCHMARK(LibraryCurvePoint);

template <size_t kPoles>
void CurvePoint_OpenCascade(benchmark::State& state) {
  const Curves& curves = TheCurves<kPoles>();
  Parameters parameters(curves.knots);
  gp_Pnt point;
  gp_Vec tangent;
  for (auto _ : state) {
    // D1 gives the point and the first derivative. Both are passed to DoNotOptimize, or the
    // compiler might drop the work.
    curves.theirs->D1(parameters.Next(), point, tangent);
    benchmark::DoNotOptimize(point);
    benchmark::DoNotOptimize(tangent);
  }
}
BENCHMARK(CurvePoint_OpenCascade<100>);
BENCHMARK(CurvePoint_OpenCascade<200>);

// --- A surface of 100 x 100 poles ---

struct Surfaces {
  static constexpr int kPoles = 100;  // in either direction

  Surfaces() {
    // The poles are read row by row, with u as the row and v as the column, so v runs fastest: the
    // second pole in memory is (1, 2). Without weights the surface isn't rational.
    theirs = new Geom_BSplineSurface(
        TColgp_Array2OfPnt(poles.front(), 1, kPoles, 1, kPoles),
        View<TColStd_Array1OfReal>(knots.values), View<TColStd_Array1OfReal>(knots.values),
        View<TColStd_Array1OfInteger>(knots.multiplicities),
        View<TColStd_Array1OfInteger>(knots.multiplicities), kDegree, kDegree);
    const Dtk_tab<double> fullKnots(ToFullKnots(knots));
    Dtk_NurbsSurfaceArrays arrays{kDegree, kDegree, fullKnots, fullKnots};
    for (const gp_Pnt& pole : poles) arrays.points.PushBack({pole.X(), pole.Y(), pole.Z()});
    ours = Dtk_NurbsSurface::Create(arrays);
    // Two different parameters, so that a mix-up of u and v would show.
    const Dtk_pnt point = ours->EvaluatePoint(1, 2).value;
    RequireSame({point.x, point.y, point.z}, theirs->Value(1, 2));
  }

  std::vector<gp_Pnt> poles = RandomPoles(kPoles * kPoles);
  // One set of knots serves both directions.
  DistinctKnots knots = RandomKnots(kPoles);
  Dtk_SurfacePtr ours;
  Handle(Geom_BSplineSurface) theirs;
};

const Surfaces& TheSurfaces() {
  static const Surfaces surfaces;
  return surfaces;
}

void SurfacePoint(benchmark::State& state) {
  const Surfaces& surfaces = TheSurfaces();
  // Each direction draws its own values, so the points spread over the whole surface and not just
  // its diagonal.
  Parameters u(surfaces.knots), v(surfaces.knots);
  std::array<Dtk_dir, 4> table;
  for (auto _ : state) {
    surfaces.ours->EvaluateDerivatives(u.Next(), v.Next(), kFirstDerivatives, table);
    benchmark::DoNotOptimize(table);
  }
}
BENCHMARK(SurfacePoint);

// --- A rational surface of 60 x 60 poles in the geometry library ---

struct LibrarySurfaces {
  static constexpr int kPoles = 60;  // in either direction

  LibrarySurfaces() {
    theirs = new Geom_BSplineSurface(
        TColgp_Array2OfPnt(poles.front(), 1, kPoles, 1, kPoles),
        TColStd_Array2OfReal(weights.front(), 1, kPoles, 1, kPoles),
        View<TColStd_Array1OfReal>(knots.values), View<TColStd_Array1OfReal>(knots.values),
        View<TColStd_Array1OfInteger>(knots.multiplicities),
        View<TColStd_Array1OfInteger>(knots.multiplicities), kDegree, kDegree);
    // The number of poles, the order and the full knots are the same for both directions, so
    // exchanging u and v changes nothing here.
    const CDtk3d_NetKnots direction{kPoles, kOrder, ToFullKnots(knots)};
    CDtk3d_NetData data{{direction, direction}, {}, weights};
    // The poles go over in the same order as in memory, and so do the weights; that is why the
    // directions trade places in the check below.
    for (const gp_Pnt& pole : poles) data.poles.push_back({pole.X(), pole.Y(), pole.Z()});
    ours = CDtk3d_SNurbs::Make(data);
    const Dtk_pnt point = ours->PointAt({2, 1});  // our u runs fastest, and their v
    RequireSame({point.x, point.y, point.z}, theirs->Value(1, 2));
  }

  std::vector<gp_Pnt> poles = RandomPoles(kPoles * kPoles);
  std::vector<double> weights = RandomNumbers(poles.size(), 0.5, 1.5);
  DistinctKnots knots = RandomKnots(kPoles);
  std::unique_ptr<CDtk3d_Surf> ours;
  Handle(Geom_BSplineSurface) theirs;
};

const LibrarySurfaces& TheLibrarySurfaces() {
  static const LibrarySurfaces surfaces;
  return surfaces;
}

void LibrarySurfacePoint(benchmark::State& state) {
  const LibrarySurfaces& surfaces = TheLibrarySurfaces();
  Parameters u(surfaces.knots), v(surfaces.knots);
  CDtk3d_SurfPoint at;
  for (auto _ : state) {
    surfaces.ours->Evaluate(at, {u.Next(), v.Next()}, 1);
    benchmark::DoNotOptimize(at);
  }
}
BENCHMARK(LibrarySurfacePoint);

// The argument is the function that returns the surfaces, not the surfaces themselves, so they are
// built only when a benchmark first runs. The two functions return different types, hence the
// auto.
template <auto kSurfaces>
void SurfacePoint_OpenCascade(benchmark::State& state) {
  const auto& surfaces = kSurfaces();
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
// The first has 100 x 100 poles without weights, the second 60 x 60 with weights; each is the
// counterpart of the benchmark that uses the same surfaces.
BENCHMARK(SurfacePoint_OpenCascade<TheSurfaces>);
BENCHMARK(SurfacePoint_OpenCascade<TheLibrarySurfaces>);

}  // namespace
