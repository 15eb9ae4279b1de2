// A plate of thickness 1 with a row of holes beside the other.
#pragma once

#include <cmath>

#include "tests/xt/BodyBuilder.h"

enum class Holes { kRound, kSquare };  // square ones have four walls each

inline Dtk_BodyPtr Plate(int64_t holes, Holes shape) {
  const auto columns = static_cast<int64_t>(std::ceil(std::sqrt(holes)));
  const double width = 3.0 * static_cast<double>(columns) + 2;
  std::vector<Contour> contours = {RectangleContour({-2, -2, 0}, width, width)};
  for (int64_t i = 0; i < holes; ++i) {
    const double x = 3.0 * static_cast<double>(i % columns),
                 y = 3.0 * static_cast<double>(i / columns);
    contours.push_back(
        shape == Holes::kRound
            ? RoundHole({x, y, 0}, 1)
            : PolygonContour({{x, y, 0}, {x, y + 1, 0}, {x + 1, y + 1, 0}, {x + 1, y, 0}}));
  }
  BodyBuilder builder;
  return builder.Solid(builder.Prism(contours, 0, 1));
}
