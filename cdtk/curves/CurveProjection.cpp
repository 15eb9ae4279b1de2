// The foot of a point on a curve in space: a start from samples, then Newton's iteration.
#include <algorithm>
#include <cmath>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves/CurveComparison.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/curves/NewtonOnCurve.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace cdtk {

const CDtk3d_Samples& CoarseSamples(const CDtk3d_Curve& curve, FollowPoles follow,
                                    CDtk3d_Samples& buffer) {
  Dtk_Range range = curve.Range();
  int count = std::max(curve.SampleCount(), 1) + 1;
  if (const auto* nurbs = curve.As<CDtk3d_CNurbs>()) {
    const auto& shape = nurbs->Shape();
    range = {std::min(range.start, shape.KnotStart()), std::max(range.end, shape.KnotEnd())};
    const bool isKnotRange =
        range.start > shape.KnotStart() - kTolerance && range.end < shape.KnotEnd() + kTolerance;
    const CDtk3d_Samples* kept = isKnotRange ? &nurbs->GetSamplePoints() : nullptr;
    const bool hasKept = kept && !kept->points.empty();
    if (hasKept) count = static_cast<int>(kept->points.size());
    if (follow == FollowPoles::kYes && shape.PoleCount() > 2 * count)
      count = shape.PoleCount();
    else if (hasKept)
      return *kept;
  }
  return buffer = EvenSamples(curve, range, count - 1);
}

bool NearestSample::OfferChord(const CDtk3d_Samples& samples, size_t from, size_t i,
                               const Dtk_pnt& target, double margin) {
  const Dtk_dir chord = samples.points[i] - samples.points[from];
  const double square = chord.SquareNorm();
  if (!(square > margin * margin)) return false;
  const Dtk_dir toTarget = target - samples.points[from];
  const double product = toTarget.DotProduct(chord);
  if (product <= 0 || product >= square) return true;  // most chords: no root is needed
  const double length = std::sqrt(square), along = product / length;
  if (margin < along && along < length - margin)
    Offer(std::lerp(samples.params[i - 1], samples.params[i], along / length),
          CrossNorm(toTarget, chord) / length);
  return true;
}

double NearestSample::ParamAtSeam(const CDtk3d_Curve& curve, const CDtk3d_Samples& samples,
                                  const Dtk_pnt& target, double tolerance) const {
  const double start = samples.params.front();
  if (!curve.IsClosed() || !(std::abs(t - start) < tolerance)) return t;
  const double ahead = (target - samples.points.front()).DotProduct(curve.DerivativeAt(start));
  return ahead < -kTolerance ? samples.params.back() : t;
}

}  // namespace cdtk

namespace {

using namespace cdtk;

constexpr double kNoStep = 1e-15;

// Far from the curve the angle to the tangent guides the search better than the distance does.
class FootProblem {
 public:
  FootProblem(const Dtk_pnt& point, double tolerance) : m_point(point), m_tolerance(tolerance) {}

  double Residual(const CDtk3d_CurvePoint& at) {
    constexpr double kFar = 10;
    const double distance = Distance(at.P, m_point);
    if (!m_isFar) m_isFar = distance > kFar;
    return distance;
  }
  bool IsSolved(const CDtk3d_CurvePoint&, double distance) const { return distance < m_tolerance; }
  std::optional<double> Step(const CDtk3d_CurvePoint& at) {
    const CDtk_NewtonTerms terms = Terms(at);
    const double negligible = kTolerance * std::min(1.0, at.D1.SquareNorm());  // on slow curves
    if (!(std::abs(terms.derivative) > negligible)) return std::nullopt;
    return terms.value / terms.derivative;
  }

  void KeepMode() { m_keepsMode = true; }

 private:
  CDtk_NewtonTerms Terms(const CDtk3d_CurvePoint& at) {
    constexpr double kTooOblique = 0.7;  // the cosine of the angle
    if (*m_isFar) {
      const CDtk_NewtonTerms terms = CDtk3d_Curve::DirectionTangentTerms(m_point, at);
      if (m_keepsMode || std::abs(terms.value) <= kTooOblique) return terms;
      m_isFar = false;
    }
    return CDtk3d_Curve::FootPointTerms(m_point, at);
  }

  Dtk_pnt m_point;
  double m_tolerance;
  std::optional<bool> m_isFar;  // the first place decides
  bool m_keepsMode = false;
};

CDtk3d_Foot Outcome(const NewtonRun& run) {
  return run.end == NewtonRun::End::kLost ? run.best : run.last;
}

// Whether a search from a caller's start value has come to rest: its last move was tiny, or went
// across the curve.
bool HasSettled(const CDtk3d_Curve& curve, const NewtonRun& run) {
  constexpr double kNoMove = 1e-6, kAcross = 1e-4;  // a length; a cosine
  if (run.end == NewtonRun::End::kDecided) return true;
  if (run.end == NewtonRun::End::kStalled && std::abs(run.previousStep) < kNoStep) return true;
  std::optional<CDtk3d_CurvePoint> at = curve.EvaluateD1(Outcome(run).t);
  if (!run.previous || !at || !(at->D1.Normalize() > kNoMove)) return false;
  Dtk_dir move = at->P - *run.previous;
  return move.Normalize() < kNoMove || std::abs(move.DotProduct(at->D1)) < kAcross;
}

// Of the nine inner tenths of one curve from the other. A foot that isn't near is looked for again,
// without a start value.
double InnerDeviation(const CDtk3d_Curve& sampled, const CDtk3d_Curve& target) {
  const Stretch<CDtk3d_Curve> whole{target, target.Range()};
  double largest = 0;
  for (int i = 1; i < kComparedSteps; ++i) {
    const Dtk_pnt point = sampled.PointAt(EvenParam(sampled.Range(), i, kComparedSteps));
    double distance = whole.DistanceTo(point, EvenParam(target.Range(), i, kComparedSteps));
    if (!(distance <= kComparedFoot))
      distance = std::min(whole.DistanceTo(point, std::nullopt), distance);
    largest = std::max(largest, distance);
  }
  return largest;
}

}  // namespace

double CDtk3d_Curve::SampleParamOfPoint(const Dtk_pnt& point, double tolerance) const {
  CDtk3d_Samples buffer;
  const CDtk3d_Samples& samples = CoarseSamples(*this, FollowPoles::kYes, buffer);
  NearestSample nearest{samples.params[0], Distance(point, samples.points[0])};
  for (size_t from = 0, i = 1; i < samples.points.size() && !(nearest.distance < tolerance); ++i) {
    const double square = (point - samples.points[i]).SquareNorm();
    if (square < nearest.distance * nearest.distance)
      nearest.Offer(samples.params[i], std::sqrt(square));
    if (nearest.distance >= tolerance && nearest.OfferChord(samples, from, i, point, tolerance))
      from = i;
  }
  if (nearest.distance < tolerance) return nearest.t;
  return nearest.ParamAtSeam(*this, samples, point, tolerance);
}

CDtk3d_Foot CDtk3d_Curve::ProjectPoint(const Dtk_pnt& point, std::optional<double> start,
                                       double tolerance) const {
  constexpr LateRules kFirstPass{.swing = 1e-10, .tinyStep = kNoStep};
  FootProblem problem(point, tolerance);
  const NewtonRun run = RunNewton(
      *this, problem, start ? *start : SampleParamOfPoint(point, tolerance), tolerance, kFirstPass);
  CDtk3d_Foot foot = Outcome(run);
  if (!start) {
    const auto* nurbs = As<CDtk3d_CNurbs>();
    return nurbs ? nurbs->NearerFoot(point, foot, Distance(point, foot.P)) : foot;
  }
  if (HasSettled(*this, run)) {
    foot.found = foot.found || run.end != NewtonRun::End::kDecided;
    return foot;
  }
  problem.KeepMode();
  return Outcome(RunNewton(*this, problem, SampleParamOfPoint(point, tolerance), tolerance, {}));
}

double CDtk3d_Curve::ParamOfPoint(const Dtk_pnt& point) const {
  const double t = ProjectPoint(point, std::nullopt, kTolerance).t;
  const double atEnd = kTolerance * std::min(1.0, m_end - m_start);
  if (std::abs(t - m_start) < atEnd) return m_start;
  return std::abs(t - m_end) < atEnd ? m_end : t;
}

CDtk_NewtonTerms CDtk3d_Curve::FootPointTerms(const Dtk_pnt& point, const CDtk3d_CurvePoint& at) {
  const Dtk_dir toPoint = point - at.P;
  return {toPoint.DotProduct(at.D1), toPoint.DotProduct(at.D2) - at.D1.SquareNorm()};
}

CDtk_NewtonTerms CDtk3d_Curve::DirectionTangentTerms(const Dtk_pnt& point,
                                                     const CDtk3d_CurvePoint& at) {
  const Dtk_dir fromPoint = at.P - point;
  const Dtk_dir sight = fromPoint.GetNormalized(), tangent = at.D1.GetNormalized();
  return {sight.DotProduct(tangent),
          sight.DotProduct(Dtk_dir::NormalizedDerivative({at.D1, at.D2})) +
              tangent.DotProduct(Dtk_dir::NormalizedDerivative({fromPoint, at.D1}))};
}

double CDtk3d_Curve::SignedDistance(const Dtk_pnt& point, const Dtk_dir& normal) const {
  const CDtk3d_Foot foot = ProjectPoint(point, std::nullopt, kTolerance);
  if (!foot.found) return 0;
  const Dtk_dir away = point - foot.P, left = normal.CrossProduct(DerivativeAt(foot.t));
  return left.Norm() >= kTolerance && left.DotProduct(away) < 0 ? -away.Norm() : away.Norm();
}

double CDtk3d_Curve::MaxDeviation(const CDtk3d_Curve& other, bool sameSense) const {
  if (!sameSense) {
    const std::unique_ptr<CDtk3d_Curve> reversed = other.Clone();
    reversed->Reverse();
    return MaxDeviation(*reversed, true);
  }
  double atEnds = Distance(StartPoint(), other.StartPoint());
  if (!(m_closed && other.m_closed))
    atEnds = std::max(atEnds, Distance(EndPoint(), other.EndPoint()));
  if (AreBoth(CDtk3d_Kind::kLine, *this, other)) return atEnds;
  return std::max(
      atEnds, Kind() >= other.Kind() ? InnerDeviation(*this, other) : InnerDeviation(other, *this));
}
