#include "sources/util/surfaces/Dtk_RuledSurface.h"

#include <algorithm>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/GeometryReference.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/ProfileCurve.h"

namespace {

Dtk_Range TrimOf(const Dtk_Curve& rail) { return {rail.GetParamMin(), rail.GetParamMax()}; }

// From the derivatives of the rails by u.
Dtk_dir Between(const Dtk_dir& first, const Dtk_dir& second, double v, int vOrder) {
  if (vOrder == 0) return first + v * (second - first);
  return vOrder == 1 ? second - first : Dtk_dir();
}

}  // namespace

Dtk_RuledSurfacePtr Dtk_RuledSurface::Create(const Dtk_CurvePtr& first,
                                             const Dtk_CurvePtr& second) {
  if (!first || !second) return nullptr;
  return new Dtk_RuledSurface(first, second);
}

Dtk_RuledSurface::Dtk_RuledSurface(const Dtk_RuledSurface& other)
    : Dtk_Surface(other),
      m_first(Dtk_CloneCurve(other.m_first)),
      m_second(Dtk_CloneCurve(other.m_second)) {}

void Dtk_RuledSurface::UnshareGeometry() {
  m_first = Dtk_CloneCurve(m_first);
  m_second = Dtk_CloneCurve(m_second);
}

// Rails without an end have no range to fit.
Dtk_RuledSurface::RailParameter Dtk_RuledSurface::OnSecondCurve(double u) const {
  const Dtk_Range from = TrimOf(*m_first), to = TrimOf(*m_second);
  if (from == to || from.Length() == 0 || !HasEnds({from.start, from.end, to.start, to.end}))
    return {u, 1};
  return {std::lerp(to.start, to.end, (u - from.start) / from.Length()),
          to.Length() / from.Length()};
}

size_t Dtk_RuledSurface::GetSize() const {
  return Dtk_Surface::GetSize() + sizeof *this - sizeof(Dtk_Surface) + m_first->GetSize() +
         m_second->GetSize();
}

int Dtk_RuledSurface::Transform(const Dtk_transfo& transform) {
  if (m_first == m_second) m_second = Dtk_CloneCurve(m_first);
  for (Dtk_CurvePtr* rail : {&m_first, &m_second})
    Dtk_MoveProfile(*rail, TrimOf(**rail), transform);
  ReleaseForms();
  return dtkNoError;
}

int Dtk_RuledSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_Surface::Serialize(file);
  Dtk_SerializeRequiredRef(file, m_first);
  Dtk_SerializeRequiredRef(file, m_second);
  return file.Status();
}

Dtk_Result<Dtk_Domain> Dtk_RuledSurface::GetNaturalDomain() const {
  const auto [low, high] = std::minmax({m_first->GetParamMin(), m_first->GetParamMax()});
  return {dtkNoError, {low, high, 0, 1}};
}

Dtk_Result<Dtk_pnt> Dtk_RuledSurface::EvaluatePoint(double u, double v) const {
  const Dtk_Result<Dtk_pnt> first = m_first->EvaluatePoint(u);
  if (!first) return {first.status};
  const Dtk_Result<Dtk_pnt> second = m_second->EvaluatePoint(OnSecondCurve(u).value);
  if (!second) return {second.status};
  return {dtkNoError, *first + v * (*second - *first)};
}

Dtk_Result<Dtk_RuledSurface::OnRails> Dtk_RuledSurface::EvaluateRails(
    double u, int order, Dtk_Extension extension) const {
  const Dtk_Result<Dtk_dir> first = m_first->EvaluateDerivative(u, order, extension);
  if (!first) return {first.status};
  const RailParameter t = OnSecondCurve(u);
  const Dtk_Result<Dtk_dir> second = m_second->EvaluateDerivative(t.value, order, extension);
  return {second.status, {*first, std::pow(t.speed, order) * *second}};
}

Dtk_Result<Dtk_dir> Dtk_RuledSurface::EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                                         Dtk_Extension extension) const {
  if (vOrder >= 2) return {};
  const Dtk_Result<OnRails> rails = EvaluateRails(u, uOrder, extension);
  if (!rails) return {rails.status};
  return {dtkNoError, Between(rails->first, rails->second, v, vOrder)};
}

int Dtk_RuledSurface::EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                                          std::span<Dtk_dir> table, Dtk_Extension extension) const {
  for (int i = 0; i <= orders.u; ++i) {
    const Dtk_Result<OnRails> rails = EvaluateRails(u, i, extension);
    if (!rails) return rails.status;
    for (int j = 0; j <= orders.v; ++j)
      table[orders.IndexOf(i, j)] = Between(rails->first, rails->second, v, j);
  }
  return dtkNoError;
}
