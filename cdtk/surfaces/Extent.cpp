#include "cdtk/surfaces/Extent.h"

double ExtentAlong(const CDtk3d_Surf& surface, Along along) {
  constexpr double kBesideMiddle = 0.4;  // where a symmetric surface may have a pole
  constexpr int kChords = 4;
  const CDtk3d_ParamRange &range = surface.Range(along), &across = surface.Range(Across(along));
  if (!range.IsFinite() || !across.IsFinite()) return kUnbounded;
  const auto pointAt = [&](int i) {
    return surface.PointAt(cdtk::Uv(along, std::lerp(range.min, range.max, 1.0 * i / kChords),
                                    std::lerp(across.min, across.max, kBesideMiddle)));
  };
  double length = 0;
  for (int i = 0; i < kChords; ++i) length += cdtk::Distance(pointAt(i), pointAt(i + 1));
  return length;
}
