/*
 * Turns geometric conditions on one or two curves into values and derivatives for Newton-like
 * solvers. A curve is evaluated into a jet, and the helpers at the top build equations from jets.
 * For two curves, IwTwoCurveENFO::Evaluate fetches both jets, refuses slow points, asks the
 * subclass for its two equations and copies them out. Among those equations only CommonNormal can
 * declare convergence itself; the others leave it to the solver. Some objects remember facts from
 * their first evaluation, so each needs a fresh one for a new solve.
 */
#include "sources/tslib/solvers/FunctionObjects.h"

namespace {

using Equation = IwTwoCurveENFO::Equation;
using Equations = IwTwoCurveENFO::Equations;

constexpr double kMostSquaredSpeed = 1e4;

IwVector3d CurvatureVector(const IwVector3d& d1, const IwVector3d& d2) {
  // IwAcrossAxis brings in the squared speed once, hence the division by its square. On a circle
  // of radius 2 with speed 2, d2 has length 2, and 2 * 4 / 16 gives the curvature 1/2. The speed
  // must not be zero.
  return IwAcrossAxis(d2, d1) / (d1.LengthSquared() * d1.LengthSquared());
}

IwJet SeenAlong(const IwJet& jet, const IwVector3d& axis) {
  // Point and derivatives are all scaled by the axis's squared length, so they still belong
  // together. The third derivative is dropped.
  return {
      IwAcrossAxis(jet.point, axis), IwAcrossAxis(jet.d1, axis), IwAcrossAxis(jet.d2, axis), {}};
}

Equation SquaredGap(const IwJet& p, const IwJet& q, double less) {
  const IwVector3d gap = p.point - q.point;
  // The gap runs from q to p, so moving along the second curve counts with a minus.
  return {gap.LengthSquared() - less, 2 * gap.Dot(p.d1), -2 * gap.Dot(q.d1)};
}

Equation GapAlong(const IwJet& p, const IwJet& q, const IwVector3d& direction) {
  return {(p.point - q.point).Dot(direction), p.d1.Dot(direction), -q.d1.Dot(direction)};
}

// The gap is passed in rather than taken from the jets, because the caller may have pushed it off
// a crossing.
Equations CommonNormal(const IwJet& p, const IwJet& q, const IwVector3d& gap, double tolerance) {
  const double onFirst = gap.Dot(p.d1);
  const double onSecond = gap.Dot(q.d1);
  const double squared = gap.LengthSquared();
  const double worst = std::max(onFirst * onFirst, onSecond * onSecond);
  return {{onFirst, p.d1.LengthSquared() + gap.Dot(p.d2), -p.d1.Dot(q.d1)},
          {onSecond, p.d1.Dot(q.d1), gap.Dot(q.d2) - q.d1.LengthSquared()},
          squared < tolerance || worst < tolerance * squared};
}

// The gap has the given length, and meets both tangents at the same angle.
Equations AtDistance(const IwJet& p, const IwJet& q, double distance) {
  const IwVector3d gap = p.point - q.point;
  // The sign makes the two terms cancel when the angles agree: if the gap's dot products with both
  // tangents are positive, the unit tangents are subtracted. The derivatives take it as constant.
  const double sign = gap.Dot(p.d1) * gap.Dot(q.d1) > 0 ? -1 : 1;
  const IwVector3d sum = IwUnit(p.d1) + sign * IwUnit(q.d1);
  Equations equations{{gap.Dot(sum), p.d1.Dot(sum) + gap.Dot(IwUnitDerivative(p.d1, p.d2)),
                       -q.d1.Dot(sum) + sign * gap.Dot(IwUnitDerivative(q.d1, q.d2))},
                      SquaredGap(p, q, distance * distance)};
  // With parallel tangents the first equation holds for any gap, so a point at the right distance
  // would pass. Adding 1 keeps such a pair from being a zero.
  if (IwUnit(p.d1).CrossProduct(IwUnit(q.d1)).LengthSquared() < kIwZero) {  // never a solution
    equations.first.value += 1;
    equations.second.value += 1;
  }
  return equations;
}

// Both points lie in one plane along direction and side; seen along the direction, the tangents
// are parallel.
Equations InOnePlane(const IwJet& p, const IwJet& q, const IwReference& reference) {
  const IwVector3d& along = reference.direction;
  // The normal of the plane is side x direction, so the second equation is zero when the gap has
  // no part out of the plane.
  return {{IwTripleProduct(q.d1, p.d1, along), IwTripleProduct(q.d1, p.d2, along),
           IwTripleProduct(q.d2, p.d1, along)},
          GapAlong(p, q, reference.side.CrossProduct(along))};
}

IwResult<Equations> CommonTangent(const IwJet& p, const IwJet& q, double tolerance) {
  const IwVector3d gap = p.point - q.point;
  // A zero gap would satisfy both equations whatever the tangents are.
  if (gap.LengthSquared() < tolerance) return {IwStatus::kError};
  const IwVector3d first = p.d1.CrossProduct(gap);
  const IwVector3d second = q.d1.CrossProduct(gap);
  // Each value is the square of a cross product that vanishes when the tangent runs along the gap.
  // Its derivatives contain the same product, so they vanish at a solution too.
  return {.value = {{first.LengthSquared(), 2 * IwTripleProduct(first, p.d2, gap),
                     -2 * IwTripleProduct(first, p.d1, q.d1)},
                    {second.LengthSquared(), 2 * IwTripleProduct(second, q.d1, p.d1),
                     2 * IwTripleProduct(second, q.d2, gap)}}};
}

// Both points are equally far from the axis, and both curves leave that circle at the same angle.
IwResult<Equations> TouchWhenTurned(IwJet p, IwJet q, const IwReference& axis) {
  for (IwJet* jet : {&p, &q}) {
    jet->point -= axis.point;
    *jet = SeenAlong(*jet, axis.direction);
    // A tangent along the axis leaves nothing in this view, and IwUnit below would divide by zero.
    if (jet->d1.IsZero()) return {IwStatus::kDegenerate};
  }
  const auto outward = [](const IwJet& jet) { return jet.point.Dot(IwUnit(jet.d1)); };
  const auto change = [](const IwJet& jet) {
    return IwUnitDerivative(jet.d1, jet.d2).Dot(jet.point) + jet.d1.Length();
  };
  // The sign lets curves that run in opposite senses match: for 2 and -2 it is -1, and the
  // difference 2 - (-1) * (-2) is zero.
  const double sign = outward(p) * outward(q) < 0 ? -1 : 1;
  return {.value = {{p.point.LengthSquared() - q.point.LengthSquared(), 2 * p.point.Dot(p.d1),
                     -2 * q.point.Dot(q.d1)},
                    {outward(p) - sign * outward(q), change(p), -sign * change(q)}}};
}

}  // namespace

IwResult<IwJet> IwEvaluateJet(const IwCurve& curve, double t, size_t order) {
  std::array<IwVector3d, 4> out{};
  // The order can be 3 at most, as the array has four places. Places beyond the order keep their
  // zeros.
  const IwStatus status = curve.Evaluate(t, IwSide::kFromRight, std::span(out).first(order + 1));
  return {status, {out[0], out[1], out[2], out[3]}};
}

IwStatus IwCurve::EvaluateGeometric(double t, IwSide side, std::span<IwVector3d> out) const {
  out = out.first(std::min<size_t>(out.size(), 4));
  if (const IwStatus status = Evaluate(t, side, out); IwFailed(status) || out.size() < 3) {
    return status;
  }
  // Copies are needed, because the second derivative is overwritten below and still enters the
  // third result.
  const IwVector3d d1 = out[1];
  const IwVector3d d2 = out[2];
  if (d1.IsZero()) return IwStatus::kError;
  out[2] = CurvatureVector(d1, d2);
  if (out.size() == 3) return IwStatus::kSuccess;
  const double squaredArea = d1.CrossProduct(d2).LengthSquared();
  // Where the curve is locally straight there is no binormal. The curvature is written by then,
  // while the last place still holds the plain third derivative.
  if (d2.IsZero() || squaredArea < kIwZero) return IwStatus::kError;
  const IwResult<IwVector3d> binormal = d1.CrossProduct(out[2]).Unitized();
  // This is the torsion times the unit binormal. For the helix (cos t, sin t, t) at 0 the triple
  // product is 1 and the squared area 2, which gives 1/2.
  out[3] = IwTripleProduct(d1, d2, out[3]) / squaredArea * *binormal;
  return binormal.status;
}

// One curve.

IwResult<double> IwIntegFuncEvalObj::Evaluate(double) const {
  return {IwReportStatus(IwStatus::kError)};
}

IwResult<double> IwLengthIFEO::Evaluate(double t) const {
  const IwResult<IwJet> jet = IwEvaluateJet(m_curve, t, 1);
  return {jet.status, jet->d1.Length()};
}

IwResult<IwFunctionValue> IwFindPCExtremaEFO::Evaluate(double t) {
  const IwResult<IwJet> jet = IwEvaluateJet(m_curve, t, 2);
  if (!jet) return {jet.status};
  // The scale grows tenfold until the speed is at most 100: a speed of 5000 gives a scale of 100.
  // It then stays, so that the function doesn't change between the solver's steps.
  if (!m_scale) {
    m_scale = 1;
    while ((jet->d1 / *m_scale).LengthSquared() > kMostSquaredSpeed) *m_scale *= 10;
  }
  const IwVector3d gap = (jet->point - m_point) / *m_scale;
  const IwVector3d d1 = jet->d1 / *m_scale;
  if (d1.IsZero()) return {IwStatus::kError};

  const double value = d1.Dot(gap);
  double derivative = jet->d2.Dot(gap) / *m_scale + d1.LengthSquared();
  // The value is half the slope of the squared distance, so the derivative's sign decides which
  // way a step goes. With value 2 and derivative -4, a step would be +0.5, uphill; forced to 4 it
  // is -0.5, downhill.
  if (m_mode == IwSolveMode::kMinimum) derivative = std::abs(derivative);
  if (m_mode == IwSolveMode::kMaximum) derivative = -std::abs(derivative);
  const bool isOnCurve = gap.LengthSquared() < m_tolerance;
  // On the curve the value is zero as well, but the distance there is the least, not the greatest.
  if (isOnCurve && m_mode == IwSolveMode::kMaximum) return {IwStatus::kError};
  // Dividing by both squared lengths would leave the squared cosine, so a tolerance of 1e-6
  // accepts cosines below 0.001 at any distance or speed.
  const bool isFoot = value * value < m_tolerance * gap.LengthSquared() * d1.LengthSquared();
  return {.value = {value, derivative, isOnCurve || isFoot}};
}

IwResult<bool> IwCPDistAtENFO::Evaluate(std::span<const double> x, std::span<double> values,
                                        IwMatrix* jacobian) {
  const IwResult<IwJet> jet = IwEvaluateJet(m_curve, x[0], 1);
  if (!jet) return {jet.status};
  if (jet->d1.LengthSquared() < kIwZero) return {IwStatus::kError};
  const IwVector3d gap = jet->point - m_point;
  // The squares must add up to the squared distance: differences of 1, 2 and 2 give 1 + 4 + 4 = 9.
  // The first three equations tie each square to the curve.
  values[3] = x[1] + x[2] + x[3] - m_squaredDistance;
  if (jacobian) *jacobian = IwMatrix(4, 4);
  for (size_t axis = 0; axis < 3; ++axis) {
    values[axis] = gap[axis] * gap[axis] - x[axis + 1];
    if (!jacobian) continue;
    (*jacobian)[axis][0] = 2 * gap[axis] * jet->d1[axis];
    (*jacobian)[axis][axis + 1] = -1;
    (*jacobian)[3][axis + 1] = 1;
  }
  return {};
}

// Two curves.

IwResult<bool> IwTwoCurveENFO::Evaluate(std::span<const double> x, std::span<double> values,
                                        IwMatrix* jacobian) {
  const IwResult<IwJet> p = IwEvaluateJet(m_first, x[0], m_order);
  if (!p) return {p.status};
  const IwResult<IwJet> q = IwEvaluateJet(m_second, x[1], m_order);
  if (!q) return {q.status};
  // The subclasses make tangents unit without a test of their own, so slow points must be refused
  // before they are asked.
  if (std::min(p->d1.LengthSquared(), q->d1.LengthSquared()) < m_leastSquaredSpeed) {
    return {IwStatus::kError};
  }
  const IwResult<Equations> equations = EquationsAt(*p, *q);
  // The numbers are copied even when the equations failed, and may then be zeros that look like a
  // solution; look at the status first. The matrix isn't created here, so it must come with two
  // rows and columns.
  for (size_t row = 0; row < 2; ++row) {
    const Equation& equation = row == 0 ? equations->first : equations->second;
    values[row] = equation.value;
    if (!jacobian) continue;
    (*jacobian)[row][0] = equation.byFirst;
    (*jacobian)[row][1] = equation.bySecond;
  }
  return {equations.status, equations->converged};
}

IwResult<Equations> IwCCIntersectENFO::EquationsAt(const IwJet& p, const IwJet& q) {
  // A gap across both directions goes unseen: with x and y as directions, (1, 2, 0) and (1, 2, 5)
  // satisfy both equations.
  return {.value = {GapAlong(p, q, m_directions[0]), GapAlong(p, q, m_directions[1])}};
}

IwResult<Equations> IwCCTangentIntENFO::EquationsAt(const IwJet& p, const IwJet& q) {
  return {.value = {{IwUnit(p.d1).Dot(IwUnit(q.d1)) - m_cosine,
                     IwUnitDerivative(p.d1, p.d2).Dot(IwUnit(q.d1)),
                     IwUnitDerivative(q.d1, q.d2).Dot(IwUnit(p.d1))},
                    SquaredGap(p, q, 0)}};
}

// A crossing satisfies the equations of a common normal without being one. A solve that starts on
// one is pushed off it, along the curvature, whenever it comes there.
IwVector3d IwFindCCNormalENFO::Gap(const IwJet& p, const IwJet& q) {
  const IwVector3d gap = p.point - q.point;
  const bool isCrossing = gap.LengthSquared() < m_question.tolerance;
  // The first evaluation settles this for the whole solve. A solve that starts elsewhere may still
  // end on a crossing.
  if (!m_startedOnCrossing) m_startedOnCrossing = isCrossing;
  if (!isCrossing || !*m_startedOnCrossing) return gap;
  for (const IwJet* jet : {&p, &q}) {
    const IwVector3d curvature = CurvatureVector(jet->d1, jet->d2);
    // The unit vector is added on the side to which the gap already leans, so the result has at
    // least length 1 and can't pass for a crossing. The second curve's curvature serves when the
    // first has none; with two straight curves the gap stays as it is.
    if (!curvature.IsZero()) return gap + (gap.Dot(curvature) < 0 ? -1 : 1) * IwUnit(curvature);
  }
  return gap;
}

IwResult<Equations> IwFindCCNormalENFO::EquationsAt(const IwJet& p, const IwJet& q) {
  using enum IwSolveMode;
  const double tolerance = m_question.tolerance;
  const std::optional<IwReference>& reference = m_question.reference;
  // This dereferences the reference, so call it only after the test in each case.
  const auto seen = [&](const IwJet& jet) { return SeenAlong(jet, reference->direction); };
  switch (m_question.mode) {
    case kAtDistance:
      return {.value = AtDistance(p, q, m_question.value.value_or(0))};
    case kPlaneSigned:
    case kPlaneNearest:
    case kPlaneFarthest:
      if (!reference) return {IwStatus::kError};
      return {.value = InOnePlane(p, q, *reference)};
    case kLineNearest:
    case kLineFarthest:
      if (!reference) return {IwStatus::kError};
      // The gap is pushed in space and projected afterwards, so whether it is a crossing is judged
      // by the true distance, not the one seen along the line.
      return {.value = CommonNormal(seen(p), seen(q), IwAcrossAxis(Gap(p, q), reference->direction),
                                    tolerance)};
    case kProjectedStationary:
      if (!reference) return {IwStatus::kError};
      return CommonTangent(seen(p), seen(q), tolerance);
    case kRotationAngle:
      if (!reference) return {IwStatus::kError};
      return TouchWhenTurned(p, q, *reference);
    default:
      return {.value = CommonNormal(p, q, Gap(p, q), tolerance)};
  }
}
