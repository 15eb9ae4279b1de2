/*
 * Projects a point onto a curve. Lines are solved in closed form. Ellipses and NURBS curves get a
 * start value in m_U, from the seed or from samples, which Newton's method then refines. For NURBS
 * curves several attempts follow each other until one succeeds, and a search for the nearest place
 * on the sampled range then improves the result or replaces a failed one. The problem object
 * carries the state from step to step, so the order in which m_U is set and read matters.
 */
#include "sources/util/projection/Dtk_PointProjCurve2.h"

#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "numeric/Dtk_NewtonRaphson3.h"
#include "numeric/NearestPoint.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/PeriodicParameter.h"
#include "sources/util/projection/AmorceSamples.h"

namespace Dtk_GeometricalTools {
namespace {

using namespace ProjectionFlag;
using Step = Dtk_PointProjCurve2::Step;

constexpr int kNewtonSteps = 20;
constexpr int kPatient = kNewtonSteps;  // as a divergence start: growing steps end nothing
constexpr int kImpatient = 5;
constexpr double kHugeRadius = 10000;  // larger ellipses are searched at the radius 1

// Newton's method for C'(u) . (C(u) - target) = 0.
class Dtk_PointProjCurve2_Ortho
    : public Dtk_MathematicalTools::Dtk_NewtonRaphson3<Dtk_ExtendedUCurve2, 1, kNewtonSteps + 1> {
 public:
  // The start is the problem's m_U, so a caller sets that first. The problem is held by reference
  // and has to outlive the search.
  explicit Dtk_PointProjCurve2_Ortho(const Dtk_PointProjCurve2& problem)
      : Dtk_NewtonRaphson3({problem.m_U}, 0), m_Problem(problem) {}

  // Of the evaluation at the start. After a failure there, no iterate has any geometry.
  int StartStatus() const { return m_Iter == 0 ? m_Status : dtkNoError; }

 private:
  int CorrectIterate(Datas& iterate) override {
    iterate.X[0] = Dtk_WrapCurveParameter(*m_Problem.m_Curve, iterate.X[0]);
    return dtkNoError;
  }

  int FillDatas(Datas& iterate) override {
    Dtk_ExtendedUCurve2& at = iterate.Geom;
    at = {*m_Problem.m_Curve, iterate.X[0], kPoint | kDerivatives, m_Problem.m_ExtensionMode};
    m_Status = at.ComputeU();
    if (m_Status != dtkNoError) return m_Status;
    const Dtk_Result<Dtk_dir> second =
        at.m_Curve->EvaluateDerivative(at.m_U, 2, at.m_ExtensionMode);
    const Dtk_dir gap = at.m_Point - m_Problem.m_Target;
    // J is the derivative of F by u. On a unit circle with the target at (2, 0), F is 2 sin u and
    // J is 2 cos u, so a start at 0.1 moves by -0.1003 to about -0.0003.
    iterate.F[0] = at.m_Deriv.DotProduct(gap);
    iterate.J[0] = at.m_Deriv.SquareNorm() + second->DotProduct(gap);
    return m_Status = second.status;
  }

  // This can hold back the end of the search but not declare it, which is left to the solver's own
  // test.
  Verdict IsSolution(const Datas& iterate) override {
    return IsLongWay(iterate, iterate.Geom.m_Deriv.Norm()) ? Verdict::kUnfinished
                                                           : Verdict::kNoOpinion;
  }

  const Dtk_PointProjCurve2& m_Problem;
  int m_Status = dtkNoError;
};

bool MissesExpectedDistance(const Dtk_PointProjCurve2& problem) {
  return HasAny(problem.m_Flags, kCheckDistance) &&
         std::abs(problem.Distance() - problem.m_ExpectedDistance) > problem.m_Tolerance;
}

// Sets m_U to a start value.
int ChooseStart(Dtk_PointProjCurve2& problem, AmorceSettings settings, SeedChoice choice) {
  settings.target = problem.m_Target;
  settings.extension = problem.m_ExtensionMode;
  settings.flags = problem.m_Flags;
  AmorceSamples samples(*problem.m_Curve, settings);
  if (const int status = samples.AmorceSwitchCurve()) return status;
  // The old m_U is an input too, so a caller that wants the choice made by the seed puts the seed
  // there first.
  problem.m_U = samples.ChooseSeed(problem.m_U, problem.m_Target, choice);
  return dtkNoError;
}

// --- Lines and ellipses ---

int Project3DPointOnLine(Dtk_PointProjCurve2& problem, const Dtk_Line& line) {
  problem.m_Deriv = line.GetDirection();
  // The direction needn't have length 1. From the origin along (2, 0, 0), the target (3, 4, 0)
  // gives 6 / 4 = 1.5 and the point (3, 0, 0). A zero direction gives the line's origin, together
  // with an error.
  problem.m_U = Dtk_LineParameterOfPoint({line.GetOrigin(), line.GetDirection()}, problem.m_Target);
  problem.m_Point = line.GetOrigin() + problem.m_U * line.GetDirection();
  return line.GetDirection().SquareNorm() == 0 ? dtkErrorCannotCompute : dtkNoError;
}

int Project3DPointOnHugeEllipse(Dtk_PointProjCurve2& problem, const Dtk_Ellipse& ellipse) {
  const double radius = ellipse.GetMajorRadius();
  // Dividing centre, radii and target by the same number leaves the parameter of the foot
  // unchanged, so it can be used on the real ellipse. The copied problem doesn't own the small
  // ellipse, which must therefore live until the search ends.
  const Dtk_EllipsePtr small = Dtk_Ellipse::Create(
      {ellipse.GetCenterPoint() / radius, ellipse.GetZDirection(), ellipse.GetXDirection()}, 1,
      ellipse.GetMinorRadius() / radius);
  Dtk_PointProjCurve2 scaled = problem;
  scaled.m_Curve = small.get();
  scaled.m_Target /= radius;
  Dtk_PointProjCurve2_Ortho newton(scaled);
  newton.m_Tolerance /= radius;
  newton.Solve(kNewtonSteps, kPatient);
  problem.m_U = newton.Best().X[0];
  problem.m_Flags |= kCurveFoot;
  if (const int status = problem.ComputeU()) return status;
  return newton.CheckBest(problem.m_Tolerance);
}

int Project3DPointOnEllipse(Dtk_PointProjCurve2& problem, const Dtk_Ellipse& ellipse) {
  const bool hasSeed = HasAny(problem.m_Flags, kSeedU);
  if (hasSeed)
    problem.m_U = problem.m_Seed;
  else if (const int status = ChooseStart(problem, {}, SeedChoice::kNearest))
    return status;
  const int status = ellipse.GetMajorRadius() <= kHugeRadius
                         ? problem.SolveOrtho(kPatient)
                         : Project3DPointOnHugeEllipse(problem, ellipse);
  // A circle has a near and a far foot, and the seed can lead to the wrong one. For radius 1 and a
  // target 3 from the centre they lie at 2 and 4. If 2 is expected and 4 was found, a second
  // search starts from samples, chosen by the seed and not by the m_U that the first has moved.
  if (!hasSeed || !MissesExpectedDistance(problem)) return status;
  problem.m_U = problem.m_Seed;
  if (const int failure = ChooseStart(problem, {}, SeedChoice::kBracketing)) return failure;
  return problem.SolveOrtho(kPatient);
}

// --- NURBS curves ---

struct Attempt {
  Step step;
  AmorceSettings samples;
  SeedChoice choice;
  int divergenceStart;
};

// Tried in this order until one succeeds. The second extends the ends, the third chooses by
// bracketing, and the fourth adds samples and patience. A bracketing choice starts from the m_U
// that the attempt before has left.
constexpr std::array kAttempts{
    Attempt{Step::kNearestSample, {}, SeedChoice::kNearest, kImpatient},
    Attempt{Step::kBeyondEnds, {.extendEnds = true}, SeedChoice::kNearest, kImpatient},
    Attempt{Step::kBracket, {.extendEnds = true}, SeedChoice::kBracketing, kImpatient},
    Attempt{Step::kDenseBracket,
            {.densifyPasses = 1, .extendEnds = true},
            SeedChoice::kBracketing,
            kPatient}};

// The range as parts of the curve's domain: two where it passes the seam of a closed curve.
std::vector<Dtk_Range> PartsOfDomain(const Dtk_Range& range, const Dtk_Range& domain) {
  if (range.start >= domain.start && range.end <= domain.end) return {range};
  if (range.Length() >= domain.Length()) return {domain};
  // Brings the start into the domain. With a domain from 0 to 10, the range 8 to 13 gives the
  // parts 8 to 10 and 0 to 3.
  const double start = PeriodicValue(range.start, domain.start, domain.end);
  const double end = start + range.Length();
  return {{start, std::min(end, domain.end)}, {domain.start, end - domain.Length()}};
}

// Within the range that is sampled, and nearer than the bound.
std::optional<double> NearestParameter(const Dtk_PointProjCurve2& problem,
                                       const Dtk_NurbsCurve& curve, double bound) {
  const Dtk_Range domain{DomainStart(curve.Spline()), DomainEnd(curve.Spline())};
  const std::array target{problem.m_Target.x, problem.m_Target.y, problem.m_Target.z};
  std::optional<double> nearest;
  for (const Dtk_Range& range : PartsOfDomain(AmorceRange(curve, problem.m_Flags), domain)) {
    // A copy, because cutting changes it. A part that can't be cut is passed over.
    BSpline part = curve.Spline();
    if (range != domain && !CutToRange(part, range.start, range.end)) continue;
    const NearestPointOnCurve search(part, Rational{curve.IsRational()});
    if (const std::optional<CurveLocation> found = search.Find(target, bound)) {
      nearest = found->parameter;
      // The next part has to beat this distance, so the nearest of both remains.
      bound = found->distance;
    }
  }
  return nearest;
}

// Newton's method finds a foot near its start, which needn't be the nearest one. So a search from
// samples is checked against the whole curve.
class NurbsSearch {
 public:
  NurbsSearch(Dtk_PointProjCurve2& problem, const Dtk_NurbsCurve& curve)
      : m_problem(problem), m_curve(curve) {}

  int Run() {
    if (HasAny(m_problem.m_Flags, kSeedU)) {
      m_problem.m_U = m_problem.m_Seed;
      if (Solve(Step::kSeed, kImpatient) == dtkNoError) return dtkNoError;
    }
    const int status = TrySamples();
    if (status != dtkNoError) return Rescue(status);
    // With an expected distance, SolveOrtho has already accepted this foot by that distance, so no
    // nearer one is looked for.
    if (!HasAny(m_problem.m_Flags, kCheckDistance)) LookForNearerFoot();
    return dtkNoError;
  }

 private:
  int Solve(Step step, int divergenceStart) {
    const int status = m_problem.SolveOrtho(divergenceStart);
    if (status == dtkNoError) m_problem.m_Step = step;
    m_lastStatus = status;
    // Failed searches count as well: their ends give Rescue a bound and a last resort.
    NoteIfNearest();
    return status;
  }

  void NoteIfNearest() {
    // Evaluated afresh from m_U on a copy, as the point in m_problem can belong to an older place:
    // Rescue sets m_U alone, and a search that fails at its start fills nothing.
    Dtk_PointProjCurve2 place = m_problem;
    if (place.ComputeU() != dtkNoError) return;
    if (!m_nearest || place.Distance() < m_nearest->Distance()) m_nearest = place;
  }

  // The code of the last search, or else why there were no samples.
  int TrySamples() {
    int sampling = dtkNoError;
    for (const Attempt& attempt : kAttempts) {
      sampling = ChooseStart(m_problem, attempt.samples, attempt.choice);
      if (sampling == dtkNoError && Solve(attempt.step, attempt.divergenceStart) == dtkNoError)
        break;
    }
    // The sampling code is returned if no search has run at all, not even from the seed.
    return m_lastStatus.value_or(sampling);
  }

  void LookForNearerFoot() {
    const Dtk_PointProjCurve2 found = m_problem;
    // Only a clear gain counts: at distance 5 and tolerance 0.01, a place must be nearer than
    // 4.99. For a target within the tolerance of the curve there is nothing to gain.
    const double bound = found.Distance() - found.m_Tolerance;
    if (!(bound > 0)) return;
    const std::optional<double> nearer = NearestParameter(found, m_curve, bound);
    if (!nearer) return;
    m_problem.m_U = *nearer;
    const bool isAccepted = Solve(Step::kNearestPoint, kPatient) == dtkNoError;
    // The second search has written its own end into the problem, so the first result is put back
    // whole.
    if (!isAccepted || !(m_problem.Distance() < found.Distance())) m_problem = found;
  }

  // What has been met so far is no foot, so one that is just as near will do.
  int Rescue(int status) {
    if (const std::optional<double> start = NearestParameter(m_problem, m_curve, kAnyDistance)) {
      // Taken before the new start is noted, so it stands for the earlier searches. If their best
      // end was 7 away and the tolerance is 0.01, a foot up to 7.01 away is accepted.
      const double bound = m_nearest ? m_nearest->Distance() + m_problem.m_Tolerance : kAnyDistance;
      m_problem.m_U = *start;
      NoteIfNearest();
      if (Solve(Step::kNearestPoint, kPatient) == dtkNoError && m_problem.Distance() <= bound)
        return dtkNoError;
    }
    // The caller gets the code of the failure together with the nearest place met.
    if (m_nearest) m_problem = *m_nearest;
    m_problem.m_Step = Step::kNone;
    return status;
  }

  Dtk_PointProjCurve2& m_problem;
  const Dtk_NurbsCurve& m_curve;
  std::optional<int> m_lastStatus;
  std::optional<Dtk_PointProjCurve2> m_nearest;  // of all places at which a search has ended
};

int Project3DPointOnNurbsCurve(Dtk_PointProjCurve2& problem, const Dtk_NurbsCurve& curve) {
  return NurbsSearch(problem, curve).Run();
}

}  // namespace

int Dtk_ExtendedUCurve2::ComputeU() {
  if (!m_Curve) return dtkErrorNullPointer;
  Dtk_Result<Dtk_PointAndTangent> at;
  // EvaluatePointAndTangent takes no extension mode, so a NURBS curve with a mode other than the
  // polynomial one needs two calls. The fields are written after both have succeeded.
  if (m_ExtensionMode == Dtk_Extension::kPolynomial || m_Curve->GetType() != DTK_TYPE_NURBS_CURVE) {
    at = m_Curve->EvaluatePointAndTangent(m_U);
  } else {
    const Dtk_Result<Dtk_dir> point = m_Curve->EvaluateDerivative(m_U, 0, m_ExtensionMode);
    const Dtk_Result<Dtk_dir> tangent = m_Curve->EvaluateDerivative(m_U, 1, m_ExtensionMode);
    at = {point ? tangent.status : point.status, {*point, *tangent}};
  }
  if (!at) return at.status;
  m_Point = at->point;
  m_Deriv = at->tangent;
  return dtkNoError;
}

int Dtk_PointProjCurve2::SolveOrtho(int divergenceStart) {
  Dtk_PointProjCurve2_Ortho newton(*this);
  newton.Solve(kNewtonSteps, divergenceStart);
  if (const int status = newton.StartStatus()) return status;
  const Dtk_ExtendedUCurve2& best = newton.Best().Geom;
  // Written before the check, so a search that fails later on still shows where it ended. A
  // failure at the start leaves the old values.
  m_U = best.m_U;
  m_Point = best.m_Point;
  m_Deriv = best.m_Deriv;
  m_Flags |= kCurveFoot;
  if (const int status = newton.CheckBest(m_Tolerance)) return status;
  // A foot at another distance than the expected one is a failure too, which makes NurbsSearch go
  // on to its next attempt.
  return MissesExpectedDistance(*this) ? dtkErrorOutOfRange : dtkNoError;
}

int Dtk_PointProjCurve2::Projection() {
  m_Step = Step::kNone;
  if (const auto* line = dtk_Cast<Dtk_Line>(m_Curve)) return Project3DPointOnLine(*this, *line);
  if (const auto* ellipse = dtk_Cast<Dtk_Ellipse>(m_Curve))
    return Project3DPointOnEllipse(*this, *ellipse);
  if (const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(m_Curve))
    return Project3DPointOnNurbsCurve(*this, *nurbs);
  return dtkErrorNotYetImplemented;
}

}  // namespace Dtk_GeometricalTools

double Dtk_LineParameterOfPoint(const Dtk_Axis& line, const Dtk_pnt& point) {
  const double square = line.direction.SquareNorm();
  // Parameter 0 for a direction without length avoids a division by zero and makes
  // Dtk_ProjectPointOnLine answer the line's own point.
  return square == 0 ? 0 : line.direction.DotProduct(point - line.point) / square;
}

Dtk_pnt Dtk_ProjectPointOnLine(const Dtk_Axis& line, const Dtk_pnt& point) {
  return line.point + Dtk_LineParameterOfPoint(line, point) * line.direction;
}
