// A surface's (u, v), scaled so that both ranges are equally long. Distances in a plane whose
// ranges differ much say little.
#pragma once

#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

namespace cdtk::in_plane {

struct EvenPlane {
  // None when the ranges are alike, or one lacks an end or a length. Each range counts so many
  // times as its weight says.
  static std::optional<EvenPlane> Of(const CDtk3d_Surf& surface, Dtk_2ddir weights = {1, 1}) {
    constexpr double kUnevenRatio = 5, kEvenLength = 10;
    const CDtk3d_ParamRange &u = surface.Range(kU), &v = surface.Range(kV);
    const Dtk_2ddir lengths(weights.x * std::abs(u.Length()), weights.y * std::abs(v.Length()));
    const auto [shorter, longer] = std::minmax(lengths.x, lengths.y);
    if (!u.IsFinite() || !v.IsFinite() || shorter <= kTolerance || longer / shorter <= kUnevenRatio)
      return std::nullopt;
    return EvenPlane{lengths / kEvenLength};
  }

  std::unique_ptr<CDtk2d_Curve> Scaled(const CDtk2d_Curve& curve) const {
    auto scaled = curve.Clone();
    scaled->ScaleAxes(1 / toSurface.x, 1 / toSurface.y);
    return scaled;
  }

  Dtk_2ddir toSurface;  // the factors for the way back
};

}  // namespace cdtk::in_plane
