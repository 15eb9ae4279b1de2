// Points, derivatives and what a NURBS curve knows of its shape.
#include <algorithm>
#include <array>
#include <vector>

#include "numeric/NearestPoint.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"

namespace {

constexpr double kSameParameter = 1e-8;

// Point and derivatives, three numbers each.
void EvaluateCurve(const BSpline& spline, double t, int order, std::span<double> results) {
  if (spline.dimension == 4)
    EvaluateRational(spline, t, order, results);
  else
    Evaluate(spline, t, order, results);
}

}  // namespace

Dtk_Result<Dtk_Range> Dtk_NurbsCurve::GetDomain() const {
  return {dtkNoError, {m_spline.knots.front(), m_spline.knots.back()}};
}

// A curve in a parameter plane is flat.
Dtk_pnt Dtk_NurbsCurve::PointOf(const double* coordinates) const {
  return {coordinates[0], coordinates[1], GetDimension() == 2 ? 0 : coordinates[2]};
}

// Where the curve has the point that belongs to t: closed curves go round, and a clamped end
// reaches a little farther.
Dtk_Result<double> Dtk_NurbsCurve::FindParameter(double t) const {
  const double first = m_spline.knots.front();
  const double last = m_spline.knots.back();
  if (first < t && t < last) return {dtkNoError, t};
  if (IsClampedAtStart() && t <= first && first - t <= kSameParameter) return {dtkNoError, first};
  if (IsClampedAtEnd() && t >= last && t - last <= kSameParameter) return {dtkNoError, last};
  if (!IsClamped()) return {dtkErrorOutOfRange};
  t = IntoDomain(t);
  if (!(first <= t && t <= last)) return {dtkErrorOutOfRange};
  return {dtkNoError, t};
}

Dtk_Result<Dtk_pnt> Dtk_NurbsCurve::EvaluatePoint(double t) const {
  const Dtk_Result<double> found = FindParameter(t);
  if (!found && !IsClamped()) return {dtkErrorNotYetImplemented};
  std::array<double, 3> point;
  EvaluateCurve(m_spline, found ? *found : t, 0, point);
  return {dtkNoError, PointOf(point.data())};
}

Dtk_Result<Dtk_dir> Dtk_NurbsCurve::EvaluateTangent(double t) const {
  const Dtk_Result<Dtk_PointAndTangent> found = EvaluatePointAndTangent(t);
  return {found.status, found->tangent};
}

Dtk_Result<Dtk_PointAndTangent> Dtk_NurbsCurve::EvaluatePointAndTangent(double t) const {
  const Dtk_Result<double> found = FindParameter(t);
  if (!found) return {found.status};
  std::array<double, 6> results;
  EvaluateCurve(m_spline, *found, 1, results);
  return {dtkNoError, {PointOf(&results[0]), Dtk_dir(PointOf(&results[3]))}};
}

Dtk_Result<Dtk_dir> Dtk_NurbsCurve::EvaluateDerivative(double t, int order,
                                                       Dtk_Extension extension) const {
  if (!IsClamped() || order < 0) return {dtkErrorNotYetImplemented};
  const Dtk_Result<double> found = FindParameter(t);
  if (!found && GoesStraightOn(extension)) {
    const Dtk_Range domain = GetDomain().value;
    const double end = std::clamp(t, domain.start, domain.end);
    const Dtk_PointAndTangent from = EvaluatePointAndTangent(end).value;
    if (order == 0) return {dtkNoError, Dtk_dir(from.point + (t - end) * from.tangent)};
    return {dtkNoError, order == 1 ? from.tangent : Dtk_dir()};
  }
  constexpr size_t kUsualSize = 3 * 4;
  std::array<double, kUsualSize> usual;
  std::vector<double> many;
  std::span<double> results = usual;
  const size_t last = 3 * static_cast<size_t>(order);
  if (last >= kUsualSize) {
    many.resize(last + 3);
    results = many;
  }
  EvaluateCurve(m_spline, found ? *found : t, order, results);
  return {dtkNoError, Dtk_dir(PointOf(&results[last]))};
}

double Dtk_NurbsCurve::EvaluateWeight(double t, Dtk_Extension extension) const {
  if (!IsRational() || !IsClamped()) return 1;
  const Dtk_Result<double> found = FindParameter(t);
  if (!found && GoesStraightOn(extension)) return 1;
  std::array<double, 4> weighted;
  Evaluate(m_spline, found ? *found : t, 0, weighted);
  return weighted[3];
}

Dtk_Result<double> Dtk_NurbsCurve::GetParameterOfPoint(const Dtk_pnt& point) const {
  const std::array<double, 3> target{point.x, point.y, point.z};
  const auto nearest = IsRational() ? NearestPointRational : NearestPoint;
  return {dtkNoError, nearest(m_spline, target).parameter};
}

Dtk_pnt Dtk_NurbsCurve::GetStartPoint() const { return IsTrimmed() ? StartPoint() : GetPoint(0); }

Dtk_pnt Dtk_NurbsCurve::GetEndPoint() const {
  return IsTrimmed() ? EndPoint() : GetPoint(GetNumPoints() - 1);
}

bool Dtk_NurbsCurve::IsClosedWithTolerance(double tolerance) const {
  return GetNumPoints() > 2 && Dtk_Curve::IsClosedWithTolerance(tolerance);
}

// All legs of the control polygon point the same way.
bool Dtk_NurbsCurve::IsStraight() const {
  constexpr double kSameCosine = 1e-8;
  if (GetNumPoints() == 2) return true;
  Dtk_dir first = GetPoint(1) - GetPoint(0);
  first.TryNormalize();
  for (size_t i = 2; i < GetNumPoints(); ++i) {
    Dtk_dir leg = GetPoint(i) - GetPoint(i - 1);
    leg.TryNormalize();
    if (!(std::abs(first.DotProduct(leg) - 1) <= kSameCosine)) return false;
  }
  return true;
}

Dtk_Result<Dtk_Box> Dtk_NurbsCurve::GetBoundingBox(bool) const {
  return IsTrimmed() ? Dtk_Curve::GetBoundingBox(false)
                     : Dtk_Result<Dtk_Box>{dtkNoError, BoxOf(m_definition.points)};
}

// Each span can hold a turn of its own, which fewer samples than knots may all miss.
Dtk_PolylinePtr Dtk_NurbsCurve::Discretize(int samples, double tolerance) const {
  const Dtk_NurbsCurvePtr form = ToNurbs();
  if (!form) return nullptr;
  if (GetDegree() > 1)
    return Dtk_Curve::Discretize(std::max(samples, static_cast<int>(form->GetNumKnots())),
                                 tolerance);
  const Dtk_PolylinePtr polyline = Dtk_Polyline::Create(form->m_definition.points);
  GiveAttributes(*polyline);
  return polyline;
}
