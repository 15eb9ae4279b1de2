// A point on two surfaces that cross. Three equations ask for one point; the fourth says where
// along the common curve it is to lie.
#include <algorithm>

#include "cdtk/surfaces/OffsetDerivatives.h"
#include "cdtk/surfaces/SurfacePair.h"

using namespace cdtk;
using namespace cdtk::pair;

namespace {

using Normals = std::array<CDtk3d_SurfNormals, 2>;
using Points = std::optional<CDtk3d_PointPair>;

// Normals whose angle has a smaller sine belong to surfaces that nearly touch.
constexpr double kNearlyTouching = 0.01;

// The reference points into normals, so it lasts no longer than they do.
const Dtk_dir& TurnOfNormal(const Normals& normals, const CDtk3d_PairParam& param) {
  return param.along == kU ? normals[param.surface].Nu : normals[param.surface].Nv;
}

struct Nearest {
  CDtk3d_PointPair at;
  double gap = kUnbounded;

  void Offer(const CDtk3d_PointPair& points) {
    if (Gap(points).Norm() < gap) *this = {points, Gap(points).Norm()};
  }
};

// The points' middle lies in a plane. When they are slow to meet, the plane is moved to them and
// from then on turns with the common tangent.
class SearchInPlane {
 public:
  SearchInPlane(const Surfaces& surfaces, double tolerance)
      : m_surfaces(surfaces), m_tolerance(tolerance) {}

  // Newton's method on all four parameters. A given planeNormal serves only the first plane; once
  // the plane turns, the common tangent replaces it at each step.
  Points Run(CDtk3d_ParamPair uv, const std::optional<Dtk_dir>& planeNormal) {
    constexpr int kStepsInFirstPlane = 5;
    constexpr double kClose = 1e-4, kCloseEnoughWhenTurning = 1e-5;
    Nearest nearest;
    Points before;
    int steps = 0;
    for (; steps < kMostSteps && Evaluate(uv); ++steps) {
      const double gap = Gap(m_at).Norm();
      if (gap < m_tolerance) {
        // Tested before IsInPlane, which normalizes this tangent and needs it to have a usable
        // length.
        if (m_turning && CommonTangent().Norm() < kNearlyTouching) return std::nullopt;
        // With a turning plane a closed gap isn't enough: the points may have met elsewhere on the
        // common curve, and then the steps go on.
        if (!m_turning || IsInPlane()) return m_at;
      }
      // Needs more than five steps behind it and a gap already below 1e-4, so that the plane isn't
      // moved to points that are still far apart.
      if (steps > kStepsInFirstPlane && !m_turning && gap < kClose) {
        MovePlaneToPoints();
        m_turning = true;
      }
      if (HasStalled(m_at, before)) break;
      before = m_at;
      nearest.Offer(m_at);
      if (steps == 0) MovePlaneToPoints();
      if (steps == 0 && planeNormal)
        m_plane.normal = *planeNormal;
      else if ((steps == 0 || m_turning) && !TurnPlane())
        return std::nullopt;
      const auto next = NextParams();
      if (!next) break;
      uv = *next;
    }
    // The nearest pair is settled for only after five completed steps. An earlier stall or failed
    // evaluation yields nothing, however small the gap was.
    const bool met = nearest.gap < (m_turning ? kCloseEnoughWhenTurning : kTolerance);
    return steps >= kStepsInFirstPlane && met ? Points(nearest.at) : std::nullopt;
  }

 private:
  bool Evaluate(const CDtk3d_ParamPair& uv) {
    for (size_t i = 0; i < uv.size(); ++i) {
      const auto point = m_surfaces.of[i]->EvaluateWithNormals(uv[i], 1, m_surfaces.offsets[i]);
      if (!point) return false;
      m_at[i] = point->at;
      m_normals[i] = point->normals;
    }
    return true;
  }

  Dtk_dir CommonTangent() const { return m_normals[0].N.CrossProduct(m_normals[1].N); }

  // Passes if the first point is near the plane's own point, or if its offset from there has
  // almost no part along the tangent at the present points.
  bool IsInPlane() const {
    const Dtk_dir fromPlane = m_at[0].P - m_plane.point;
    return fromPlane.Norm() < m_tolerance ||
           std::abs(fromPlane.DotProduct(CommonTangent().GetNormalized())) < kTolerance;
  }

  // The plane passes three tenths of the way from the first point to the second.
  void MovePlaneToPoints() {
    constexpr double kTowardsB = 0.3;
    m_plane.point = m_at[0].P + kTowardsB * Gap(m_at);
  }

  // Fails when the normals are so nearly parallel that their cross product gives no reliable
  // direction for the plane.
  bool TurnPlane() {
    constexpr double kParallel = 1e-4;
    m_plane.normal = CommonTangent();
    return m_plane.normal.Normalize() >= kParallel;
  }

  // Three rows close the gap in x, y and z, and the fourth brings the middle into the plane. It
  // uses the sum of both points' offsets, twice that of the middle, so each tangent enters without
  // a factor of a half: heights of 0.2 and -0.1 give a residual of 0.1, though the middle is at
  // 0.05.
  std::optional<CDtk3d_ParamPair> NextParams() const {
    const Dtk_dir gap = Gap(m_at),
                  fromPlane = (m_at[0].P - m_plane.point) + (m_at[1].P - m_plane.point);
    std::array<double, 16> jacobian;
    for (size_t k = 0; k < kPairParams.size(); ++k) {
      const CDtk3d_PairParam& param = kPairParams[k];
      const Dtk_dir& tangent = m_at[param.surface].D1(param.along);
      // How the cross product of the normals changes with this parameter. The other surface's
      // normal stands first in the product, and Sense puts the sign right for either surface.
      const Dtk_dir turn = Sense(param) * m_normals[1 - param.surface].N.CrossProduct(
                                              TurnOfNormal(m_normals, param));
      jacobian[k] = Sense(param) * tangent.x;
      jacobian[4 + k] = Sense(param) * tangent.y;
      jacobian[8 + k] = Sense(param) * tangent.z;
      // The second term counts only while the plane turns; with a fixed plane the normal doesn't
      // depend on the parameters.
      jacobian[12 + k] =
          m_plane.normal.DotProduct(tangent) + (m_turning ? fromPlane.DotProduct(turn) : 0);
    }
    return AfterNewtonStep(ParamsOf(m_at), kPairParams, jacobian,
                           std::array{gap.x, gap.y, gap.z, fromPlane.DotProduct(m_plane.normal)});
  }

  Surfaces m_surfaces;
  double m_tolerance;
  CDtk3d_PointPair m_at;
  Normals m_normals;
  Dtk_Plane m_plane;
  bool m_turning = false;
};

// Both points lie in the plane, and the gap has no part along either surface's section by it.
std::optional<CDtk3d_ParamPair> AlongSections(const CDtk3d_PointPair& at, const Normals& normals,
                                              const Dtk_Plane& plane) {
  // Rows 0 and 1 ask that the gap have no part along the section of either surface, rows 2 and 3
  // that each point lie in the plane.
  const Dtk_dir gap = Gap(at);
  std::array<double, 16> jacobian{};
  std::array<double, 4> residuals;
  for (size_t side = 0; side < at.size(); ++side) {
    const Dtk_dir section = normals[side].N.CrossProduct(plane.normal);
    residuals[side] = section.DotProduct(gap);
    residuals[2 + side] = (at[side].P - plane.point).DotProduct(plane.normal);
    for (size_t k = 0; k < kPairParams.size(); ++k) {
      const CDtk3d_PairParam& param = kPairParams[k];
      const Dtk_dir& tangent = at[param.surface].D1(param.along);
      jacobian[4 * side + k] = Sense(param) * section.DotProduct(tangent);
      // A surface's section direction and its point's height over the plane depend on its own two
      // parameters only. For the other two, the height's entries keep the zero they were
      // initialized with.
      if (param.surface != side) continue;
      // The section direction turns with the surface's normal, and this term is what that turning
      // adds to its product with the gap.
      jacobian[4 * side + k] +=
          Dtk_dir::TripleProduct(gap, TurnOfNormal(normals, param), plane.normal);
      jacobian[4 * (2 + side) + k] = tangent.DotProduct(plane.normal);
    }
  }
  return AfterNewtonStep(ParamsOf(at), kPairParams, jacobian, residuals);
}

// The second attempt, which hands over to the other solvers when it can't go on.
class SearchAlongSections {
 public:
  SearchAlongSections(const Surfaces& surfaces, double tolerance,
                      const CDtk3d_CommonPointOptions& options)
      : m_surfaces(surfaces),
        m_tolerance(tolerance),
        m_mayTouch(options.allowTangent),
        m_mayEndOnBoundary(!options.offsets) {}

  // Newton's method in a plane that is set on the first pass and then kept. A pass that finds the
  // search stalled still takes its step before the loop ends, because AfterLastStep compares m_uv
  // with m_last to see which way the parameters were heading.
  Points Run(const CDtk3d_ParamPair& start) {
    m_uv = start;
    Dtk_Plane plane;
    bool stalled = false;
    for (int steps = 0; steps < kMostSteps && !stalled; ++steps) {
      const Points at = m_surfaces.Evaluate(m_uv, 2);
      // A failed evaluation leaves at empty, so this also ends the search without a point.
      if (!at || Gap(*at).Norm() < m_tolerance) return at;
      m_nearest.Offer(*at);
      // Has to come before m_last is overwritten, or the points would be compared with themselves.
      stalled = HasStalled(*at, m_last);
      m_last = at;

      const auto onA = UnitNormalDerivatives((*at)[0], 1), onB = UnitNormalDerivatives((*at)[1], 1);
      if (!onA || !onB) return std::nullopt;
      Dtk_dir tangent = onA->N.CrossProduct(onB->N);
      const double sine = tangent.Normalize();
      // If touching isn't allowed, was tried before or fails, the search goes on as long as the
      // normals still give a direction at all.
      if (sine < kNearlyTouching) {
        if (const Points touching = TryTouchingOnce()) return touching;
      }
      if (sine < kTolerance) return std::nullopt;
      if (steps == 0) plane = {(*at)[0].P + Gap(*at) / 2, tangent};
      const auto next = AlongSections(*at, {*onA, *onB}, plane);
      if (!next) return AfterSingularStep(stalled);
      m_uv = *next;
    }
    return AfterLastStep();
  }

 private:
  // Starts from m_last, so Run must have stored the present points first. The flag is cleared
  // before the call, which keeps later passes from repeating it.
  Points TryTouchingOnce() {
    if (!m_mayTouch) return std::nullopt;
    m_mayTouch = false;
    return m_surfaces.of[0]->SolveSurfSurfPoint(*m_surfaces.of[1], ParamsOf(*m_last), m_tolerance,
                                                m_surfaces.offsets);
  }

  // With no solution for the step, the nearest points count only within ten times the tolerance,
  // and never beyond kTolerance. After a stall the more lenient rules of the last step apply.
  Points AfterSingularStep(bool stalled) const {
    constexpr double kNearlyThere = 10;
    if (stalled) return AfterLastStep();
    const bool met = m_nearest.gap <= std::min(kTolerance, kNearlyThere * m_tolerance);
    return met ? Points(m_nearest.at) : std::nullopt;
  }

  // When the points didn't meet, the curve may have left a surface through its edge. Each
  // parameter that has just run over an end of its range is held there, and the others start from
  // the nearest points.
  Points AfterLastStep() const {
    if (m_nearest.gap <= kTolerance) return m_nearest.at;
    // The solver on the boundary is given no offsets, so it can't stand in for a search that has
    // them.
    if (!m_mayEndOnBoundary) return std::nullopt;
    for (const CDtk3d_PairParam& param : kPairParams) {
      const auto end = EndJustPassed(param);
      if (!end) continue;
      CDtk3d_ParamPair start = ParamsOf(m_nearest.at);
      ValueOf(start, param) = *end;
      const auto found = m_surfaces.of[0]->SolveSurfSurfPointOnBoundary(*m_surfaces.of[1], start,
                                                                        param, m_tolerance);
      if (found) return found->points;
    }
    return std::nullopt;
  }

  // The end of its range that the parameter has reached, and passed by less than two last steps.
  std::optional<double> EndJustPassed(const CDtk3d_PairParam& param) const {
    const CDtk3d_ParamRange& range = m_surfaces.of[param.surface]->Range(param.along);
    const double value = Coordinate(m_uv[param.surface], param.along);
    // On a range from 0 to 1, a step from 0.95 to 1.04 has a reach of 0.18, so 1.04 counts as just
    // past 1. A step from 1.3 to 1.25 reaches only 0.1, and 1.25 is then too far out.
    const double reach = 2 * std::abs(value - Coordinate((*m_last)[param.surface].uv, param.along));
    if (value < range.min + kTolerance && value > range.min - reach) return range.min;
    if (value > range.max - kTolerance && value < range.max + reach) return range.max;
    return std::nullopt;
  }

  Surfaces m_surfaces;
  double m_tolerance;
  bool m_mayTouch, m_mayEndOnBoundary;
  CDtk3d_ParamPair m_uv;
  Points m_last;
  Nearest m_nearest;
};

}  // namespace

Points CDtk3d_Surf::SolveSurfSurfPointInPlane(const CDtk3d_Surf& other,
                                              const CDtk3d_ParamPair& start, double tolerance,
                                              const CDtk3d_OffsetPair& offsets,
                                              const std::optional<Dtk_dir>& planeNormal) const {
  return SearchInPlane({{this, &other}, offsets}, tolerance).Run(start, planeNormal);
}

Points CDtk3d_Surf::RefineSurfSurfPoint(const CDtk3d_Surf& other, const CDtk3d_ParamPair& start,
                                        double tolerance,
                                        const CDtk3d_CommonPointOptions& options) const {
  // The search in a plane gets this strict tolerance; the caller's own applies only to the second
  // attempt.
  constexpr double kExact = 1e-10;
  // Left-out offsets become a default pair here, but the second attempt still reads
  // options.offsets to learn whether they were given.
  const CDtk3d_OffsetPair offsets = options.offsets.value_or(CDtk3d_OffsetPair{});
  if (const Points found =
          SolveSurfSurfPointInPlane(other, start, kExact, offsets, options.planeNormal))
    return found;
  return SearchAlongSections({{this, &other}, offsets}, tolerance, options).Run(start);
}
