// What the surfaces that are swept from curves do alike. For these classes themselves.
#pragma once

#include <functional>
#include <optional>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/surfaces/ParamMapCheck.h"
#include "cdtk/surfaces/RangeRules.h"

namespace cdtk {

// --- Places without a normal ---

// A thousandth of the range.
double StepInside(const CDtk3d_Surf& surface, Along along);

// For an offset: a place next to this one, when this one has no normal.
std::optional<Dtk_2dpnt> PlaceWithNormal(const CDtk3d_Surf& surface, const CDtk3d_SurfPoint& at);

// The carrier's values, one order further, from which those of the offset surface follow. `at.uv`
// stays the place that was asked for.
bool EvaluateForOffset(const auto& surface, CDtk3d_SurfPoint& at, const Dtk_2dpnt& uv, int order) {
  if (!surface.EvaluateRaw(at, uv, order + 1)) return false;
  const Dtk_2dpnt asked = at.uv;
  const std::optional<Dtk_2dpnt> nearby = PlaceWithNormal(surface, at);
  if (nearby && !surface.EvaluateRaw(at, *nearby, order + 1)) return false;
  at.uv = asked;
  return true;
}

// First derivatives that are no longer than `shortest` are taken from a step further inside: from
// below `lowest` upwards, else downwards. `evaluate(at, uv)` gives first derivatives.
bool FixDegenerateDerivatives(const CDtk3d_Surf& surface, CDtk3d_SurfPoint& at, double shortest,
                              const Dtk_2dpnt& lowest, const auto& evaluate) {
  const auto isShort = [&](Along along) {
    return at.D1(along).SquareNorm() <= shortest * shortest;
  };
  if (!isShort(kU) && !isShort(kV)) return true;
  Dtk_2dpnt uv = at.uv;
  for (const Along along : kBothDirections) {
    if (!isShort(Across(along))) continue;
    double& t = Coordinate(uv, along);
    t += (t < Coordinate(lowest, along) ? 1 : -1) * StepInside(surface, along);
  }
  CDtk3d_SurfPoint inside;
  if (!evaluate(inside, uv)) return false;
  if (isShort(kU)) at.Du = inside.Du;
  if (isShort(kV)) at.Dv = inside.Dv;
  return true;
}

// The aspect ratio of a surface on which u moves at this speed.
double AspectRatioFor(const CDtk3d_Surf& surface, const Dtk_2dpnt& uv, double uSpeed);

// --- Growing along a curve ---

// A range of a curve, and the lengths that are still to be added before and after it.
struct Growth {
  Dtk_Range range;
  double before = 0, after = 0;

  bool IsDone() const { return before <= kTolerance && after <= kTolerance; }
};

// Takes as much as the curve has; negative lengths shorten.
Growth GrowOnCurve(const CDtk3d_Curve& curve, Growth growth);

// The range on the curve that was prolonged by the rest, and perhaps got other parameters in that.
Dtk_Range RangeOnProlonged(const CDtk3d_Curve& curve, const CDtk3d_Curve& prolonged,
                           const Growth& growth);

// --- Offsets ---

// In the same sense. For IsSameGeometry alone, NURBS curves that have the same poles are one,
// whatever their weights and knots.
bool AreOneCarrier(const CDtk3d_Curve& a, const CDtk3d_Curve& b);

// A surface by its profile: its normal is side x C'.
struct ProfileWithOffset {
  const CDtk3d_Curve& profile;
  double offset = 0;  // the surface's own
};

// How far the other surface lies along this one's normal, when the profiles have one carrier and
// offsets along that normal. `bringOver(own, other)` moves the first carrier onto the second.
std::optional<double> OffsetBetween(
    const ProfileWithOffset& own, const ProfileWithOffset& other, const Dtk_dir& side,
    double tolerance, const std::function<void(CDtk3d_Curve&, const CDtk3d_Curve&)>& bringOver);

// From the parameter of `other` to that of `curve`, which runs along it: sense * t + shift.
struct ParamChange {
  double sense = 1, shift = 0;
};
ParamChange ParamChangeBetween(const CDtk3d_Curve& curve, const CDtk3d_Curve& other);

}  // namespace cdtk
