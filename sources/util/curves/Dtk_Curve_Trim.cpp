// The range of a curve: trimmed by parameters or by points, forwards or against its direction.
#include <algorithm>
#include <cmath>
#include <utility>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/PeriodicParameter.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"

namespace {

constexpr double kSmallestTrim = 1e-15;
constexpr double kSameParameter = 1e-8;
constexpr double kSnap = 1e-10;          // a trim this close to an end of the curve ends there
constexpr double kClosed = 1e-8;         // the distance of ends that meet
constexpr double kSameTrimPoint = 1e-7;  // on a closed curve

bool AreSame(double a, double b) { return std::abs(a - b) < kSameParameter; }

bool IsBounded(const Dtk_Range& range) {
  return range.start > -kUnbounded && range.end < kUnbounded;
}

double SnappedToEnds(double t, const Dtk_Range& domain) {
  if (std::abs(t - domain.start) < kSnap) return domain.start;
  if (std::abs(t - domain.end) < kSnap) return domain.end;
  return t;
}

// The way on a closed curve between two parameters of its domain, in the curve's direction.
Dtk_Range WayRound(Dtk_Range way, const Dtk_Range& domain, bool isFullTurn) {
  if (AreSame(way.start, domain.end)) way.start = domain.start;
  if (AreSame(way.end, domain.start)) way.end = domain.end;
  if (isFullTurn && AreSame(way.start, way.end))
    way.end = way.start + domain.Length();
  else if (way.end < way.start)
    way.start -= domain.Length();
  return way;
}

// The curve's own answer, unless the point isn't there: then its foot, where one is found.
Dtk_Result<double> ParameterOfTrimPoint(const Dtk_Curve& curve, const Dtk_pnt& point) {
  constexpr double kOnCurve = 0.01;
  constexpr double kFootTolerance = 1e-4;
  const Dtk_Result<double> own = curve.GetParameterOfPoint(point);
  if (own && (curve.EvaluatePoint(*own).value - point).Norm() <= kOnCurve) return own;
  Dtk_GeometricalTools::Dtk_PointProjCurve2 foot(
      curve, point, kFootTolerance, ProjectionFlag::kWholeCurve | ProjectionFlag::kParameterU,
      Dtk_Extension::kOffset);
  if (foot.Projection() != dtkNoError) return own;
  const Dtk_Range domain = curve.GetDomain().value;
  return {dtkNoError, std::clamp(foot.m_U, domain.start, domain.end)};
}

}  // namespace

double Dtk_Curve::GetParamMin() const { return TrimmedRange().start; }
double Dtk_Curve::GetParamMax() const { return TrimmedRange().end; }

Dtk_pnt Dtk_Curve::StartPoint() const {
  return IsTrimmed() ? m_trim.start : EvaluatePoint(GetParamMin()).value;
}

Dtk_pnt Dtk_Curve::EndPoint() const {
  return IsTrimmed() ? m_trim.end : EvaluatePoint(GetParamMax()).value;
}

void Dtk_Curve::SetTrim(const Trim& trim) {
  m_trim = trim;
  ReleaseForms();
}

void Dtk_Curve::UpdateTrimPoints() {
  Trim trim = m_trim;
  if (trim.mode == TrimMode::kByParameters) {
    trim.start = EvaluatePoint(trim.range.start).value;
    trim.end = EvaluatePoint(trim.range.end).value;
  }
  SetTrim(trim);
}

int Dtk_Curve::TrimByParameters(double start, double end) {
  const Dtk_Range domain = WholeDomain();
  const bool isWhole = std::min(start, end) - domain.start < kSameParameter &&
                       domain.end - std::max(start, end) < kSameParameter;
  if (isWhole && start < end) {
    SetTrim({});
    return dtkNoError;
  }
  Dtk_Range range = isWhole ? Dtk_Range{domain.end, domain.start}
                            : Dtk_Range{SnappedToEnds(start, domain), SnappedToEnds(end, domain)};
  if (!ReturnsToStart()) {
    range.start = std::clamp(range.start, domain.start, domain.end);
    range.end = std::clamp(range.end, domain.start, domain.end);
  }
  if (!(std::abs(range.Length()) >= kSmallestTrim)) return dtkErrorCannotCompute;

  const Dtk_Result<Dtk_pnt> first = EvaluatePoint(range.start);
  const Dtk_Result<Dtk_pnt> last = EvaluatePoint(range.end);
  if (!first || !last) return dtkErrorCannotCompute;
  SetTrim({TrimMode::kByParameters, range, *first, *last});
  return dtkNoError;
}

void Dtk_Curve::SetTrimmingPoints(const Dtk_pnt& start, const Dtk_pnt& end) {
  if (start == GetStartPoint() && end == GetEndPoint()) return;
  SetTrim({TrimMode::kByPoints, {}, start, end});
}

void Dtk_Curve::SwapTrimEnds() {
  if (!IsTrimmed()) return;
  Trim trim = m_trim;
  std::swap(trim.start, trim.end);
  if (trim.mode == TrimMode::kByParameters) {
    const Dtk_Range domain = WholeDomain();
    const double sum = domain.start + domain.end;
    trim.range = {sum - trim.range.end, sum - trim.range.start};
  }
  SetTrim(trim);
}

// Settles a trim by points. As long as they can't be found on the curve, it counts as whole.
Dtk_Range Dtk_Curve::TrimmedRange() const {
  if (m_trim.mode == TrimMode::kByPoints) {
    const Trim given = std::exchange(m_trim, Trim());  // the whole curve answers where they lie
    const Dtk_Result<Dtk_Range> range = RangeBetween(given.start, given.end);
    m_trim = given;
    ReleaseForms();  // those that were made meanwhile
    if (range) {
      m_trim.range = *range;
      m_trim.mode = TrimMode::kByParameters;
    }
  }
  return m_trim.mode == TrimMode::kByParameters ? m_trim.range : WholeDomain();
}

Dtk_Result<Dtk_Range> Dtk_Curve::RangeBetween(const Dtk_pnt& start, const Dtk_pnt& end) const {
  const Dtk_Range domain = GetDomain().value;
  const double distance = (end - start).Norm();
  const bool isClosed = ReturnsToStart();
  // The ends of a curve that almost closes: both are the vertex between them.
  if (!isClosed && distance < kClosed && IsBounded(domain)) return {dtkNoError, domain};

  const Dtk_Result<double> first = ParameterOfTrimPoint(*this, start);
  const Dtk_Result<double> last = ParameterOfTrimPoint(*this, end);
  for (const int status : {first.status, last.status})
    if (status != dtkNoError && status != dtkWarningDegeneratePoint) return {status};
  const Dtk_Range range{*first, *last};
  return {dtkNoError, isClosed ? WayRound(range, domain, distance < kSameTrimPoint) : range};
}

Dtk_Result<Dtk_Range> Dtk_Curve::TrimOrEndless() const {
  if (!IsTrimmed()) return {dtkNoError, {-kUnbounded, kUnbounded}};
  const Dtk_Range range{GetParamMin(), GetParamMax()};
  const bool isSettled = m_trim.mode == TrimMode::kByParameters;
  return {isSettled ? dtkNoError : dtkErrorCannotCompute, range};
}

// Classes without a range of their own answer the trim as long as there is one.
Dtk_Range Dtk_Curve::WholeDomain() const {
  const Trim trim = std::exchange(m_trim, Trim());
  const Dtk_Range domain = GetDomain().value;
  m_trim = trim;
  return domain;
}

bool Dtk_Curve::ReturnsToStart() const {
  if (IsClosed()) return true;
  const Dtk_Range domain = WholeDomain();
  if (!IsBounded(domain) || !(domain.Length() > 0)) return false;
  const Dtk_Result<Dtk_pnt> first = EvaluatePoint(domain.start);
  const Dtk_Result<Dtk_pnt> last = EvaluatePoint(domain.end);
  return first && last && (*last - *first).Norm() < kClosed;
}

double Dtk_Curve::IntoDomain(double t) const {
  const Dtk_Range domain = WholeDomain();
  const bool isInside = domain.start <= t && t <= domain.end;
  return isInside || !ReturnsToStart() ? t : PeriodicModulo(t, domain).value;
}

bool Dtk_Curve::IsClosedWithTolerance(double tolerance) const {
  return (EndPoint() - StartPoint()).Norm() < tolerance;
}
