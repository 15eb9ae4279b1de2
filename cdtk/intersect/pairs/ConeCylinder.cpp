// A cone and a cylinder whose axes are parallel.
#include <algorithm>

#include "cdtk/intersect/pairs/Routines.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"

namespace cdtk::section {
namespace {

Status AddCommonCircle(Section& section, double v) {
  Result circle = section.IsoResult({kMajor, kV, v, {0, kTwoPi}});
  if (!circle.curve) return kNone;
  circle.pcurves[kMinor] = section.LineAlong(kMinor, kU, *circle.curve, section.Turn(kMinor, kU));
  section.AddResult(std::move(circle));
  return section.Outcome();
}

// The extended range, on the side of the apex where the cone is.
Dtk_Range Heights(const CDtk3d_Cone& cone) {
  const CDtk2d_Box box = cone.GetParamBox(true);
  const double apex = cone.HeightAtRadius(0), middle = cone.Range(kV).Middle();
  if (middle == apex ? cone.HalfAngle() > 0 : middle > apex)
    return {std::max(box.min.y, apex), box.max.y};
  return {box.min.y, std::min(box.max.y, apex)};
}

// At each height two circles meet, in a point on either side of the plane through the axes.
class PinBesideAxis {
 public:
  PinBesideAxis(Section& section, const Dtk_dir& toPin)
      : section_(section),
        cone_(section.As<CDtk3d_Cone>(kMajor)),
        pin_(std::abs(section.As<CDtk3d_Cylinder>(kMinor).TotalRadius())),
        apart_(toPin.Norm()),
        outwards_(toPin / apart_),
        aside_(outwards_.CrossProduct(cone_.Position().Z)) {}

  Status Intersect() {
    const Dtk_Range heights = Heights(cone_);
    const auto [least, most] =
        std::minmax({cone_.RadiusAt(heights.start), cone_.RadiusAt(heights.end)});
    if (pin_ - kTolerance > apart_ || least < -kTolerance) return kUnanswered;
    if (apart_ > pin_ + most - kTolerance || apart_ < least - pin_ + kTolerance) return kNone;
    Sample(SampledHeights(heights));
    if (left_.size() > 1) AddBranches();
    return section_.Outcome();
  }

 private:
  // From where the cone reaches the pin, if it does so among these heights, to where it holds it.
  Dtk_Range SampledHeights(const Dtk_Range& heights) const {
    const auto held = [&](double v) { return std::clamp(v, heights.start, heights.end); };
    const double reaches = cone_.HeightAtRadius(apart_ - pin_);
    const Dtk_Range sampled{held(reaches), held(cone_.HeightAtRadius(apart_ + pin_))};
    return IsZero(sampled.start - reaches) ? sampled : sampled.Rising();
  }

  void Sample(const Dtk_Range& heights) {
    constexpr int kSteps = 64;
    const double sag = std::sin(cone_.HalfAngle()) * cone_.OffsetDistance();
    for (int k = 0; k <= kSteps; ++k) {
      const double v = std::lerp(heights.start, heights.end, 1.0 * k / kSteps),
                   radius = cone_.RadiusAt(v);
      const bool touch = IsZero(std::abs(apart_ - radius) - pin_);
      const double way = touch ? radius : ((radius - pin_) * (radius + pin_) / apart_ + apart_) / 2;
      if (!touch && std::abs(way) > radius) continue;
      const Dtk_pnt middle = cone_.Position().FromLocal({0, 0, v - sag}) + way * outwards_;
      left_.push_back(middle + Leg(radius, way) * aside_);
      right_.push_back(middle - Leg(radius, way) * aside_);
    }
  }

  // The two chains are one branch where they meet.
  void AddBranches() {
    const bool meetAtStart = IsZero(Distance(left_.front(), right_.front()));
    const bool meetAtEnd = IsZero(Distance(left_.back(), right_.back()));
    if (meetAtEnd) {
      left_.insert(left_.end(), right_.rbegin() + 1, right_.rend());
    } else if (meetAtStart) {
      std::ranges::reverse(left_);
      left_.insert(left_.end(), right_.begin() + 1, right_.end());
    }
    Add(left_, meetAtStart && meetAtEnd ? Result::kClosed : 0u);
    if (!meetAtStart && !meetAtEnd) Add(right_, 0);
  }

  void Add(const std::vector<Dtk_pnt>& points, uint32_t flags) {
    Seeds seeds = section_.SeedsAt(points);
    for (CDtkIntSf_Point& seed : seeds) {
      if (IsZero(Distance(seed.point, cone_.GetApex()))) seed.tangent = aside_;
    }
    section_.AddOriented(section_.Traced(seeds, flags));
  }

  Section& section_;
  const CDtk3d_Cone& cone_;
  const double pin_, apart_;  // the cylinder's radius, and the distance of the axes
  const Dtk_dir outwards_, aside_;
  std::vector<Dtk_pnt> left_, right_;
};

}  // namespace

Status IntersectConeCylinder(Section& section) {
  const auto& cylinder = section.As<CDtk3d_Cylinder>(kMinor);
  const auto& cone = section.As<CDtk3d_Cone>(kMajor);
  if (!AreParallel(cone.Position().Z, cylinder.Position().Z)) return kUnanswered;
  const Dtk_pnt& onPin = cylinder.Position().origin;
  const Dtk_dir toPin = onPin - onPin.ProjectOnLine(cone.Axis());
  if (toPin.Norm() < kOnAxis)
    return AddCommonCircle(section, cone.HeightAtRadius(cylinder.TotalRadius()));
  return PinBesideAxis(section, toPin).Intersect();
}

}  // namespace cdtk::section
