#include "cdtk/surfaces/SuggestedShapes.h"

#include <algorithm>
#include <utility>

#include "cdtk/surfaces/ParamMapCheck.h"
#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SExtrud.h"
#include "cdtk/surfaces/swept/CDtk3d_SRevol.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"
#include "cdtk/tools/CDtkTools_FitPlane.h"

namespace cdtk {

namespace {

using Circle = CDtk3d_CircleData;
using Circles = std::pair<Circle, Circle>;
using Frame = std::optional<CDtk3d_Axis3>;
using Shape = std::optional<CDtk3d_Recognized>;

constexpr double kSameAngle = 1e-8;
constexpr double kConeSlope = 0.001;   // a cylinder's side has less, a cone's more
constexpr double kSameSeam = 0.02;     // the sine between two circles' X
constexpr double kNearlyWhole = 0.02;  // what a range may lack of a turn

Dtk_dir NormalOf(const Circle& circle) { return circle.X.CrossProduct(circle.Y); }

// X is what the direction has across z.
CDtk3d_Axis3 FrameAbout(const Dtk_pnt& origin, const Dtk_dir& z, const Dtk_dir& direction) {
  const Dtk_dir y = z.CrossProduct(direction);
  return {origin, y.CrossProduct(z), y};
}

// So that the seam lies opposite the middle of a range that isn't a whole turn.
CDtk3d_Axis3 WithSeamOutside(const CDtk3d_Axis3& frame, const CDtk3d_ParamRange& angles) {
  if (angles.Length() >= kTwoPi - kNearlyWhole) return frame;
  return frame.Rotated({frame.origin, frame.Z}, angles.Middle() + kPi);
}

Dtk_dir NormalInMiddle(const CDtk3d_Surf& surface) {
  return surface.Normal(ParamsAtShares(surface, 0.5, 0.5));
}

std::unique_ptr<CDtk3d_Curve> IsoOverWindow(const CDtk3d_SNurbs& surface, Along fixed, double t) {
  const auto [from, to] = surface.Window(Across(fixed));
  return surface.IsoCurve(fixed, t, from, to);
}

std::optional<Circle> IsoCircle(const CDtk3d_SNurbs& surface, Along fixed, double t,
                                double tolerance) {
  const auto curve = IsoOverWindow(surface, fixed, t);
  return curve ? curve->IsCircle(tolerance) : std::nullopt;
}

// --- Planes ---

Frame PlaneOf(const CDtk3d_SRevol& surface, double tolerance) {
  const auto line = surface.Profile().IsStraight(tolerance);
  if (!line) return std::nullopt;
  const Dtk_Range range = FinitePart(surface.Profile().Range());
  const Dtk_pnt start = surface.Profile().PointAt(range.start);
  const Dtk_dir way = surface.Profile().PointAt(range.end) - start;
  Dtk_dir z = surface.Axis().direction;
  if (std::abs(z.DotProduct(way)) > tolerance) return std::nullopt;
  if (NormalInMiddle(surface).DotProduct(z) < 0) z.Reverse();
  return FrameAbout(start + way / 2 + surface.OffsetDistance() * z, z, line->direction);
}

Frame PlaneOf(const CDtk3d_SRuled& surface, double tolerance) {
  Frame frame = surface.GetPlane(tolerance);
  if (frame) frame->origin += surface.OffsetDistance() * frame->Z;
  return frame;
}

Frame PlaneOf(const CDtk3d_SNurbs& surface, double tolerance) {
  constexpr double kSameNormal = 0.01;
  const CDtkTools_FittedPlane fit = CDtkTools_FitPlaneToPoints(surface.Net().Poles());
  if (fit.maxDistance > tolerance / 2) return std::nullopt;
  for (const double u : {0.25, 0.75}) {
    for (const double v : {0.25, 0.75}) {
      if (CrossNorm(surface.Normal(ParamsAtShares(surface, u, v)), fit.normal) > kSameNormal)
        return std::nullopt;
    }
  }
  const Dtk_2dpnt corner = ParamsAtShares(surface, 0, 0);
  const bool isBeside = std::abs(surface.OffsetDistance()) > kTolerance;
  return FrameAbout(isBeside ? surface.PointAt(corner) : surface.Net().Pole(0, 0),
                    surface.Normal(corner).DotProduct(fit.normal) < 0 ? -fit.normal : fit.normal,
                    fit.axis1);
}

// --- Cylinders and cones ---

bool AreCoaxial(const Circles& circles, double tolerance) {
  const auto& [a, b] = circles;
  const Dtk_dir way = b.centre - a.centre;
  return CrossNorm(NormalOf(a), NormalOf(b)) * way.Norm() <= tolerance &&
         CrossNorm(NormalOf(a), way) <= tolerance;
}

bool AreStacked(const Circles& circles, double tilt, double tolerance) {
  const auto& [a, b] = circles;
  return CrossNorm(NormalOf(a), NormalOf(b)) <= tilt && CrossNorm(a.X, b.X) <= kSameSeam &&
         CrossNorm(NormalOf(a), b.centre - a.centre) <= tolerance;
}

double SlopeOf(const Circles& circles) {
  const auto& [a, b] = circles;
  return std::abs(a.radius - b.radius) / Distance(a.centre, b.centre);
}

// Two circles with straight lines between them, `inset` of the domain away from its ends.
std::optional<Circles> CirclesOf(const CDtk3d_SNurbs& surface, double inset, double tolerance) {
  if (surface.Order(kU) < 3 && surface.Order(kV) < 3) return std::nullopt;
  const auto placesIn = [&](Along along) {
    const Dtk_Range domain = surface.Net().Domain(along), window = surface.Window(along);
    const Dtk_Range places = Clipped(window, Grown(domain, -inset * domain.Length()));
    return places.Length() > 0 ? places : window;
  };
  const auto isStraight = [&](Along fixed, double t) {
    const auto curve = IsoOverWindow(surface, fixed, t);
    return curve && curve->IsStraight(tolerance);
  };
  const Along fixed = isStraight(kV, placesIn(kV).start) ? kU : kV;
  if (fixed == kV &&
      !isStraight(kU, std::max(surface.Range(kU).min, surface.Net().Domain(kU).Middle()))) {
    return std::nullopt;
  }
  const auto a = IsoCircle(surface, fixed, placesIn(fixed).start, tolerance);
  const auto b = IsoCircle(surface, fixed, placesIn(fixed).end, tolerance);
  return a && b ? std::optional(Circles{*a, *b}) : std::nullopt;
}

// With the offset of a surface whose normal is `rising` x the circle's tangent.
CDtk3d_Recognized CylinderOn(const Circle& circle, const Dtk_dir& rising, double offset) {
  return {{circle.centre, circle.X, circle.Y},
          circle.radius + (NormalOf(circle).DotProduct(rising) > 0 ? -offset : offset)};
}

Shape CylinderOf(const CDtk3d_SExtrud& surface, double tolerance) {
  const auto circle = surface.Profile().IsCircle(tolerance);
  if (!circle ||
      CrossNorm(NormalOf(*circle), surface.Direction()) * FinitePart(surface.Range(kU)).Length() >
          tolerance) {
    return std::nullopt;
  }
  CDtk3d_Recognized shape = CylinderOn(*circle, surface.Direction(), surface.OffsetDistance());
  if (surface.Profile().Kind() == CDtk3d_Kind::kCircle && surface.Range(kV).min < kNearlyWhole)
    shape.frame = WithSeamOutside(shape.frame, surface.Range(kV));
  return shape;
}

Shape CylinderOf(const CDtk3d_SRevol& surface, double tolerance) {
  const auto line = surface.Profile().IsStraight(tolerance);
  const CDtk3d_Axis1& axis = surface.Axis();
  if (!line || CrossNorm(axis.direction, line->direction) > kConeSlope) return std::nullopt;
  const auto radial = surface.GetSurfaceRadialFrame(FinitePart(surface.Profile().Range()).start);
  if (radial.distance < tolerance) return std::nullopt;
  const double sense = line->direction.DotProduct(axis.direction) < 0 ? -1 : 1;
  return CDtk3d_Recognized{FrameAbout(axis.origin, sense * axis.direction, radial.direction),
                           radial.distance};
}

Shape CylinderOf(const CDtk3d_SRuled& surface, double tolerance) {
  const CDtk3d_Curve &first = surface.FirstRail(), &second = surface.SecondRail();
  const auto a = first.IsCircle(tolerance), b = second.IsCircle(tolerance);
  if (!a || !b || std::abs(a->radius - b->radius) > tolerance || !AreCoaxial({*a, *b}, tolerance) ||
      CrossNorm(NormalOf(*a), second.StartPoint() - first.StartPoint()) > tolerance ||
      CrossNorm(NormalOf(*a), second.EndPoint() - first.EndPoint()) > tolerance) {
    return std::nullopt;
  }
  return CylinderOn(*a, b->centre - a->centre, surface.OffsetDistance());
}

Shape CylinderOf(const CDtk3d_SNurbs& surface, double tolerance) {
  constexpr double kTilt = 0.001;
  const std::optional<Circles> circles = CirclesOf(surface, 0, tolerance);
  if (!circles) return std::nullopt;
  const auto& [a, b] = *circles;
  if (std::abs(a.radius - b.radius) > tolerance || Distance(a.centre, b.centre) < kTolerance ||
      SlopeOf(*circles) > kConeSlope || !AreStacked(*circles, kTilt, tolerance)) {
    return std::nullopt;
  }
  const Circle& lower = (b.centre - a.centre).DotProduct(NormalOf(a)) > 0 ? a : b;
  return CDtk3d_Recognized{{lower.centre, a.X, a.Y}, (a.radius + b.radius) / 2};
}

Shape ConeThrough(Circles circles) {
  auto& [small, large] = circles;
  if (large.radius < small.radius) std::swap(small, large);
  const double slope = SlopeOf(circles);
  if (Distance(small.centre, large.centre) < kTolerance || slope < kConeSlope) return std::nullopt;
  Dtk_dir z = NormalOf(small);
  if (z.DotProduct(large.centre - small.centre) < 0) z.Reverse();
  return CDtk3d_Recognized{.frame = FrameAbout(small.centre - small.radius / slope * z, z, small.X),
                           .halfAngle = std::atan(slope)};
}

Shape ConeOf(const CDtk3d_SRevol& surface, double tolerance) {
  constexpr double kInset = 0.1;  // of the profile
  const auto line = surface.Profile().IsStraight(tolerance);
  const Dtk_dir& z = surface.Axis().direction;
  if (!line || CrossNorm(z, line->direction) <= kConeSlope) return std::nullopt;
  auto a = surface.GetSurfaceRadialFrame(ParamAtShare(surface.Profile().Range(), kInset));
  auto b = surface.GetSurfaceRadialFrame(ParamAtShare(surface.Profile().Range(), 1 - kInset));
  if (b.distance < a.distance) std::swap(a, b);
  if (b.distance < tolerance) return std::nullopt;
  const Dtk_dir x = (a.distance < tolerance ? b : a).direction, y = z.CrossProduct(x);
  if (std::abs(b.direction.DotProduct(y)) * b.distance > tolerance) return std::nullopt;
  return ConeThrough({{a.foot, x, y, a.distance}, {b.foot, x, y, b.distance}});
}

Shape ConeOf(const CDtk3d_SRuled& surface, double tolerance) {
  // The rails are exact, while other curves of a rational surface are approximated.
  const bool isBeside = std::abs(surface.OffsetDistance()) > kTolerance;
  const auto [from, to] = InUse(surface.Range(kV));
  const auto first = surface.IsoCurve(kU, isBeside ? surface.Range(kU).min : 0, from, to);
  const auto second = surface.IsoCurve(kU, isBeside ? surface.Range(kU).max : 1, from, to);
  const auto a = first ? first->IsCircle(tolerance) : std::nullopt;
  const auto b = second ? second->IsCircle(tolerance) : std::nullopt;
  if (!a || !b || !AreCoaxial({*a, *b}, tolerance) || CrossNorm(a->X, b->X) > kSameSeam)
    return std::nullopt;
  const auto areInOneMeridian = [&](const Dtk_pnt& p, const Dtk_pnt& q) {
    const double angle = AngleAroundAxis({p - a->centre, q - b->centre, NormalOf(*a)}, kSameAngle);
    return std::abs(std::remainder(angle, kTwoPi)) <= kTolerance;
  };
  if (!areInOneMeridian(first->StartPoint(), second->StartPoint()) ||
      !areInOneMeridian(first->EndPoint(), second->EndPoint())) {
    return std::nullopt;
  }
  return ConeThrough({*a, *b});
}

Shape ConeOf(const CDtk3d_SNurbs& surface, double tolerance) {
  constexpr double kInset = 0.1, kTilt = 1e-4;
  const std::optional<Circles> circles = CirclesOf(surface, kInset, tolerance);
  if (!circles || Distance(circles->first.centre, circles->second.centre) < tolerance ||
      !AreStacked(*circles, kTilt, tolerance)) {
    return std::nullopt;
  }
  return ConeThrough(*circles);
}

// --- Spheres and tori. A tube whose centre is on the axis but for rounding makes a sphere. ---

CDtk3d_Recognized SphereOf(const Circle& meridian, const Dtk_pnt& centre, const Dtk_dir& z) {
  return {FrameAbout(centre, z, CrossNorm(z, meridian.X) < kTolerance ? meridian.Y : meridian.X),
          meridian.radius};
}

// A tube that isn't whole gets its seam opposite the middle of what is used.
Shape TorusOf(const CDtk3d_SRevol& surface, const Circle& tube, double tolerance) {
  constexpr double kNoArc = 0.01;
  const auto towards = [&](double share) {
    return (surface.Profile().PointAt(ParamAtShare(surface.Range(kV), share)) - tube.centre)
        .GetNormalized();
  };
  const Dtk_dir start = towards(0), middle = towards(0.5), &z = surface.Axis().direction;
  double sweep = AngleAroundAxis({start, towards(1), NormalOf(tube)}, kSameAngle);
  if (sweep < kNoArc && middle.DotProduct(start) > 0) return std::nullopt;
  if (sweep < kPi && middle.DotProduct(start) < 0) sweep = kTwoPi - sweep;
  const bool isPart = sweep < kTwoPi - kNearlyWhole;

  const auto centre = surface.GetRadialFrame(tube.centre);
  const auto used = surface.GetProfileRadialFrame(surface.Range(kV).Middle());
  const double side = isPart && used.direction.DotProduct(centre.direction) < 0 ? -1 : 1;
  const CDtk3d_Axis3 frame = FrameAbout(centre.foot, z, side * centre.direction);
  if (CrossNorm(NormalOf(tube), frame.Y) * tube.radius > tolerance) return std::nullopt;
  return CDtk3d_Recognized{
      frame, tube.radius, side * centre.distance, 0,
      AngleAroundAxis({frame.X, isPart ? -middle : tube.X, frame.Y}, kSameAngle)};
}

Shape SphereOrTorusOf(const CDtk3d_SRevol& surface, double tolerance) {
  constexpr double kNarrowestTurn = 0.02, kShortestArc = 0.01;
  const auto tube = surface.Profile().IsCircle(tolerance);
  if (!tube || surface.Range(kU).Length() < kNarrowestTurn ||
      (surface.Profile().Kind() == CDtk3d_Kind::kCircle &&
       surface.Range(kV).Length() < kShortestArc)) {
    return std::nullopt;
  }
  const Dtk_dir& z = surface.Axis().direction;
  const auto centre = surface.GetRadialFrame(tube->centre);
  const bool isTorus = centre.distance >= tolerance;
  Shape shape;
  if (isTorus) {
    shape = TorusOf(surface, *tube, tolerance);
  } else if (std::abs(NormalOf(*tube).DotProduct(z)) * tube->radius <= tolerance) {
    shape = SphereOf(*tube, centre.foot, z);
  }
  if (!shape) return std::nullopt;
  const Dtk_dir round =
      isTorus ? shape->frame.Y
              : z.CrossProduct(surface.GetProfileRadialFrame(surface.Range(kV).Middle()).direction);
  shape->radius += (NormalOf(*tube).DotProduct(round) > 0 ? -1 : 1) * surface.OffsetDistance();
  shape->frame = WithSeamOutside(shape->frame, surface.Range(kU));
  return shape;
}

// At the start of the window and further on; not opposite the start.
std::optional<Circles> TwoCircles(const CDtk3d_SNurbs& surface, Along fixed, double tolerance) {
  const Dtk_Range window = surface.Window(fixed);
  const double share = surface.Range(fixed).closed ? 0.8 : 0.5;
  const auto a = IsoCircle(surface, fixed, window.start, tolerance);
  const auto b = IsoCircle(surface, fixed, ParamAtShare(window, share), tolerance);
  return a && b ? std::optional(Circles{*a, *b}) : std::nullopt;
}

constexpr double kOtherMeridian = 0.001;  // the sine between two planes through the axis

bool HasTubeThroughout(const CDtk3d_SNurbs& surface, Along fixed, const Circle& first,
                       const CDtk3d_Recognized& shape, double tolerance) {
  const int count = surface.Range(fixed).intervals;
  for (int i = 1; i < count; ++i) {
    const auto tube =
        IsoCircle(surface, fixed, ParamAtShare(surface.Window(fixed), 1.0 * i / count), tolerance);
    if (!tube || std::abs(tube->radius - shape.radius) > tolerance) return false;
    const double distance = CrossNorm(tube->centre - shape.frame.origin, shape.frame.Z);
    const bool isOpposite = NormalOf(*tube).DotProduct(NormalOf(first)) < 0;
    if (std::abs(distance - std::abs(shape.majorRadius)) > tolerance ||
        (!isOpposite && CrossNorm(NormalOf(first), NormalOf(*tube)) < kOtherMeridian)) {
      return false;
    }
  }
  return true;
}

Shape TorusOf(const CDtk3d_SNurbs& surface, Along fixed, const Circle& tube,
              const CDtk3d_Axis3& frame) {
  constexpr double kInMeridian = 0.01;
  Dtk_dir outwards = tube.centre - frame.origin;
  CDtk3d_Recognized shape{frame, tube.radius, outwards.Normalize()};
  const Dtk_dir round = frame.Z.CrossProduct(outwards);
  if (CrossNorm(round, NormalOf(tube)) > kInMeridian) return std::nullopt;
  shape.phase = AngleAroundAxis({outwards, tube.X, round}, kSameAngle);
  const auto curve = IsoOverWindow(surface, fixed, surface.Window(fixed).start);
  if (shape.majorRadius < shape.radius - kTolerance && tube.X.DotProduct(outwards) > 0 &&
      (curve->PointAt(curve->Range().Middle()) - frame.origin).DotProduct(outwards) < 0) {
    shape.phase -= kPi;
    shape.majorRadius = -shape.majorRadius;
  }
  return shape;
}

Shape SphereOrTorusOf(const CDtk3d_SNurbs& surface, double tolerance) {
  constexpr double kParallel = 0.01;
  if (surface.HasDegenerateBoundary() || surface.Order(kU) < 3 || surface.Order(kV) < 3)
    return std::nullopt;
  const auto atV = TwoCircles(surface, kV, tolerance), atU = TwoCircles(surface, kU, tolerance);
  if (!atV || !atU) return std::nullopt;
  const auto haveOneRadius = [&](const Circles& circles) {
    return std::abs(circles.first.radius - circles.second.radius) < tolerance;
  };
  const bool tubesAtV =
      haveOneRadius(*atV) && (!haveOneRadius(*atU) || atU->first.radius > atV->first.radius);
  const Along fixed = tubesAtV ? kV : kU;
  const Circles& tubes = tubesAtV ? *atV : *atU;
  const auto& [parallel, nextParallel] = tubesAtV ? *atU : *atV;
  const Dtk_dir z = NormalOf(parallel);
  if (!haveOneRadius(tubes) || CrossNorm(z, NormalOf(nextParallel)) > kParallel ||
      CrossNorm(NormalOf(tubes.first), NormalOf(tubes.second)) < kOtherMeridian) {
    return std::nullopt;
  }
  const Circle& tube = tubes.first;
  const Dtk_pnt centre = tube.centre.ProjectOnLine({parallel.centre, z});
  const Shape shape = Distance(centre, tube.centre) < tolerance
                          ? SphereOf(tube, centre, z)
                          : TorusOf(surface, fixed, tube, FrameAbout(centre, z, parallel.X));
  return shape && HasTubeThroughout(surface, fixed, tube, *shape, tolerance) ? shape : std::nullopt;
}

}  // namespace

Frame SuggestedPlane(const CDtk3d_Surf& surface, double tolerance) {
  if (const auto* s = surface.As<CDtk3d_SExtrud>()) return s->GetPlane(tolerance);
  if (const auto* s = surface.As<CDtk3d_SRevol>()) return PlaneOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SRuled>()) return PlaneOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SNurbs>()) return PlaneOf(*s, tolerance);
  if (surface.Kind() != CDtk3d_Kind::kPlan) return std::nullopt;
  const CDtk3d_Axis3 frame = *surface.GetPosition();
  return CDtk3d_Axis3(surface.PointAt({0, 0}), frame.X, frame.Y);
}

Shape SuggestedCylinder(const CDtk3d_Surf& surface, double tolerance) {
  if (const auto* s = surface.As<CDtk3d_SExtrud>()) return CylinderOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SRevol>()) return CylinderOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SRuled>()) return CylinderOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SNurbs>()) return CylinderOf(*s, tolerance);
  return std::nullopt;
}

Shape SuggestedCone(const CDtk3d_Surf& surface, double tolerance) {
  if (const auto* s = surface.As<CDtk3d_SRevol>()) return ConeOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SRuled>()) return ConeOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SNurbs>()) return ConeOf(*s, tolerance);
  return std::nullopt;
}

Shape SuggestedSphereOrTorus(const CDtk3d_Surf& surface, double tolerance) {
  if (const auto* s = surface.As<CDtk3d_SRevol>()) return SphereOrTorusOf(*s, tolerance);
  if (const auto* s = surface.As<CDtk3d_SNurbs>()) return SphereOrTorusOf(*s, tolerance);
  return std::nullopt;
}

}  // namespace cdtk
