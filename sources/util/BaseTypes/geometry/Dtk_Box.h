// Ranges and boxes.
#pragma once

#include <algorithm>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// Stands for infinity wherever the model stores a bound.
inline constexpr double kUnbounded = 1e50;

// A parameter range. It may fall: then the curve runs backwards.
struct Dtk_Range {
  double start = 1, end = 0;  // 1 above 0: not determined

  double Length() const { return end - start; }
  double Middle() const { return (start + end) / 2; }
  Dtk_Range Rising() const { return {std::min(start, end), std::max(start, end)}; }
  bool operator==(const Dtk_Range&) const = default;
};

// The parameter box of a surface.
struct Dtk_Domain {
  double uMin = 1, uMax = 0, vMin = 1, vMax = 0;  // 1 above 0: not set

  bool operator==(const Dtk_Domain&) const = default;
  bool IsSet() const { return *this != Dtk_Domain(); }
};

// A box along the axes. A fresh one holds nothing.
struct Dtk_Box {
  Dtk_pnt min{kUnbounded, kUnbounded, kUnbounded};
  Dtk_pnt max{-kUnbounded, -kUnbounded, -kUnbounded};

  bool IsEmpty() const { return min.x > max.x || min.y > max.y || min.z > max.z; }
  void Merge(const Dtk_pnt& p) {
    min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
  }
  void Merge(const Dtk_Box& other) {
    if (other.IsEmpty()) return;
    Merge(other.min);
    Merge(other.max);
  }
  Dtk_pnt Centre() const { return min + 0.5 * (max - min); }
};
