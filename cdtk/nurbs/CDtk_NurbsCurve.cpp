#include "cdtk/nurbs/CDtk_NurbsCurve.h"

#include <algorithm>
#include <cmath>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/nurbs/NurbsCut.h"
#include "cdtk/nurbs/NurbsExtend.h"
#include "cdtk/nurbs/NurbsSpacing.h"

using cdtk::kTolerance;

namespace {

// The cosine above which the end legs of a closed curve make it periodic.
constexpr double kSmoothSeamCosine = 0.8;

struct SamplingRule {
  int most;             // for long curves
  int perRationalPole;  // for short ones
  int perLegUpTo6Poles, perLegUpTo10Poles;
};
constexpr SamplingRule kSamplingInSpace{1500, 10, 8, 5};
constexpr SamplingRule kSamplingInPlane{750, 5, 6, 3};

int SampleCountOf(int poles, int order, bool rational, const SamplingRule& rule) {
  const int legs = poles - 1;
  if (order == 2) return legs;
  if (rational)
    return poles >= rule.most ? legs : std::min(rule.perRationalPole * poles, rule.most);
  if (poles > 25) return std::min(legs, rule.most);
  return legs * (poles > 10 ? 2 : poles > 6 ? rule.perLegUpTo10Poles : rule.perLegUpTo6Poles);
}

template <class Pnt>
bool EndsMeet(const CDtk_NurbsShape<Pnt>& shape) {
  return shape.IsClamped() ? shape.EndPolesMeet() : shape.Clamped().EndPolesMeet();
}

template <class Pnt>
bool EndLegsAgree(const CDtk_NurbsShape<Pnt>& shape) {
  if (!shape.IsClamped()) return EndLegsAgree(shape.Clamped());
  const auto first = (shape.Pole(1) - shape.FirstPole()).GetNormalized();
  const auto last = (shape.LastPole() - shape.Pole(shape.PoleCount() - 2)).GetNormalized();
  return first.DotProduct(last) > kSmoothSeamCosine;
}

void WritePole(CDtkTools_BrepFile& file, const Dtk_pnt& pole) { file.WritePnt(pole); }
void WritePole(CDtkTools_BrepFile& file, const Dtk_2dpnt& pole) { file.WritePnt2d(pole); }

}  // namespace

// The carrier

template <class Curve>
bool CDtk_NurbsCurve<Curve>::IsParameterInKnotRange(double t) const {
  return t > m_shape.KnotStart() - kTolerance && t < m_shape.KnotEnd() + kTolerance;
}

template <class Curve>
auto CDtk_NurbsCurve<Curve>::ShapeOverRange(Beyond beyond) const -> std::optional<NurbsShape> {
  if (!this->HasFiniteRange()) return std::nullopt;
  const KnotRange range{this->m_start, this->m_end};
  return this->m_periodic ? OverRangeOfRing(m_shape, range) : OverRange(m_shape, range, beyond);
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::Write(CDtkTools_BrepFile& file, int owners) const {
  Curve::Write(file, owners);
  file.WriteInt3(PoleCount(), Order(), static_cast<int32_t>(m_shape.FlagWord()));
  for (const Point& pole : m_shape.Poles()) WritePole(file, pole);
  if (IsRational()) file.WriteDoubles(m_shape.Weights());
  file.WriteDoubles(m_shape.Knots());
}

// Setting it

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetShape(NurbsShape shape) {
  m_shape = std::move(shape);
  this->m_start = m_shape.KnotStart();
  this->m_end = m_shape.KnotEnd();
  UpdateSampleCount();
  UpdateClosure();
}

template <class Curve>
bool CDtk_NurbsCurve<Curve>::SetShapeIfAny(std::optional<NurbsShape> shape) {
  if (!shape) return false;
  SetShape(std::move(*shape));
  return true;
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetEquivalentShape(NurbsShape shape) {
  m_shape = std::move(shape);
  this->DropCaches();
}

template <class Curve>
bool CDtk_NurbsCurve<Curve>::Init(NurbsData data) {
  return SetShapeIfAny(NurbsShape::Make(std::move(data)));
}

template <class Curve>
bool CDtk_NurbsCurve<Curve>::Allocate(int poleCount, int order, CDtk_NurbsForm form) {
  if (order < 2 || poleCount < order) return false;
  return Init(
      {.order = order, .poles = std::vector<Point>(static_cast<size_t>(poleCount)), .form = form});
}

// Other poles or weights on the same knots.
template <class Curve>
bool CDtk_NurbsCurve<Curve>::ChangeTables(NurbsData data) {
  auto changed = NurbsShape::Make(std::move(data));
  if (!changed) return false;
  m_shape = std::move(*changed);
  UpdateClosure();
  return true;
}

template <class Curve>
bool CDtk_NurbsCurve<Curve>::SetKnots(std::span<const double> knots) {
  NurbsData data = m_shape.Tables();
  data.knots.assign(knots.begin(), knots.end());
  return Init(std::move(data));
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::MakeUniformKnots(bool periodic) {
  NurbsData data = m_shape.Tables();
  data.knots.clear();
  data.form.periodic = periodic;
  data.form.uniform = true;
  Init(std::move(data));
}

template <class Curve>
bool CDtk_NurbsCurve<Curve>::SetPoles(std::span<const Point> poles) {
  NurbsData data = m_shape.Tables();
  if (poles.size() < data.poles.size()) return false;
  std::copy_n(poles.begin(), data.poles.size(), data.poles.begin());
  return ChangeTables(std::move(data));
}

template <class Curve>
bool CDtk_NurbsCurve<Curve>::SetWeights(std::span<const double> weights) {
  if (weights.empty()) return true;
  NurbsData data = m_shape.Tables();
  data.weights.assign(weights.begin(), weights.end());
  return ChangeTables(std::move(data));
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetPole(const Point& pole, int index) {
  if (index < 0 || index >= PoleCount()) return;
  m_shape.SetPole(index, pole);
  if (index == 0 || index == PoleCount() - 1 || !m_shape.IsClamped()) {
    UpdateClosure();
  } else {
    UpdateState();
  }
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetWeight(double weight, int index) {
  if (index < 0 || index >= PoleCount()) return;
  NurbsData data = m_shape.Tables();
  data.weights.resize(data.poles.size(), 1.0);
  data.weights[static_cast<size_t>(index)] = weight;
  ChangeTables(std::move(data));
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::UpdateClosure() {
  const bool mayClose = PoleCount() > 2 && !(kInSpace && m_shape.IsDegenerate());
  SetClosed(mayClose && (m_shape.Form().periodic || EndsMeet(m_shape)));
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetClosed(bool closed) {
  this->m_closed = closed;
  UpdateState();
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::TakeRangeOf(const CDtk_CurveState& twin) {
  this->m_start = twin.Start();
  this->m_end = twin.End();
  if (!twin.IsPeriodic()) return;
  this->m_periodic = true;
  this->m_period = twin.Period();
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::UpdateState() {
  const bool periodic = m_shape.Form().periodic || (this->m_closed && EndLegsAgree(m_shape));
  if (this->m_periodic && !periodic) {  // no range leads over the seam any more
    this->m_start = m_shape.KnotStart();
    this->m_end = m_shape.KnotEnd();
  }
  this->m_periodic = periodic;
  this->m_period = periodic ? m_shape.KnotLength() : 0;
  this->DropCaches();
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::UpdateSampleCount() {
  this->m_sampleCount = SampleCountOf(PoleCount(), Order(), IsRational(),
                                      kInSpace ? kSamplingInSpace : kSamplingInPlane);
}

// Knots and parameters

template <class Curve>
void CDtk_NurbsCurve<Curve>::StretchParameters(KnotRange knotRange) {
  auto stretched = m_shape.Reparametrized(knotRange.start, knotRange.end);
  if (!stretched) return;
  const KnotRange old{m_shape.KnotStart(), m_shape.KnotEnd()};
  this->m_start = Stretched(this->m_start, old, knotRange);
  this->m_end = Stretched(this->m_end, old, knotRange);
  if (this->m_periodic) this->m_period = stretched->KnotLength();
  SetEquivalentShape(std::move(*stretched));
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::NormalizeToPoleCount() {
  StretchParameters({0, static_cast<double>(PoleCount())});
}

template <class Curve>
DistinctKnots CDtk_NurbsCurve<Curve>::GetDistinctKnots(double tolerance) {
  DistinctKnots distinct = GroupKnots(m_shape.Knots(), Order(), tolerance);
  std::vector<double> knots = ToFullKnots(distinct);
  if (std::ranges::equal(knots, m_shape.Knots())) return distinct;
  NurbsData data = m_shape.Tables();
  data.knots = std::move(knots);
  if (auto snapped = NurbsShape::Make(std::move(data))) SetShapeUnderRange(std::move(*snapped));
  return distinct;
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetShapeUnderRange(NurbsShape shape) {
  if (this->m_start == m_shape.KnotStart()) this->m_start = shape.KnotStart();
  if (this->m_end == m_shape.KnotEnd()) this->m_end = shape.KnotEnd();
  if (this->m_periodic) this->m_period = shape.KnotLength();
  SetEquivalentShape(std::move(shape));
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::MakeNonPeriodic() {
  if (m_shape.Form().periodic) SetEquivalentShape(m_shape.Clamped());
}

template <class Curve>
bool CDtk_NurbsCurve<Curve>::ReparametrizeSegmentsByPolygon() {
  if (m_shape.Form().periodic) return false;
  const auto whole = ShapeOverRange();
  return whole && SetShapeIfAny(WithPiecesSpacedByPolygon(*whole));
}

// Changing it

template <class Curve>
bool CDtk_NurbsCurve<Curve>::KeepPoleRange(int first, int last, double t1, double t2) {
  auto piece = PieceOfShape(m_shape, {first, last, {t1, t2}});
  if (!piece) return false;
  const bool closed = (kInSpace || this->m_closed) && CloseNearEnds(*piece);
  SetShape(std::move(*piece));
  SetClosed(closed);
  return true;
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::Reverse() {
  const KnotRange knots{m_shape.KnotStart(), m_shape.KnotEnd()};
  double start = Mirrored(this->m_end, knots);
  double end = Mirrored(this->m_start, knots);
  if (this->m_periodic && start < knots.start - ParameterLimit(kTolerance)) {
    start += this->m_period;
    end += this->m_period;
  }
  this->m_start = start;
  this->m_end = end;
  if (this->m_offset != 0) this->m_offset = -this->m_offset;
  SetEquivalentShape(m_shape.Reversed());
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::Translate(const Vector& vector) {
  MovePoles([&](const Point& pole) { return pole + vector; });
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::ClampAtEnds() {
  if (this->m_periodic) {
    if (auto turn = ShapeOverRange()) SetEquivalentShape(std::move(*turn));
  } else {
    const KnotRange inside{std::max(this->m_start, m_shape.KnotStart()),
                           std::min(this->m_end, m_shape.KnotEnd())};
    auto part = inside.start < inside.end ? OverRange(m_shape, inside, {}) : ShapeOverRange();
    if (part) SetEquivalentShape(std::move(*part));
  }
  this->m_start = m_shape.KnotStart();
  this->m_end = m_shape.KnotEnd();
}

template <class Curve>
void CDtk_NurbsCurve<Curve>::SetEnd(const Point& point, const Vector& direction, bool atStart) {
  constexpr int kFewestPoles = 4;  // two for each end
  if (!std::isfinite(point.Norm() + direction.Norm())) return;
  ClampAtEnds();
  if (PoleCount() < kFewestPoles) SetShape(m_shape.Raised(Order() + kFewestPoles - PoleCount()));
  const int neighbour = atStart ? 1 : PoleCount() - 2;
  const Vector leg = m_shape.Pole(neighbour) - point;
  double reach = leg.DotProduct(direction);
  if (std::abs(reach) < kTolerance) reach = leg.Norm();
  m_shape.SetPole(neighbour, point + direction * reach);
  SetPole(point, atStart ? 0 : PoleCount() - 1);
}

template class CDtk_NurbsCurve<CDtk3d_Curve>;
template class CDtk_NurbsCurve<CDtk2d_Curve>;
