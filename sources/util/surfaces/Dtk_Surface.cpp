#include "sources/util/surfaces/Dtk_Surface.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"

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

}  // namespace

size_t Dtk_Surface::GetSize() const {
  return Dtk_Entity::GetSize() + sizeof(Dtk_Surface) - sizeof(Dtk_Entity);
}

int Dtk_Surface::Serialize(Dtk_SerialFile& file) {
  Dtk_Entity::Serialize(file);
  bool hasDomain = HasDomain();
  file.Transfer(hasDomain);
  if (!file.IsWriting()) m_domain = Dtk_Domain();
  if (hasDomain)
    for (double* bound : {&m_domain.uMin, &m_domain.uMax, &m_domain.vMin, &m_domain.vMax})
      file.Transfer(*bound);
  return file.Status();
}

Dtk_Domain Dtk_Surface::GetDomain() const {
  return HasDomain() ? m_domain : GetNaturalDomain().value;
}

int Dtk_Surface::TrimByDomain(const Dtk_Domain& domain) {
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

Dtk_Result<Dtk_Surface::Tangents> Dtk_Surface::EvaluateTangents(double u, double v) const {
  const Dtk_Result<Dtk_dir> alongU = EvaluateDerivative(u, v, 1, 0);
  if (!alongU) return {alongU.status};
  const Dtk_Result<Dtk_dir> alongV = EvaluateDerivative(u, v, 0, 1);
  return {alongV.status, {*alongU, *alongV}};
}

Dtk_Result<Dtk_dir> Dtk_Surface::EvaluateNormal(double u, double v) const {
  const Dtk_Result<Tangents> tangents = EvaluateTangents(u, v);
  if (!tangents) return {dtkTypeNotSupported};
  const Dtk_Result<Dtk_dir> normal =
      NormalAcross(tangents->alongU, tangents->alongV, kShortTangent);
  return normal || !HasDomain() ? normal : NormalNearby(u, v, *tangents);
}

// Where one tangent vanishes, the whole line along it is one point: the way out is along the other
// one. When that still ends on such a line, the remaining way is tried.
Dtk_Result<Dtk_dir> Dtk_Surface::NormalNearby(double u, double v, const Tangents& tangents) const {
  const double innerU = StepInwards(u, m_domain.uMin, m_domain.uMax);
  const double innerV = StepInwards(v, m_domain.vMin, m_domain.vMax);

  const bool isUShort = tangents.alongU.Norm() < kShortTangent;
  const bool isVShort = tangents.alongV.Norm() < kShortTangent;
  const Dtk_Result<Tangents> first =
      EvaluateTangents(isUShort && !isVShort ? u : innerU, isVShort && !isUShort ? v : innerV);
  if (!first) return {dtkTypeNotSupported};
  const Dtk_Result<Dtk_dir> normal =
      NormalAcross(first->alongU, first->alongV, kShortTangentNearby);
  if (normal) return normal;

  const Dtk_Result<Tangents> second =
      EvaluateTangents(first->alongU.Norm() < kShortTangentNearby ? innerU : u,
                       first->alongV.Norm() < kShortTangentNearby ? innerV : v);
  if (!second) return {dtkTypeNotSupported};
  return NormalAcross(second->alongU, second->alongV, kShortTangentNearby);
}

Dtk_Result<Dtk_dir> Dtk_Surface::EvaluateDerivative(double, double, int, int) const {
  return {dtkErrorNotYetImplemented};
}

Dtk_Result<std::vector<Dtk_dir>> Dtk_Surface::EvaluateDerivatives(double u, double v, int uOrder,
                                                                  int vOrder,
                                                                  int totalOrder) const {
  std::vector<Dtk_dir> derivatives;
  for (int i = 0; i <= uOrder; ++i)
    for (int j = 0; j <= vOrder; ++j) {
      const Dtk_Result<Dtk_dir> derivative =
          i + j <= totalOrder ? EvaluateDerivative(u, v, i, j) : Dtk_Result<Dtk_dir>();
      if (!derivative) return {derivative.status};
      derivatives.push_back(*derivative);
    }
  return {dtkNoError, derivatives};
}

Dtk_Result<Dtk_dir> Dtk_Surface::EvaluateDirection(double u, double v,
                                                   const Dtk_2dVector& first) const {
  constexpr double kShort = 1e-7;
  constexpr double kStep = 0.001;
  const Dtk_Result<Tangents> tangents = EvaluateTangents(u, v);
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
  const Dtk_Result<std::vector<Dtk_dir>> derivatives = EvaluateDerivatives(u, v, 2, 2, 2);
  if (!derivatives) return {dtkErrorCannotCompute};
  const auto of = [&](size_t uOrder, size_t vOrder) {
    return derivatives.value[3 * uOrder + vOrder];
  };
  return {dtkNoError, first.u * first.u * of(2, 0) + 2 * first.u * first.v * of(1, 1) +
                          first.v * first.v * of(0, 2) + second.u * of(1, 0) + second.v * of(0, 1)};
}
