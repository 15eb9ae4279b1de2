// More knots, fewer knots, a higher degree: the curve stays where it is.
#include <algorithm>
#include <cmath>
#include <span>

#include "numeric/KnotVector.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

constexpr double kSameKnot = 1e-7;
constexpr double kReductionTolerance = 0.001;  // how far a point may move

Dtk_pnt Unweighted(std::span<const double> point) {
  const double weight = point.size() == 4 ? point[3] : 1;
  return {point[0] / weight, point[1] / weight, point[2] / weight};
}

}  // namespace

// The knot may snap to any but the first one.
int Dtk_NurbsCurve::InsertKnot(double knot, size_t times, double snapTolerance) {
  const Dtk_Range domain = GetDomain().value;
  if (!(domain.start < knot && knot < domain.end)) return dtkErrorCannotCompute;
  if (times > GetDegree() + 1) return dtkErrorCannotCompute;

  double nearest = knot;
  double distance = snapTolerance;
  for (size_t i = 1; i < GetNumKnots(); ++i) {
    if (std::abs(GetKnotValue(i) - knot) >= distance) continue;
    nearest = GetKnotValue(i);
    distance = std::abs(nearest - knot);
  }
  BSpline spline = m_spline;
  if (!::InsertKnot(spline, nearest, static_cast<int>(times))) return dtkErrorCannotCompute;
  SetSpline(std::move(spline));
  NoteInnerKnotsFrom(GetDegree());
  return dtkNoError;
}

uint32_t Dtk_NurbsCurve::RemoveKnot(double knot, int times, double tolerance) {
  double reach = kSameKnot;
  for (size_t i = 1; i < GetNumKnots(); ++i)
    reach = std::min(reach, (GetKnotValue(i) - GetKnotValue(i - 1)) / 2);
  const auto found = std::ranges::find_if(
      m_definition.knots, [&](double value) { return std::abs(value - knot) < reach; });
  if (found == m_definition.knots.end()) return 0;

  // A point that gets another weight moves the curve around it, even if it stays where it is.
  const size_t end = std::min(FindSpan(m_spline.knots, *found) + 1, GetNumPoints());
  const size_t count = std::min<size_t>(end, 2 * GetDegree() + 1);
  const Dtk_Box around = BoxOf({m_definition.points.data() + end - count, count});
  const double size = (around.max - around.min).Norm();
  const auto staysNear = [&](std::span<const double> before, std::span<const double> after) {
    if (IsRational() && std::abs(after[3] - before[3]) * size > tolerance * std::abs(before[3]))
      return false;
    return Unweighted(after).IsEqual(Unweighted(before), tolerance);
  };
  if (KnotMultiplicity(m_spline.knots, *found) > m_spline.degree) return 0;
  BSpline spline = m_spline;
  const int removed = ::RemoveKnot(spline, *found, times, staysNear);
  if (removed > 0) SetSpline(std::move(spline));
  return static_cast<uint32_t>(removed);
}

int Dtk_NurbsCurve::ElevateDegree(uint32_t degree) {
  if (degree <= GetDegree() || degree > kHighestDegree) return dtkErrorCannotCompute;
  BSpline spline = m_spline;
  RaiseDegree(spline, static_cast<int>(degree));
  SetSpline(std::move(spline));
  return dtkNoError;
}

Dtk_NurbsCurvePtr Dtk_NurbsCurve::CreateWithKnotReduction(const Dtk_NurbsCurve& source,
                                                          const Dtk_tab<double>& knots,
                                                          const Dtk_tab<uint8_t>& multiplicities) {
  if (knots.Count() != source.GetNumKnots() || multiplicities.Count() != source.GetNumKnots())
    return CreateCopy(source);
  Dtk_NurbsDefinition definition = source.m_definition;
  definition.knots = knots;
  const Dtk_NurbsCurvePtr curve = CreateWithMultiplicities(definition);
  if (!curve) return CreateCopy(source);
  for (size_t i = 1; i + 1 < knots.Count(); ++i)
    curve->RemoveKnot(knots[i], source.GetKnotMultiplicity(i) - multiplicities[i],
                      kReductionTolerance);
  return curve;
}
