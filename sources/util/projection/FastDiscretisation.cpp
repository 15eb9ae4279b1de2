#include "sources/util/projection/FastDiscretisation.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"

namespace {

constexpr double kSmallRadius = 1, kLargeRadius = 10;
constexpr double kStepsOfSmall = 8, kStepsOfMedium = 20, kStepsOfLarge = 80;  // for a whole turn
constexpr double kMostTurns = 10000;  // a longer range gets no more steps

constexpr double kSmallestStep = 0.001;  // between knots, as a part of the domain
constexpr double kOffTrimPoint = 0.01;   // the range doesn't belong to trim points farther away
constexpr double kFootTolerance = 1e-4;
constexpr double kSameParameter = 1e-8;
constexpr double kClosed = 1e-8;  // the distance of ends that meet

Dtk_Range TrimOf(const Dtk_Curve& curve) { return {curve.GetParamMin(), curve.GetParamMax()}; }

double FootOf(const Dtk_Curve& curve, const Dtk_pnt& point) {
  Dtk_GeometricalTools::Dtk_PointProjCurve2 foot(
      curve, point, kFootTolerance, ProjectionFlag::kParameterU, Dtk_Extension::kOffset);
  foot.Projection();  // whatever the code, its place is the best there is
  return foot.m_U;
}

// The way between the feet of the trim points; on a closed curve forwards.
Dtk_Range RangeOfTrimPoints(const Dtk_Curve& curve, const Dtk_Range& domain) {
  Dtk_Range range{FootOf(curve, curve.StartPoint()), FootOf(curve, curve.EndPoint())};
  if (!curve.IsClosed() && !curve.IsClosedWithTolerance(kClosed)) return range;
  if (std::abs(range.Length()) < kSameParameter)
    return curve.IsClosed() ? Dtk_Range{range.start, range.start + domain.Length()} : domain;
  if (range.start < range.end) return range;
  if (std::abs(range.end - domain.start) < kSameParameter) return {range.start, domain.end};
  if (std::abs(range.start - domain.end) < kSameParameter) return {domain.start, range.end};
  return {range.start - domain.Length(), range.end};
}

// A range that passes the seam of a closed curve meets the knots again, a turn before or behind.
Dtk_tab<double> EndsAndKnots(const Dtk_NurbsCurve& curve) {
  const Dtk_Range domain = curve.GetDomain().value;
  const Dtk_Range range = Dtk_RangeOfTrim(curve);
  const double step = kSmallestStep * domain.Length();
  Dtk_tab<double> values{range.start};
  const auto last = [&] { return values[values.Count() - 1]; };
  const double firstTurn = std::floor((range.start - domain.start) / domain.Length());
  for (const double turn : {firstTurn, firstTurn + 1}) {
    for (size_t i = 0; i < curve.GetNumKnots(); ++i) {
      const double knot = curve.GetKnotValue(i) + turn * domain.Length();
      if (knot < range.end && knot - last() >= step) values.PushBack(knot);
    }
  }
  if (values.Count() > 1 && range.end - last() < step) values.PopBack();
  values.PushBack(range.end);
  return values;
}

Dtk_tab<double> Subdivided(const Dtk_tab<double>& values, uint32_t parts) {
  Dtk_tab<double> all{values[0]};
  for (size_t i = 1; i < values.Count(); ++i)
    for (uint32_t part = 1; part <= parts; ++part)
      all.PushBack(std::lerp(values[i - 1], values[i], static_cast<double>(part) / parts));
  return all;
}

// Such curves, and their NURBS forms, are samples themselves.
bool IsSampled(Dtk_TypeId kind) {
  return kind == DTK_TYPE_INTERSECTION_CURVE || kind == DTK_TYPE_SP_CURVE;
}

}  // namespace

Dtk_Range Dtk_RangeOfTrim(const Dtk_Curve& curve) {
  const Dtk_Range domain = curve.GetDomain().value;
  Dtk_Range range = TrimOf(curve);
  const auto misses = [&](double t, const Dtk_pnt& end) {
    return (curve.EvaluatePoint(t).value - end).Norm() > kOffTrimPoint;
  };
  const bool isOff = misses(range.start, curve.StartPoint()) || misses(range.end, curve.EndPoint());
  if (isOff && range.start <= range.end) range = RangeOfTrimPoints(curve, domain);
  return range.Length() == 0 ? domain : range.Rising();
}

Dtk_tab<double> Dtk_FastDiscretisation(const Dtk_Curve& curve) {
  if (const auto* line = dtk_Cast<Dtk_Line>(&curve)) return FastDiscretisation_Line(*line);
  if (const auto* ellipse = dtk_Cast<Dtk_Ellipse>(&curve))
    return FastDiscretisation_Ellipse(*ellipse);
  if (const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve)) return FastDiscretisation_Nurbs(*nurbs);
  const Dtk_NurbsCurvePtr form = IsSampled(curve.GetType()) ? nullptr : curve.ToNurbs();
  return form ? FastDiscretisation_Nurbs(*form) : Dtk_tab<double>();
}

// A line's range is where its trim points have their feet.
Dtk_tab<double> FastDiscretisation_Line(const Dtk_Line& line) {
  const auto [start, end] = TrimOf(line).Rising();
  return {start, end};
}

Dtk_tab<double> FastDiscretisation_Ellipse(const Dtk_Ellipse& ellipse) {
  const Dtk_Range range = TrimOf(ellipse).Rising();
  const double radius = ellipse.GetMajorRadius();
  const double perTurn = radius < kSmallRadius   ? kStepsOfSmall
                         : radius > kLargeRadius ? kStepsOfLarge
                                                 : kStepsOfMedium;
  const double turns = std::fmin(range.Length() / (2 * std::numbers::pi), kMostTurns);
  return Subdivided({range.start, range.end}, std::max(static_cast<uint32_t>(turns * perTurn), 2u));
}

Dtk_tab<double> FastDiscretisation_Nurbs(const Dtk_NurbsCurve& curve) {
  return Subdivided(EndsAndKnots(curve), IsSampled(curve.GetKind()) ? 1 : curve.GetDegree());
}
