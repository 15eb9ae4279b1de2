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
      : m_section(section),
        m_cone(section.As<CDtk3d_Cone>(kMajor)),
        m_pin(std::abs(section.As<CDtk3d_Cylinder>(kMinor).TotalRadius())),
        m_apart(toPin.Norm()),
        m_outwards(toPin / m_apart),
        m_aside(m_outwards.CrossProduct(m_cone.Position().Z)) {}

  Status Intersect() {
    const Dtk_Range heights = Heights(m_cone);
    const auto [least, most] =
        std::minmax({m_cone.RadiusAt(heights.start), m_cone.RadiusAt(heights.end)});
    if (m_pin - kTolerance > m_apart || least < -kTolerance) return kUnanswered;
    if (m_apart > m_pin + most - kTolerance || m_apart < least - m_pin + kTolerance) return kNone;
    Sample(SampledHeights(heights));
    if (m_left.size() > 1) AddBranches();
    return m_section.Outcome();
  }

 private:
  // From where the cone reaches the pin, if it does so among these heights, to where it holds it.
  Dtk_Range SampledHeights(const Dtk_Range& heights) const {
    const auto held = [&](double v) { return std::clamp(v, heights.start, heights.end); };
    const double reaches = m_cone.HeightAtRadius(m_apart - m_pin);
    const Dtk_Range sampled{held(reaches), held(m_cone.HeightAtRadius(m_apart + m_pin))};
    return IsZero(sampled.start - reaches) ? sampled : sampled.Rising();
  }

  void Sample(const Dtk_Range& heights) {
    constexpr int kSteps = 64;
    const double sag = std::sin(m_cone.HalfAngle()) * m_cone.OffsetDistance();
    for (int k = 0; k <= kSteps; ++k) {
      const double v = std::lerp(heights.start, heights.end, 1.0 * k / kSteps),
                   radius = m_cone.RadiusAt(v);
      const bool touch = IsZero(std::abs(m_apart - radius) - m_pin);
      const double way =
          touch ? radius : ((radius - m_pin) * (radius + m_pin) / m_apart + m_apart) / 2;
      if (!touch && std::abs(way) > radius) continue;
      const Dtk_pnt middle = m_cone.Position().FromLocal({0, 0, v - sag}) + way * m_outwards;
      m_left.push_back(middle + Leg(radius, way) * m_aside);
      m_right.push_back(middle - Leg(radius, way) * m_aside);
    }
  }

  // The two chains are one branch where they meet. In the apex, the cone's u jumps by half a turn,
  // so the branch is cut there.
  void AddBranches() {
    const bool meetAtStart = IsZero(Distance(m_left.front(), m_right.front()));
    const bool meetAtEnd = IsZero(Distance(m_left.back(), m_right.back()));
    if (meetAtEnd) {
      m_left.insert(m_left.end(), m_right.rbegin() + 1, m_right.rend());
    } else if (meetAtStart && IsApex(m_left.front())) {
      AddFromApex(m_left);
      AddFromApex(m_right);
      return;
    } else if (meetAtStart) {
      std::ranges::reverse(m_left);
      m_left.insert(m_left.end(), m_right.begin() + 1, m_right.end());
    }
    Add(m_left, meetAtStart && meetAtEnd ? Result::kClosed : 0u);
    if (!meetAtStart && !meetAtEnd) Add(m_right, 0);
  }

  void Add(const std::vector<Dtk_pnt>& points, uint32_t flags) {
    m_section.AddOriented(m_section.Traced(SeedsAt(points), flags));
  }

  void AddFromApex(const std::vector<Dtk_pnt>& points) {
    Result half = m_section.Traced(SeedsAt(points), Result::kStartsAtCut);
    if (half.IsComplete() && m_section.RunsBackwards(*half.curve)) {
      half.Reverse();
      half.flags = Result::kEndsAtCut;
    }
    m_section.AddResult(std::move(half));
  }

  Seeds SeedsAt(const std::vector<Dtk_pnt>& points) const {
    Seeds seeds = m_section.SeedsAt(points);
    const size_t last = points.size() - 1;
    if (IsApex(points[0])) SetApex(seeds[0], seeds[1], points[1] - points[0]);
    if (IsApex(points[last]))
      SetApex(seeds[last], seeds[last - 1], points[last] - points[last - 1]);
    return seeds;
  }

  bool IsApex(const Dtk_pnt& point) const { return IsZero(Distance(point, m_cone.GetApex())); }

  // The apex itself tells no u. There, every branch is square to the plane through the axes.
  void SetApex(CDtkIntSf_Point& apex, const CDtkIntSf_Point& next, const Dtk_dir& way) const {
    apex.tangent = TurnedAlong(m_aside, way);
    const Dtk_pnt beside =
        next.point - (next.point - apex.point).DotProduct(m_outwards) * m_outwards;
    apex.uv[kMajor].x =
        m_section.Unwrapped(kMajor, m_section.ParamOf(kMajor, beside), next.uv[kMajor]).x;
  }

  Section& m_section;
  const CDtk3d_Cone& m_cone;
  const double m_pin, m_apart;  // the cylinder's radius, and the distance of the axes
  const Dtk_dir m_outwards, m_aside;
  std::vector<Dtk_pnt> m_left, m_right;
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
