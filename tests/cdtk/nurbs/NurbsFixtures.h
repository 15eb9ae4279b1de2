// NURBS curves of every build, in space and in the plane, and ways to compare curves by points.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

using NurbsClasses = testing::Types<CDtk3d_CNurbs, CDtk2d_CNurbs>;

template <class Nurbs>
typename Nurbs::Point At(double x, double y, double z = 0) {
  if constexpr (cdtk::kDimension<typename Nurbs::Point> == 3) {
    return {x, y, z};
  } else {
    return {x, y};
  }
}

template <class Nurbs>
Nurbs CurveOf(int order, const std::vector<Dtk_pnt>& poles, std::vector<double> knots = {},
              std::vector<double> weights = {}, bool periodic = false) {
  typename Nurbs::NurbsData data{order, {}, std::move(weights), std::move(knots), {periodic}};
  for (const Dtk_pnt& pole : poles) data.poles.push_back(At<Nurbs>(pole.x, pole.y, pole.z));
  return Nurbs(Nurbs::NurbsShape::Make(std::move(data)).value());
}

inline const std::vector<Dtk_pnt> kWave = {{0, 0, 0},   {10, 12, 1}, {22, 15, 3},
                                           {30, -4, 2}, {41, -9, 0}, {50, 6, -2}};
inline const std::vector<double> kWaveKnots = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3};

inline std::vector<Dtk_pnt> RingPoles(int count) {
  std::vector<Dtk_pnt> poles;
  for (int i = 0; i < count; ++i) {
    const double angle = cdtk::kTwoPi * i / count;
    poles.push_back({20 * std::cos(angle), 14 * std::sin(angle), std::sin(2 * angle)});
  }
  return poles;
}

template <class Nurbs>
Nurbs Wave() {
  return CurveOf<Nurbs>(4, kWave, kWaveKnots);
}

// Eight poles on uneven periodic knots over [5, 15].
template <class Nurbs>
Nurbs Ring(std::vector<double> weights = {}) {
  return CurveOf<Nurbs>(4, RingPoles(8), {1, 2.5, 3, 5, 6, 6.5, 8, 10, 11, 12.5, 13, 15},
                        std::move(weights), true);
}

// Closed, with its tip at the origin.
template <class Nurbs>
Nurbs Drop() {
  return CurveOf<Nurbs>(4, {{0, 0, 0}, {10, 10, 0}, {10, -10, 0}, {0, 0, 0}});
}

template <class Nurbs>
Nurbs QuarterCircle() {
  return CurveOf<Nurbs>(3, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {}, {1, std::sqrt(0.5), 1});
}

inline void SetSideways(CDtk3d_CNurbs& curve, double distance) {
  curve.SetOffset(distance, {0, 0, 1});
}
inline void SetSideways(CDtk2d_CNurbs& curve, double distance) { curve.SetOffset(distance); }

template <class Nurbs>
struct NamedCurve {
  std::string name;
  Nurbs curve;
};

template <class Nurbs>
std::vector<NamedCurve<Nurbs>> CurvesOfEveryBuild() {
  const std::vector<double> weights = {1, 2, 0.6, 1.5, 0.8, 3, 1.2, 0.7};
  Nurbs offset = Wave<Nurbs>();
  SetSideways(offset, 0.5);
  Nurbs offsetRing = Ring<Nurbs>();
  SetSideways(offsetRing, -1);
  Nurbs startedInside = Ring<Nurbs>(weights);
  startedInside.SetRange(9, 9);
  Nurbs clampedRing = Ring<Nurbs>();
  clampedRing.MakeNonPeriodic();
  return {
      {"Open", Wave<Nurbs>()},
      {"Rational", CurveOf<Nurbs>(4, kWave, kWaveKnots, weights)},
      {"FarKnots",
       CurveOf<Nurbs>(4, kWave, {-1000, -1000, -1000, -1000, -980, -930, -900, -900, -900, -900})},
      {"ShortKnots", CurveOf<Nurbs>(4, kWave, {0, 0, 0, 0, 1e-6, 2e-6, 3e-6, 3e-6, 3e-6, 3e-6})},
      {"OpenEnds", CurveOf<Nurbs>(4, kWave, {0, 1, 2, 3, 4.5, 5, 7, 8, 9, 10})},
      {"Polyline", CurveOf<Nurbs>(2, kWave)},
      {"TwoPoles", CurveOf<Nurbs>(2, {kWave[0], kWave[1]})},
      {"TwoWeightedPoles", CurveOf<Nurbs>(2, {kWave[0], kWave[1]}, {}, {1, 2})},
      {"Offset", offset},
      {"CornerAtTheSeam", Drop<Nurbs>()},
      {"Ring", Ring<Nurbs>()},
      {"DoubleKnotAtTheSeam",
       CurveOf<Nurbs>(4, RingPoles(6), {-2, -1, 0, 0, 1.5, 2, 3, 4, 5, 5}, {}, true)},
      {"ClampedRing", clampedRing},
      {"RationalRingStartedInside", startedInside},
      {"OffsetRing", offsetRing},
  };
}

inline double ParamAt(const CDtk_CurveState& curve, double share) {
  return std::lerp(curve.Start(), curve.End(), share);
}

// The largest distance between a curve's points and those that `expected` gives for its parameters.
template <class Curve, class Expected>
double Deviation(const Curve& curve, const Expected& expected) {
  double largest = 0;
  for (int i = 0; i <= 37; ++i) {
    const double t = ParamAt(curve, i / 37.0);
    const double distance = cdtk::Distance(curve.PointAt(t), expected(t));
    if (!(distance <= largest)) largest = distance;
  }
  return largest;
}

template <class Curve>
double DeviationFrom(const Curve& curve, const Curve& source) {
  return Deviation(curve, [&](double t) { return source.PointAt(t); });
}

inline void ExpectNumbers(std::span<const double> actual, const std::vector<double>& expected) {
  ASSERT_EQ(actual.size(), expected.size());
  for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(actual[i], expected[i], 1e-12) << i;
}

#define EXPECT_SAME_POINT(a, b) EXPECT_LT(cdtk::Distance(a, b), 1e-9)
