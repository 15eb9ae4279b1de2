// NURBS patches whose shapes are known without the library.
#pragma once

#include <algorithm>
#include <random>

#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"

inline const CDtk3d_Axis3 kWorld({}, {1, 0, 0}, {0, 1, 0});

inline double Random(std::mt19937& generator, double from, double to) {
  return std::uniform_real_distribution(from, to)(generator);
}

// The graph of z = xx x^2 + yy y^2 + xy x y over |x| <= halfX and |y| <= halfY.
struct Quadric {
  double xx = 0, yy = 0, xy = 0;
  double halfX = 1, halfY = 1;
  Dtk_Range knots{-1, 1};

  CDtk3d_SNurbs::Ptr Patch() const {
    const auto [a, b] = knots;
    CDtk3d_NetData net;
    net.directions.fill({3, 3, {a, a, a, b, b, b}});
    for (const int j : {-1, 0, 1}) {
      for (const int i : {-1, 0, 1}) {
        const double x = i * halfX, y = j * halfY;
        const double z = xx * halfX * halfX * (i ? 1 : -1) + yy * halfY * halfY * (j ? 1 : -1);
        net.poles.push_back({x, y, z + xy * x * y});
      }
    }
    return CDtk3d_SNurbs::Make(net);
  }
};

// Bicubic over [0, 1]^2, with poles one apart in x and y and at random heights.
inline CDtk3d_SNurbs::Ptr WavyPatch(int poles, double height) {
  std::mt19937 generator(7);
  CDtk3d_NetData net;
  std::vector<double> knots;
  for (int i = -3; i <= poles; ++i) knots.push_back(std::clamp(i / (poles - 3.0), 0.0, 1.0));
  net.directions.fill({poles, 4, knots});
  for (int j = 0; j < poles; ++j) {
    for (int i = 0; i < poles; ++i)
      net.poles.push_back({1.0 * i, 1.0 * j, Random(generator, -height, height)});
  }
  return CDtk3d_SNurbs::Make(net);
}

// A sphere about the origin over [0, 4] x [0, 2]: u goes round the z axis, v from pole to pole.
inline CDtk3d_SNurbs::Ptr NurbsBall(double radius) {
  const Dtk_2dpnt square[] = {{1, 0},   {1, 1},  {0, 1},  {-1, 1}, {-1, 0},
                              {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  CDtk3d_NetData net;
  net.directions = {
      {{9, 3, {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}}, {5, 3, {0, 0, 0, 1, 1, 2, 2, 2}}}};
  for (int j = 0; j < 5; ++j) {
    const Dtk_2dpnt meridian = radius * square[j];
    for (int i = 0; i < 9; ++i) {
      net.poles.push_back({meridian.y * square[i].x, meridian.y * square[i].y, meridian.x});
      net.weights.push_back(std::pow(0.5, (i % 2 + j % 2) / 2.0));
    }
  }
  return CDtk3d_SNurbs::Make(net);
}
