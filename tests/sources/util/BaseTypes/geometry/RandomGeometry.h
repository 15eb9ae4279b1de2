// Random values and a comparison for the tests of points, transforms and matrices.
#pragma once

#include <gmock/gmock.h>

#include <random>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

class RandomGeometry {
 public:
  double Number(double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(m_bits);
  }
  Dtk_dir Vector(double size = 10) {
    return {Number(-size, size), Number(-size, size), Number(-size, size)};
  }
  Dtk_dir UnitVector() {
    Dtk_dir vector;
    // Drawing again outside the unit ball keeps the corners of the cube from being favoured, and
    // very short vectors would lose precision when normalized.
    do vector = Vector(1);
    while (vector.Norm() < 0.1 || vector.Norm() > 1);
    return vector.GetNormalized();
  }

 private:
  // The fixed seed gives every new object the same sequence of values.
  std::mt19937 m_bits{20};
};

MATCHER_P2(IsNear, expected, tolerance, "") { return arg.IsEqual(expected, tolerance); }
