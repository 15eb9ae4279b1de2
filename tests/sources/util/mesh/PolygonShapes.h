// Polygons for tests, in the XY plane or moved into any other.
#pragma once

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

using Loop = std::vector<Dtk_pnt>;

inline Loop Rectangle(double x, double y, double width, double height) {
  return {{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
}

// The corners lie on the circle, so the area is smaller than the circle's: corners / 2 * radius *
// radius * sin(2 * pi / corners).
inline Loop Circle(double x, double y, double radius, int corners) {
  Loop loop;
  for (int i = 0; i < corners; ++i) {
    const double angle = 2 * std::numbers::pi * i / corners;
    loop.push_back({x + radius * std::cos(angle), y + radius * std::sin(angle)});
  }
  return loop;
}

// Only the distance from the centre changes, to between 0.05 and 1. The angles still rise from
// corner to corner, so the outline does not cross itself.
inline Loop Star(int corners, std::mt19937& random) {
  Loop loop = Circle(0, 0, 1, corners);
  for (Dtk_pnt& p : loop) p *= std::uniform_real_distribution(0.05, 1.0)(random);
  return loop;
}

// Teeth of 1 x 4 with gaps of 1 on a back of height 1.
inline Loop Comb(int teeth) {
  // Ten teeth give a back 19 wide, 42 corners and the area 19 + 40 = 59. Teeth are added from
  // right to left to keep the loop counter-clockwise.
  Loop loop{{0, 0}, {2.0 * teeth - 1, 0}};
  for (int i = 2 * teeth - 2; i >= 0; i -= 2)
    for (const Dtk_pnt& p : Loop{{1, 1}, {1, 5}, {0, 5}, {0, 1}}) loop.push_back({i + p.x, p.y});
  return loop;
}

// A plane anywhere in space, and a scale.
struct Placement {
  Dtk_dir x{1, 0, 0}, y{0, 1, 0};
  Dtk_pnt origin{};
  double size = 1;

  static Placement Random(double size, std::mt19937& random) {
    std::uniform_real_distribution<> number(-1, 1);
    const Dtk_dir normal = Dtk_dir(number(random), number(random), number(random)).GetNormalized();
    // Turned by up to 3 radians either way. As y is normal x x, Normal() gives this normal again
    // and loops keep their sense.
    const Dtk_dir x = normal.AnyPerpendicular().Rotate(normal, 3 * number(random));
    return {x, normal.CrossProduct(x),
            Dtk_pnt{number(random), number(random), number(random)} *= 10 * size, size};
  }

  Dtk_dir Normal() const { return x.CrossProduct(y); }
  // Areas grow by size * size.
  std::vector<Loop> Move(std::vector<Loop> loops) const {
    for (Loop& loop : loops)
      for (Dtk_pnt& p : loop) p = origin + size * (p.x * x + p.y * y);
    return loops;
  }
};
