#include "cdtk/curves/ConicShape.h"

#include <algorithm>

#include "numeric/PeriodicValue.h"

using cdtk::kPi;
using cdtk::kTolerance;
using cdtk::kTwoPi;

namespace {

// From 0 to below a turn. An angle within the tolerance of whole turns is 0.
double WithinTurn(double angle) { return PositiveAngle(std::remainder(angle, kTwoPi), kTolerance); }

}  // namespace

std::array<Dtk_2ddir, 5> ConicShape::Derivatives(double t) const {
  if (form == kParabola) {
    return {{{t * t / (4 * a), t}, {t / (2 * a), 1}, {1 / (2 * a), 0}, {}, {}}};
  }
  if (form == kHyperbola) {
    const double c = std::cosh(t), s = std::sinh(t);
    const Dtk_2ddir even(a * c, b * s), odd(a * s, b * c);
    return {even, odd, even, odd, even};
  }
  const double c = std::cos(t + phase), s = std::sin(t + phase);
  const Dtk_2ddir even(a * c, b * s), odd(-a * s, b * c);
  return {even, odd, -even, -odd, even};
}

double ConicShape::ParamOf(const Dtk_2ddir& point) const {
  if (form == kParabola) return point.y;
  if (form == kHyperbola) return std::asinh(point.y / b);
  const double sign = a * b < 0 ? -1 : 1;  // of y / b over x / a, without dividing by either
  return WithinTurn(std::atan2(sign * point.y * a, sign * point.x * b) - phase);
}

std::vector<double> ConicShape::ExtremeParams(const Dtk_2ddir& direction,
                                              const Dtk_Range& arc) const {
  std::vector<double> params{arc.start, arc.end};
  const auto add = [&](double t) {
    if (arc.start < t && t < arc.end) params.push_back(t);  // not what 0 / 0 or an asymptote give
  };
  if (form == kParabola) {
    add(-2 * a * direction.y / direction.x);
  } else if (form == kHyperbola) {
    add(std::atanh(-b * direction.y / (a * direction.x)));
  } else {
    const double angle = std::atan2(b * direction.y, a * direction.x) - phase;
    add(arc.start + cdtk::SweepBetween(arc.start, angle));
    add(arc.start + cdtk::SweepBetween(arc.start, angle + kPi));
  }
  return params;
}

Dtk_2ddir ConicShape::Apex(const Dtk_Range& arc) const {
  const double half = arc.Length() / 2;
  if (form == kParabola) return {arc.start * arc.end / (4 * a), arc.start + half};
  return Derivatives(arc.start + half)[0] / (form == kEllipse ? std::cos(half) : std::cosh(half));
}

double ConicShape::SegmentArea(double span) const {
  if (form == kParabola) return -span * span * span / (24 * a);
  return a * b * (span - (form == kEllipse ? std::sin(span) : std::sinh(span))) / 2;
}

ConicShape ConicShape::WithOffsetRadii(double distance) const {
  // With one negative radius the ellipse runs clockwise, and its left side is outside.
  return {form, a - (b < 0 ? -distance : distance), b - (a < 0 ? -distance : distance), phase};
}

double ConicShape::Scale(double factor) {
  a *= factor;
  b *= factor;
  return form == kParabola ? factor : 1;
}

bool ConicShape::IsEqual(const ConicShape& other, double tolerance) const {
  constexpr double kSamePhase = 1e-5;
  return std::abs(a - other.a) <= tolerance && std::abs(b - other.b) <= tolerance &&
         std::abs(phase - other.phase) <= kSamePhase;
}

namespace cdtk {

int ArcSampleCount(double span) {
  constexpr double kFewest = 3, kMost = 1e6;
  const double count = span * kFullTurnSampleCount / kTwoPi;
  return static_cast<int>(count > kFewest ? std::min(count, kMost) : kFewest);
}

double NearestTurn(double angle, const Dtk_Range& range, double slack) {
  if (angle < range.start - slack) {
    angle += kTwoPi * std::ceil((range.start - slack - angle) / kTwoPi);
  } else if (angle > range.end + slack) {
    angle -= kTwoPi * std::ceil((angle - range.end - slack) / kTwoPi);
  }
  if (std::abs(angle - range.start) < slack) return range.start;
  if (std::abs(angle - range.end) < slack) return range.end;
  const double middle = range.Middle();
  if (range.start < angle && angle < range.end) return angle;
  return std::abs(angle - middle) > kPi ? angle - std::copysign(kTwoPi, angle - middle) : angle;
}

double SweepBetween(double from, double to) {
  const double sweep = to - from;
  if (sweep > 0 && sweep <= kTwoPi) return sweep;
  const double rest = WithinTurn(sweep);
  return rest > 0 ? rest : kTwoPi;
}

EllipticArc EllipticArc::Reversed(bool closed) const {
  if (closed) return {range, -phase - 2 * range.start};
  const double start = WithinTurn(-range.end - phase), end = start + range.Length();
  if (end > kTwoPi + kTolerance) return {{0, range.Length()}, start};
  return {{start, std::min(end, kTwoPi)}, 0};
}

}  // namespace cdtk
