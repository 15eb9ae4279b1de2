// A point on two surfaces while one parameter, or one of each, is held.
#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/intersect/CDtkIntCvSf_CurveSurface.h"
#include "cdtk/intersect/CDtkIntCv_CurveCurve.h"
#include "cdtk/surfaces/SurfacePair.h"

using namespace cdtk;
using namespace cdtk::pair;

namespace {

using Points = std::optional<CDtk3d_PointPair>;

// The direction has 0 for the fixed parameter and 1 for the other: with u fixed at (2, 3) the line
// runs along (0, 1).
CDtk2d_Line IsoLineThrough(const Dtk_2dpnt& uv, Along fixed) {
  return {uv, Dtk_2ddir(Uv(fixed, 0, 1))};
}

// Newton's method on the three other parameters. Each pass goes on from where the last one ended.
class SearchWithOneHeld {
 public:
  // With nothing found and neither flag set, the caller goes on to the next candidate.
  struct End {
    Points found{};
    bool hopeless = false;  // no other pass or method is to be tried
    bool stalled = false;
  };

  SearchWithOneHeld(const Surfaces& surfaces, const CDtk3d_ParamPair& start,
                    std::array<bool, 2> clamped, double tolerance)
      : m_surfaces(surfaces), m_uv(start), m_clamped(clamped), m_tolerance(tolerance) {}

  // Holding one parameter leaves three unknowns for the three coordinates of the gap. The held one
  // is taken out of free, so neither Clamp nor Advance touches it.
  End Pass(const CDtk3d_PairParam& held) {
    constexpr double kNearlyTouching = 0.001;
    std::vector free(kPairParams.begin(), kPairParams.end());
    std::erase(free, held);
    Points before, nearest;
    std::optional<Dtk_dir> lastStep;
    for (int steps = 0; steps < kMostSteps; ++steps) {
      Clamp(free);
      const Points at = m_surfaces.Evaluate(m_uv, 1);
      if (!at) return {.hopeless = true};
      // The step is added to the parameters that the evaluation reports, since its tangents belong
      // to those.
      m_uv = ParamsOf(*at);
      if (Gap(*at).Norm() < m_tolerance) return {at};
      if (!nearest || Gap(*at).Norm() < Gap(*nearest).Norm()) nearest = at;
      if (SineOfNormals(*at) < kNearlyTouching) break;
      if (HasStalled(*at, before)) return {.found = IfMet(at), .stalled = true};
      before = at;

      const auto step = ClosingStep(*at, free);
      if (!step) return {.hopeless = true};
      // A step that undoes the one before would only lead back and forth, so the pass ends here
      // and accepts nothing wider than kMet.
      if (lastStep && step->IsEqual(-*lastStep, kTolerance)) {
        Advance(free, (*step + *lastStep) / 2);
        return {IfMet(m_surfaces.Evaluate(m_uv, 1))};
      }
      Advance(free, *(lastStep = step));
    }
    return SettleFor(*nearest);
  }

 private:
  // Points that get no closer count as one within this distance.
  static constexpr double kMet = 1e-6;

  static Points IfMet(const Points& at) {
    return at && Gap(*at).Norm() <= kMet ? at : std::nullopt;
  }

  // Decides for points that didn't reach the tolerance. A small gap is enough where the surfaces
  // clearly cross; where they nearly touch, a gap below kMet rules out further attempts, and a
  // larger one leaves them open.
  static End SettleFor(const CDtk3d_PointPair& nearest) {
    constexpr double kClearlyCrossing = 0.01;
    const double gap = Gap(nearest).Norm();
    if (gap < kTolerance && SineOfNormals(nearest) > kClearlyCrossing) return {nearest};
    return {.hopeless = gap < kMet};
  }

  // Solves for the changes that bring the gap to zero if both surfaces are replaced by their
  // tangent planes. It is empty when the three tangents give no unique solution, which Pass treats
  // as hopeless.
  static std::optional<Dtk_dir> ClosingStep(const CDtk3d_PointPair& at,
                                            std::span<const CDtk3d_PairParam> free) {
    const auto move = [&](size_t k) {
      return Sense(free[k]) * at[free[k].surface].D1(free[k].along);
    };
    return dtk_Solve3x3Columns({move(0), move(1), move(2)}, -Gap(at));
  }

  void Advance(std::span<const CDtk3d_PairParam> free, const Dtk_dir& step) {
    ValueOf(m_uv, free[0]) += step.x;
    ValueOf(m_uv, free[1]) += step.y;
    ValueOf(m_uv, free[2]) += step.z;
  }

  // Values just inside an end are moved onto it as well as those beyond: on a range from 0 to 1,
  // 1.3 becomes 1. Planes are left out even when their side is to be clamped.
  void Clamp(std::span<const CDtk3d_PairParam> free) {
    for (const CDtk3d_PairParam& param : free) {
      const CDtk3d_Surf& surface = *m_surfaces.of[param.surface];
      if (!m_clamped[param.surface] || surface.Kind() == CDtk3d_Kind::kPlan) continue;
      const CDtk3d_ParamRange& range = surface.Range(param.along);
      double& value = ValueOf(m_uv, param);
      if (value < range.min + kTolerance)
        value = range.min;
      else if (value > range.max - kTolerance)
        value = range.max;
    }
  }

  Surfaces m_surfaces;
  CDtk3d_ParamPair m_uv;
  std::array<bool, 2> m_clamped;
  double m_tolerance;
};

// At a corner of the range both directions qualify, and the first in kBothDirections is taken.
std::optional<CDtk3d_PairParam> ParamOnRangeEnd(const Surfaces& surfaces, size_t side,
                                                const CDtk3d_ParamPair& uv) {
  for (const Along along : kBothDirections) {
    if (IsOnRangeEnd(*surfaces.of[side], along, uv[side])) return CDtk3d_PairParam{side, along};
  }
  return std::nullopt;
}

// Intersects the held parameter's line, as a curve on its own surface, with the other surface. The
// hit's curve parameter is then turned back into (u, v) on the carrier.
Points WhereIsoLineMeetsOther(const Surfaces& surfaces, CDtk3d_ParamPair uv,
                              const CDtk3d_PairParam& held, double tolerance) {
  const size_t carrier = held.surface, target = 1 - carrier;
  const CDtk2d_Line line = IsoLineThrough(uv[carrier], held.along);
  const CDtkIntCvSf_CurveSurface hit(line, *surfaces.of[carrier], *surfaces.of[target], uv[target],
                                     0, tolerance);
  if (!hit.Found()) return std::nullopt;
  uv[carrier] = line.PointAt(hit.Param());
  uv[target] = hit.UV();
  return surfaces.Evaluate(uv, 1);
}

}  // namespace

// Tries the cheapest assumption first: a corner where both surfaces are on an edge, then Newton
// passes with one parameter held, then curve against surface. The result names the parameter that
// was held, which may be the other surface's instead of fixed.
std::optional<CDtk3d_BoundaryPoint> CDtk3d_Surf::SolveSurfSurfPointOnBoundary(
    const CDtk3d_Surf& other, const CDtk3d_ParamPair& start, CDtk3d_PairParam fixed,
    double tolerance, std::array<bool, 2> clamped) const {
  constexpr double kExact = 1e-10;
  const Surfaces surfaces{{this, &other}};
  std::vector candidates{fixed};
  if (const auto second = ParamOnRangeEnd(surfaces, 1 - fixed.surface, start)) {
    std::array<Along, 2> both{};
    both[fixed.surface] = fixed.along;
    both[second->surface] = second->along;
    if (const Points corner = SolveSurfSurfPointOnTwoIsoLines(other, start, both, kExact))
      return CDtk3d_BoundaryPoint{*corner, fixed};
    candidates.push_back(*second);
  }

  // Both passes share this object, so the second starts where the first ended. The curve method
  // further down goes back to start.
  SearchWithOneHeld search(surfaces, start, clamped, tolerance);
  for (const CDtk3d_PairParam& held : candidates) {
    const auto [found, hopeless, stalled] = search.Pass(held);
    if (found) return CDtk3d_BoundaryPoint{*found, held};
    // A stall with the first of two candidates still lets the second have its pass; a stall with
    // the last one also skips the curve method.
    if (hopeless || (stalled && held == candidates.back())) return std::nullopt;
  }
  for (const CDtk3d_PairParam& held : candidates) {
    if (const Points found = WhereIsoLineMeetsOther(surfaces, start, held, tolerance))
      return CDtk3d_BoundaryPoint{*found, held};
  }
  return std::nullopt;
}

Points CDtk3d_Surf::SolveSurfSurfPointOnTwoIsoLines(const CDtk3d_Surf& other,
                                                    const CDtk3d_ParamPair& start,
                                                    std::array<Along, 2> fixed,
                                                    double tolerance) const {
  const CDtk2d_Line onA = IsoLineThrough(start[0], fixed[0]);
  const CDtk2d_Line onB = IsoLineThrough(start[1], fixed[1]);
  const CDtkIntCv_CurveCurve crossing({onA, *this}, 0, {onB, other}, 0, tolerance);
  if (crossing.Count() == 0) return std::nullopt;
  // Only the first crossing is used, even if the curves meet more than once.
  const CDtkIntCv_Result& hit = crossing.Results().front();
  const Points at =
      Surfaces{{this, &other}}.Evaluate({onA.PointAt(hit.t1), onB.PointAt(hit.t2)}, 1);
  // Curves count as meeting at distances that are too large for a common point.
  constexpr double kOnePoint = 1e-5;
  // A caller that asks for 1e-10, as the corner attempt does, still gets points up to 1e-5 apart.
  return at && Gap(*at).Norm() <= std::max(tolerance, kOnePoint) ? at : std::nullopt;
}
