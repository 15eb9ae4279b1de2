/*
 * Works out the box that a search on a surface may use and which of its sides shrink to a point. A
 * wrapped surface is reduced to its innermost base, whose type picks the rule: a formula for the
 * known kinds, samples for the others. The rule may change the box, so the next step uses the box
 * it returns: each collapsed side of the base is measured again on the surface itself, and one
 * that has opened into a ring stays degenerate but no longer counts as collapsed.
 */
#include "sources/util/projection/DegenerateSides.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "sources/util/projection/Dtk_ExtendedUVSurf2.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "sources/util/surfaces/Dtk_WrappingSurface.h"

namespace {

using std::numbers::pi;

constexpr Dtk_Range kEndless{-1e51, 1e51};
constexpr double kSameV = 1e-8;         // as the apex
constexpr double kNoSlope = 1e-12;      // the sine of a cone's half-angle that leaves no apex
constexpr double kNoDerivative = 1e-6;  // a shorter one has no direction to compare
constexpr double kParallelCosine = 0.999999;

void Collapse(SurfaceSides& sides, DomainSide side) {
  sides.collapsed.Set(side);
  sides.degenerate.Set(side);
}

SurfaceSides Regular(const Dtk_Domain& box) { return {box, {}, {}}; }

// --- Kinds that have a rule ---

std::optional<double> ApexParameter(const Dtk_ConicalSurface& cone) {
  // The apex is where GetRadius() + v * LengthOfV() * sine is zero. With radius 2, length 1 and a
  // half-angle of 30 degrees that is v = -2 / 0.5 = -4. A sine near zero would send it towards
  // infinity, so such a cone has none.
  const double sine = std::sin(cone.GetSemiAngle());
  if (std::abs(sine) < kNoSlope) return std::nullopt;
  return -cone.GetRadius() / (cone.LengthOfV() * sine);
}

// A box with the apex inside keeps the half on which v = 0 lies, or the radius is positive.
DomainSide SideFacingApex(const Dtk_ConicalSurface& cone, const Dtk_Domain& box, double apex) {
  if (box.vMin > apex - kSameV) return DomainSide::kVMin;
  if (box.vMax < apex + kSameV) return DomainSide::kVMax;
  // The apex is inside the box here. Near v = 0 its sign tells nothing, so the tangent decides: a
  // positive one lets the radius grow with v, which puts the apex at the lower end.
  const bool isBelow = std::abs(apex) < kSameV ? std::tan(cone.GetSemiAngle()) > 0 : apex < 0;
  return isBelow ? DomainSide::kVMin : DomainSide::kVMax;
}

SurfaceSides ConeSides(const Dtk_ConicalSurface& cone, const Dtk_Domain& box) {
  SurfaceSides sides = Regular(box);
  if (const std::optional<double> apex = ApexParameter(cone)) {
    // The side has to be chosen before the box changes. The box then ends at the apex, whether
    // that makes it longer or shorter: with the apex at -4, both 1 to 5 and -10 to 5 become -4 to
    // 5.
    const DomainSide side = SideFacingApex(cone, box, *apex);
    (side == DomainSide::kVMin ? sides.box.vMin : sides.box.vMax) = *apex;
    Collapse(sides, side);
  }
  return sides;
}

SurfaceSides SphereSides(const Dtk_SphericalSurface& sphere, const Dtk_Domain& box,
                         double tolerance) {
  SurfaceSides sides = Regular(box);
  // Radius times the cosine of v is the radius of the circle at that latitude. The box isn't
  // stretched to the poles, so one that ends well short of them has no collapsed side.
  for (const DomainSide side : {DomainSide::kVMin, DomainSide::kVMax})
    if (std::abs(sphere.GetRadius() * std::cos(ValueOn(box, side))) < tolerance)
      Collapse(sides, side);
  return sides;
}

SurfaceSides TorusSides(const Dtk_ToroidalSurface& torus, const Dtk_Domain& box, double tolerance) {
  const bool isSphere = std::abs(torus.GetMajorRadius()) < tolerance;
  if (!isSphere && torus.GetMajorRadius() != torus.GetMinorRadius()) return Regular(box);
  // The tube meets the axis at v = -pi and pi if both radii are equal, and at a quarter turn if
  // the major radius is nearly zero. The range of v is replaced, so both ends are poles whatever
  // box came in.
  const double pole = isSphere ? pi / 2 : pi;
  SurfaceSides sides = Regular(WithRange(box, Along::kV, {-pole, pole}));
  Collapse(sides, DomainSide::kVMin);
  Collapse(sides, DomainSide::kVMax);
  return sides;
}

SurfaceSides TurnedCurveSides(const Dtk_Surface& surface, const Dtk_Domain& box, double tolerance,
                              Dtk_Extension extension) {
  SurfaceSides sides = Regular(box);
  for (const DomainSide side : {DomainSide::kUMin, DomainSide::kUMax}) {
    // Points half a turn apart are separated by twice their distance from the axis, so a side on
    // the axis gives nearly zero. A failed evaluation leaves the side regular.
    const auto front = surface.EvaluateDerivative(ValueOn(box, side), 0, 0, 0, extension);
    const auto back = surface.EvaluateDerivative(ValueOn(box, side), pi, 0, 0, extension);
    if (front && back && (*front - *back).Norm() < tolerance) Collapse(sides, side);
  }
  return sides;
}

// --- All other kinds ---

bool IsOnePoint(const Dtk_Surface& surface, const Dtk_Domain& box, DomainSide side,
                double tolerance, Dtk_Extension extension) {
  const auto pointAt = [&](double fraction) {
    const Dtk_2dVector place = PlaceOn(box, side, fraction);
    return surface.EvaluateDerivative(place.u, place.v, 0, 0, extension);
  };
  // The middle is needed for a side that is a closed curve: its ends coincide though it isn't one
  // point.
  const auto first = pointAt(0), middle = pointAt(0.5), last = pointAt(1);
  return first && middle && last && (*first - *last).Norm() + (*first - *middle).Norm() < tolerance;
}

bool HasParallelDerivatives(const Dtk_Surface& surface, const Dtk_2dVector& place,
                            Dtk_Extension extension) {
  // Normalize returns the former length and changes the vector, so both calls must come before the
  // dot product. The cosine limit allows about 0.08 degrees, and the absolute value takes opposite
  // directions as parallel too.
  Dtk_GeometricalTools::Dtk_ExtendedUVSurf2 at(surface, place, ProjectionFlag::kDerivatives,
                                               extension);
  return at.ComputeUV() == dtkNoError && at.m_Su.Normalize() >= kNoDerivative &&
         at.m_Sv.Normalize() >= kNoDerivative &&
         std::abs(at.m_Su.DotProduct(at.m_Sv)) > kParallelCosine;
}

// An offset makes a ring of a pole where the surface is pointed, as at a cone's apex.
bool IsRing(const Dtk_Surface& offset, const Dtk_Domain& box, DomainSide side, double tolerance,
            Dtk_Extension extension) {
  const auto pointAt = [&](double fraction) {
    const Dtk_2dVector place = PlaceOn(box, side, fraction);
    return offset.EvaluateDerivative(place.u, place.v, 0, 0, extension);
  };
  const auto first = pointAt(0), middle = pointAt(0.5);
  return first && middle && (*first - *middle).Norm() > tolerance;
}

const Dtk_Surface& Unwrapped(const Dtk_Surface& surface) {
  const auto* wrapper = dtk_Cast<Dtk_WrappingSurface>(&surface);
  return wrapper ? *Dtk_InnermostSurface(wrapper->GetBaseSurface()) : surface;
}

SurfaceSides SidesOfInnermost(const Dtk_Surface& base, const Dtk_Domain& box, double tolerance,
                              Dtk_Extension extension) {
  switch (base.GetType()) {
    case DTK_TYPE_PLANE:
      return Regular({kEndless.start, kEndless.end, kEndless.start, kEndless.end});
    case DTK_TYPE_CYLINDRICAL_SURFACE:
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE:
      return Regular(WithRange(box, Along::kV, kEndless));
    case DTK_TYPE_CONICAL_SURFACE:
      return ConeSides(static_cast<const Dtk_ConicalSurface&>(base), box);
    case DTK_TYPE_SPHERICAL_SURFACE:
      return SphereSides(static_cast<const Dtk_SphericalSurface&>(base), box, tolerance);
    case DTK_TYPE_TOROIDAL_SURFACE:
      return TorusSides(static_cast<const Dtk_ToroidalSurface&>(base), box, tolerance);
    case DTK_TYPE_STANDARD_REVOLUTION_SURFACE:
      return TurnedCurveSides(base, box, tolerance, extension);
    default:
      return Dtk_GetSampledDegenerateSides(base, box, tolerance, extension);
  }
}

}  // namespace

SurfaceSides Dtk_GetSurfaceDegenerateSides(const Dtk_Surface& surface, double tolerance,
                                           Dtk_Extension extension) {
  return Dtk_GetSurfaceDegenerateSides(surface, Unwrapped(surface).GetDomain(), tolerance,
                                       extension);
}

SurfaceSides Dtk_GetSurfaceDegenerateSides(const Dtk_Surface& surface, const Dtk_Domain& box,
                                           double tolerance, Dtk_Extension extension) {
  const Dtk_Surface& base = Unwrapped(surface);
  SurfaceSides sides = SidesOfInnermost(base, box, tolerance, extension);
  // A bare surface has just been judged itself, so only a wrapper is measured again.
  for (const DomainSide side : kDomainSides)
    if (&base != &surface && sides.collapsed[side] &&
        IsRing(surface, sides.box, side, tolerance, extension)) {
      // The degenerate flag stays set. Where the surface closes across this side, the ring is a
      // seam and not an end, so it isn't recorded in rings.
      sides.collapsed.Clear(side);
      if (!surface.IsClosed(FixedOn(side))) sides.rings.Set(side);
    }
  return sides;
}

SurfaceSides Dtk_GetSampledDegenerateSides(const Dtk_Surface& surface, const Dtk_Domain& box,
                                           double tolerance, Dtk_Extension extension) {
  const std::array<Dtk_2dVector, 4> corners{
      {{box.uMin, box.vMin}, {box.uMax, box.vMin}, {box.uMin, box.vMax}, {box.uMax, box.vMax}}};
  SurfaceSides sides = Regular(box);
  for (const DomainSide side : kDomainSides) {
    if (IsOnePoint(surface, box, side, tolerance, extension)) Collapse(sides, side);
    if (HasParallelDerivatives(surface, corners[static_cast<size_t>(side)], extension))
      sides.degenerate.Set(side);
  }
  return sides;
}

bool Dtk_IsConeApex(const Dtk_ConicalSurface& cone, const Dtk_pnt& point, double tolerance) {
  // Any u gives the same point at the apex, so 0 is taken. A cone without an apex answers false.
  const std::optional<double> apex = ApexParameter(cone);
  return apex && (point - cone.EvaluatePoint(0, *apex).value).Norm() < tolerance;
}
