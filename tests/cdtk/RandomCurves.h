// Free curves from a fixed seed, and distances that are found by evaluation alone.
#pragma once

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

// Supplies repeatable test curves and points, and measures how far points lie from a polyline or a
// curve. Each object starts from the same seed, so its values depend on the order of calls alone;
// one more draw shifts all that follow.
class RandomCurves {
 public:
  // Dividing by the engine's largest value lets both ends of the interval occur. A standard
  // distribution could give other numbers with another library.
  double Number(double from, double to) {
    return std::lerp(from, to, static_cast<double>(m_generator()) / std::mt19937::max());
  }
  // Braces evaluate from left to right, so x, y and z are drawn in a fixed order.
  Dtk_pnt Point(double height = 100) { return {Number(0, 100), Number(0, 100), Number(0, height)}; }
  std::vector<Dtk_pnt> Points(size_t count, double height = 100) {
    std::vector<Dtk_pnt> points;
    while (points.size() < count) points.push_back(Point(height));
    return points;
  }
  // Weights are drawn before the poles: 5 rational poles take 5 numbers, then 15. Without weights
  // the list stays empty.
  CDtk3d_CNurbs::Ptr Cubic(size_t poles, bool rational, double height = 100) {
    std::vector<double> weights;
    while (rational && weights.size() < poles) weights.push_back(Number(0.5, 2));
    return CDtk3d_CNurbs::FromPoles(4, Points(poles, height), weights);
  }

 private:
  std::mt19937 m_generator{7};
};

template <class Pnt>
double DistanceToPolyline(const Pnt& point, const std::vector<Pnt>& polyline) {
  // Stays the result when the polyline has fewer than two points.
  double smallest = kUnbounded;
  for (size_t i = 1; i < polyline.size(); ++i) {
    const auto chord = polyline[i] - polyline[i - 1];
    const double along = (point - polyline[i - 1]).DotProduct(chord) / chord.SquareNorm();
    // Two equal neighbours give 0 / 0; that isn't greater than 0, so the foot falls on the first
    // of them.
    const Pnt foot = polyline[i - 1] + (along > 0 ? std::min(along, 1.0) : 0) * chord;
    smallest = std::min(smallest, cdtk::Distance(point, foot));
  }
  return smallest;
}

template <class Curve>
auto PointsAlong(const Curve& curve, int steps) {
  return cdtk::EvenSamples(curve, curve.Range(), steps).points;
}

// Of the points that lies farthest from the curve. Feet beyond its ends don't count.
inline double LargestDistance(const std::vector<Dtk_pnt>& points, const CDtk3d_Curve& curve) {
  double largest = 0;
  for (const Dtk_pnt& point : points) {
    double t = curve.ProjectPoint(point, std::nullopt, 1e-10).t;
    if (!curve.IsPeriodic()) t = std::clamp(t, curve.Start(), curve.End());
    const double distance = cdtk::Distance(curve.PointAt(t), point);
    if (!(distance <= largest)) largest = distance;
  }
  return largest;
}

// The largest of a function's sizes along a curve.
inline double Largest(const CDtk3d_Curve& curve, auto function) {
  double largest = 0;
  for (const Dtk_pnt& point : PointsAlong(curve, 101)) {
    if (!(std::abs(function(point)) <= largest)) largest = std::abs(function(point));
  }
  return largest;
}

// Counter-clockwise about the z axis, from the x axis on.
inline std::vector<Dtk_pnt> PointsOnArc(double radius, double sweep, int count) {
  std::vector<Dtk_pnt> points;
  for (int i = 0; i < count; ++i) {
    // Both ends are included, so `count` must be at least 2: five points over pi lie pi / 4 apart.
    const double angle = sweep * i / (count - 1);
    points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
  }
  return points;
}

// The variadic part takes in the commas of a braced point, which would otherwise split the macro's
// arguments.
#define EXPECT_AT(a, ...) EXPECT_LT(cdtk::Distance(a, __VA_ARGS__), 1e-6)
