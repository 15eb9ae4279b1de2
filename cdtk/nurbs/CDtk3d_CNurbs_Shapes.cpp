// The NURBS curve in space: whether it is a line, flat or a circle, and what its polygon tells.
#include <algorithm>
#include <cmath>

#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

namespace {

using namespace cdtk;

// The normal of the plane that the poles lie in; zero when they lie along their chord.
std::optional<Dtk_dir> NormalOfPoles(std::span<const Dtk_pnt> poles, const Dtk_dir& chord,
                                     double tolerance) {
  // One that lies almost on the chord would turn its own rounding into a tilt of the plane.
  const auto offChord = [&](const Dtk_pnt& pole) { return CrossNorm(chord, pole - poles[0]); };
  const Dtk_dir toFarthest = *std::ranges::max_element(poles, {}, offChord) - poles[0];
  Dtk_dir normal = chord.CrossProduct(toFarthest);
  if (!(normal.Normalize() > std::min(kTolerance, tolerance) * toFarthest.Norm())) return Dtk_dir();
  const auto isInPlane = [&](const Dtk_pnt& pole) {
    return std::abs((pole - poles[0]).DotProduct(normal)) <= tolerance;
  };
  return std::ranges::all_of(poles, isInPlane) ? std::optional(normal) : std::nullopt;
}

// The circle through three points of a curve, checked at more of them. It has their mean radius.
class CircleFit {
 public:
  explicit CircleFit(const CDtk3d_CNurbs& curve) : m_curve(curve) {}

  std::optional<CDtk3d_CircleData> Run(double tolerance) {
    if (!PassThreePoints(tolerance) || !TakeMeanRadius(tolerance)) return std::nullopt;
    FollowCurveSense();
    if (!m_curve.IsClosed() && !TurnAwayFromArc()) return std::nullopt;
    return CDtk3d_CircleData{m_centre, m_x, m_normal.CrossProduct(m_x), m_radius};
  }

 private:
  bool PassThreePoints(double tolerance) {
    constexpr double kLastOfLoop = 0.9;  // of the range
    constexpr double kFlattest = 100;    // radius by chord
    const double end =
        std::lerp(m_curve.Start(), m_curve.End(), m_curve.IsClosed() ? kLastOfLoop : 1);
    m_middleParam = (m_curve.Start() + end) / 2;
    m_start = m_curve.StartPoint();
    m_middle = m_curve.PointAt(m_middleParam);
    m_end = m_curve.PointAt(end);
    const auto circle = CDtkTools_CircleThrough3Points(m_start, m_middle, m_end);
    if (!circle ||
        CrossNorm(m_middle - m_start, m_end - m_middle) < std::min(kTolerance, tolerance))
      return false;
    m_centre = circle->point;
    m_normal = circle->normal;
    m_x = m_start - m_centre;
    m_radius = m_x.Normalize();
    return m_radius <= kFlattest * Distance(m_start, m_middle);
  }

  bool TakeMeanRadius(double tolerance) {
    constexpr int kFewestSteps = 10;
    constexpr double kLargestPart = 0.01;  // of the radius, whatever the tolerance
    const int steps = std::max(m_curve.SampleCount(), kFewestSteps);
    double sum = m_radius, least = m_radius, most = m_radius;
    for (int i = 1; i < steps; ++i) {
      const double radius =
          Distance(m_centre, m_curve.PointAt(EvenParam(m_curve.Range(), i, steps)));
      if (!(std::abs(radius / m_radius - 1) <= kLargestPart)) return false;
      sum += radius;
      least = std::min(least, radius);
      most = std::max(most, radius);
    }
    m_radius = sum / steps;
    return std::max(most - m_radius, m_radius - least) <= tolerance;
  }

  void FollowCurveSense() {
    const Dtk_dir forwards = m_normal.CrossProduct(m_middle - m_centre);
    if (m_curve.DerivativeAt(m_middleParam).DotProduct(forwards) < 0) m_normal.Reverse();
  }

  // False when the ends are too near each other to tell the arc from the rest of the turn.
  bool TurnAwayFromArc() {
    constexpr double kNearlyClosed = 0.02, kNoAngle = 1e-8;
    const Dtk_dir toEnd = (m_end - m_centre).GetNormalized();
    if (toEnd.DotProduct(m_x) > 0 && CrossNorm(toEnd, m_x) < kNearlyClosed) return false;
    m_x = m_x.Rotate(m_normal, AngleAroundAxis({m_x, toEnd, m_normal}, kNoAngle) / 2);
    if (m_x.DotProduct(m_middle - m_centre) > 0) m_x.Reverse();
    return true;
  }

  const CDtk3d_CNurbs& m_curve;
  Dtk_pnt m_start, m_middle, m_end, m_centre;
  double m_middleParam = 0, m_radius = 0;
  Dtk_dir m_normal, m_x;
};

}  // namespace

std::optional<Dtk_Axis> CDtk3d_CNurbs::IsStraight(double tolerance) const {
  Dtk_Axis line{m_shape.FirstPole(), m_shape.LastPole() - m_shape.FirstPole()};
  if (m_closed || line.direction.Normalize() < std::min(kTolerance, tolerance) ||
      !m_shape.IsStraight(tolerance))
    return std::nullopt;
  Dtk_dir aside = m_offsetDirection.CrossProduct(line.direction);
  if (HasOffset() && aside.Normalize() > kTolerance) line.point += m_offset * aside;
  return line;
}

std::optional<Dtk_Plane> CDtk3d_CNurbs::IsPlanar(double tolerance) const {
  std::span<const Dtk_pnt> poles = m_shape.Poles();
  if (m_closed && m_shape.EndPolesMeet()) poles = poles.first(poles.size() - 1);
  Dtk_dir chord = poles.back() - poles.front();
  if (poles.size() < 2 || chord.Normalize() < std::min(kTolerance, tolerance)) return std::nullopt;
  const std::optional<Dtk_dir> normal = NormalOfPoles(poles, chord, tolerance);
  if (!normal) return std::nullopt;
  if (normal->Norm() == 0) return Dtk_Plane{poles.front(), NormalAlongside(chord)};
  if (HasOffset() && std::abs(m_offset) * CrossNorm(m_offsetDirection, *normal) > tolerance)
    return std::nullopt;
  return Dtk_Plane{poles.front(), *normal};
}

std::optional<CDtk3d_CircleData> CDtk3d_CNurbs::IsCircle(double tolerance) const {
  if (Order() < 3 || PoleCount() < (IsRational() ? 3 : 4) || !IsPlanar(tolerance))
    return std::nullopt;
  return CircleFit(*this).Run(tolerance);
}

std::vector<double> CDtk3d_CNurbs::GetCornerKnots(double t1, double t2, double sineLimit) const {
  constexpr double kMarginPart = 0.001;
  const NurbsShape shape = m_shape.Clamped();
  const double margin = kMarginPart * shape.KnotLength();
  const double low = std::max(t1, shape.KnotStart()) + margin;
  const double high = std::min(t2, shape.KnotEnd()) - margin;
  const auto [values, multiplicities] = GroupKnots(shape.Knots(), Order(), kTolerance);

  std::vector<double> corners;
  int pole = Order() - 1;
  for (size_t i = 1; i + 1 < values.size(); pole += multiplicities[i++]) {
    if (multiplicities[i] != Order() - 1 || !(low < values[i] && values[i] < high)) continue;
    Dtk_dir before = shape.Pole(pole) - shape.Pole(pole - 1);
    Dtk_dir after = shape.Pole(pole + 1) - shape.Pole(pole);
    if (before.Normalize() > kTolerance && after.Normalize() > kTolerance &&
        CrossNorm(before, after) > sineLimit)
      corners.push_back(values[i]);
  }
  return corners;
}

int CDtk3d_CNurbs::FindPoleNearPoint(const Dtk_pnt& point, bool preferLegStart) const {
  constexpr double kNearEnd = 0.1;  // of a leg
  int nearest = 0;
  double smallest = Distance(point, GetPole(0));
  const auto offer = [&](int pole, double distance) {
    if (!(distance < smallest) || smallest < kTolerance) return;
    nearest = pole;
    smallest = distance;
  };
  for (int i = 1; i < PoleCount(); ++i) {
    offer(i, Distance(point, GetPole(i)));
    Dtk_dir leg = GetPole(i) - GetPole(i - 1);
    const double length = leg.Normalize();
    const Dtk_dir toPoint = point - GetPole(i - 1);
    const double along = toPoint.DotProduct(leg);
    if (along <= kTolerance || along >= length - kTolerance) continue;
    const bool takesEnd =
        preferLegStart ? along / length > 1 - kNearEnd : along / length >= kNearEnd;
    offer(takesEnd ? i : i - 1, CrossNorm(toPoint, leg));
  }
  return nearest;
}
