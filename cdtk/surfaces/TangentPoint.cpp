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
      // Two cylinders with parallel axes are such a case: sliding both points along the axes keeps
      // the gap, and the full set of equations would be singular. The unknowns across the parallel
      // tangents remain.
      if (CrossNorm(at[0].D1(onA).GetNormalized(), at[1].D1(onB).GetNormalized()) < kParallel)
        return {{0, Across(onA)}, {1, Across(onB)}};
    }
  }
  return {kPairParams.begin(), kPairParams.end()};
}

std::optional<CDtk3d_ParamPair> TowardsLeastGap(const CDtk3d_PointPair& at, const Dtk_dir& gap) {
  const std::vector<CDtk3d_PairParam> unknowns = UsefulUnknowns(at);
  std::vector<double> jacobian, residuals;
  for (const CDtk3d_PairParam& row : unknowns) {
    const CDtk3d_SurfPoint& own = at[row.surface];
    residuals.push_back(gap.DotProduct(own.D1(row.along)));
    for (const CDtk3d_PairParam& column : unknowns) {
      // The gap runs from A to B, so moving A changes it the other way than moving B does.
      const Dtk_dir move = Sense(column) * at[column.surface].D1(column.along);
      // By the product rule, the row's tangent adds its own change only when the column moves the
      // same surface.
      const bool bends = column.surface == row.surface;
      jacobian.push_back(move.DotProduct(own.D1(row.along)) +
                         (bends ? gap.DotProduct(own.D2(row.along, column.along)) : 0));
    }
  }
  return AfterNewtonStep(ParamsOf(at), unknowns, jacobian, residuals);
}

// m_moved and m_at follow A's changing offset, while m_given keeps the caller's and m_best is
// measured against it. The state isn't reset, so each instance serves one Run.
class SearchForTouch {
 public:
  explicit SearchForTouch(const Surfaces& surfaces) : m_given(surfaces), m_moved(surfaces) {}

  std::optional<CDtk3d_PointPair> Run(CDtk3d_ParamPair uv, double tolerance) {
    std::optional<CDtk3d_PointPair> before;
    for (int steps = 0; steps < kMostSteps; ++steps) {
      const auto at = m_moved.Evaluate(uv, 2);
      if (!at) return std::nullopt;
      if (HasStalled(*at, before)) break;
      // The copy in before keeps the point as evaluated, for the stall test, since the steps below
      // alter m_at.
      m_at = *(before = at);

      constexpr double kParallel = 1e-6, kCoincide = 1e-4;
      if (const auto plane = PlaneSide(); plane && SineOfNormals(m_at) < kParallel)
        DropOnto(*plane, m_at[1 - *plane].P);
      if (Gap(m_at).Norm() < kCoincide) MoveAOff();
      KeepIfBest();
      if (m_best.sine < kTolerance && m_best.gap < tolerance) break;
      const auto next = TowardsLeastGap(m_at, Gap(m_at));
      if (!next) {
        MeetByProjection();
        break;
      }
      uv = *next;
    }
    // Evaluated on the given surfaces, so that A's temporary offset doesn't reach the caller.
    return Touches() ? m_given.Evaluate(m_best.uv, 1) : std::nullopt;
  }

 private:
  struct Place {
    CDtk3d_ParamPair uv;
    double gap = kUnbounded, sine = kUnbounded;
  };

  std::optional<size_t> PlaneSide() const {
    for (const size_t side : {0u, 1u}) {
      if (m_given.of[side]->Kind() == CDtk3d_Kind::kPlan) return side;
    }
    return std::nullopt;
  }

  void DropOnto(size_t side, Dtk_pnt point) {
    const CDtk3d_Surf& surface = *m_moved.of[side];
    surface.Evaluate(m_at[side], surface.ParamOfPointNear(point, m_at[side].uv), 2,
                     m_moved.offsets[side]);
  }

  void SetOffsetOfA(double offset) {
    m_moved.offsets[0] = offset;
    // The stored point belongs to the old offset and is renewed at the same parameters.
    m_moved.of[0]->Evaluate(m_at[0], m_at[0].uv, 2, offset);
  }

  void MoveAOff() {
    constexpr double kApart = 0.1;
    const double inwards = m_moved.offsets[0] - kApart;
    // CanOffset gets the whole offset, the surface's own included. If A can't bear 0.1 less, it is
    // moved 0.1 the other way.
    const bool bears = m_moved.of[0]->CanOffset(m_moved.of[0]->OffsetDistance() + inwards);
    SetOffsetOfA(bears ? inwards : m_moved.offsets[0] + kApart);
  }

  void KeepIfBest() {
    const double shift = m_moved.offsets[0] - m_given.offsets[0];
    // Takes the temporary offset out again: if A was moved by -0.1 off a point it shares with B,
    // the gap is 0.1 along the normal, and 0.1 - 0.1 leaves 0.
    const Place place{ParamsOf(m_at), (Gap(m_at) + shift * m_at[0].UnitNormal()).Norm(),
                      SineOfNormals(m_at)};
    if (place.gap + place.sine < m_best.gap + m_best.sine) m_best = place;
  }

  int CountOnRangeEnds(size_t side) const {
    return IsOnRangeEnd(*m_given.of[side], kU, m_at[side].uv) +
           IsOnRangeEnd(*m_given.of[side], kV, m_at[side].uv);
  }

  // For when the equations have no single solution. A point on a boundary stays where it is.
  void MeetByProjection() {
    // Has to be asked before A's offset is restored, which may shrink the gap to nothing and leave
    // it without a direction.
    const bool sideways = CrossNorm(Gap(m_at).GetNormalized(), m_at[0].UnitNormal()) > kTolerance;
    SetOffsetOfA(m_given.offsets[0]);
    if (const auto plane = PlaneSide()) {
      DropOnto(*plane, m_at[1 - *plane].P);
    } else if (sideways && CountOnRangeEnds(0) != CountOnRangeEnds(1)) {
      // The point that lies on fewer range ends is the one that moves.
      const size_t freer = CountOnRangeEnds(0) > CountOnRangeEnds(1) ? 1 : 0;
      DropOnto(freer, m_at[1 - freer].P);
    } else if (sideways) {
      // Fixed before the first drop, which moves A's point and with it the gap.
      const Dtk_pnt middle = m_at[0].P + Gap(m_at) / 2;
      DropOnto(0, middle);
      DropOnto(1, middle);
    }
    KeepIfBest();
  }

  bool Touches() const {
    constexpr double kParallel = 0.001, kOnAnalytic = 0.001, kOnFreeForm = 0.01;
    const bool analytic = std::ranges::all_of(m_given.of, &CDtk3d_Surf::IsAnalytic);
    // These limits don't depend on the caller's tolerance, which only ends the loop early. One
    // free-form surface is enough for the wider gap.
    return m_best.sine < kParallel && m_best.gap < (analytic ? kOnAnalytic : kOnFreeForm);
  }

  const Surfaces m_given;
  Surfaces m_moved;
  CDtk3d_PointPair m_at;
  Place m_best;
};

}  // namespace

std::optional<CDtk3d_PointPair> CDtk3d_Surf::SolveSurfSurfPoint(
    const CDtk3d_Surf& other, const CDtk3d_ParamPair& start, double tolerance,
    const CDtk3d_OffsetPair& offsets) const {
  return SearchForTouch({{this, &other}, offsets}).Run(start, tolerance);
}
