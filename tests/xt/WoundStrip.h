// The core of a thread: a strip of width 1 on a cylinder of radius 10, which it climbs by 2 with
// each turn. All its sides are straight in (u, v).
#pragma once

#include <numbers>

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "tests/xt/BodyBuilder.h"

inline constexpr double kWoundStripPerTurn = 2 * std::numbers::pi * 10;  // its area

inline Dtk_BodyPtr WoundStrip(int turns, const BodyStyle& style = {}) {
  constexpr double kFirstAngle = 0.3, kPitch = 2, kWidth = 1;
  const double lastAngle = kFirstAngle + 2 * std::numbers::pi * turns, climb = kPitch * turns;
  const Dtk_SurfacePtr cylinder = Dtk_CylindricalSurface::Create({}, 10);
  const Dtk_pnt corners[] = {{kFirstAngle, 0, 0},
                             {lastAngle, climb, 0},
                             {lastAngle, climb + kWidth, 0},
                             {kFirstAngle, kWidth, 0}};
  BodyBuilder builder(style);
  BodyBuilder::Ring ring;
  for (size_t i = 0; i < 4; ++i) {
    const Dtk_pnt &from = corners[i], &to = corners[(i + 1) % 4];
    const auto side = Dtk_UV3D_Convert::UVCurveTo3D(cylinder, Dtk_Line::Create(from, to), {});
    ring.push_back(BodyBuilder::Between(builder.SideOn(side), from, to));
  }
  return builder.Sheet(
      {builder.Face(cylinder, {kFirstAngle, lastAngle, 0, climb + kWidth}, true, {ring})});
}
