// A point where two surfaces touch: the gap between their points is square to all four tangents.
// Points that coincide would make those equations vanish, so A is then moved off along its normal.
#include <algorithm>

#include "cdtk/surfaces/SurfacePair.h"

using namespace cdtk;
using namespace cdtk::pair;

namespace {

// Two parameters that move the points side by side change nothing, and are left out.
std::vector<CDtk3d_PairParam> UsefulUnknowns(const CDtk3d_PointPair& at) {
  constexpr double kParallel = 1e-5;
  for (const Along onA : kBothDirections) {
    for (const Along onB : kBothDirections) {
      if (CrossNorm(at[0].D1(onA).GetNormalized(), at[1].D1(onB).GetNormalized()) < kParallel)
        return {{0, Across(onA)}, {1, Across(onB)}};
    }
  }
  return {kUnknowns.begin(), kUnknowns.end()};
}

std::optional<CDtk3d_ParamPair> TowardsLeastGap(const CDtk3d_PointPair& at, const Dtk_dir& gap) {
  const std::vector<CDtk3d_PairParam> unknowns = UsefulUnknowns(at);
  std::vector<double> jacobian, residuals;
  for (const CDtk3d_PairParam& row : unknowns) {
    const CDtk3d_SurfPoint& own = at[row.surface];
    residuals.push_back(gap.DotProduct(own.D1(row.along)));
    for (const CDtk3d_PairParam& column : unknowns) {
      const Dtk_dir move = Sense(column) * at[column.surface].D1(column.along);
      const bool bends = column.surface == row.surface;
      jacobian.push_back(move.DotProduct(own.D1(row.along)) +
                         (bends ? gap.DotProduct(own.D2(row.along, column.along)) : 0));
    }
  }
  return AfterNewtonStep(ParamsOf(at), unknowns, jacobian, residuals);
}

class SearchForTouch {
 public:
  explicit SearchForTouch(const Surfaces& surfaces) : given_(surfaces), moved_(surfaces) {}

  std::optional<CDtk3d_PointPair> Run(CDtk3d_ParamPair uv, double tolerance) {
    std::optional<CDtk3d_PointPair> before;
    for (int steps = 0; steps < kMostSteps; ++steps) {
      const auto at = moved_.Evaluate(uv, 2);
      if (!at) return std::nullopt;
      if (HasStalled(*at, before)) break;
      at_ = *(before = at);

      constexpr double kParallel = 1e-6, kCoincide = 1e-4;
      if (const auto plane = PlaneSide(); plane && SineOfNormals(at_) < kParallel)
        DropOnto(*plane, at_[1 - *plane].P);
      if (Gap(at_).Norm() < kCoincide) MoveAOff();
      KeepIfBest();
      if (best_.sine < kTolerance && best_.gap < tolerance) break;
      const auto next = TowardsLeastGap(at_, Gap(at_));
      if (!next) {
        MeetByProjection();
        break;
      }
      uv = *next;
    }
    return Touches() ? given_.Evaluate(best_.uv, 1) : std::nullopt;
  }

 private:
  struct Place {
    CDtk3d_ParamPair uv;
    double gap = kUnbounded, sine = kUnbounded;
  };

  std::optional<size_t> PlaneSide() const {
    for (const size_t side : {0u, 1u}) {
      if (given_.of[side]->Kind() == CDtk3d_Kind::kPlan) return side;
    }
    return std::nullopt;
  }

  void DropOnto(size_t side, Dtk_pnt point) {
    const CDtk3d_Surf& surface = *moved_.of[side];
    surface.Evaluate(at_[side], surface.ParamOfPointNear(point, at_[side].uv), 2,
                     moved_.offsets[side]);
  }

  void SetOffsetOfA(double offset) {
    moved_.offsets[0] = offset;
    moved_.of[0]->Evaluate(at_[0], at_[0].uv, 2, offset);
  }

  void MoveAOff() {
    constexpr double kApart = 0.1;
    const double inwards = moved_.offsets[0] - kApart;
    const bool bears = moved_.of[0]->CanOffset(moved_.of[0]->OffsetDistance() + inwards);
    SetOffsetOfA(bears ? inwards : moved_.offsets[0] + kApart);
  }

  void KeepIfBest() {
    const double shift = moved_.offsets[0] - given_.offsets[0];
    const Place place{ParamsOf(at_), (Gap(at_) + shift * at_[0].UnitNormal()).Norm(),
                      SineOfNormals(at_)};
    if (place.gap + place.sine < best_.gap + best_.sine) best_ = place;
  }

  int CountOnRangeEnds(size_t side) const {
    return IsOnRangeEnd(*given_.of[side], kU, at_[side].uv) +
           IsOnRangeEnd(*given_.of[side], kV, at_[side].uv);
  }

  // For when the equations have no single solution. A point on a boundary stays where it is.
  void MeetByProjection() {
    const bool sideways = CrossNorm(Gap(at_).GetNormalized(), at_[0].UnitNormal()) > kTolerance;
    SetOffsetOfA(given_.offsets[0]);
    if (const auto plane = PlaneSide()) {
      DropOnto(*plane, at_[1 - *plane].P);
    } else if (sideways && CountOnRangeEnds(0) != CountOnRangeEnds(1)) {
      const size_t freer = CountOnRangeEnds(0) > CountOnRangeEnds(1) ? 1 : 0;
      DropOnto(freer, at_[1 - freer].P);
    } else if (sideways) {
      const Dtk_pnt middle = at_[0].P + Gap(at_) / 2;
      DropOnto(0, middle);
      DropOnto(1, middle);
    }
    KeepIfBest();
  }

  bool Touches() const {
    constexpr double kParallel = 0.001, kOnAnalytic = 0.001, kOnFreeForm = 0.01;
    const bool analytic = std::ranges::all_of(given_.of, &CDtk3d_Surf::IsAnalytic);
    return best_.sine < kParallel && best_.gap < (analytic ? kOnAnalytic : kOnFreeForm);
  }

  const Surfaces given_;
  Surfaces moved_;
  CDtk3d_PointPair at_;
  Place best_;
};

}  // namespace

std::optional<CDtk3d_PointPair> CDtk3d_Surf::SolveSurfSurfPoint(
    const CDtk3d_Surf& other, const CDtk3d_ParamPair& start, double tolerance,
    const CDtk3d_OffsetPair& offsets) const {
  return SearchForTouch({{this, &other}, offsets}).Run(start, tolerance);
}
