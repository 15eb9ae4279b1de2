/*
 * Runs the cascade of starts for a foot and judges what a Newton run brings. The strategies work
 * on one request: a start goes into it, and the run puts the place where it ended there instead.
 * m_best keeps the nearest foot that was refused and returns to the request when a later run
 * brings nothing better, while m_nearest keeps the nearest place met, converged or not. Proj calls
 * the final check unless the seed gave the answer or the foot lies within the tolerance.
 */
#include "sources/util/projection/Dtk_SNURBS_Projector.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Dtk_GeometricalTools {

using namespace ProjectionFlag;
using enum ProjectorStep;

int Project3DPointOnSNurbs(Dtk_PointProjSurf2& problem, double offset) {
  return Dtk_SNURBS_Projector(problem, offset).Proj();
}

// --- The cascade ---

int Dtk_SNURBS_Projector::Proj() {
  // Kept from before the cascade, because a step on the way can leave other flags in the request,
  // as PickEnd does.
  const ProjectionFlags asked = m_request.m_Flags;
  m_step = RunCascade();
  if (m_step == kClued) return dtkNoError;
  if (m_step == kTotalFailed || m_request.Distance() > m_request.m_Tolerance)
    CheckAgainstNearestPoint(asked);
  return m_step == kTotalFailed ? dtkErrorNullPointer : dtkNoError;
}

ProjectorStep Dtk_SNURBS_Projector::RunCascade() {
  if (m_offset != 0 &&
      std::ranges::any_of(kDomainSides, [&](DomainSide side) { return OffsetRing(side); }))
    return kOffsetDegen;
  if (m_request.HasSeed() && NewtonFrom(m_request.Seed())) {
    SnapToEdge();
    return kClued;
  }
  // While the sides are unset, IsNearEnough can stretch the tolerance only by its rule for seeds.
  // From here on it knows the box.
  FindSides();
  if (const std::optional<ProjectorStep> step = Special()) return *step;
  if (QuickPlane()) return kQuickPlane;
  if (CluedOnDegen()) return kCluedOnDegen;
  if (QuickPeriodic()) return kQuickPeriodic;
  return SearchKnotGrid();
}

ProjectorStep Dtk_SNURBS_Projector::SearchKnotGrid() {
  constexpr double kSamplesPerTurn = 10;
  const double angle = std::max(TurningAngle(Along::kU), TurningAngle(Along::kV));
  // Ten samples for a full turn: an angle of 5 pi gives 2.5 turns and 25 samples, and anything up
  // to one turn gives 10.
  const double turns = std::max(1.0, angle / (2 * std::numbers::pi));
  const ProjectorGrid& grid =
      QuickKnotsGrid(GridKind::kKnots, static_cast<size_t>(turns * kSamplesPerTurn));
  if (CloseVertex(grid, Outside::kRefused)) return kCloseVertexQuickKnots;
  if (HugeDegen(grid)) return kHugeDegen;
  if (AffineQuads(grid)) return kAffineQuads;
  if (MultipleCandidateQuickKnots(grid, 1)) return kMultipleCandidateQuickKnots;
  if (CloseVertexOutCorner()) return kCloseVertexOutCorner;
  if (ExtremeFarOffsetClued()) return kExtremeFarOffsetClued;
  return CloseVertex(grid, Outside::kRefused) ? kCloseVertexAnyway : kTotalFailed;
}

// --- A Newton run, and what it is worth ---

bool Dtk_SNURBS_Projector::NewtonFrom(const Dtk_2dVector& start, int divergenceStart) {
  // MakeSolver reads the start from the request, so it has to be there first. kOtherPoint counts
  // as a failure here, though the request then holds a place.
  m_request.SetUV(start);
  return Newton(NewtonOrder::kFirst, divergenceStart) == Outcome::kAccepted;
}

Dtk_PointProjSurf2ace_Ortho2 Dtk_SNURBS_Projector::MakeSolver(NewtonOrder order) const {
  return {m_request, m_request.UV(), order, m_offset,
          m_request.m_Tolerance * m_request.m_Tolerance};
}

Dtk_SNURBS_Projector::Outcome Dtk_SNURBS_Projector::Newton(NewtonOrder order, int divergenceStart) {
  Dtk_PointProjSurf2ace_Ortho2 solver = MakeSolver(order);
  solver.Solve(kSurfaceNewtonSteps, divergenceStart);
  if (!solver.HasResult()) {
    if (m_best) m_request = *m_best;
    return Outcome::kFailed;
  }
  const NormalState normal = solver.CopyResult(m_request);
  // Has to come before the judging, which may put m_best back into the request and so lose this
  // place.
  NotePlace();
  const bool hasConverged = solver.CheckBest(solver.m_Tolerance) == dtkNoError;
  const Outcome outcome = hasConverged ? JudgeConverged(normal) : JudgeUnconverged();
  // Convergence alone isn't enough: a flipped normal turns even an accepted run into a failure,
  // and a null one into another point.
  if (outcome == Outcome::kFailed || normal == NormalState::kRegular) return outcome;
  return normal == NormalState::kFlipped ? Outcome::kFailed : Outcome::kOtherPoint;
}

Dtk_SNURBS_Projector::Outcome Dtk_SNURBS_Projector::JudgeUnconverged() {
  if (ExpectsTargetOnSurface() && m_request.Distance() < m_request.m_Tolerance) {
    m_best = m_request;
    return Outcome::kAccepted;
  }
  if (m_best) m_request = *m_best;
  return Outcome::kFailed;
}

Dtk_SNURBS_Projector::Outcome Dtk_SNURBS_Projector::JudgeConverged(NormalState normal) {
  if (!ExpectsTargetOnSurface() || (IsNearEnough() && normal != NormalState::kNull))
    return Outcome::kAccepted;
  // After a refusal at distance 0.5, a second one at 0.8 is dropped and the request goes back to
  // 0.5; one at 0.3 would become the new m_best.
  if (!m_best || m_request.Distance() < m_best->Distance())
    m_best = m_request;
  else
    m_request = *m_best;
  return Outcome::kOtherPoint;
}

// For a target that is expected on the surface. A caller who accepts early also takes a target that
// lies a little above its foot.
bool Dtk_SNURBS_Projector::IsNearEnough() const {
  constexpr double kSquaredPartOfOffset = 0.05;  // a wider gap may belong to another sheet
  constexpr double kSeededTolerances = 10;
  constexpr double kSidewaysTolerances = 0.1;
  constexpr double kSquaredGapAnywhere = 1, kSquaredGapAroundBox = 10;

  const Dtk_dir gap = m_request.m_Point - m_request.m_Target;
  const double tolerance = m_request.m_Tolerance, square = gap.SquareNorm();
  if (gap.Norm() < tolerance) return true;
  if (!HasAny(m_request.m_Flags, kAcceptEarly)) return false;
  const bool isWideForOffset =
      m_offset != 0 && square >= kSquaredPartOfOffset * m_offset * m_offset;
  if (!(m_sides.box.uMax > m_sides.box.uMin) || isWideForOffset || !m_request.HasNormal())
    return m_request.HasSeed() && gap.Norm() < kSeededTolerances * tolerance;
  // The gap may be up to 1 anywhere and up to about 3.16 around the box, but it must stand almost
  // upright on the surface: with a tolerance of 1e-3 it may lean sideways by less than 1e-4.
  return (square < kSquaredGapAnywhere || (square < kSquaredGapAroundBox && IsAroundBox())) &&
         gap.CrossProduct(m_request.m_Normal).Norm() < kSidewaysTolerances * tolerance;
}

bool Dtk_SNURBS_Projector::IsAroundBox() const {
  constexpr double kMargin = 0.1;  // of the box, where it isn't closed
  return std::ranges::all_of(kDomainSides, [&](DomainSide side) {
    const Along fixed = FixedOn(side);
    const double margin =
        m_surface.IsClosed(fixed) ? 0 : kMargin * RangeOf(m_sides.box, fixed).Length();
    // Depth counts inwards. On an open range from 0 to 10 the margin is 1, so u = -0.5 has depth
    // -0.5 and passes, while -2 doesn't. A degenerate side sets no limit.
    const double depth =
        Inwards(side) * (Coordinate(m_request.UV(), fixed) - ValueOn(m_sides.box, side));
    return m_sides.degenerate[side] || depth > -margin;
  });
}

void Dtk_SNURBS_Projector::SnapToEdge() {
  constexpr double kAtEdge = 1e-4;  // in parameters
  const Dtk_Domain box = Domain();
  const Dtk_2dVector found = m_request.UV();
  Dtk_2dVector snapped = found;
  for (const DomainSide side : kDomainSides)
    if (std::abs(Coordinate(found, FixedOn(side)) - ValueOn(box, side)) < kAtEdge)
      Coordinate(snapped, FixedOn(side)) = ValueOn(box, side);
  if (snapped.u == found.u && snapped.v == found.v) return;
  // EvaluateAt changes the request even when it fails, so the old foot is kept whole. It is given
  // up only for an edge place that is strictly nearer.
  const Dtk_PointProjSurf2 before = m_request;
  if (!EvaluateAt(snapped) || !(m_request.Distance() < before.Distance())) m_request = before;
}

// --- The request ---

// Puts the request at a place without a search. At its poles an offset has no derivatives: it gets
// those of the base.
bool Dtk_SNURBS_Projector::EvaluateAt(const Dtk_2dVector& place) {
  m_request.SetUV(place);
  const int status = EvaluateExtendedSurface(m_request, m_offset);
  if (status != dtkNoError) {
    if (m_offset == 0 || status != dtkWarningDegeneratePoint) return false;
    const ProjectorSample pole = MakeSample(place);
    if (!pole.HasPoint) return false;
    m_request.m_Point = pole.Point;
    m_request.m_Su = pole.Du;
    m_request.m_Sv = pole.Dv;
    m_request.m_Normal = pole.Normal;
  }
  NotePlace();
  return true;
}

void Dtk_SNURBS_Projector::NotePlace() {
  const double distance = m_request.Distance();
  // The first place needs a finite distance. After that a NaN or an infinity can't compare as
  // smaller, so m_nearest never holds one.
  if (m_nearest ? distance < m_nearest->Distance() : std::isfinite(distance)) m_nearest = m_request;
}

bool Dtk_SNURBS_Projector::ExpectsTargetOnSurface() const {
  return HasAny(m_request.m_Flags, kOnSurface);
}

// In a confined search SnapToEdge therefore pulls a foot to the edges of m_Box, not to those of
// the surface.
Dtk_Domain Dtk_SNURBS_Projector::Domain() const {
  return m_request.m_Box.IsSet() ? m_request.m_Box : m_surface.GetDomain();
}

}  // namespace Dtk_GeometricalTools
