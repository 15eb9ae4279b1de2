/*
 * Evaluates surfaces of revolution whose profile is a formula. The derived class gives radius and
 * height at v, with two derivatives each, through MeridianAt; point, normal and derivatives then
 * combine these numbers with the frame's directions. The remaining helpers serve the derived
 * classes when they are built, bounded or moved.
 */
#include "sources/util/surfaces/Dtk_AnalyticSurface.h"

#include <algorithm>

#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"

Dtk_Result<Dtk_pnt> Dtk_AnalyticSurface::EvaluatePoint(double u, double v) const {
  const Dtk_RevolutionFrame& frame = GetFrame();
  const Meridian meridian = MeridianAt(v);
  return {dtkNoError,
          frame.origin + (meridian.radius[0] * frame.Radial(u) + meridian.height[0] * frame.axis)};
}

// Su is the radius times the way round, so only the radius's sign counts.
Dtk_Result<Dtk_dir> Dtk_AnalyticSurface::EvaluateNormal(double u, double v) const {
  constexpr double kOnAxis = 1e-9;      // in v: so near the axis, the sign is rounding
  constexpr double kTouching = 1e-12;   // of the tube, where that touches the axis
  constexpr double kBesideAxis = 1e-5;  // in v: far enough to see on which side the surface lies
  const Dtk_RevolutionFrame& frame = GetFrame();
  const Meridian meridian = MeridianAt(v);
  const Dtk_dir alongV = meridian.radius[1] * frame.Radial(u) + meridian.height[1] * frame.axis;
  // The direction of growing u stands in for Su, which is that direction times the radius. The
  // product thus keeps its direction on the axis, where Su itself vanishes.
  Dtk_dir normal = frame.Radial(u + M_PI / 2).CrossProduct(alongV);
  if (!(normal.Normalize() > 0)) return {dtkNoError, frame.Radial(u)};  // a tube without width

  double side = meridian.radius[0];
  // The second term matters where the radius and its first derivative vanish together, since the
  // first term is then zero too.
  if (std::abs(side) <=
      kOnAxis * std::abs(meridian.radius[1]) + kTouching * std::abs(meridian.radius[2])) {
    const Dtk_Domain domain = GetDomain();
    const double way = v <= (domain.vMin + domain.vMax) / 2 ? kBesideAxis : -kBesideAxis;
    // The radius a small step towards the middle of the domain, by its Taylor series. On a sphere
    // of radius 2 with v from -pi/2 to pi/2, the slope is 2 at the lower pole and -2 at the upper;
    // the step changes sign as well, so both give about 2e-5 and the normal isn't turned round.
    side = way * (meridian.radius[1] + way / 2 * meridian.radius[2]);
  }
  return {dtkNoError, side < 0 ? -normal : normal};
}

int Dtk_AnalyticSurface::EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                                             std::span<Dtk_dir> table, Dtk_Extension) const {
  const int total = std::min(orders.total, orders.u + orders.v);
  // The meridian and the list of radial directions below end at the second derivative. Orders of 2
  // and 2 pass with a total of 2, but not with a total of 4.
  if (total > 2) return dtkErrorNotYetImplemented;
  const Dtk_RevolutionFrame& frame = GetFrame();
  const Meridian meridian = MeridianAt(v);
  const double cosine = std::cos(u), sine = std::sin(u);
  const Dtk_dir outwards = cosine * frame.x + sine * frame.y;
  const std::array radial{outwards, cosine * frame.y - sine * frame.x, -outwards};
  for (int i = 0; i <= orders.u; ++i)
    for (int j = 0; j <= orders.v && i + j <= total; ++j) {
      const size_t vOrder = static_cast<size_t>(j);
      // The height doesn't depend on u, so it drops out of every derivative by u.
      const double height = i == 0 ? meridian.height[vOrder] : 0;
      table[orders.IndexOf(i, j)] =
          meridian.radius[vOrder] * radial[static_cast<size_t>(i)] + height * frame.axis;
    }
  // Only the point itself contains the origin. This has to follow the loop, which assigns the
  // entry.
  table[0] += Dtk_dir(frame.origin);
  return dtkNoError;
}

Dtk_dir Dtk_AnalyticSurface::MovedAxis(const Dtk_transfo& transform) const {
  return transform.TransformDir(GetAxisDirection());
}

Dtk_Domain Dtk_AnalyticSurface::EndlessDomain() const {
  // The zeros for u are placeholders; the next line puts a full turn in their place.
  const Dtk_Domain box = HasDomain() ? GetDomain() : Dtk_Domain{0, 0, -kUnbounded, kUnbounded};
  return WithRange(box, Along::kU, {0, 2 * M_PI});
}

void Dtk_AnalyticSurface::MoveKernelData(const Dtk_transfo& transform, uint8_t pointKey,
                                         std::initializer_list<uint8_t> lengthKeys) {
  if (!GetInfo()) return;
  Dtk_KernelData data(*GetInfo());
  const auto point = data.GetField<Dtk_pnt>(pointKey);
  if (!point) return;
  data.SetField(pointKey, transform.TransformPoint(*point));
  for (const uint8_t key : {kKeptAxis, kKeptXAxis})
    if (const auto direction = data.GetField<Dtk_dir>(key))
      data.SetField(key, transform.TransformDir(*direction));
  for (const uint8_t key : lengthKeys)
    if (const auto length = data.GetField<double>(key); length && ChangesSize(transform))
      data.SetField(key, *length * SizeFactor(transform));
  data.StoreIn(*GetInfo());
}

Dtk_CurvePtr Dtk_AnalyticSurface::ProfileOf(const Dtk_RevolutionFrame& frame, const Tube& tube) {
  // The normal is X x axis so that the circle's angle runs from X towards the axis, as v does in
  // MeridianOf.
  return Dtk_Ellipse::CreateCircle({.center = frame.origin + tube.centre * frame.x,
                                    .normal = frame.x.CrossProduct(frame.axis),
                                    .xDirection = frame.x},
                                   tube.radius);
}

Dtk_AnalyticSurface::Meridian Dtk_AnalyticSurface::MeridianOf(const Tube& tube, double v) {
  const double out = tube.radius * std::cos(v), up = tube.radius * std::sin(v);
  // A centre of 5 and a radius of 2 give, at v = 0, the radius 7 with derivatives 0 and -2, and
  // the height 0 with derivatives 2 and 0.
  return {.radius = {tube.centre + out, -up, -out}, .height = {up, out, -up}};
}
