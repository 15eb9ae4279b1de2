#include "sources/util/surfaces/Dtk_OffsetSurface.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/BaseTypes/geometry/SurfaceNormal.h"
#include "sources/util/GeometryReference.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"
#include "sources/util/surfaces/DerivativeTable.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/SurfaceClosure.h"

namespace {

bool IsDistance(double distance) {
  constexpr double kSmallest = 1e-10;
  return std::isfinite(distance) && std::abs(distance) >= kSmallest;
}

// Its mark says so, and somebody else can have moved it.
bool HasMovedAlready(const Dtk_Surface& base) {
  const Dtk_Val* mark =
      base.GetInfo() ? base.GetInfo()->GetAttributePtr("_dtk_transformed") : nullptr;
  return mark && mark->GetChar().value_or(0) != 0 && base.ReferenceCount() > 1;
}

// Tangents whose cross product is shorter don't tell the normal of a point.
constexpr double kShortNormal = 1e-6;

// --- Points ---

Dtk_Result<Dtk_pnt> OffsetByTangents(const Dtk_Surface& base, double u, double v, double distance) {
  DerivativeTable of(kFirstDerivatives);
  const int status =
      base.EvaluateDerivatives(u, v, kFirstDerivatives, of.Entries(), Dtk_Extension::kOffset);
  if (status != dtkNoError) return {status};
  Dtk_Result<Dtk_dir> normal{dtkNoError, of(1, 0).CrossProduct(of(0, 1))};
  if (!(normal.value.Normalize() >= kShortNormal)) normal = Dtk_LimitNormal(base, u, v);
  return {normal.status, of(0, 0) + distance * *normal};
}

Dtk_Result<Dtk_pnt> OffsetByNormal(const Dtk_Surface& base, double u, double v, double distance) {
  const Dtk_Result<Dtk_pnt> point = base.EvaluatePoint(u, v);
  if (!point) return point;
  const Dtk_Result<Dtk_dir> normal = base.EvaluateNormal(u, v);
  return {normal.status, *point + distance * *normal};
}

// A small piece around the place is clamped, whatever the whole net is.
Dtk_Result<Dtk_pnt> OffsetInWindow(const Dtk_Surface& net, double u, double v, double distance) {
  constexpr double kReach = 0.01, kSameKnot = 1e-8;
  const Dtk_NurbsSurfacePtr window = net.ToNurbs();
  window->TrimToBox({u - kReach, u + kReach, v - kReach, v + kReach}, kSameKnot);
  return OffsetByNormal(*window, u, v, distance);
}

// --- Derivatives ---

// What the base has at one place, laid out as kSecondDerivatives whatever the order.
using BaseTable = std::array<Dtk_dir, 9>;
constexpr size_t kSv = 1, kSvv = 2, kSu = 3, kSuv = 4, kSuu = 6;

Dtk_Result<BaseTable> TableOf(const Dtk_Surface& base, double u, double v, int order,
                              Dtk_Extension extension) {
  const DerivativeOrders orders{order, order, order};
  DerivativeTable of(orders);
  Dtk_Result<BaseTable> table{base.EvaluateDerivatives(u, v, orders, of.Entries(), extension)};
  for (int i = 0; i <= order; ++i)
    for (int j = 0; i + j <= order; ++j) table.value[kSecondDerivatives.IndexOf(i, j)] = of(i, j);
  return table;
}

bool Vanishes(const Dtk_dir& tangent) {
  constexpr double kSquareOfShort = 1e-10;
  return tangent.SquareNorm() < kSquareOfShort;
}

// A thousandth of the range on, away from the nearer end.
double StepInwards(double t, const Dtk_Range& range) {
  constexpr double kShare = 0.001;
  const double step = kShare * (range.Length() < kUnbounded ? range.Length() : 1);
  return range.end - t < t - range.start ? t - step : t + step;
}

// A tangent that vanishes, and what derives from it, is taken from a place nearby.
// dtkWarningDegeneratePoint when it vanishes there too.
Dtk_Result<BaseTable> WithTangents(BaseTable table, const Dtk_Surface& base,
                                   const Dtk_2dVector& place, int order, Dtk_Extension extension) {
  const bool lacksU = Vanishes(table[kSu]), lacksV = Vanishes(table[kSv]);
  if (!lacksU && !lacksV) return {dtkNoError, table};
  const Dtk_Domain box = base.GetDomain();
  const Dtk_Result<BaseTable> nearby =
      TableOf(base, lacksV ? StepInwards(place.u, RangeOf(box, Along::kU)) : place.u,
              lacksU ? StepInwards(place.v, RangeOf(box, Along::kV)) : place.v, order, extension);
  if (!nearby) return {dtkErrorNotYetImplemented};
  table[kSuv] = nearby.value[kSuv];
  if (lacksU)
    for (const size_t entry : {kSu, kSuu}) table[entry] = nearby.value[entry];
  if (lacksV)
    for (const size_t entry : {kSv, kSvv}) table[entry] = nearby.value[entry];
  return {Vanishes(table[kSu]) || Vanishes(table[kSv]) ? dtkWarningDegeneratePoint : dtkNoError,
          table};
}

}  // namespace

Dtk_OffsetSurfacePtr Dtk_OffsetSurface::Create(const Dtk_SurfacePtr& base, double distance) {
  const auto* inner = dtk_Cast<Dtk_OffsetSurface>(base.get());
  if (inner) distance += inner->m_distance;
  if (!base || !IsDistance(distance)) return nullptr;
  const Dtk_OffsetSurfacePtr surface =
      new Dtk_OffsetSurface(inner ? inner->GetBaseSurface() : base, distance);
  surface->TakeDomainOf(*base);
  return surface;
}

size_t Dtk_OffsetSurface::GetSize() const {
  return Dtk_WrappingSurface::GetSize() + sizeof m_distance;
}

// A mirror turns the base's normal round.
int Dtk_OffsetSurface::Transform(const Dtk_transfo& transform) {
  if (!IsSimilarity(transform)) return dtkErrorCannotCompute;
  if (!HasMovedAlready(*Base())) {
    Base()->Transform(transform);
    const Dtk_InfoPtr& info = Base()->GetInfo();
    if (info && info->GetAttributePtr("_dtk_transformed"))
      info->AddAttribute("_dtk_transformed", char{1});
  }
  const double factor = transform.IsRightHanded() ? SizeFactor(transform) : -SizeFactor(transform);
  m_distance *= factor;
  if (GetInfo() && (ChangesSize(transform) || factor < 0))
    if (const auto kept = Dtk_KernelData(*GetInfo()).GetField<double>(kKeptOffset))
      Dtk_KernelDataEditor::SetDoubleField(*GetInfo(), kKeptOffset, factor * *kept);
  SetTransformedFlag();
  ReleaseForms();
  return dtkNoError;
}

int Dtk_OffsetSurface::ResetTransformedFlag() {
  Dtk_Entity::ResetTransformedFlag();
  return Base()->ResetTransformedFlag();
}

// Two stored offsets become one, even where they cancel: that leaves the points of the base.
int Dtk_OffsetSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_Surface::Serialize(file);
  file.Transfer(m_distance);
  if (!file.IsWriting() && !IsDistance(m_distance)) file.Fail();
  Dtk_SerializeRequiredRef(file, Base());
  if (const auto inner = Dtk_OffsetSurfacePtr::DynamicCastFrom(Base())) {
    m_distance += inner->m_distance;
    Base() = inner->GetBaseSurface();
  }
  return file.Status();
}

Dtk_Result<Dtk_pnt> Dtk_OffsetSurface::EvaluatePoint(double u, double v) const {
  const Dtk_Surface* base = GetBaseSurface().get();
  Dtk_Result<Dtk_pnt> point = OffsetByTangents(*base, u, v, m_distance);
  if (point) return point;
  const Dtk_Result<Dtk_pnt> byNormal = OffsetByNormal(*base, u, v, m_distance);
  if (const Dtk_Surface* form = byNormal ? nullptr : BaseFallback()) {
    base = form;
    point = OffsetByTangents(*form, u, v, m_distance);
    if (point) return point;
    if (const Dtk_Result<Dtk_pnt> ofForm = OffsetByNormal(*form, u, v, m_distance)) return ofForm;
  }
  if (base->GetType() == DTK_TYPE_NURBS_SURFACE)
    if (const Dtk_Result<Dtk_pnt> inWindow = OffsetInWindow(*base, u, v, m_distance))
      return inWindow;
  return {point.status, *byNormal};
}

Dtk_Result<Dtk_dir> Dtk_OffsetSurface::EvaluateNormal(double u, double v) const {
  return Dtk_LimitNormal(*GetBaseSurface(), u, v);
}

Dtk_Result<Dtk_dir> Dtk_OffsetSurface::EvaluateDerivative(double u, double v, int uOrder,
                                                          int vOrder,
                                                          Dtk_Extension extension) const {
  return DerivativeFromTable(u, v, uOrder, vOrder, extension);
}

// The base gives no mixed derivative of the offset: that would take its third ones.
int Dtk_OffsetSurface::EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                                           std::span<Dtk_dir> table,
                                           Dtk_Extension extension) const {
  const bool isFirstOrder = std::min(orders.total, orders.u + orders.v) <= 1;
  const int status =
      isFirstOrder ? EvaluateFromBase(u, v, orders, table, extension) : dtkErrorNotYetImplemented;
  const Dtk_NurbsSurface* form = status == dtkNoError ? nullptr : ReadNurbs();
  return form ? form->EvaluateDerivatives(u, v, orders, table, extension) : status;
}

int Dtk_OffsetSurface::EvaluateFromBase(double u, double v, const DerivativeOrders& orders,
                                        std::span<Dtk_dir> table, Dtk_Extension extension) const {
  constexpr double kNoNormal = 1e-12;
  const int order = std::min({orders.total, orders.u + orders.v, 1}) + 1;
  const Dtk_Surface* base = GetBaseSurface().get();
  Dtk_Result<BaseTable> of = TableOf(*base, u, v, order, extension);
  if (!of && (base = BaseFallback())) of = TableOf(*base, u, v, order, extension);
  if (!of) return dtkErrorNotYetImplemented;
  const bool lacksTangent = Vanishes(of.value[kSu]) || Vanishes(of.value[kSv]);
  of = WithTangents(*of, *base, {u, v}, order, extension);
  if (!of && of.status != dtkWarningDegeneratePoint) return of.status;

  Dtk_dir normal = of.value[kSu].CrossProduct(of.value[kSv]);
  const double length = normal.Normalize();
  if (order > 1 && !(length >= kNoNormal)) return dtkErrorCannotCompute;
  // A tangent from nearby tilts the normal, and rounding turns that of parallel ones round, but the
  // point has the one of its own place.
  if (lacksTangent || !(length >= kShortNormal)) {
    const Dtk_Result<Dtk_dir> own = Dtk_LimitNormal(*base, u, v);
    if (!own && !(length >= kNoNormal)) return dtkErrorCannotCompute;
    if (own) normal = *own;
  }
  table[0] = of.value[0] + m_distance * normal;
  if (order == 1) return dtkNoError;
  const Dtk_Result<NormalDerivatives> turn = ComputeNormalDerivatives(*of);
  if (orders.u > 0) table[orders.IndexOf(1, 0)] = of.value[kSu] + m_distance * turn->alongU;
  if (orders.v > 0) table[orders.IndexOf(0, 1)] = of.value[kSv] + m_distance * turn->alongV;
  return of ? turn.status : of.status;
}

Dtk_Result<Dtk_Box> Dtk_OffsetSurface::GetBoundingBox() const {
  const Dtk_Result<Dtk_Box> ofBase = BaseOver(GetDomain())->GetBoundingBox();
  if (!ofBase) return ofBase;
  const Dtk_dir margin = std::abs(m_distance) * Dtk_dir(1, 1, 1);
  return {dtkNoError, {ofBase->min - margin, ofBase->max + margin}};
}
