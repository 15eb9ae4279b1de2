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
  explicit SkewCylinders(Section& section) : section_(section) {
    const auto &thick = section.As<CDtk3d_Cylinder>(kMinor),
               &thin = section.As<CDtk3d_Cylinder>(kMajor);
    thick_ = thick.TotalRadius();
    thin_ = thin.TotalRadius();
    const Dtk_Axis a = thick.Axis(), b = thin.Axis();
    const Dtk_dir x =
        TurnedAlong(b.direction.CrossProduct(a.direction).GetNormalized(), b.point - a.point);
    const Dtk_dir y = b.direction.CrossProduct(x);
    const Dtk_pnt onThick = a.point + WayTo({b.point, y}, a) * a.direction;
    apart_ = (b.point - onThick).DotProduct(x);
    frame_ = CDtk3d_Axis3(onThick + apart_ * x, x, y);
    sine_ = a.direction.DotProduct(y);
    cosine_ = a.direction.DotProduct(b.direction);
    perQuarter_ = StepCount(thick_, kPi / 4);
  }

  Status Intersect() {
    const double difference = thick_ - thin_;
    if (IsZero(difference) && IsZero(apart_)) {
      AddHalfEllipses();
    } else if (IsZero(apart_ - std::abs(difference))) {
      AddTouchingLoops();
    } else if (apart_ < difference) {
      for (const double sign : {1, -1}) Add(LoopRound(sign), Result::kClosed);
    } else if (apart_ < thick_ + thin_ - kTolerance) {
      AddOneLoop();
    }
    return section_.Outcome();
  }

 private:
  // The generator at that angle meets the thick cylinder twice; sign 0 asks for the middle.
  Dtk_pnt PointAt(double angle, double sign) const {
    const double x = thin_ * std::cos(angle), y = thin_ * std::sin(angle);
    return frame_.FromLocal({x, y, (cosine_ * y + sign * Leg(thick_, x + apart_)) / sine_});
  }

  void Add(const Seeds& seeds, uint32_t flags) {
    section_.AddOriented(section_.Traced(seeds, flags));
  }

  Seeds LoopRound(double sign, bool fromDoublePoint = false) const {
    const int steps = 4 * perQuarter_;
    std::vector<Dtk_pnt> points{PointAt(0, fromDoublePoint ? 0 : sign)};
    for (int i = 1; i < steps; ++i) points.push_back(PointAt(kTwoPi * i / steps, sign));
    points.push_back(points.front());
    return section_.SeedsAt(points);
  }

  void AddOneLoop() {
    const double first = std::acos(std::clamp((thick_ - apart_) / thin_, -1.0, 1.0));
    const double span = kTwoPi - 2 * first;
    const int steps = CountOf(2 * span / kPi * perQuarter_ + 0.5, 3, 4 * perQuarter_);
    std::vector<Dtk_pnt> points;
    for (int i = 0; i <= 2 * steps; ++i) {
      const int k = std::min(i, 2 * steps - i);
      const double sign = k == 0 || k == steps ? 0 : i < steps ? 1 : -1;
      points.push_back(PointAt(first + span * k / steps, sign));
    }
    Add(section_.SeedsAt(points), Result::kClosed);
  }

  void AddTouchingLoops() {
    const auto tangent = [&](double sign) {
      return (cosine_ * thin_ + sign * Root(thin_ * thick_)) / sine_ * frame_.Z + thin_ * frame_.Y;
    };
    for (const double sign : {1, -1}) {
      Seeds seeds = LoopRound(sign, /*fromDoublePoint=*/true);
      SetEndTangents(seeds, tangent(sign), tangent(-sign));
      Add(seeds, Result::kBetweenDoublePoints);
    }
  }

  void AddHalfEllipses() {
    const int steps = 2 * perQuarter_;
    for (const double rise : {sine_ / (1 - cosine_), -sine_ / (1 + cosine_)}) {
      const Dtk_dir across = frame_.Y + rise * frame_.Z;
      for (const double start : {0.0, kPi}) {
        std::vector<Dtk_pnt> points;
        for (int i = 0; i <= steps; ++i) {
          const double angle = start + kPi * i / steps;
          points.push_back(frame_.origin +
                           thin_ * (std::cos(angle) * frame_.X + std::sin(angle) * across));
        }
        Seeds seeds = section_.SeedsAt(points);
        SetEndTangents(seeds, across, across);
        Add(seeds, Result::kBetweenDoublePoints);
      }
    }
  }

  Section& section_;
  CDtk3d_Axis3 frame_;
  double thick_, thin_;   // the radii
  double apart_;          // the axes
  double sine_, cosine_;  // the thick one's axis is (0, sine, cosine)
  int perQuarter_;
};

}  // namespace

Status IntersectCylinderCylinder(Section& section) {
  const auto &a = section.As<CDtk3d_Cylinder>(kMinor), &b = section.As<CDtk3d_Cylinder>(kMajor);
  if (AreParallel(a.Position().Z, b.Position().Z)) return IntersectParallelCylinders(section, a, b);
  if (b.TotalRadius() > a.TotalRadius() + kTolerance) section.ExchangeSides();
  return SkewCylinders(section).Intersect();
}

}  // namespace cdtk::section
