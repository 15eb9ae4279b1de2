// Transforms that keep angles: moves, turns, mirrors and even scales. Only they take round things
// to round things.
#pragma once

#include <algorithm>
#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

// By how much lengths grow; positive in a mirror too.
inline double SizeFactor(const Dtk_transfo& transform) {
  return transform.GetXdir().Norm() * std::abs(transform.GetScale());
}

inline bool ChangesSize(const Dtk_transfo& transform) {
  constexpr double kSameSize = 1e-8;
  return std::abs(SizeFactor(transform) - 1) > kSameSize;
}

inline bool IsSimilarity(const Dtk_transfo& transform) {
  constexpr double kRounding = 4e-6;  // of axes given with six digits
  const Dtk_dir &x = transform.GetXdir(), &y = transform.GetYdir(), &z = transform.GetZdir();
  const double allowed = kRounding * x.SquareNorm();
  const double skew =
      std::max({std::abs(x.DotProduct(y)), std::abs(y.DotProduct(z)), std::abs(z.DotProduct(x))});
  return SizeFactor(transform) > 0 && skew <= allowed && transform.HasUniformAxes(allowed);
}
