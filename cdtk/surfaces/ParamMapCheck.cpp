#include "cdtk/surfaces/ParamMapCheck.h"

namespace cdtk {

Dtk_Range FinitePart(const Dtk_Range& range) {
  constexpr double kStandIn = 2000;
  const bool hasStart = range.start > -kUnbounded, hasEnd = range.end < kUnbounded;
  if (hasStart) return {range.start, hasEnd ? range.end : range.start + kStandIn};
  return hasEnd ? Dtk_Range{range.end - kStandIn, range.end}
                : Dtk_Range{-kStandIn / 2, kStandIn / 2};
}

CDtk3d_ParamMap CheckedParamMap(const CDtk3d_ParamMap& map, const CDtk3d_Surf& source,
                                const CDtk3d_Surf& target) {
  constexpr double kSamePlace = 0.002;  // across the normal
  // At its quarters a circle agrees with its NURBS form, though nowhere between them.
  for (const double share : {0.5, 0.25, 0.75, 0.41}) {
    const Dtk_2dpnt uv = ParamsAtShares(source, share, share);
    const Dtk_dir gap = target.PointAt(map.Apply(uv)) - source.PointAt(uv);
    const Dtk_dir normal = source.Normal(uv);
    if (!((gap - gap.DotProduct(normal) * normal).Norm() <= kSamePlace))
      return CDtk3d_ParamMap::None();
  }
  return map;
}

}  // namespace cdtk
