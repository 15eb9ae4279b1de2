/*
 * Supplies the parts of a Newton iteration that moves one point on each of two surfaces.
 * Evaluating a parameter pair gives the points from which a caller forms residuals and a Jacobian,
 * and the step turns these into the next parameters to evaluate. Comparing successive points shows
 * when this no longer leads anywhere; nothing is remembered between calls.
 */
#include "cdtk/surfaces/SurfacePair.h"

#include <algorithm>

#include "cdtk/tools/CDtkTools_Solve.h"

namespace cdtk::pair {

bool HasStalled(const CDtk3d_PointPair& at, const std::optional<CDtk3d_PointPair>& before) {
  constexpr double kNoMove = 1e-13;
  // Without an earlier pair, as in a first round, nothing counts as stalled.
  return before && Distance(at[0].P, (*before)[0].P) < kNoMove &&
         Distance(at[1].P, (*before)[1].P) < kNoMove;
}

bool IsOnRangeEnd(const CDtk3d_Surf& surface, Along along, const Dtk_2dpnt& uv) {
  const CDtk3d_ParamRange& range = surface.Range(along);
  const double value = Coordinate(uv, along);
  return std::min(std::abs(value - range.min), std::abs(value - range.max)) < kTolerance;
}

std::optional<CDtk3d_PointPair> Surfaces::Evaluate(const CDtk3d_ParamPair& uv, int order) const {
  CDtk3d_PointPair at;
  for (size_t i = 0; i < at.size(); ++i) {
    if (!of[i]->Evaluate(at[i], uv[i], order, offsets[i])) return std::nullopt;
  }
  return at;
}

std::optional<CDtk3d_ParamPair> AfterNewtonStep(CDtk3d_ParamPair uv,
                                                std::span<const CDtk3d_PairParam> unknowns,
                                                std::span<const double> jacobian,
                                                std::span<const double> residuals) {
  constexpr double kSquareOfSmallestPivot = 1e-10;
  const auto inverse = CDtkTools_GaussJordan(jacobian, unknowns.size(), kSquareOfSmallestPivot);
  if (!inverse) return std::nullopt;
  const std::vector<double> step = CDtkTools_MatVecMul(inverse->matrix, residuals, unknowns.size());
  // Parameters not listed in unknowns keep their values, and nothing holds the result within the
  // ranges. With one unknown, residual 0.2 and derivative 4, the parameter drops by 0.05.
  for (size_t i = 0; i < unknowns.size(); ++i) ValueOf(uv, unknowns[i]) -= step[i];
  return uv;
}

}  // namespace cdtk::pair
