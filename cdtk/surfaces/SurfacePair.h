// Two surfaces with a point on each: what the searches for their common points have in common.
// Surface 0 is A and surface 1 is B; the four unknowns are ordered as in kPairParams.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "cdtk/surfaces/CDtk3d_Surf.h"

namespace cdtk::pair {

inline constexpr int kMostSteps = 20;

// How the way from A's point to B's changes with a parameter: against A's tangent, along B's.
inline double Sense(const CDtk3d_PairParam& param) { return param.surface == 0 ? -1 : 1; }

inline Dtk_dir Gap(const CDtk3d_PointPair& at) { return at[1].P - at[0].P; }
inline double SineOfNormals(const CDtk3d_PointPair& at) {
  return CrossNorm(at[0].UnitNormal(), at[1].UnitNormal());
}

// Neither point has moved.
bool HasStalled(const CDtk3d_PointPair& at, const std::optional<CDtk3d_PointPair>& before);

bool IsOnRangeEnd(const CDtk3d_Surf& surface, Along along, const Dtk_2dpnt& uv);

struct Surfaces {
  std::array<const CDtk3d_Surf*, 2> of;
  CDtk3d_OffsetPair offsets{};

  std::optional<CDtk3d_PointPair> Evaluate(const CDtk3d_ParamPair& uv, int order) const;
};

// Newton's step: where the residuals would vanish by the Jacobian, which has a row for each of them
// and a column for each unknown. None when it is singular.
std::optional<CDtk3d_ParamPair> AfterNewtonStep(CDtk3d_ParamPair uv,
                                                std::span<const CDtk3d_PairParam> unknowns,
                                                std::span<const double> jacobian,
                                                std::span<const double> residuals);

}  // namespace cdtk::pair
