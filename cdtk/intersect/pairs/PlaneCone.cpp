// A plane with a cone.
#include <algorithm>

#include "cdtk/curves/CDtk3d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/intersect/pairs/Routines.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"

namespace cdtk::section {
namespace {

class ConeCut {
 public:
  explicit ConeCut(Section& section)
      : section_(section),
        cone_(section.As<CDtk3d_Cone>(kMajor)),
        plane_(section.Plane()),
        opening_(cone_.HalfAngle() < 0 ? -cone_.Position().Z : cone_.Position().Z),
        apexHeight_(HeightAbove(plane_, cone_.GetApex())) {}

  Status Intersect() {
    constexpr double kThroughApex = 1e-6, kClearOfApex = 1e-4;
    if (AreParallel(plane_.normal, opening_)) return IsZero(apexHeight_) ? kNone : AddCircle();

    const double rise = plane_.normal.DotProduct(opening_);
    const double inclination = std::asin(std::abs(rise)), halfAngle = std::abs(cone_.HalfAngle());
    if (IsZero(inclination - halfAngle)) {
      if (IsZero(apexHeight_)) return AddTangentLine();
      return rise * apexHeight_ > 0 ? kNone : kUnanswered;
    }
    if (inclination > halfAngle || inclination >= CDtkIntSf_AngularTolerance) return kUnanswered;
    if (std::abs(apexHeight_) < kThroughApex) return AddTwoLines();
    return std::abs(apexHeight_) > kClearOfApex ? AddHyperbola() : kUnanswered;
  }

 private:
  Status AddCircle() {
    const double v =
        WayTo(plane_, cone_.Axis()) + std::sin(cone_.HalfAngle()) * cone_.OffsetDistance();
    const bool isBeyondApex = cone_.RadiusAt(v) * cone_.RadiusAt(cone_.Range(kV).Middle()) < 0;
    if (isBeyondApex) return kNone;
    return AddCircleAtHeight(section_, v, section_.RangeOr({0, kTwoPi}, kMajor, kU));
  }

  // The generator through the point, which runs from the apex or to it. The pcurves have no ends.
  void AddRay(const Dtk_pnt& point, const Dtk_dir& direction, uint32_t flags) {
    Result ray = section_.LineResult({cone_.GetApex(), direction}, flags);
    const bool leavesApex = direction.DotProduct(opening_) > 0;
    ray.curve->SetRange(leavesApex ? 0 : -kUnbounded, leavesApex ? kUnbounded : 0);
    // The apex itself tells no u.
    const Dtk_2dpnt apex{section_.ParamOf(kMajor, point).x, cone_.HeightAtRadius(0)};
    ray.pcurves[kMajor]->Move(ray.pcurves[kMajor]->PointAt(0), apex);
    section_.AddWithSeamCopy(std::move(ray), kMajor, kU);
  }

  Status AddTangentLine() {
    const Dtk_dir along =
        (opening_ - plane_.normal.DotProduct(opening_) * plane_.normal).GetNormalized();
    AddRay(cone_.GetApex() + along, TurnedAlong(along, cone_.Position().Z), Result::kContact);
    return kDone;
  }

  Status AddTwoLines() {
    const Dtk_dir aside = plane_.normal.CrossProduct(opening_);
    const Dtk_pnt centre = cone_.GetApex() + opening_ / std::abs(cone_.TanHalfAngle());
    for (const Dtk_pnt& point : {centre + aside, centre - aside})
      AddRay(point, section_.Sense(section_.ParamsOf(point)), 0);
    return kDone;
  }

  // In two halves, which the seams' pass joins again unless the vertex lies on a seam.
  Status AddHyperbola() {
    constexpr double kFullReach = 1.5;
    const CDtk3d_ParamRange& v = cone_.Range(kV);
    if (!v.IsFinite()) return kUnanswered;
    const double radius = std::max(cone_.RadiusAt(v.min), cone_.RadiusAt(v.max)) *
                          (section_.TakesFullSurfaces() ? kFullReach : 1);
    const double distance = std::abs(apexHeight_);
    if (distance > radius - kTolerance) return kNone;

    const Dtk_dir toPlane = -apexHeight_ * plane_.normal;
    CDtk3d_Hyperbola hyperbola(distance, distance / std::abs(cone_.TanHalfAngle()),
                               cone_.GetApex() + toPlane, opening_, toPlane.CrossProduct(opening_));
    const double reach = std::asinh(Leg(radius, distance) / distance);
    hyperbola.SetRange(-reach, reach);
    if (section_.RunsBackwards(hyperbola)) hyperbola.Reverse();
    AddHalf(hyperbola, {-reach, 0}, Result::kEndsAtCut);
    AddHalf(hyperbola, {0, reach}, Result::kStartsAtCut);
    section_.PostProcess();
    return section_.Outcome() == kDone ? kDone : kUnanswered;
  }

  void AddHalf(CDtk3d_Hyperbola hyperbola, const Dtk_Range& range, uint32_t flags) {
    hyperbola.SetRange(range.start, range.end);
    Result half{CDtk3d_CNurbs::FromCurve(hyperbola), {}, flags};
    if (!half.curve) return;
    for (const Side side : kBothSides)
      half.pcurves[side] =
          section_.Surface(side).ProjectCurve(*half.curve, section_.Tolerance(), kTolerance);
    section_.AddResult(std::move(half));
  }

  Section& section_;
  const CDtk3d_Cone& cone_;
  const Dtk_Plane plane_;
  const Dtk_dir opening_;    // the axis, from the apex into the cone
  const double apexHeight_;  // above the plane
};

}  // namespace

Status IntersectConePlane(Section& section) { return ConeCut(section).Intersect(); }

}  // namespace cdtk::section
