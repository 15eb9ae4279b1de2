#include "sources/util/surfaces/Dtk_NurbsSurface.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "numeric/KnotVector.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/IdleEnds.h"
#include "sources/util/surfaces/SurfaceClosure.h"

namespace {

using Direction = Dtk_NurbsSurfaceDefinition::Direction;

constexpr uint32_t kHighestDegree = 254;  // multiplicities up to degree + 1 fit a byte
constexpr double kUnitWeight = 1e-10;     // a weight that is so near to 1 is none

Dtk_tab<double> FullKnots(const Direction& direction) {
  Dtk_tab<double> knots;
  if (direction.knots.Count() != direction.multiplicities.Count()) return knots;
  for (size_t i = 0; i < direction.knots.Count(); ++i)
    knots.Append(Dtk_tab<double>(direction.multiplicities[i], direction.knots[i]));
  return knots;
}

Direction DirectionOf(uint32_t degree, std::span<const double> knots) {
  const DistinctKnots distinct = ToDistinctKnots(knots);
  Direction direction{.degree = degree, .knots = Dtk_tab<double>(distinct.values)};
  for (const int multiplicity : distinct.multiplicities)
    direction.multiplicities.PushBack(static_cast<uint8_t>(multiplicity));
  return direction;
}

// Row after row; nothing unless there are so many rows of that length.
template <class T>
std::optional<Dtk_tab<T>> Flattened(const Dtk_tab<Dtk_tab<T>>& rows, size_t count, size_t length) {
  if (rows.Count() != count) return std::nullopt;
  Dtk_tab<T> all;
  for (const Dtk_tab<T>& row : rows) {
    if (row.Count() != length) return std::nullopt;
    all.Append(row);
  }
  return all;
}

void DropIdlePoints(Dtk_NurbsSurfaceArrays& arrays) {
  const IdleEnds u = FindIdleEnds(arrays.uKnots, arrays.uDegree);
  const IdleEnds v = FindIdleEnds(arrays.vKnots, arrays.vDegree);
  if (!u.Any() && !v.Any()) return;
  const size_t rows = arrays.uKnots.Count() - arrays.uDegree - 1;
  const size_t columns = arrays.vKnots.Count() - arrays.vDegree - 1;
  const auto drop = [&](auto& values) {
    if (values.Count() != rows * columns) return;
    std::decay_t<decltype(values)> kept;
    for (size_t row = u.atStart; row + u.atEnd < rows; ++row)
      for (size_t column = v.atStart; column + v.atEnd < columns; ++column)
        kept.PushBack(values[row * columns + column]);
    values = std::move(kept);
  };
  drop(arrays.points);
  drop(arrays.weights);
  arrays.uKnots = u.TakenFrom(arrays.uKnots);
  arrays.vKnots = v.TakenFrom(arrays.vKnots);
}

bool AreNoWeights(const Dtk_tab<double>& weights) {
  return std::ranges::all_of(weights, [](double w) { return std::abs(w - 1) <= kUnitWeight; }) ||
         std::ranges::all_of(weights, [](double w) { return w == 0; });
}

Dtk_NurbsSurfaceArrays ArraysOf(const BSplineSurface& spline, Dtk_TypeId type) {
  Dtk_NurbsSurfaceArrays arrays{.uDegree = static_cast<uint32_t>(spline.uDegree),
                                .vDegree = static_cast<uint32_t>(spline.vDegree),
                                .uKnots = Dtk_tab<double>(spline.uKnots),
                                .vKnots = Dtk_tab<double>(spline.vKnots),
                                .typeBeforeConversion = type};
  const size_t dimension = static_cast<size_t>(spline.dimension);
  for (size_t i = 0; i + dimension <= spline.points.size(); i += dimension) {
    const double weight = dimension == 4 ? spline.points[i + 3] : 1;
    arrays.points.PushBack(Dtk_pnt{spline.points[i], spline.points[i + 1], spline.points[i + 2]} /
                           weight);
    if (dimension == 4) arrays.weights.PushBack(weight);
  }
  return arrays;
}

// The part where the surface is complete, clamped.
Dtk_NurbsSurfacePtr ClampedCopy(const Dtk_NurbsSurface& surface) {
  BSplineSurface spline = surface.Spline();
  for (const Along along : kBothDirections) {
    BSpline rows = AsCurve(spline, along);
    CutToRange(rows, DomainStart(rows), DomainEnd(rows));
    SetFromCurve(spline, along, std::move(rows));
  }
  return Dtk_NurbsSurface::Create(spline);
}

}  // namespace

// --- Construction ---

Dtk_NurbsSurfacePtr Dtk_NurbsSurface::Create(const Dtk_NurbsSurfaceDefinition& definition) {
  Dtk_NurbsSurfaceArrays arrays{.uDegree = definition.u.degree,
                                .vDegree = definition.v.degree,
                                .uKnots = FullKnots(definition.u),
                                .vKnots = FullKnots(definition.v),
                                .typeBeforeConversion = definition.typeBeforeConversion};
  const size_t rows = arrays.uKnots.Count() - arrays.uDegree - 1;
  const size_t columns = arrays.vKnots.Count() - arrays.vDegree - 1;
  const auto points = Flattened(definition.points, rows, columns);
  const auto weights =
      Flattened(definition.weights, definition.weights.IsEmpty() ? 0 : rows, columns);
  if (!points || !weights) return nullptr;
  arrays.points = *points;
  arrays.weights = *weights;
  return Create(std::move(arrays));
}

Dtk_NurbsSurfacePtr Dtk_NurbsSurface::Create(Dtk_NurbsSurfaceArrays arrays) {
  const Dtk_NurbsSurfacePtr surface = new Dtk_NurbsSurface();
  DropIdlePoints(arrays);
  return surface->SetArrays(std::move(arrays)) == dtkNoError ? surface : nullptr;
}

Dtk_NurbsSurfacePtr Dtk_NurbsSurface::Create(const BSplineSurface& spline,
                                             Dtk_TypeId typeBeforeConversion) {
  if (spline.dimension != 3 && spline.dimension != 4) return nullptr;
  return Create(ArraysOf(spline, typeBeforeConversion));
}

int Dtk_NurbsSurface::SetArrays(Dtk_NurbsSurfaceArrays arrays) {
  if (std::max(arrays.uDegree, arrays.vDegree) > kHighestDegree) return dtkErrorCannotCompute;
  if (!arrays.weights.IsEmpty() && arrays.weights.Count() != arrays.points.Count())
    return dtkErrorCannotCompute;
  if (AreNoWeights(arrays.weights)) arrays.weights.Clear();
  const auto isWeight = [](double weight) { return std::isfinite(weight) && weight != 0; };
  const auto isPoint = [](const Dtk_pnt& p) { return std::isfinite(p.x + p.y + p.z); };
  if (!std::ranges::all_of(arrays.weights, isWeight) ||
      !std::ranges::all_of(arrays.points, isPoint))
    return dtkErrorCannotCompute;

  const int dimension = arrays.weights.IsEmpty() ? 3 : 4;
  BSplineSurface spline{
      static_cast<int>(arrays.uDegree),
      static_cast<int>(arrays.vDegree),
      dimension,
      {arrays.uKnots.begin(), arrays.uKnots.end()},
      {arrays.vKnots.begin(), arrays.vKnots.end()},
      std::vector<double>(arrays.points.Count() * static_cast<size_t>(dimension))};
  if (!IsValid(spline)) return dtkErrorCannotCompute;

  m_directions = {DirectionOf(arrays.uDegree, spline.uKnots),
                  DirectionOf(arrays.vDegree, spline.vKnots)};
  m_points = std::move(arrays.points);
  m_weights = std::move(arrays.weights);
  m_spline = std::move(spline);
  m_typeBeforeConversion = arrays.typeBeforeConversion;
  for (size_t i = 0; i < m_points.Count(); ++i) StoreInSpline(i);
  ShapeChanged();
  return dtkNoError;
}

void Dtk_NurbsSurface::StoreInSpline(size_t index) {
  const double weight = IsRational() ? m_weights[index] : 1;
  double* stored = &m_spline.points[index * static_cast<size_t>(m_spline.dimension)];
  stored[0] = weight * m_points[index].x;
  stored[1] = weight * m_points[index].y;
  stored[2] = weight * m_points[index].z;
  if (IsRational()) stored[3] = weight;
}

void Dtk_NurbsSurface::ShapeChanged() {
  for (Closure& closure : m_closure) closure.found.reset();
  ReleaseForms();
}

// --- Data ---

const std::vector<double>& Dtk_NurbsSurface::GetKnotVector(Along along) const {
  return along == Along::kU ? m_spline.uKnots : m_spline.vKnots;
}

bool Dtk_NurbsSurface::IsClamped(Along along) const {
  const Direction& direction = Knots(along);
  return std::min(*direction.multiplicities.begin(), *(direction.multiplicities.end() - 1)) >
         direction.degree;
}

size_t Dtk_NurbsSurface::IndexOf(size_t i, size_t j) const {
  if (i >= GetNumUPoints() || j >= GetNumVPoints()) dtk_ThrowOutOfRange();
  return i * GetNumVPoints() + j;
}

Dtk_NurbsSurfaceArrays Dtk_NurbsSurface::GetArrays() const {
  return {GetUDegree(),
          GetVDegree(),
          Dtk_tab<double>(m_spline.uKnots),
          Dtk_tab<double>(m_spline.vKnots),
          m_points,
          m_weights,
          m_typeBeforeConversion};
}

void Dtk_NurbsSurface::SetPoint(size_t i, size_t j, const Dtk_pnt& point) {
  m_points[IndexOf(i, j)] = point;
  StoreInSpline(IndexOf(i, j));
  ShapeChanged();
}

int Dtk_NurbsSurface::SetKnotVector(Along along, std::span<const double> knots) {
  Dtk_NurbsSurfaceArrays arrays = GetArrays();
  (along == Along::kU ? arrays.uKnots : arrays.vKnots) =
      Dtk_tab<double>(std::vector(knots.begin(), knots.end()));
  return SetArrays(std::move(arrays));
}

int Dtk_NurbsSurface::SetControlNet(const Dtk_tab<Dtk_tab<Dtk_pnt>>& rows) {
  const auto points = Flattened(rows, GetNumUPoints(), GetNumVPoints());
  if (!points) return dtkErrorCannotCompute;
  Dtk_NurbsSurfaceArrays arrays = GetArrays();
  arrays.points = *points;
  return SetArrays(std::move(arrays));
}

int Dtk_NurbsSurface::SetWeightsFromRows(const Dtk_tab<Dtk_tab<double>>& rows) {
  const auto weights = Flattened(rows, GetNumUPoints(), GetNumVPoints());
  if (!weights) return dtkErrorCannotCompute;
  Dtk_NurbsSurfaceArrays arrays = GetArrays();
  arrays.weights = *weights;
  return SetArrays(std::move(arrays));
}

int Dtk_NurbsSurface::SetRows(Along along, BSpline rows) {
  if (!IsValid(rows)) return dtkErrorCannotCompute;
  BSplineSurface spline = m_spline;
  SetFromCurve(spline, along, std::move(rows));
  return SetArrays(ArraysOf(spline, m_typeBeforeConversion));
}

// --- Closure ---

void Dtk_NurbsSurface::SetClosed(Along along, bool closed) {
  m_closure[static_cast<size_t>(along)].given = closed;
  ReleaseForms();
}

bool Dtk_NurbsSurface::Closes(Along along) const {
  constexpr double kRowsMeet = 1e-8;
  Closure& closure = m_closure[static_cast<size_t>(along)];
  if (closure.given) return *closure.given;
  if (!closure.found) {
    const Dtk_NurbsSurfacePtr clamped = IsClamped(along) ? nullptr : ClampedCopy(*this);
    const Dtk_Closure rows = Dtk_CheckNurbsSurfaceClosure(clamped ? *clamped : *this, kRowsMeet);
    closure.found = along == Along::kU ? rows.inU : rows.inV;
  }
  return *closure.found;
}

// --- As an entity ---

size_t Dtk_NurbsSurface::GetSize() const {
  const size_t numbers =
      2 * (m_spline.points.size() + m_spline.uKnots.size() + m_spline.vKnots.size());
  return Dtk_Surface::GetSize() + sizeof *this - sizeof(Dtk_Surface) + numbers * sizeof(double);
}

// Rows that met still do, whatever the scale makes of the gap between them.
int Dtk_NurbsSurface::Transform(const Dtk_transfo& transform) {
  for (const Along along : kBothDirections) Closes(along);
  for (size_t i = 0; i < m_points.Count(); ++i) {
    m_points[i] = transform.TransformPoint(m_points[i]);
    StoreInSpline(i);
  }
  SetTransformedFlag();
  ReleaseForms();
  return dtkNoError;
}

// A box that passes the seam needs points from both ends: that direction stays whole.
Dtk_NurbsSurfacePtr Dtk_NurbsSurface::MakeNurbs(const std::optional<Dtk_Domain>& box) const {
  constexpr double kSameKnot = 1e-8;
  const Dtk_NurbsSurfacePtr copy = Create(*this);
  if (!box || !HasDomain()) return copy;
  Dtk_Domain part = *box;
  for (const Along along : kBothDirections) {
    const Dtk_Range range = RangeOf(part, along), whole = RangeOf(GetNaturalDomain().value, along);
    const bool isBeyond =
        range.start < whole.start - kSameKnot || range.end > whole.end + kSameKnot;
    if (isBeyond && Closes(along)) part = WithRange(part, along, whole);
  }
  copy->TrimToBox(part, kSameKnot);
  return copy;
}
