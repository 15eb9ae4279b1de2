// A surface of revolution's feet and curves, and the surfaces that are related to it.
#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"
#include "cdtk/surfaces/swept/SweptRules.h"

using namespace cdtk;

namespace {

constexpr double kSameAngle = 1e-8;

// Of the profile's middle, or of its first quarter when that is within the tolerance of the axis.
std::optional<Dtk_dir> SideOfProfile(const CDtk3d_SRevol& surface, double tolerance) {
  // On the axis the direction is zero and tells no side. When both places are there the result is
  // empty, and the callers give up their comparison.
  for (const double share : {0.5, 0.25}) {
    const auto radial =
        surface.GetProfileRadialFrame(ParamAtShare(surface.Profile().Range(), share));
    if (radial.distance > tolerance) return radial.direction;
  }
  return std::nullopt;
}

bool LiesInMeridian(const std::optional<Dtk_Plane>& plane, const std::optional<Dtk_Axis>& line,
                    const CDtk3d_Axis1& axis) {
  if (line) {
    Dtk_dir normal = line->direction.CrossProduct(axis.direction);
    // A line parallel to the axis always shares a plane with it. Any other has to meet it: the
    // product with the common normal is the distance between the two lines.
    return normal.Normalize() <= kTolerance ||
           std::abs(normal.DotProduct(line->point - axis.origin)) <= kTolerance;
  }
  // The plane must hold the axis, so the axis's origin lies in it and its direction is square to
  // the normal.
  return plane && std::abs(plane->normal.DotProduct(plane->point - axis.origin)) <= kTolerance &&
         std::abs(plane->normal.DotProduct(axis.direction)) <= kTolerance;
}

// A meridian of a surface whose profile is a circle that touches the axis, where points don't tell
// their u.
bool IsMeridianOfHorn(const CDtk3d_SRevol& surface, const CDtk3d_Circle& circle) {
  constexpr double kAlongAxis = 0.001, kTouches = 1e-4;
  const auto* profile = surface.Profile().As<CDtk3d_Circle>();
  // A circle touches the axis when its centre is as far from it as the profile's radius. The
  // lambda reads the profile unchecked, so the null test has to come first in the return below.
  const auto touches = [&](const CDtk3d_Circle& one) {
    return std::abs(surface.GetRadialFrame(one.Centre()).distance -
                    profile->GetEffectiveRadius()) <= kTouches;
  };
  return profile && touches(circle) && touches(*profile) &&
         std::abs(circle.Position().Z.DotProduct(surface.Axis().direction)) <= kAlongAxis;
}

std::unique_ptr<CDtk2d_Curve> LineOfMeridian(const CDtk3d_SRevol& surface,
                                             const CDtk3d_Circle& circle) {
  constexpr double kWholeCircle = 0.001, kOnSeam = 1e-6;
  const auto sideOf = [&](const CDtk3d_Circle& one) {
    return surface.GetRadialFrame(one.Centre()).direction;
  };
  // The angle is taken between the centres, which are off the axis, and not from points of the
  // circle, which may lie on it.
  const double u = AngleAroundAxis(
      {sideOf(*surface.Profile().As<CDtk3d_Circle>()), sideOf(circle), surface.Axis().direction},
      kSameAngle);
  double first = surface.ParamOfPoint(circle.StartPoint()).y;
  double last = surface.ParamOfPoint(circle.EndPoint()).y;
  // Tells whether the circle runs with v or against it at a place, so that a length in its
  // parameter can be added to v with the right sign.
  const auto senseAt = [&](double v, double t) {
    const auto at = surface.EvaluateD1({u, v});
    return at && at->Dv.DotProduct(circle.DerivativeAt(t)) > 0 ? 1.0 : -1.0;
  };
  const bool startsOnSeam = std::abs(first) <= kOnSeam || std::abs(first - kTwoPi) <= kOnSeam;
  if (std::abs(last - first) < kWholeCircle) {
    // Both ends read the same v. A closed circle then covers a whole turn in its own sense, while
    // for an open one nothing is added.
    last += senseAt(first, circle.Start()) * (circle.IsClosed() ? kTwoPi : 0);
  } else if (startsOnSeam) {
    // A start on the seam may read 0 or 2 pi, so it is worked out from the end. If the end is at 5
    // and the arc of length 1.283 runs against v, the start is 6.283, even if it was read as 0.
    first = last - senseAt(last, circle.End()) * circle.Range().Length();
  } else {  // the arc may pass the seam
    // From v = 6, an arc of length 1 that runs with v ends at 7, where the foot of its end would
    // read 0.717 and turn the line round.
    last = first + senseAt(first, circle.Start()) * circle.Range().Length();
  }
  auto line = CDtk2d_Line::Through({u, first}, {u, last});
  if (line) line->SetPeriods(surface.GetPeriods());
  return line;
}

}  // namespace

// Feet

// The middle of the range, or the first place after it that is off the axis.
double CDtk3d_SRevol::VOffAxis() const {
  constexpr int kMostSteps = 20;
  // An infinite range is searched in steps of 0.05.
  const double step = (Range(kV).IsFinite() ? Range(kV).Length() : 1) / kMostSteps;
  double v = ParamAtShare(Range(kV), 0.5);
  // The search goes upwards for at most 20 steps and stops short of the profile's end. If all the
  // places tried are on the axis, the last one is returned, and its radial direction is zero.
  for (int i = 0; i < kMostSteps && IsOnAxis(v) && v < Profile().End() - step; ++i) v += step;
  return v;
}

bool CDtk3d_SRevol::IsOffsetSideValid() const {
  const double v = VOffAxis();
  // Both directions belong to the same v at u = 0. If the offset moves a profile that is 5 from
  // the axis inwards by 7, the surface lies on the opposite side and the product is negative. A
  // surface point on the axis gives 0, which also fails.
  return GetSurfaceRadialFrame(v).direction.DotProduct(GetProfileRadialFrame(v).direction) > 0;
}

// On the profile as it lies after a turn by the angle.
std::optional<CDtk3d_SurfPoint> CDtk3d_SRevol::FootInMeridian(const Dtk_pnt& point, double angle,
                                                              const std::optional<Dtk_2dpnt>& start,
                                                              double tolerance) const {
  const auto startIn = [&](Along along) {
    return start ? std::optional(Coordinate(*start, along)) : std::nullopt;
  };
  // Turning the point back by the angle brings it into the meridian at u = 0, so the foot can be
  // sought on the profile as it is stored.
  const CDtk3d_Foot foot =
      FootOnProfile(point.RotateAroundAxis(m_axis.AsLine(), -angle), startIn(kV), tolerance);
  // The start, when given, steers which of the equivalent turns is chosen for each parameter.
  const Dtk_2dpnt uv{FoldParamIntoRange(kU, angle, startIn(kU), kTolerance),
                     FoldParamIntoRange(kV, foot.t, startIn(kV), tolerance)};
  CDtk3d_SurfPoint at;
  if (!foot.found || !Evaluate(at, uv, 0)) return std::nullopt;
  at.uv = uv;
  return at;
}

// The profile may cross the axis, and then the point may belong to its far side.
std::optional<CDtk3d_SurfPoint> CDtk3d_SRevol::FootOnEitherSide(
    const Dtk_pnt& point, const std::optional<Dtk_2dpnt>& start, double tolerance) const {
  constexpr double kWithoutAngle = 0.001;  // from the axis
  const RadialFrame radial = GetRadialFrame(point);
  if (radial.distance < kWithoutAngle)
    return FootInMeridian(point, start ? start->x : 0, start, tolerance);
  // u is counted from the profile's side, so the place that supplies this direction has to be off
  // the axis.
  const double angle = AngleAroundAxis(
      {GetProfileRadialFrame(VOffAxis()).direction, radial.direction, m_axis.direction},
      kSameAngle);
  const auto near = FootInMeridian(point, angle, start, tolerance);
  // A foot that already meets the point within the tolerance can't be bettered by enough to
  // matter, so the second search is saved. Without a near foot the far side isn't tried.
  if (!near || Distance(near->P, point) <= tolerance) return near;
  // Half a turn is added or taken away so that the angle stays within one turn: 1 becomes 4.142,
  // and 4 becomes 0.858.
  const auto far = FootInMeridian(point, angle + (angle < kPi ? kPi : -kPi), start, tolerance);
  // The far side wins just when its foot is inside the v range and nearer by more than the
  // tolerance, so near ties keep the point's own side.
  const bool isBetter = far && Range(kV).min <= far->uv.y && far->uv.y <= Range(kV).max &&
                        Distance(far->P, point) < Distance(near->P, point) - tolerance;
  return isBetter ? far : near;
}

CDtk3d_Inversion CDtk3d_SRevol::InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                                            double tolerance, int order) const {
  const auto& [plane, line] = ShapeOfProfile();
  // When the profile shares a plane with the axis, the nearest point of the surface lies in the
  // plane through the axis and the point, and a search along one curve is enough. For a skew
  // profile that doesn't hold.
  const bool isInMeridian = LiesInMeridian(plane, line, m_axis);
  // Without a grid the foot in the meridian is all that a search can start from.
  const bool needsSeed = !start && !CDtk_IsCurveBounded(Profile());
  const auto foot =
      isInMeridian || needsSeed ? FootOnEitherSide(point, start, tolerance) : std::nullopt;
  // The general search takes over for a skew profile or a missing foot. A foot that was found
  // still serves as its start.
  if (!foot || !isInMeridian)
    return CDtk3d_Surf::InvertPoint(point, foot ? foot->uv : start, tolerance, order);
  CDtk3d_Inversion result{*foot, true};
  // The foot itself is known to be good, so the result can be refused here just when the
  // derivatives fail.
  if (order > 0) result.accepted = Evaluate(result.at, foot->uv, order);
  result.at.uv = foot->uv;
  return result;
}

// Curves

// At u = 0. It doesn't pass the axis where the profile ends on it.
std::unique_ptr<CDtk3d_Curve> CDtk3d_SRevol::Meridian(double from, double to) const {
  constexpr double kAtEnd = 1e-6;
  const CDtk3d_ParamRange& v = Range(kV);
  const auto [start, end] = Profile().Range();
  const auto onProfile = [&](double t) {
    // The curve may be prolonged beyond an end that isn't a point, but a value past a point
    // boundary is held at it.
    if (Profile().Kind() != CDtk3d_Kind::kCircle)
      return std::clamp(t, v.startIsPoint ? start : -kUnbounded, v.endIsPoint ? end : kUnbounded);
    // A circle's parameter is moved by whole turns instead. With a start at 0, -1 becomes 5.283.
    // The small slack keeps a value that rounding has put just below the start from being sent a
    // full turn away.
    if (v.startIsPoint && t < start - kAtEnd)
      t += kTwoPi * std::ceil((start - kAtEnd - t) / kTwoPi);
    if (v.endIsPoint && t > end + kAtEnd) t -= kTwoPi * std::ceil((t - end - kAtEnd) / kTwoPi);
    return t;
  };
  return PieceOfCurve(Profile(), onProfile(from), onProfile(to));
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_SRevol::IsoCurve(Along fixed, double value, double from,
                                                      double to) const {
  constexpr double kNoParallel = 1e-5;
  if (fixed == kV) {
    const Dtk_pnt first = PointAt({from, value});
    const RadialFrame radial = GetRadialFrame(first);
    if (radial.distance < kNoParallel) return nullptr;
    // Swapped limits reverse the axis, so the arc still runs from the first point to the last over
    // the same stretch of u.
    return std::make_unique<CDtk3d_Circle>(
        CDtk3d_Circle::Arc{radial.foot, first, PointAt({to, value}),
                           from > to ? -m_axis.direction : m_axis.direction});
  }
  // Turning the profile gives a meridian of the carrier alone, so with an offset the curve has to
  // be approximated.
  if (std::abs(m_offset) > kTolerance) return ApproximateIsoCurve(*this, fixed, value, from, to);
  auto meridian = Meridian(from, to);
  if (meridian) meridian->Rotate(m_axis.AsLine(), value);
  return meridian;
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_SRevol::ProjectCurve(const CDtk3d_Curve& curve,
                                                          double tolerance,
                                                          double precision) const {
  const auto* circle = curve.As<CDtk3d_Circle>();
  if (circle && IsMeridianOfHorn(*this, *circle)) return LineOfMeridian(*this, *circle);
  return ProjectCurveGeneric(curve, tolerance, precision);
}

// Other surfaces

CDtk3d_ParamMap CDtk3d_SRevol::GetParamMapTo(const CDtk3d_Surf& other) const {
  const auto* source = other.As<CDtk3d_SRevol>();
  if (!source) return CDtk3d_ParamMap::None();
  const auto turned = Profile().Clone();
  double angle = 0;
  // The same profile needs no turn. Otherwise a copy of this one is turned onto the side of the
  // other, after which the two can be compared along v.
  if (!Profile().IsSameGeometry(source->Profile(), kTolerance)) {
    const auto own = SideOfProfile(*this, kTolerance), others = SideOfProfile(*source, kTolerance);
    if (!own || !others) return CDtk3d_ParamMap::None();
    angle = AngleAroundAxis({*own, *others, m_axis.direction}, kSameAngle);
    turned->Rotate(m_axis.AsLine(), angle);
  }
  const auto [sense, shift] = ParamChangeBetween(*turned, source->Profile());
  const double uSense = m_axis.direction.DotProduct(source->m_axis.direction) < 0 ? -1 : 1;
  // The map leads from the other's parameters to these: u here is the angle plus or minus the
  // other's u. With the other profile a quarter turn on, its u = 0.2 is 1.771 here, or 1.371 if
  // the axes are opposed. Whether the axes coincide isn't tested above, so the check of points has
  // to settle it.
  return CheckedParamMap({{{uSense, 0}, {0, sense}}, {angle, shift}}, other, *this);
}

std::optional<double> CDtk3d_SRevol::IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const {
  const auto* surface = other.As<CDtk3d_SRevol>();
  if (!surface || surface->Profile().Kind() != Profile().Kind()) return std::nullopt;
  const Dtk_dir& d = m_axis.direction;
  // What turns a tilt of the axis into a distance: short profiles may lie far from it.
  const double reach = tolerance > kTolerance && CDtk_IsCurveBounded(Profile())
                           ? std::max(Profile().GetLength(kCoarseTolerance),
                                      GetProfileRadialFrame(Profile().End()).distance)
                           : 1;
  const auto own = SideOfProfile(*this, tolerance), others = SideOfProfile(*surface, tolerance);
  // Opposed axes pass, since their cross product is zero as well.
  if (GetRadialFrame(surface->m_axis.origin).distance > tolerance ||
      CrossNorm(d, surface->m_axis.direction) * reach > tolerance || !own || !others) {
    return std::nullopt;
  }
  const auto turned = Profile().Clone();
  turned->Rotate(m_axis.AsLine(), AngleAroundAxis({*own, *others, d}, kSameAngle));
  // Reversing the axis reverses Du and with it the normal, so the other's offset changes sign
  // before the two are compared.
  const double sense = d.DotProduct(surface->m_axis.direction) > 0 ? 1 : -1;
  // The direction passed here is square to the axis and to the profile's side, so it is normal to
  // the meridian in which both profiles now lie.
  return OffsetBetween({*turned, m_offset}, {surface->Profile(), sense * surface->m_offset},
                       d.CrossProduct(*others), tolerance, [](auto&, const auto&) {});
}
