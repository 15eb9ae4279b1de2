#include "sources/util/surfaces/Dtk_Surface.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/DerivativeTable.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

namespace {

constexpr double kSameBound = 1e-10;
constexpr double kShortTangent = 1e-5;
constexpr double kShortTangentNearby = 1e-7;
constexpr double kParallel = 1e-7;  // the sine of the angle between tangents that span no plane

bool AreSame(double a, double b) { return std::abs(a - b) < kSameBound; }

Dtk_Result<Dtk_dir> NormalAcross(const Dtk_dir& alongU, const Dtk_dir& alongV, double shortest) {
  if (!(std::min(alongU.Norm(), alongV.Norm()) > shortest)) return {dtkTypeNotSupported};
  Dtk_dir normal = alongU.GetNormalized().CrossProduct(alongV.GetNormalized());
  if (!(normal.Normalize() > kParallel)) return {dtkTypeNotSupported};
  return {dtkNoError, normal};
}

// One hundredth of the range towards its middle.
double StepInwards(double value, double low, double high) {
  const double step = (high - low) / 100;
  return value < (low + high) / 2 ? value + step : value - step;
}

struct Tangents {
  Dtk_dir alongU, alongV;
};

Dtk_Result<Tangents> TangentsAt(const Dtk_Surface& surface, double u, double v,
                                Dtk_Extension extension = Dtk_Extension::kOffset) {
  const Dtk_Result<Dtk_dir> alongU = surface.EvaluateDerivative(u, v, 1, 0, extension);
  if (!alongU) return {alongU.status};
  const Dtk_Result<Dtk_dir> alongV = surface.EvaluateDerivative(u, v, 0, 1, extension);
  return {alongV.status, {*alongU, *alongV}};
}

// Where one tangent vanishes, the whole line along it is one point: the way out is along the other
// one. When that still ends on such a line, the remaining way is tried.
Dtk_Result<Dtk_dir> NormalNearby(const Dtk_Surface& surface, const Dtk_Domain& box,
                                 const Dtk_2dVector& place, const Tangents& tangents) {
  const auto [u, v] = place;
  const double innerU = StepInwards(u, box.uMin, box.uMax);
  const double innerV = StepInwards(v, box.vMin, box.vMax);

  const bool isUShort = tangents.alongU.Norm() < kShortTangent;
  const bool isVShort = tangents.alongV.Norm() < kShortTangent;
  const Dtk_Result<Tangents> first =
      TangentsAt(surface, isUShort && !isVShort ? u : innerU, isVShort && !isUShort ? v : innerV);
  if (!first) return {dtkTypeNotSupported};
  const Dtk_Result<Dtk_dir> normal =
      NormalAcross(first->alongU, first->alongV, kShortTangentNearby);
  if (normal) return normal;

  const Dtk_Result<Tangents> second =
      TangentsAt(surface, first->alongU.Norm() < kShortTangentNearby ? innerU : u,
                 first->alongV.Norm() < kShortTangentNearby ? innerV : v);
  if (!second) return {dtkTypeNotSupported};
  return NormalAcross(second->alongU, second->alongV, kShortTangentNearby);
}

Dtk_NurbsSurfacePtr WithAttributesOf(const Dtk_Surface& source, const Dtk_NurbsSurfacePtr& form) {
  if (form) form->SetInfo(source.GetInfo() ? source.GetInfo()->Clone() : nullptr);
  return form;
}

}  // namespace

size_t Dtk_Surface::GetSize() const {
  return Dtk_Entity::GetSize() + sizeof(Dtk_Surface) - sizeof(Dtk_Entity);
}

int Dtk_Surface::Serialize(Dtk_SerialFile& file) {
  Dtk_Entity::Serialize(file);
  bool hasDomain = HasDomain();
  file.Transfer(hasDomain);
  if (!file.IsWriting()) {
    m_domain = Dtk_Domain();
    ReleaseForms();
  }
  if (hasDomain)
    for (double* bound : {&m_domain.uMin, &m_domain.uMax, &m_domain.vMin, &m_domain.vMax})
      file.Transfer(*bound);
  return file.Status();
}

Dtk_Domain Dtk_Surface::GetDomain() const {
  return HasDomain() ? m_domain : GetNaturalDomain().value;
}

int Dtk_Surface::TrimByDomain(const Dtk_Domain& domain) {
  ReleaseForms();
  const std::array bounds{domain.uMin, domain.uMax, domain.vMin, domain.vMax};
  if (std::ranges::all_of(bounds, [](double bound) { return AreSame(bound, kUnbounded); })) {
    m_domain = Dtk_Domain();
    return dtkNoError;
  }
  const Dtk_Domain natural = GetNaturalDomain().value;
  const auto snapped = [](double bound, double end) { return AreSame(bound, end) ? end : bound; };
  m_domain = {snapped(domain.uMin, natural.uMin), snapped(domain.uMax, natural.uMax),
              snapped(domain.vMin, natural.vMin), snapped(domain.vMax, natural.vMax)};
  return dtkNoError;
}

Dtk_Result<Dtk_dir> Dtk_Surface::EvaluateNormal(double u, double v) const {
  const Dtk_Result<Tangents> tangents = TangentsAt(*this, u, v);
  if (tangents) {
    Dtk_Result<Dtk_dir> normal = NormalAcross(tangents->alongU, tangents->alongV, kShortTangent);
    if (!normal && HasDomain()) normal = NormalNearby(*this, m_domain, {u, v}, *tangents);
    if (normal) return normal;
  }
  const Dtk_NurbsSurface* form = ReadNurbs();
  if (!form) return {dtkTypeNotSupported};
  const Dtk_2dVector place{form->IntoRange(Along::kU, u), form->IntoRange(Along::kV, v)};
  return NormalNearby(*form, form->GetNaturalDomain().value, place, *tangents);
}

Dtk_Result<Dtk_dir> Dtk_Surface::EvaluateDerivative(double, double, int, int, Dtk_Extension) const {
  return {dtkErrorNotYetImplemented};
}

int Dtk_Surface::EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                                     std::span<Dtk_dir> table, Dtk_Extension extension) const {
  for (int i = 0; i <= orders.u; ++i)
    for (int j = 0; j <= orders.v && i + j <= orders.total; ++j) {
      const Dtk_Result<Dtk_dir> derivative = EvaluateDerivative(u, v, i, j, extension);
      if (!derivative) return derivative.status;
      table[orders.IndexOf(i, j)] = *derivative;
    }
  return dtkNoError;
}

Dtk_Result<Dtk_dir> Dtk_Surface::DerivativeFromTable(double u, double v, int uOrder, int vOrder,
                                                     Dtk_Extension extension) const {
  if (uOrder < 0 || vOrder < 0) return {dtkErrorNotYetImplemented};
  const DerivativeOrders orders{uOrder, vOrder, uOrder + vOrder};
  DerivativeTable table(orders);
  const int status = EvaluateDerivatives(u, v, orders, table.Entries(), extension);
  return {status, table(uOrder, vOrder)};
}

Dtk_Result<Dtk_dir> Dtk_Surface::EvaluateDirection(double u, double v,
                                                   const Dtk_2dVector& first) const {
  constexpr double kShort = 1e-7;
  constexpr double kStep = 0.001;
  const Dtk_Result<Tangents> tangents = TangentsAt(*this, u, v, Dtk_Extension::kTangentLine);
  if (!tangents) return {dtkErrorCannotCompute};
  Dtk_dir direction = first.u * tangents->alongU + first.v * tangents->alongV;
  if (direction.Normalize() >= kShort) return {dtkNoError, direction};

  const Dtk_Result<Dtk_pnt> before = EvaluatePoint(u - kStep * first.u, v - kStep * first.v);
  const Dtk_Result<Dtk_pnt> after = EvaluatePoint(u + kStep * first.u, v + kStep * first.v);
  direction = *after - *before;
  if (!before || !after || !(direction.Normalize() >= kShort)) return {dtkErrorCannotCompute};
  return {dtkNoError, direction};
}

Dtk_Result<Dtk_dir> Dtk_Surface::EvaluateCurveSecondDerivative(double u, double v,
                                                               const Dtk_2dVector& first,
                                                               const Dtk_2dVector& second) const {
  DerivativeTable of(kSecondDerivatives);
  if (EvaluateDerivatives(u, v, kSecondDerivatives, of.Entries(), Dtk_Extension::kTangentLine) !=
      dtkNoError)
    return {dtkErrorCannotCompute};
  return {dtkNoError, first.u * first.u * of(2, 0) + 2 * first.u * first.v * of(1, 1) +
                          first.v * first.v * of(0, 2) + second.u * of(1, 0) + second.v * of(0, 1)};
}

Dtk_Result<Dtk_Box> Dtk_Surface::GetBoundingBox() const {
  const bool isCut = HasDomain() && GetType() == DTK_TYPE_NURBS_SURFACE;
  const Dtk_NurbsSurfacePtr cut = isCut ? MakeNurbs(m_domain) : nullptr;
  const Dtk_NurbsSurface* form = isCut ? cut.get() : ReadNurbs();
  if (!form) return {dtkTypeNotSupported};
  Dtk_Box box;
  for (const Dtk_pnt& point : form->GetPoints()) box.Merge(point);
  return {dtkNoError, box};
}

// --- Kept forms ---

Dtk_NurbsSurfacePtr Dtk_Surface::MakeNurbs(const std::optional<Dtk_Domain>&) const {
  return nullptr;
}

const Dtk_NurbsSurface* Dtk_Surface::ReadNurbs() const {
  if (!m_nurbs) m_nurbs = MakeNurbs(std::nullopt);
  return m_nurbs.get();
}

Dtk_NurbsSurfacePtr Dtk_Surface::ToNurbs() const {
  const Dtk_NurbsSurface* form = ReadNurbs();
  return form ? WithAttributesOf(*this, Dtk_NurbsSurface::Create(*form)) : nullptr;
}

Dtk_NurbsSurfacePtr Dtk_Surface::ToNurbs(const Dtk_Domain& box) const {
  return WithAttributesOf(*this, MakeNurbs(box));
}

void Dtk_Surface::ReleaseForms() const {
  m_nurbs = nullptr;
  m_kept = KeptData();
}

bool Dtk_Surface::WantsFineForm() const {
  const Dtk_Val* mark =
      GetInfo() ? GetInfo()->GetAttributePtr("#IsNonLinearTransfoSurface") : nullptr;
  return mark && mark->GetInt() == 1;
}

Dtk_Surface::KeptData& Dtk_Surface::KeptData::operator=(const KeptData&) {
  m_entries.clear();
  return *this;
}

std::shared_ptr<void>& Dtk_Surface::KeptData::Find(const void* key) {
  for (auto& entry : m_entries)
    if (entry.first == key) return entry.second;
  return m_entries.emplace_back(key, nullptr).second;
}
