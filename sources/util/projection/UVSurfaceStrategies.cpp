/*
 * Finds the foot of a point on a surface by Newton searches, each started from a better and dearer
 * guess than the last, until one converges. Project3DPointOnUVSurface walks the strategies,
 * RunProjSurfStrategy turns each into a start value, and SolveOrtho does the search. They share
 * the problem: a start place is written with SetUV, then SolveOrtho reads it and overwrites it
 * with its result. A foot worth keeping must therefore be copied out before the next search, which
 * is what the KeyedUV lists are for.
 */
#include "sources/util/projection/UVSurfaceStrategies.h"

#include <array>
#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/projection/AmorceSrfGrid.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"

namespace Dtk_GeometricalTools {
namespace {

using namespace ProjectionFlag;
using enum ProjSurfStrategy;

// The iterate from which growing steps end a search.
constexpr int kAtOnce = 1, kSoon = 3, kNever = kSurfaceNewtonSteps;

constexpr std::array kStrategies{
    kClued, kFastGridClamp, kFastGridInterpole, kFastGridInterpoleOOR, kMultipleTest, kSlow};

int SolveFromGrid(Dtk_PointProjSurf2& problem, double offset, AmorceGridMode mode,
                  int divergenceStart, NewtonOrder order = NewtonOrder::kFirst) {
  AmorceSrfGrid grid(problem, offset, mode);
  grid.AmorceSwitchSrf();  // the search tells whether there is a grid
  const Dtk_Result<Dtk_2dVector> seed = grid.AmorceSrfFindSeed();
  if (!seed) return seed.status;
  problem.SetUV(*seed);
  return SolveOrtho(problem, offset, divergenceStart, order);
}

// On a turned NURBS curve: beyond an end by more than the curve's whole range.
bool HasRunAway(const Dtk_PointProjSurf2& problem) {
  const auto* turned = dtk_Cast<Dtk_StandardRevolutionSurface>(problem.m_Surface);
  if (!turned || turned->GetRevolvedCurve()->GetType() != DTK_TYPE_NURBS_CURVE) return false;
  const Dtk_Range domain = turned->GetRevolvedCurve()->GetDomain().value;
  // For a domain from 0 to 2, u = -1.5 still passes, while -2.5 and 4.5 count as run away.
  return problem.m_U < domain.start - domain.Length() || problem.m_U > domain.end + domain.Length();
}

// The list must not be empty, as its front is read. Later searches have moved the problem on, so
// the chosen place is set again and evaluated anew.
int TakeNearest(Dtk_PointProjSurf2& problem, double offset, std::vector<KeyedUV> feet) {
  SortUVByKey(feet);
  problem.SetUV(feet.front().place);
  return EvaluateExtendedSurface(problem, offset);
}

}  // namespace

int Project3DPointOnUVSurface(Dtk_PointProjSurf2& problem, double offset) {
  std::vector<KeyedUV> tooFar;
  int status = dtkWarningDegeneratePoint;
  for (const ProjSurfStrategy strategy : kStrategies) {
    // A foot that is merely too far away is already an answer, so the dearest search runs only
    // while nothing has converged.
    if (strategy == kSlow && !tooFar.empty()) break;
    status = RunProjSurfStrategy(problem, offset, strategy);
    if (status != dtkNoError) continue;
    // Without a bit of kOnSurface the distance doesn't matter. With one and a tolerance of 0.01, a
    // foot at distance 0.5 is put aside and the next strategy gets its turn.
    if (!HasAny(problem.m_Flags, kOnSurface) || problem.Distance() <= problem.m_Tolerance) {
      problem.m_Flags |= kParameters;
      return dtkNoError;
    }
    tooFar.push_back({problem.UV(), problem.Distance()});
  }
  return tooFar.empty() ? status : TakeNearest(problem, offset, std::move(tooFar));
}

int RunProjSurfStrategy(Dtk_PointProjSurf2& problem, double offset, ProjSurfStrategy strategy) {
  switch (strategy) {
    case kClued:
      // A strategy that doesn't apply breaks out to the warning at the end, which sends the
      // caller's loop on to the next.
      if (!problem.HasSeed()) break;
      problem.SetUV(problem.Seed());
      return SolveOrtho(problem, offset, kAtOnce, NewtonOrder::kFirst);
    case kFastGridClamp:
      if (!HasAny(problem.m_Flags, kCheckDistance)) break;
      return SolveFromGrid(problem, offset, AmorceGridMode::kClamp, kSoon);
    case kFastGridInterpole:
      return SolveFromGrid(problem, offset, AmorceGridMode::kInterpolate, kSoon);
    case kFastGridInterpoleOOR:
      return SolveFromGrid(problem, offset, AmorceGridMode::kExtended, kNever);
    case kMultipleTest:
      return RunProjSurfMultipleTest(problem, offset);
    case kSlow:
      return SolveFromGrid(problem, offset, AmorceGridMode::kFinest, kNever, NewtonOrder::kSecond);
  }
  return dtkWarningDegeneratePoint;
}

int RunProjSurfMultipleTest(Dtk_PointProjSurf2& problem, double offset) {
  AmorceSrfGrid grid(problem, offset, AmorceGridMode::kFine);
  grid.AmorceSwitchSrf();
  // The seed's place isn't used here; the call only tells whether there is a grid to take
  // candidates from.
  if (!grid.AmorceSrfFindSeed()) return dtkWarningDegeneratePoint;
  std::vector<KeyedUV> feet;
  for (const AmorceSrfSample& candidate : grid.Candidates()) {
    problem.SetUV(candidate.UV());
    if (SolveOrtho(problem, offset, kSoon, NewtonOrder::kFirst) == dtkNoError &&
        !HasRunAway(problem))
      feet.push_back({problem.UV(), problem.Distance()});
  }
  return feet.empty() ? dtkWarningDegeneratePoint : TakeNearest(problem, offset, std::move(feet));
}

int SolveOrtho(Dtk_PointProjSurf2& problem, double offset, int divergenceStart, NewtonOrder order) {
  // The start is the problem's current place, so callers set it first. The result is copied back
  // before the check, so the place changes even when the search fails.
  Dtk_PointProjSurf2ace_Ortho2 newton(problem, problem.UV(),
                                      offset == 0 ? order : NewtonOrder::kFirst, offset,
                                      problem.m_Tolerance * problem.m_Tolerance);
  newton.Solve(kSurfaceNewtonSteps, divergenceStart);
  newton.CopyResult(problem);
  return newton.CheckBest(problem.m_Tolerance);
}

}  // namespace Dtk_GeometricalTools
