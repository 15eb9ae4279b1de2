// Places of a surface at which a guess about it is put to the test.
#pragma once

#include "cdtk/surfaces/CDtk3d_Surf.h"

namespace cdtk {

// The range, or as much of one without an end as can stand for it: 2 m.
Dtk_Range FinitePart(const Dtk_Range& range);
inline Dtk_Range FinitePart(const CDtk3d_ParamRange& range) {
  return FinitePart(Dtk_Range{range.min, range.max});
}

// The parameter that lies this share of the way through the finite part.
inline double ParamAtShare(const auto& range, double share) {
  const Dtk_Range part = FinitePart(range);
  return part.start + share * part.Length();
}
inline Dtk_2dpnt ParamsAtShares(const CDtk3d_Surf& surface, double uShare, double vShare) {
  return {ParamAtShare(surface.Range(kU), uShare), ParamAtShare(surface.Range(kV), vShare)};
}

// The map, if it takes four points of the source to the target's points over them; else none.
CDtk3d_ParamMap CheckedParamMap(const CDtk3d_ParamMap& map, const CDtk3d_Surf& source,
                                const CDtk3d_Surf& target);

}  // namespace cdtk
