// Two cylinders.
#include <algorithm>

#include "cdtk/intersect/pairs/Routines.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"

namespace cdtk::section {
namespace {

// Once for each side of each seam that it lies on.
void AddGenerator(Section& section, const Dtk_Axis& line, uint32_t flags) {
  const Result result = section.LineResult(line, flags);
  section.AddWithSeamCopy(result.Clone(), kMinor, kU);
  if (section.IsOnSeam(result, kMajor, kU))
    section.AddWithSeamCopy(section.AcrossSeam(result, kMajor, kU), kMinor, kU);
}

Status IntersectParallelCylinders(Section& section, const CDtk3d_Cylinder& a,
                                  const CDtk3d_Cylinder& b) {
  const auto [origin, axis] = a.Axis();
  const double radiusA = a.TotalRadius(), radiusB = b.TotalRadius();
  const double sum = radiusA + radiusB, difference = std::abs(radiusB - radiusA);
  Dtk_dir aside = (b.Position().origin - origin).CrossProduct(axis);
  const double apart = aside.Normalize();
  if (apart < kTolerance) return difference > kTolerance ? kNone : kCoincident;
  if (apart > sum + kTolerance || apart < difference - kTolerance) return kNone;

  const Dtk_dir towardsB = axis.CrossProduct(aside);
  const bool touchInside = difference > kTolerance && IsZero(apart - difference);
  if (touchInside || IsZero(apart - sum)) {
    const double way = touchInside && radiusA < radiusB ? -radiusA : radiusA;
    AddGenerator(section, {origin + way * towardsB, axis}, Result::kContact);
    return kDone;
  }
  const double way = ((radiusA - radiusB) * sum / apart + apart) / 2;
  for (const double sign : {1, -1}) {
    const Dtk_pnt point = origin + way * towardsB + sign * Leg(radiusA, way) * aside;
    AddGenerator(section, {point, section.Sense(section.ParamsOf(point))}, 0);
  }
  return kDone;
}

// The branches are sampled round the thin cylinder, the major one. In its frame X runs from the
// thick one's axis, where the two axes come closest, to its own.
class SkewCylinders {
 public:
  explicit SkewCylinders(Section& section) : m_section(section) {
    const auto &thick = section.As<CDtk3d_Cylinder>(kMinor),
               &thin = section.As<CDtk3d_Cylinder>(kMajor);
    m_thick = thick.TotalRadius();
    m_thin = thin.TotalRadius();
    const Dtk_Axis a = thick.Axis(), b = thin.Axis();
    const Dtk_dir x =
        TurnedAlong(b.direction.CrossProduct(a.direction).GetNormalized(), b.point - a.point);
    const Dtk_dir y = b.direction.CrossProduct(x);
    const Dtk_pnt onThick = a.point + WayTo({b.point, y}, a) * a.direction;
    m_apart = (b.point - onThick).DotProduct(x);
    m_frame = CDtk3d_Axis3(onThick + m_apart * x, x, y);
    m_sine = a.direction.DotProduct(y);
    m_cosine = a.direction.DotProduct(b.direction);
    m_perQuarter = StepCount(m_thick, kPi / 4);
  }

  Status Intersect() {
    const double difference = m_thick - m_thin;
    if (IsZero(difference) && IsZero(m_apart)) {
      AddHalfEllipses();
    } else if (IsZero(m_apart - std::abs(difference))) {
      AddTouchingLoops();
    } else if (m_apart < difference) {
      for (const double sign : {1, -1}) Add(LoopRound(sign), Result::kClosed);
    } else if (m_apart < m_thick + m_thin - kTolerance) {
      AddOneLoop();
    }
    return m_section.Outcome();
  }

 private:
  // The generator at that angle meets the thick cylinder twice; sign 0 asks for the middle.
  Dtk_pnt PointAt(double angle, double sign) const {
    const double x = m_thin * std::cos(angle), y = m_thin * std::sin(angle);
    return m_frame.FromLocal({x, y, (m_cosine * y + sign * Leg(m_thick, x + m_apart)) / m_sine});
  }

  void Add(const Seeds& seeds, uint32_t flags) {
    m_section.AddOriented(m_section.Traced(seeds, flags));
  }

  Seeds LoopRound(double sign, bool fromDoublePoint = false) const {
    const int steps = 4 * m_perQuarter;
    std::vector<Dtk_pnt> points{PointAt(0, fromDoublePoint ? 0 : sign)};
    for (int i = 1; i < steps; ++i) points.push_back(PointAt(kTwoPi * i / steps, sign));
    points.push_back(points.front());
    return m_section.SeedsAt(points);
  }

  void AddOneLoop() {
    const double first = std::acos(std::clamp((m_thick - m_apart) / m_thin, -1.0, 1.0));
    const double span = kTwoPi - 2 * first;
    const int steps = CountOf(2 * span / kPi * m_perQuarter + 0.5, 3, 4 * m_perQuarter);
    std::vector<Dtk_pnt> points;
    for (int i = 0; i <= 2 * steps; ++i) {
      const int k = std::min(i, 2 * steps - i);
      const double sign = k == 0 || k == steps ? 0 : i < steps ? 1 : -1;
      points.push_back(PointAt(first + span * k / steps, sign));
    }
    Add(m_section.SeedsAt(points), Result::kClosed);
  }

  void AddTouchingLoops() {
    const auto tangent = [&](double sign) {
      return (m_cosine * m_thin + sign * Root(m_thin * m_thick)) / m_sine * m_frame.Z +
             m_thin * m_frame.Y;
    };
    for (const double sign : {1, -1}) {
      Seeds seeds = LoopRound(sign, /*fromDoublePoint=*/true);
      SetEndTangents(seeds, tangent(sign), tangent(-sign));
      Add(seeds, Result::kBetweenDoublePoints);
    }
  }

  void AddHalfEllipses() {
    const int steps = 2 * m_perQuarter;
    for (const double rise : {m_sine / (1 - m_cosine), -m_sine / (1 + m_cosine)}) {
      const Dtk_dir across = m_frame.Y + rise * m_frame.Z;
      for (const double start : {0.0, kPi}) {
        std::vector<Dtk_pnt> points;
        for (int i = 0; i <= steps; ++i) {
          const double angle = start + kPi * i / steps;
          points.push_back(m_frame.origin +
                           m_thin * (std::cos(angle) * m_frame.X + std::sin(angle) * across));
        }
        Seeds seeds = m_section.SeedsAt(points);
        SetEndTangents(seeds, across, across);
        Add(seeds, Result::kBetweenDoublePoints);
      }
    }
  }

  Section& m_section;
  CDtk3d_Axis3 m_frame;
  double m_thick, m_thin;   // the radii
  double m_apart;           // the axes
  double m_sine, m_cosine;  // the thick one's axis is (0, sine, cosine)
  int m_perQuarter;
};

}  // namespace

Status IntersectCylinderCylinder(Section& section) {
  const auto &a = section.As<CDtk3d_Cylinder>(kMinor), &b = section.As<CDtk3d_Cylinder>(kMajor);
  if (AreParallel(a.Position().Z, b.Position().Z)) return IntersectParallelCylinders(section, a, b);
  if (b.TotalRadius() > a.TotalRadius() + kTolerance) section.ExchangeSides();
  return SkewCylinders(section).Intersect();
}

}  // namespace cdtk::section
