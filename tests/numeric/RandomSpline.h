#pragma once

#include <algorithm>
#include <random>
#include <vector>

#include "numeric/BSpline.h"

// Random splines for tests, the same ones in every run.
class RandomSpline {
 public:
  explicit RandomSpline(unsigned seed) : engine_(seed) {}

  double Number(double low, double high) {
    return std::uniform_real_distribution<>(low, high)(engine_);
  }
  int Integer(int low, int high) { return std::uniform_int_distribution<>(low, high)(engine_); }

  // Uneven knots; inner ones occur up to `multiplicity` times, the ends degree + 1 times if
  // clamped.
  std::vector<double> Knots(int degree, int distinctInner, int multiplicity, bool clamped) {
    double knot = Number(-5, 5);
    std::vector<double> knots(clamped ? degree + 1 : 1, knot);
    const int inner = clamped ? distinctInner : distinctInner + 2 * degree;
    for (int i = 0; i < inner; ++i) {
      knot += Number(0.1, 1);
      knots.insert(knots.end(), Integer(1, multiplicity), knot);
    }
    knots.insert(knots.end(), clamped ? degree + 1 : 1, knot + Number(0.1, 1));
    return knots;
  }

  // Coordinates lie between -1 and 1.
  BSpline Curve(int degree, int dimension, bool clamped) {
    BSpline curve{degree, dimension, Knots(degree, Integer(0, 6), degree, clamped), {}};
    curve.points.resize((curve.knots.size() - degree - 1) * dimension);
    std::ranges::generate(curve.points, [&] { return Number(-1, 1); });
    return curve;
  }

 private:
  std::mt19937 engine_;
};
