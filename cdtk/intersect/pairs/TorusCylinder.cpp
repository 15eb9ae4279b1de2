// A torus and a cylinder: about one axis, or as a bend and the pipe that continues it.
#include "cdtk/intersect/pairs/Routines.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"

namespace cdtk::section {
namespace {

// The frames here are the torus's, with X towards the point where the pipe's axis touches the
// middle of the tube.

// A part of the meridian along which the two touch.
bool AddContactArc(Section& section, double v, const Dtk_Range& run) {
  Result arc = section.IsoResult({kMajor, kV, v, run}, Result::kContact);
  if (!arc.curve) return false;
  const double length = run.Length() * section.As<CDtk3d_Cylinder>(kMinor).Radius();
  arc.pcurves[kMinor] = section.LineAlong(kMinor, kU, *arc.curve, length);
  return section.AddWithSeamCopy(std::move(arc), kMajor, kV);
}

// It is cut at the top and the bottom of the tube, where the other branches leave it.
bool AddContactCircle(Section& section, const CDtk3d_Torus& torus, const CDtk3d_Axis3& frame) {
  const auto [top, v] =
      section.ParamOf(kMajor, frame.FromLocal({torus.MajorRadius(), 0, torus.TubeRadius()}));
  const bool isRing = torus.TubeRadius() - kTolerance <= torus.MajorRadius();
  const Dtk_Range u = section.RangeOf(kMajor, kU);
  const auto cuts = isRing ? std::vector{top, top + kPi, top + kTwoPi}
                           : std::vector{u.start, top, top + kPi, u.end};
  for (size_t k = 1; k < cuts.size(); ++k) {
    if (cuts[k] > cuts[k - 1] + kTolerance && !AddContactArc(section, v, {cuts[k - 1], cuts[k]}))
      return false;
  }
  return true;
}

// The inner half of the pipe leaves the torus through its outer half, before and behind the circle.
void AddCrossings(Section& section, const CDtk3d_Torus& torus, const CDtk3d_Axis3& frame) {
  constexpr int kFewestSamples = 32;
  const double tube = torus.TubeRadius(), core = torus.MajorRadius();
  const int steps = 2 * (StepCount(tube, kTwoPi, kFewestSamples) - 1);
  for (const double sign : {1, -1}) {
    std::vector<Dtk_pnt> points;
    for (int i = 0; i <= steps; ++i) {
      const double inwards = tube * std::sin(kPi * std::min(i, steps - i) / steps);
      points.push_back(frame.FromLocal(
          {core - inwards, sign * 2 * Root(core * inwards), tube * std::cos(kPi * i / steps)}));
    }
    Seeds seeds = section.SeedsAt(points);
    SetEndTangents(seeds, frame.Y, frame.Y);
    section.AddOriented(section.Traced(seeds, Result::kBetweenDoublePoints));
  }
}

}  // namespace

Status IntersectTorusCylinder(Section& section) {
  if (AreCoaxial(section)) return IntersectProfiles(section);
  const auto& pipe = section.As<CDtk3d_Cylinder>(kMinor);
  const auto& torus = section.As<CDtk3d_Torus>(kMajor);
  const auto [centre, axis] = torus.Axis();
  const Dtk_dir toPipe = pipe.Position().origin - centre;
  const double tube = torus.TubeRadius(), core = torus.MajorRadius();
  if (!AreSquare(axis, pipe.Position().Z) || tube < 0 ||
      !IsZero(std::abs(pipe.TotalRadius()) - tube) || !IsZero(toPipe.DotProduct(axis)))
    return kUnanswered;

  const Dtk_dir x = TurnedAlong(axis.CrossProduct(pipe.Position().Z).GetNormalized(), toPipe);
  const double beyondCore = toPipe.DotProduct(x) - std::abs(core);
  if (beyondCore > 2 * tube + kTolerance) return kNone;
  if (!IsZero(beyondCore)) return kUnanswered;
  if (core < -kTolerance) {
    const double v = section.ParamOf(kMajor, centre - (tube + core) * x).y;
    return AddContactArc(section, v, section.RangeOf(kMajor, kU)) ? kDone : kUnanswered;
  }
  const CDtk3d_Axis3 frame(centre, x, axis.CrossProduct(x));
  if (!AddContactCircle(section, torus, frame)) return kUnanswered;
  AddCrossings(section, torus, frame);
  return kDone;
}

}  // namespace cdtk::section
