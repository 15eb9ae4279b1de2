#include "cdtk/nurbs/NurbsShape.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "cdtk/nurbs/NurbsKnots.h"
#include "cdtk/tools/CDtkTools_BSplineBasis.h"
#include "numeric/DenseSystem.h"
#include "numeric/Interpolation.h"
#include "numeric/KnotVector.h"

namespace {

// Weights that are all this near to 1 make a polynomial curve.
constexpr double kUnitWeightTolerance = 1e-7;
// Knots of two vectors that are this near, on a range of length 1 or less, are the same knot.
constexpr double kSameKnotTolerance = 1e-6;

enum FlagBits : uint32_t { kRational = 1, kInterpolated = 2, kPeriodic = 4, kUniform = 8 };

template <class Pnt>
constexpr size_t kCoordinates = cdtk::kDimension<Pnt>;

std::array<double, 3> Coordinates(const Dtk_pnt& p) { return {p.x, p.y, p.z}; }
std::array<double, 2> Coordinates(const Dtk_2dpnt& p) { return {p.x, p.y}; }

template <class Pnt>
Pnt PointFrom(const double* numbers) {
  if constexpr (kCoordinates<Pnt> == 3) {
    return {numbers[0], numbers[1], numbers[2]};
  } else {
    return {numbers[0], numbers[1]};
  }
}

template <class Pnt>
void StorePole(const CDtk_NurbsData<Pnt>& data, size_t index, double* point) {
  const double weight = data.weights.empty() ? 1 : data.weights[index];
  for (const double coordinate : Coordinates(data.poles[index])) *point++ = weight * coordinate;
  if (!data.weights.empty()) *point = weight;
}

// The tables as a spline. Periodic knots go on for a degree, and so do their poles.
template <class Pnt>
BSpline Unrolled(const CDtk_NurbsData<Pnt>& data) {
  const size_t dimension = kCoordinates<Pnt> + (data.weights.empty() ? 0 : 1);
  BSpline spline{data.order - 1, static_cast<int>(dimension), data.knots, {}};
  if (data.form.periodic) spline.knots = UnrolledKnots(data.knots, data.order);
  const size_t count = spline.knots.size() - static_cast<size_t>(data.order);
  spline.points.resize(count * dimension);
  for (size_t i = 0; i < count; ++i) {
    StorePole(data, i % data.poles.size(), &spline.points[i * dimension]);
  }
  return spline;
}

template <class Pnt>
CDtk_NurbsData<Pnt> TablesOf(const BSpline& spline, CDtk_NurbsForm form) {
  CDtk_NurbsData<Pnt> data{.order = spline.degree + 1, .knots = spline.knots, .form = form};
  const size_t dimension = static_cast<size_t>(spline.dimension);
  data.poles.reserve(PointCount(spline));
  for (size_t i = 0; i + dimension <= spline.points.size(); i += dimension) {
    data.poles.push_back(PointFrom<Pnt>(&spline.points[i]));
    if (dimension == kCoordinates<Pnt>) continue;
    data.weights.push_back(spline.points[i + dimension - 1]);
    // A weighted point at infinity has no pole. A weight that is all but 0 holds the same point.
    constexpr double kTinyWeight = 1e-20;
    if (data.weights.back() == 0) data.weights.back() = kTinyWeight;
    data.poles.back() /= data.weights.back();
  }
  return data;
}

// False for weights that can't be used; those of a polynomial curve are dropped.
bool SettleWeights(std::vector<double>& weights, size_t poleCount) {
  if (weights.empty()) return true;
  if (weights.size() < poleCount) return false;
  weights.resize(poleCount);
  const auto isUnit = [](double w) { return std::abs(w - 1) <= kUnitWeightTolerance; };
  const auto isZero = [](double w) { return w == 0; };
  if (std::ranges::all_of(weights, isUnit) || std::ranges::all_of(weights, isZero)) weights.clear();
  return std::ranges::all_of(weights, [](double w) { return std::isfinite(w) && w != 0; });
}

// A ring closes only when the knots before its range are its last ones, a period earlier.
bool RepeatWithPeriod(std::span<const double> knots, size_t order) {
  const size_t poleCount = knots.size() - order;
  const double period = knots.back() - knots[order - 1];
  for (size_t i = 0; i + 1 < order; ++i) {
    if (std::abs(knots[i] + period - knots[i + poleCount]) > kSameKnotTolerance * period) {
      return false;
    }
  }
  return true;
}

template <class Pnt>
bool SettleKnots(CDtk_NurbsData<Pnt>& data) {
  const int poleCount = static_cast<int>(data.poles.size());
  if (data.knots.empty() || data.order > poleCount) {
    data.order = std::min(data.order, poleCount);
    const std::vector<double> given = std::exchange(
        data.knots, CDtkTools_MakeUniformKnots(poleCount, data.order, data.form.periodic));
    if (!given.empty() && !data.form.periodic) MapKnots(data.knots, given.front(), given.back());
  }
  const size_t order = static_cast<size_t>(data.order);
  if (data.knots.size() < data.poles.size() + order) return false;
  data.knots.resize(data.poles.size() + order);
  if (AreClamped(data.knots, data.order)) data.form.periodic = false;
  return AreSoundKnots(data.knots, data.order, data.form.periodic) &&
         (!data.form.periodic || RepeatWithPeriod(data.knots, order));
}

// Each inner knot of the spline has one of its own among the finer ones.
bool HoldInnerKnots(std::span<const double> finer, const BSpline& spline, double tolerance) {
  auto partner = finer.begin();
  for (size_t i = static_cast<size_t>(spline.degree) + 1; i < PointCount(spline); ++i) {
    const double knot = spline.knots[i];
    partner = std::lower_bound(partner, finer.end(), knot - tolerance);
    if (partner == finer.end() || *partner++ > knot + tolerance) return false;
  }
  return true;
}

std::vector<double> GrevilleParameters(const std::vector<double>& knots, int order, bool periodic) {
  const std::vector<double> all = periodic ? UnrolledKnots(knots, order) : knots;
  const size_t degree = static_cast<size_t>(order) - 1;
  const KnotRange range = KnotRangeOf(knots, order, periodic);
  std::vector<double> parameters(knots.size() - degree - 1);
  for (size_t i = 0; i < parameters.size(); ++i) {
    double sum = 0;
    for (size_t k = 2; k <= degree; ++k) sum += all[i + k] - all[i + 1];
    parameters[i] = all[i + 1] + sum / static_cast<double>(degree);
    if (periodic && parameters[i] < range.start) parameters[i] += range.end - range.start;
  }
  return parameters;
}

// Turns values at the parameters into the points that take them, where the matrix has no band or
// the parameters leave the knot range.
bool SolveInFull(BSpline& spline, std::span<const double> parameters, bool periodic) {
  const size_t size = parameters.size();
  std::vector<double> matrix(size * size);
  CDtkTools_BSplineBasis basis(spline.knots, spline.degree + 1, periodic);
  for (size_t row = 0; row < size; ++row) {
    basis.Compute(parameters[row], Beyond::kPolynomial);
    for (int k = 0; k <= spline.degree; ++k) {
      matrix[row * size + basis.PoleIndex(k)] += basis.Value(k);
    }
  }
  const DenseSystem system(matrix, size);
  if (system.IsSingular()) return false;
  system.Solve(spline.points, static_cast<size_t>(spline.dimension));
  return true;
}

}  // namespace

// Making

template <class Pnt>
CDtk_NurbsShape<Pnt>::CDtk_NurbsShape()
    : CDtk_NurbsShape(Data{.order = 2, .poles = {Pnt{}, Pnt{}}, .knots = {0, 0, 1, 1}}) {}

template <class Pnt>
CDtk_NurbsShape<Pnt>::CDtk_NurbsShape(Data data)
    : m_data(std::move(data)), m_spline(Unrolled(m_data)) {
  if (IsClamped()) return;
  CutToRange(m_spline, DomainStart(m_spline), DomainEnd(m_spline));
  if (m_data.form.periodic) {
    std::copy_n(m_spline.points.begin(), m_spline.dimension,
                m_spline.points.end() - m_spline.dimension);
  }
}

template <class Pnt>
auto CDtk_NurbsShape<Pnt>::Make(Data data) -> std::optional<CDtk_NurbsShape> {
  if (data.order < 2 || data.poles.size() < 2) return std::nullopt;
  const auto isFinite = [](const Pnt& pole) { return std::isfinite(pole.Norm()); };
  if (!std::ranges::all_of(data.poles, isFinite)) return std::nullopt;
  if (!SettleWeights(data.weights, data.poles.size()) || !SettleKnots(data)) return std::nullopt;
  return CDtk_NurbsShape(std::move(data));
}

template <class Pnt>
auto CDtk_NurbsShape<Pnt>::FromSpline(const BSpline& spline, CDtk_NurbsForm form)
    -> std::optional<CDtk_NurbsShape> {
  const size_t dimension = static_cast<size_t>(spline.dimension);
  if (dimension != kCoordinates<Pnt> && dimension != kCoordinates<Pnt> + 1) return std::nullopt;
  return Make(TablesOf<Pnt>(spline, form));
}

template <class Pnt>
auto CDtk_NurbsShape<Pnt>::Straight(const Pnt& from, const Pnt& to)
    -> std::optional<CDtk_NurbsShape> {
  return Make({.order = 2, .poles = {from, to}, .form = {.uniform = true}});
}

template <class Pnt>
void CDtk_NurbsShape<Pnt>::SetPole(int index, const Pnt& pole) {
  if (index < 0 || index >= PoleCount() || !std::isfinite(pole.Norm())) return;
  const size_t i = static_cast<size_t>(index);
  m_data.poles[i] = pole;
  if (IsClamped()) {
    StorePole(m_data, i, &m_spline.points[i * static_cast<size_t>(m_spline.dimension)]);
  } else {
    *this = CDtk_NurbsShape(std::move(m_data));
  }
}

template <class Pnt>
void DropIdlePoles(CDtk_NurbsData<Pnt>& data) {
  for (size_t i = data.poles.size(); i-- > 0;) {
    if (data.knots[i] != data.knots[i + static_cast<size_t>(data.order)]) continue;
    const auto at = static_cast<ptrdiff_t>(i);
    data.poles.erase(data.poles.begin() + at);
    data.knots.erase(data.knots.begin() + at);
    if (!data.weights.empty()) data.weights.erase(data.weights.begin() + at);
  }
}

// Questions

template <class Pnt>
size_t CDtk_NurbsShape<Pnt>::Nearest(int index) const {
  return static_cast<size_t>(std::clamp(index, 0, PoleCount() - 1));
}

template <class Pnt>
uint32_t CDtk_NurbsShape<Pnt>::FlagWord() const {
  const auto bit = [](bool isSet, uint32_t value) { return isSet ? value : 0; };
  return bit(IsRational(), kRational) | bit(Form().interpolated, kInterpolated) |
         bit(Form().periodic, kPeriodic) | bit(Form().uniform, kUniform);
}

template <class Pnt>
double CDtk_NurbsShape<Pnt>::ParameterLimit(double limit) const {
  return limit * std::min(1.0, KnotLength());
}

template <class Pnt>
bool CDtk_NurbsShape<Pnt>::HasSameBasis(const CDtk_NurbsShape& other) const {
  return Order() == other.Order() && Form().periodic == other.Form().periodic &&
         AreSameWeights(Weights(), other.Weights()) &&
         AreSameKnots(Knots(), {KnotStart(), KnotEnd()}, other.Knots(),
                      {other.KnotStart(), other.KnotEnd()}, cdtk::kTolerance * KnotLength());
}

template <class Pnt>
bool CDtk_NurbsShape<Pnt>::IsClamped() const {
  return AreClamped(m_data.knots, m_data.order);
}

template <class Pnt>
bool CDtk_NurbsShape<Pnt>::IsDegenerate() const {
  return std::ranges::all_of(m_data.poles, [&](const Pnt& pole) {
    return (pole - FirstPole()).Norm() <= cdtk::kTolerance;
  });
}

template <class Pnt>
bool CDtk_NurbsShape<Pnt>::EndPolesMeet() const {
  return LastPole().IsEqual(FirstPole(), cdtk::kTolerance);
}

template <class Pnt>
bool CDtk_NurbsShape<Pnt>::IsStraight(double tolerance) const {
  auto way = LastPole() - FirstPole();
  const double length = way.Normalize();
  return std::ranges::all_of(Poles().subspan(1, Poles().size() - 2), [&](const Pnt& pole) {
    const auto fromFirst = pole - FirstPole();
    const double along = fromFirst.DotProduct(way);
    return cdtk::CrossNorm(fromFirst, way) <= tolerance && -tolerance <= along &&
           along <= length + tolerance;
  });
}

template <class Pnt>
double CDtk_NurbsShape<Pnt>::PolygonLength() const {
  double length = 0;
  for (int i = 1; i < PoleCount(); ++i) length += (Pole(i) - Pole(i - 1)).Norm();
  return length;
}

template <class Pnt>
CDtk_CurvePoint<Pnt> CDtk_NurbsShape<Pnt>::Evaluate(double t, int order) const {
  using Vector = CDtk_Vector<Pnt>;
  constexpr int kHighestOrder = 3;
  constexpr size_t kSize = kCoordinates<Pnt>;
  std::array<double, (kHighestOrder + 1) * kSize> numbers{};
  order = std::clamp(order, 0, kHighestOrder);
  if (IsRational()) {
    EvaluateRational(m_spline, t, order, numbers);
  } else {
    ::Evaluate(m_spline, t, order, numbers);
  }
  const auto row = [&](size_t k) { return PointFrom<Pnt>(&numbers[k * kSize]); };
  return {t, row(0), Vector(row(1)), Vector(row(2)), Vector(row(3))};
}

template <class Pnt>
double CDtk_NurbsShape<Pnt>::WeightAt(double t) const {
  if (!IsRational()) return 1;
  std::array<double, kCoordinates<Pnt> + 1> weighted{};
  ::Evaluate(m_spline, t, 0, weighted);
  return weighted.back();
}

// The same curve in other tables

template <class Pnt>
CDtk_NurbsShape<Pnt> CDtk_NurbsShape<Pnt>::Clamped() const {
  if (IsClamped()) return *this;
  return CDtk_NurbsShape(TablesOf<Pnt>(m_spline, {.interpolated = Form().interpolated}));
}

template <class Pnt>
CDtk_NurbsShape<Pnt> CDtk_NurbsShape<Pnt>::Raised(int order) const {
  if (order <= Order()) return Clamped();
  BSpline raised = m_spline;
  RaiseDegree(raised, order - 1);
  return CDtk_NurbsShape(TablesOf<Pnt>(raised, {}));
}

template <class Pnt>
CDtk_NurbsShape<Pnt> CDtk_NurbsShape<Pnt>::Reversed() const {
  Data data = m_data;
  if (Form().periodic) {
    // Unrolled and turned, the ring begins with the last pole that it repeats.
    data.knots = UnrolledKnots(data.knots, Order());
    std::ranges::rotate(data.poles, data.poles.begin() + (Order() - 1));
    if (IsRational()) std::ranges::rotate(data.weights, data.weights.begin() + (Order() - 1));
  }
  std::ranges::reverse(data.poles);
  std::ranges::reverse(data.weights);
  std::ranges::reverse(data.knots);
  data.knots.resize(m_data.knots.size());
  for (double& knot : data.knots) knot = Mirrored(knot, {KnotStart(), KnotEnd()});
  DropIdlePoles(data);  // knots that rounding made equal
  return CDtk_NurbsShape(std::move(data));
}

template <class Pnt>
auto CDtk_NurbsShape<Pnt>::Reparametrized(double start, double end) const
    -> std::optional<CDtk_NurbsShape> {
  Data data = m_data;
  for (double& knot : data.knots) knot = Stretched(knot, {KnotStart(), KnotEnd()}, {start, end});
  return Make(std::move(data));
}

template <class Pnt>
auto CDtk_NurbsShape<Pnt>::Refined(std::vector<double> knots, bool periodic) const
    -> std::optional<CDtk_NurbsShape> {
  if (!AreSoundKnots(knots, Order(), periodic)) return std::nullopt;
  const KnotRange given = KnotRangeOf(knots, Order(), periodic);
  const double tolerance = ParameterLimit(kSameKnotTolerance);
  if (std::abs(given.start - KnotStart()) >= tolerance ||
      std::abs(given.end - KnotEnd()) >= tolerance) {
    for (double& knot : knots) knot = Stretched(knot, given, {KnotStart(), KnotEnd()});
  }
  if (!HoldInnerKnots(knots, m_spline, kSameKnotTolerance * std::max(1.0, KnotLength()))) {
    return std::nullopt;
  }

  const size_t dimension = static_cast<size_t>(m_spline.dimension);
  const size_t order = static_cast<size_t>(Order());
  const size_t count = knots.size() - order;
  const std::vector<double> all = periodic ? UnrolledKnots(knots, Order()) : knots;
  BSpline refined{m_spline.degree, m_spline.dimension, std::move(knots), {}};
  refined.points.resize(count * dimension);
  CDtkTools_BSplineBasis basis(m_spline.knots, Order(), false);
  for (size_t i = 0; i < count; ++i) {
    // Behind a multiple knot at the seam, the first poles of a ring act only where they come again.
    const bool comesAgain = periodic && all[i + order] <= all[order - 1];
    basis.Prepare(all, comesAgain ? i + count : i);
    for (int k = 0; k < Order(); ++k) {
      const double* old = &m_spline.points[basis.PoleIndex(k) * dimension];
      for (size_t c = 0; c < dimension; ++c)
        refined.points[i * dimension + c] += basis.Value(k) * old[c];
    }
  }
  return FromSpline(refined, {.periodic = periodic});
}

template <class Pnt>
auto CDtk_NurbsShape<Pnt>::Interpolated(int order, std::vector<double> knots, bool periodic) const
    -> std::optional<CDtk_NurbsShape> {
  if (!AreSoundKnots(knots, order, periodic)) return std::nullopt;
  const std::vector<double> parameters = GrevilleParameters(knots, order, periodic);
  const size_t dimension = static_cast<size_t>(m_spline.dimension);
  BSpline spline{order - 1, m_spline.dimension, std::move(knots), {}};
  spline.points.resize(parameters.size() * dimension);
  for (size_t i = 0; i < parameters.size(); ++i) {
    ::Evaluate(m_spline, parameters[i], 0, {&spline.points[i * dimension], dimension});
  }
  if (!AreClamped(spline.knots, order)) {
    if (!SolveInFull(spline, parameters, periodic)) return std::nullopt;
    return FromSpline(spline, {.periodic = periodic});
  }
  const auto system = Interpolation::Create(spline.degree, spline.knots, parameters);
  if (!system) return std::nullopt;
  return FromSpline(system->Through(std::move(spline.points), spline.dimension));
}

template class CDtk_NurbsShape<Dtk_pnt>;
template class CDtk_NurbsShape<Dtk_2dpnt>;
template void DropIdlePoles(CDtk_NurbsData<Dtk_pnt>&);
template void DropIdlePoles(CDtk_NurbsData<Dtk_2dpnt>&);
