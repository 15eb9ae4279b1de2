// Points, normals and derivatives of a NURBS surface, within its knot ranges and beyond them.
#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "sources/util/curves/PeriodicParameter.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/DerivativeTable.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/SurfaceBasis.h"

namespace {

Dtk_dir VectorAt(const double* coordinates) {
  return {coordinates[0], coordinates[1], coordinates[2]};
}

bool Contains(const Dtk_Domain& box, double u, double v) {
  return box.uMin <= u && u <= box.uMax && box.vMin <= v && v <= box.vMax;
}

Dtk_2dVector NearestIn(const Dtk_Domain& box, double u, double v) {
  return {std::clamp(u, box.uMin, box.uMax), std::clamp(v, box.vMin, box.vMax)};
}

bool IsClampedInBoth(const Dtk_NurbsSurface& surface) {
  return surface.IsClamped(Along::kU) && surface.IsClamped(Along::kV);
}

// The parameter after whole turns, where the surface is closed.
double Folded(const Dtk_NurbsSurface& surface, Along along, double t) {
  const std::vector<double>& knots = surface.GetKnotVector(along);
  if ((knots.front() <= t && t <= knots.back()) || !surface.IsClosed(along)) return t;
  return PeriodicModulo(t, {knots.front(), knots.back()}).value;
}

// The numbers of a table of derivatives, on the stack up to the order 3.
class Numbers {
 public:
  explicit Numbers(size_t count) : m_count(count) {
    if (count > m_usual.size()) m_many.resize(count);
  }
  std::span<double> All() { return {m_many.empty() ? m_usual.data() : m_many.data(), m_count}; }

 private:
  size_t m_count;
  std::array<double, 64> m_usual;
  std::vector<double> m_many;
};

void CopyOut(std::span<const double> numbers, const DerivativeOrders& orders,
             std::span<Dtk_dir> table) {
  for (int i = 0; i <= orders.u; ++i)
    for (int j = 0; j <= orders.v && i + j <= orders.total; ++j)
      table[orders.IndexOf(i, j)] = VectorAt(&numbers[3 * orders.IndexOf(i, j)]);
}

// From the polynomials of one pair of knot intervals.
int EvaluateAt(const BSplineSurfaceView& net, const SurfacePlace& place,
               const DerivativeOrders& orders, std::span<Dtk_dir> table) {
  Numbers numbers(3 * orders.Count());
  if (net.dimension == 3)
    Evaluate(net, place, orders, numbers.All());
  else if (EvaluateRational(net, place, orders, numbers.All()) == 0)
    return dtkErrorCannotCompute;
  CopyOut(numbers.All(), orders, table);
  return dtkNoError;
}

// The sum over the net with the functions of Dtk_Extension::kOffset, the weight as a fourth number.
std::array<double, 4> SumOverNet(const Dtk_NurbsSurface& surface, bool withWeights,
                                 const Dtk_NurbsDerivativeEvaluator& inU, int uOrder,
                                 const Dtk_NurbsDerivativeEvaluator& inV, int vOrder) {
  const std::span<const double> uRow = inU.Row(uOrder), vRow = inV.Row(vOrder);
  Dtk_dir sum;
  double weight = 0;
  for (size_t a = 0; a < uRow.size(); ++a)
    for (size_t b = 0; b < vRow.size(); ++b) {
      // Near an end that isn't clamped some functions have no point; their index wraps round.
      const size_t i = inU.GetSpan() + 1 + a - uRow.size(), j = inV.GetSpan() + 1 + b - vRow.size();
      if (i >= surface.GetNumUPoints() || j >= surface.GetNumVPoints()) continue;
      const double factor = uRow[a] * vRow[b] * (withWeights ? surface.GetWeight(i, j) : 1);
      sum += factor * Dtk_dir(surface.GetPoint(i, j));
      weight += factor;
    }
  return {sum.x, sum.y, sum.z, weight};
}

// For the places where the net as stored doesn't serve: on tangent lines, without its weights, and
// where the functions don't add up to 1.
int EvaluateBySums(const Dtk_NurbsSurface& surface, const Dtk_2dVector& place,
                   const DerivativeOrders& orders, std::span<Dtk_dir> table,
                   Dtk_Extension extension) {
  constexpr double kNoWeight = 1e-10;
  const Dtk_NurbsDerivativeEvaluator inU(surface.GetUKnotVector(), surface.Spline().uDegree,
                                         place.u, orders.u, extension);
  const Dtk_NurbsDerivativeEvaluator inV(surface.GetVKnotVector(), surface.Spline().vDegree,
                                         place.v, orders.v, extension);
  const bool withWeights = !surface.IsOverweightCancelled(place.u, place.v, extension);
  Numbers weighted(4 * orders.Count()), numbers(3 * orders.Count());
  for (int i = 0; i <= orders.u; ++i)
    for (int j = 0; j <= orders.v; ++j)
      std::ranges::copy(SumOverNet(surface, withWeights, inU, i, inV, j),
                        &weighted.All()[4 * orders.IndexOf(i, j)]);
  if (!(std::abs(weighted.All()[3]) >= kNoWeight)) return dtkErrorCannotCompute;
  DivideByWeight(weighted.All(), 4, orders, numbers.All());
  CopyOut(numbers.All(), orders, table);
  return dtkNoError;
}

// Point and first derivatives; on a knot, from its left.
Dtk_Result<DerivativeTable> TangentsFromLeft(const Dtk_NurbsSurface& surface, double u, double v) {
  Dtk_Result<DerivativeTable> tangents{dtkNoError, DerivativeTable(kFirstDerivatives)};
  if (!Contains(surface.GetNaturalDomain().value, u, v))
    tangents.status = dtkErrorOutOfRange;
  else if (!IsClampedInBoth(surface))
    tangents.status = dtkErrorNotYetImplemented;
  else
    tangents.status = EvaluateAt(surface.Spline(), LocateBefore(surface.Spline(), u, v),
                                 kFirstDerivatives, tangents.value.Entries());
  return tangents;
}

// The nearest place of the knot ranges, for one that is outside them by rounding at most.
std::optional<Dtk_2dVector> AlmostInside(const Dtk_NurbsSurface& surface, double u, double v) {
  constexpr double kRounding = 1e-8;
  const Dtk_2dVector inside = NearestIn(surface.GetNaturalDomain().value, u, v);
  if (std::abs(u - inside.u) < kRounding && std::abs(v - inside.v) < kRounding) return inside;
  return std::nullopt;
}

// One derivative of the first-order extension, from those at the border and the step beyond it.
Dtk_dir BeyondBorder(const DerivativeTable& border, const Dtk_2dVector& step, int i, int j) {
  if (step.u != 0 && step.v != 0) {
    if (i + j == 0) return border(0, 0) + step.u * border(1, 0) + step.v * border(0, 1);
    return i + j == 1 ? border(i, j) : Dtk_dir();
  }
  const int across = step.u != 0 ? i : j;
  if (across > 1 || i + j > 2) return {};
  if (across == 1) return border(i, j);
  return border(i, j) + (step.u != 0 ? step.u * border(1, j) : step.v * border(i, 1));
}

}  // namespace

Dtk_Result<Dtk_Domain> Dtk_NurbsSurface::GetNaturalDomain() const {
  return {dtkNoError,
          {m_spline.uKnots.front(), m_spline.uKnots.back(), m_spline.vKnots.front(),
           m_spline.vKnots.back()}};
}

double Dtk_NurbsSurface::IntoRange(Along along, double t) const {
  constexpr double kSnap = 1e-5;  // of the range
  const std::vector<double>& knots = GetKnotVector(along);
  const double nearest = std::clamp(t, knots.front(), knots.back());
  if (std::abs(t - nearest) < kSnap * (knots.back() - knots.front())) return nearest;
  return Folded(*this, along, t);
}

Dtk_Result<Dtk_pnt> Dtk_NurbsSurface::EvaluatePoint(double u, double v) const {
  u = IntoRange(Along::kU, u);
  v = IntoRange(Along::kV, v);
  if (!Contains(GetNaturalDomain().value, u, v)) return {dtkErrorOutOfRange};
  std::array<Dtk_dir, 1> point;
  const int status = IsClampedInBoth(*this)
                         ? EvaluateAt(m_spline, LocateBefore(m_spline, u, v), {}, point)
                         : EvaluateBySums(*this, {u, v}, {}, point, {});
  return {status, point[0]};
}

Dtk_Result<Dtk_dir> Dtk_NurbsSurface::EvaluateNormal(double u, double v) const {
  constexpr double kShort = 1e-5;
  if (const std::optional<Dtk_2dVector> place = AlmostInside(*this, u, v)) {
    const Dtk_Result<DerivativeTable> tangents = TangentsFromLeft(*this, place->u, place->v);
    const Dtk_dir &alongU = tangents.value(1, 0), &alongV = tangents.value(0, 1);
    Dtk_dir normal = alongU.CrossProduct(alongV);
    if (tangents && std::min({alongU.Norm(), alongV.Norm(), normal.Normalize()}) > kShort)
      return {dtkNoError, normal};
  }
  return Dtk_Surface::EvaluateNormal(u, v);
}

Dtk_Result<Dtk_dir> Dtk_NurbsSurface::EvaluateUDerivative(double u, double v) const {
  const Dtk_Result<DerivativeTable> tangents = TangentsFromLeft(*this, u, v);
  return {tangents.status, tangents.value(1, 0)};
}

Dtk_Result<Dtk_dir> Dtk_NurbsSurface::EvaluateVDerivative(double u, double v) const {
  const Dtk_Result<DerivativeTable> tangents = TangentsFromLeft(*this, u, v);
  return {tangents.status, tangents.value(0, 1)};
}

Dtk_Result<Dtk_dir> Dtk_NurbsSurface::EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                                         Dtk_Extension extension) const {
  u = Folded(*this, Along::kU, u);
  v = Folded(*this, Along::kV, v);
  const std::optional<Dtk_2dVector> place = AlmostInside(*this, u, v);
  if (place && uOrder >= 0 && vOrder >= 0 && uOrder + vOrder <= 1)
    if (const Dtk_Result<DerivativeTable> tangents = TangentsFromLeft(*this, place->u, place->v))
      return {dtkNoError, tangents.value(uOrder, vOrder)};
  return DerivativeFromTable(u, v, uOrder, vOrder, extension);
}

int Dtk_NurbsSurface::EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                                          std::span<Dtk_dir> table, Dtk_Extension extension) const {
  u = Folded(*this, Along::kU, u);
  v = Folded(*this, Along::kV, v);
  if (!std::isfinite(u + v)) return dtkWarningDegeneratePoint;
  const bool isInside = Contains(GetNaturalDomain().value, u, v);
  if (!isInside && extension == Dtk_Extension::kTangentLine)
    return EvaluateExtendedDerivatives(u, v, orders, table);

  const bool isCancelled = !isInside && IsOverweightCancelled(u, v, extension);
  if (IsRational() && !isCancelled &&
      std::min(orders.total, orders.u + orders.v) > kHighestRationalOrder)
    return dtkErrorNotYetImplemented;
  if (!IsClampedInBoth(*this)) {
    if (!isInside && extension != Dtk_Extension::kInner) return dtkErrorOutOfRange;
    return EvaluateBySums(*this, {u, v}, orders, table, extension);
  }
  if (isCancelled || (!isInside && extension == Dtk_Extension::kOffset))
    return EvaluateBySums(*this, {u, v}, orders, table, extension);
  return EvaluateAt(m_spline, Locate(m_spline, u, v), orders, table);
}

Dtk_Result<Dtk_dir> Dtk_NurbsSurface::EvaluateExtendedDerivative(double u, double v, int uOrder,
                                                                 int vOrder) const {
  if (Contains(GetNaturalDomain().value, u, v) || uOrder < 0 || vOrder < 0)
    return EvaluateDerivative(u, v, uOrder, vOrder, Dtk_Extension::kInner);
  const DerivativeOrders orders{uOrder, vOrder};
  DerivativeTable table(orders);
  const int status = EvaluateExtendedDerivatives(u, v, orders, table.Entries());
  return {status, table(uOrder, vOrder)};
}

int Dtk_NurbsSurface::EvaluateExtendedDerivatives(double u, double v,
                                                  const DerivativeOrders& orders,
                                                  std::span<Dtk_dir> table) const {
  const Dtk_Domain whole = GetNaturalDomain().value;
  if (Contains(whole, u, v)) return EvaluateDerivatives(u, v, orders, table, Dtk_Extension::kInner);
  if (!std::isfinite(u + v)) return dtkWarningDegeneratePoint;

  constexpr DerivativeOrders kAtBorder{2, 2, 3};
  const Dtk_2dVector nearest = NearestIn(whole, u, v);
  DerivativeTable border(kAtBorder);
  const int status =
      EvaluateDerivatives(nearest.u, nearest.v, kAtBorder, border.Entries(), Dtk_Extension::kInner);
  if (status != dtkNoError) return status;
  for (int i = 0; i <= orders.u; ++i)
    for (int j = 0; j <= orders.v && i + j <= orders.total; ++j)
      table[orders.IndexOf(i, j)] = BeyondBorder(border, {u - nearest.u, v - nearest.v}, i, j);
  return dtkNoError;
}

bool Dtk_NurbsSurface::IsOverweightCancelled(double u, double v, Dtk_Extension extension) const {
  if (!GetInfo() || (!IsRational() && extension != Dtk_Extension::kOffset)) return false;
  const Dtk_2dVector nearest = NearestIn(GetNaturalDomain().value, u, v);
  return (u != nearest.u && GetInfo()->GetAttributePtr("_dtk_cancelUoverweight")) ||
         (v != nearest.v && GetInfo()->GetAttributePtr("_dtk_cancelVoverweight"));
}
