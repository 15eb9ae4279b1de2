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
      : surfaces_(surfaces), tolerance_(tolerance) {}

  Points Run(CDtk3d_ParamPair uv, const std::optional<Dtk_dir>& planeNormal) {
    constexpr int kStepsInFirstPlane = 5;
    constexpr double kClose = 1e-4, kCloseEnoughWhenTurning = 1e-5;
    Nearest nearest;
    Points before;
    int steps = 0;
    for (; steps < kMostSteps && Evaluate(uv); ++steps) {
      const double gap = Gap(at_).Norm();
      if (gap < tolerance_) {
        if (turning_ && CommonTangent().Norm() < kNearlyTouching) return std::nullopt;
        if (!turning_ || IsInPlane()) return at_;
      }
      if (steps > kStepsInFirstPlane && !turning_ && gap < kClose) {
        MovePlaneToPoints();
        turning_ = true;
      }
      if (HasStalled(at_, before)) break;
      before = at_;
      nearest.Offer(at_);
      if (steps == 0) MovePlaneToPoints();
      if (steps == 0 && planeNormal)
        plane_.normal = *planeNormal;
      else if ((steps == 0 || turning_) && !TurnPlane())
        return std::nullopt;
      const auto next = NextParams();
      if (!next) break;
      uv = *next;
    }
    const bool met = nearest.gap < (turning_ ? kCloseEnoughWhenTurning : kTolerance);
    return steps >= kStepsInFirstPlane && met ? Points(nearest.at) : std::nullopt;
  }

 private:
  bool Evaluate(const CDtk3d_ParamPair& uv) {
    for (size_t i = 0; i < uv.size(); ++i) {
      const auto point = surfaces_.of[i]->EvaluateWithNormals(uv[i], 1, surfaces_.offsets[i]);
      if (!point) return false;
      at_[i] = point->at;
      normals_[i] = point->normals;
    }
    return true;
  }

  Dtk_dir CommonTangent() const { return normals_[0].N.CrossProduct(normals_[1].N); }

  bool IsInPlane() const {
    const Dtk_dir fromPlane = at_[0].P - plane_.point;
    return fromPlane.Norm() < tolerance_ ||
           std::abs(fromPlane.DotProduct(CommonTangent().GetNormalized())) < kTolerance;
  }

  void MovePlaneToPoints() {
    constexpr double kTowardsB = 0.3;
    plane_.point = at_[0].P + kTowardsB * Gap(at_);
  }

  bool TurnPlane() {
    constexpr double kParallel = 1e-4;
    plane_.normal = CommonTangent();
    return plane_.normal.Normalize() >= kParallel;
  }

  std::optional<CDtk3d_ParamPair> NextParams() const {
    const Dtk_dir gap = Gap(at_), fromPlane = (at_[0].P - plane_.point) + (at_[1].P - plane_.point);
    std::array<double, 16> jacobian;
    for (size_t k = 0; k < kUnknowns.size(); ++k) {
      const CDtk3d_PairParam& param = kUnknowns[k];
      const Dtk_dir& tangent = at_[param.surface].D1(param.along);
      const Dtk_dir turn =
          Sense(param) * normals_[1 - param.surface].N.CrossProduct(TurnOfNormal(normals_, param));
      jacobian[k] = Sense(param) * tangent.x;
      jacobian[4 + k] = Sense(param) * tangent.y;
      jacobian[8 + k] = Sense(param) * tangent.z;
      jacobian[12 + k] =
          plane_.normal.DotProduct(tangent) + (turning_ ? fromPlane.DotProduct(turn) : 0);
    }
    return AfterNewtonStep(ParamsOf(at_), kUnknowns, jacobian,
                           std::array{gap.x, gap.y, gap.z, fromPlane.DotProduct(plane_.normal)});
  }

  Surfaces surfaces_;
  double tolerance_;
  CDtk3d_PointPair at_;
  Normals normals_;
  Dtk_Plane plane_;
  bool turning_ = false;
};

// Both points lie in the plane, and the gap has no part along either surface's section by it.
std::optional<CDtk3d_ParamPair> AlongSections(const CDtk3d_PointPair& at, const Normals& normals,
                                              const Dtk_Plane& plane) {
  const Dtk_dir gap = Gap(at);
  std::array<double, 16> jacobian{};
  std::array<double, 4> residuals;
  for (size_t side = 0; side < at.size(); ++side) {
    const Dtk_dir section = normals[side].N.CrossProduct(plane.normal);
    residuals[side] = section.DotProduct(gap);
    residuals[2 + side] = (at[side].P - plane.point).DotProduct(plane.normal);
    for (size_t k = 0; k < kUnknowns.size(); ++k) {
      const CDtk3d_PairParam& param = kUnknowns[k];
      const Dtk_dir& tangent = at[param.surface].D1(param.along);
      jacobian[4 * side + k] = Sense(param) * section.DotProduct(tangent);
      if (param.surface != side) continue;
      jacobian[4 * side + k] +=
          Dtk_dir::TripleProduct(gap, TurnOfNormal(normals, param), plane.normal);
      jacobian[4 * (2 + side) + k] = tangent.DotProduct(plane.normal);
    }
  }
  return AfterNewtonStep(ParamsOf(at), kUnknowns, jacobian, residuals);
}

// The second attempt, which hands over to the other solvers when it can't go on.
class SearchAlongSections {
 public:
  SearchAlongSections(const Surfaces& surfaces, double tolerance,
                      const CDtk3d_CommonPointOptions& options)
      : surfaces_(surfaces),
        tolerance_(tolerance),
        mayTouch_(options.allowTangent),
        mayEndOnBoundary_(!options.offsets) {}

  Points Run(const CDtk3d_ParamPair& start) {
    uv_ = start;
    Dtk_Plane plane;
    bool stalled = false;
    for (int steps = 0; steps < kMostSteps && !stalled; ++steps) {
      const Points at = surfaces_.Evaluate(uv_, 2);
      if (!at || Gap(*at).Norm() < tolerance_) return at;
      nearest_.Offer(*at);
      stalled = HasStalled(*at, last_);
      last_ = at;

      const auto onA = UnitNormalDerivatives((*at)[0], 1), onB = UnitNormalDerivatives((*at)[1], 1);
      if (!onA || !onB) return std::nullopt;
      Dtk_dir tangent = onA->N.CrossProduct(onB->N);
      const double sine = tangent.Normalize();
      if (sine < kNearlyTouching) {
        if (const Points touching = TryTouchingOnce()) return touching;
      }
      if (sine < kTolerance) return std::nullopt;
      if (steps == 0) plane = {(*at)[0].P + Gap(*at) / 2, tangent};
      const auto next = AlongSections(*at, {*onA, *onB}, plane);
      if (!next) return AfterSingularStep(stalled);
      uv_ = *next;
    }
    return AfterLastStep();
  }

 private:
  Points TryTouchingOnce() {
    if (!mayTouch_) return std::nullopt;
    mayTouch_ = false;
    return surfaces_.of[0]->SolveSurfSurfPoint(*surfaces_.of[1], ParamsOf(*last_), tolerance_,
                                               surfaces_.offsets);
  }

  Points AfterSingularStep(bool stalled) const {
    constexpr double kNearlyThere = 10;
    if (stalled) return AfterLastStep();
    const bool met = nearest_.gap <= std::min(kTolerance, kNearlyThere * tolerance_);
    return met ? Points(nearest_.at) : std::nullopt;
  }

  Points AfterLastStep() const {
    if (nearest_.gap <= kTolerance) return nearest_.at;
    if (!mayEndOnBoundary_) return std::nullopt;
    for (const CDtk3d_PairParam& param : kUnknowns) {
      const auto end = EndJustPassed(param);
      if (!end) continue;
      CDtk3d_ParamPair start = ParamsOf(nearest_.at);
      ValueOf(start, param) = *end;
      const auto found =
          surfaces_.of[0]->SolveSurfSurfPointOnBoundary(*surfaces_.of[1], start, param, tolerance_);
      if (found) return found->points;
    }
    return std::nullopt;
  }

  // The end of its range that the parameter has reached, and passed by less than two last steps.
  std::optional<double> EndJustPassed(const CDtk3d_PairParam& param) const {
    const CDtk3d_ParamRange& range = surfaces_.of[param.surface]->Range(param.along);
    const double value = Coordinate(uv_[param.surface], param.along);
    const double reach = 2 * std::abs(value - Coordinate((*last_)[param.surface].uv, param.along));
    if (value < range.min + kTolerance && value > range.min - reach) return range.min;
    if (value > range.max - kTolerance && value < range.max + reach) return range.max;
    return std::nullopt;
  }

  Surfaces surfaces_;
  double tolerance_;
  bool mayTouch_, mayEndOnBoundary_;
  CDtk3d_ParamPair uv_;
  Points last_;
  Nearest nearest_;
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
  constexpr double kExact = 1e-10;
  const CDtk3d_OffsetPair offsets = options.offsets.value_or(CDtk3d_OffsetPair{});
  if (const Points found =
          SolveSurfSurfPointInPlane(other, start, kExact, offsets, options.planeNormal))
    return found;
  return SearchAlongSections({{this, &other}, offsets}, tolerance, options).Run(start);
}
