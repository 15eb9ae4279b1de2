#include "sources/util/curves/Dtk_Polyline.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

constexpr double kSameParameter = 1e-10;

}  // namespace

Dtk_PolylinePtr Dtk_Polyline::Create(Dtk_tab<Dtk_pnt> points) {
  return points.IsEmpty() ? nullptr : Dtk_PolylinePtr(new Dtk_Polyline(std::move(points)));
}

Dtk_PolylinePtr Dtk_Polyline::Create(const Dtk_pnt& start, const Dtk_pnt& end) {
  return Create(Dtk_tab<Dtk_pnt>{start, end});
}

const Dtk_pnt& Dtk_Polyline::GetPoint(size_t i) const {
  if (i >= m_points.Count()) throw Dtk_Exception("dtk_polyline", 113, "Out Of Range");
  return m_points.data()[i];
}

void Dtk_Polyline::SetPoint(size_t i, const Dtk_pnt& point) {
  if (i >= m_points.Count()) throw Dtk_Exception("dtk_polyline", 125, "Out Of Range");
  m_points.data()[i] = point;
  UpdateTrimPoints();
}

void Dtk_Polyline::AddPoint(const Dtk_pnt& point) {
  m_points.PushBack(point);
  ReleaseForms();
}

size_t Dtk_Polyline::GetSize() const {
  return Dtk_Curve::GetSize() + sizeof(Dtk_Polyline) - sizeof(Dtk_Curve) +
         m_points.Count() * sizeof(Dtk_pnt);
}

int Dtk_Polyline::Transform(const Dtk_transfo& transform) {
  Dtk_Curve::Transform(transform);
  for (Dtk_pnt& point : m_points) point = transform.TransformPoint(point);
  return dtkNoError;
}

int Dtk_Polyline::Serialize(Dtk_SerialFile& file) {
  Dtk_Curve::Serialize(file);
  size_t count = m_points.Count();
  file.TransferCount(count, sizeof(Dtk_pnt));
  m_points.Resize(count);
  file.TransferBytes(m_points.data(), count * sizeof(Dtk_pnt));
  return file.Status();
}

Dtk_Result<Dtk_Range> Dtk_Polyline::GetDomain() const {
  return {dtkNoError, {0, static_cast<double>(m_points.Count()) - 1}};
}

Dtk_Result<Dtk_pnt> Dtk_Polyline::EvaluatePoint(double t) const {
  const double last = GetDomain()->end;
  t = IntoDomain(t);
  if (!(t > -kSameParameter && t < last + kSameParameter)) return {dtkErrorOutOfRange};
  t = std::clamp(t, 0.0, last);
  const size_t i = static_cast<size_t>(t);
  const double fraction = t - static_cast<double>(i);
  const Dtk_pnt& corner = GetPoint(i);
  return {dtkNoError, fraction > 0 ? corner + fraction * (GetPoint(i + 1) - corner) : corner};
}

// At a corner the segment before it counts.
Dtk_Result<Dtk_dir> Dtk_Polyline::EvaluateDerivative(double t, int order, Dtk_Extension) const {
  if (order < 0 || order > 1) return {dtkErrorNotYetImplemented};
  const Dtk_Result<Dtk_pnt> point = EvaluatePoint(t);
  if (!point || order == 0) return {point.status, Dtk_dir(*point)};
  const size_t end = static_cast<size_t>(std::max(1.0, std::ceil(IntoDomain(t) - kSameParameter)));
  Dtk_dir direction = GetPoint(end) - GetPoint(end - 1);
  direction.TryNormalize();
  return {dtkNoError, direction};
}

Dtk_Result<double> Dtk_Polyline::GetParameterOfPoint(const Dtk_pnt& point) const {
  if (m_points.Count() < 2) return {dtkErrorNullPointer};
  Dtk_Result<double> nearest;
  double smallest = std::numeric_limits<double>::infinity();
  for (size_t i = 1; i < m_points.Count(); ++i) {
    const Dtk_pnt& corner = GetPoint(i - 1);
    const Dtk_dir segment = GetPoint(i) - corner;
    const double square = segment.SquareNorm();
    const double along = square > 0 ? (point - corner).DotProduct(segment) / square : 0;
    const double fraction = std::clamp(along, 0.0, 1.0);
    const double distance = (point - (corner + fraction * segment)).SquareNorm();
    if (distance < smallest) {
      smallest = distance;
      nearest.value = static_cast<double>(i - 1) + fraction;
    }
  }
  return nearest;
}

Dtk_pnt Dtk_Polyline::GetStartPoint() const { return IsTrimmed() ? StartPoint() : GetPoint(0); }

Dtk_pnt Dtk_Polyline::GetEndPoint() const {
  return IsTrimmed() ? EndPoint() : GetPoint(m_points.Count() - 1);
}

bool Dtk_Polyline::IsStraight() const {
  constexpr double kOnLine = 1e-5;
  const size_t count = m_points.Count();
  if (count <= 2) return count == 2;
  Dtk_dir line = GetPoint(count / 2) - GetPoint(0);
  if (!line.TryNormalize()) return false;
  for (size_t i = 1; i < count; ++i) {
    const bool isOnLine = (GetPoint(i) - GetPoint(0)).CrossProduct(line).Norm() <= kOnLine;
    const bool runsBack = (GetPoint(i) - GetPoint(i - 1)).DotProduct(line) < 0;
    if (!isOnLine || runsBack) return false;
  }
  return true;
}

// Of all points, whatever the trim.
Dtk_Result<Dtk_Box> Dtk_Polyline::GetBoundingBox(bool) const {
  return {dtkNoError, BoxOf(m_points)};
}

// The ends of the trim and the corners between them, rising.
Dtk_tab<double> Dtk_Polyline::TrimmedParameters() const {
  const auto [low, high] = std::minmax({GetParamMin(), GetParamMax()});
  Dtk_tab<double> parameters{low};
  for (double t = std::floor(low + kSameParameter) + 1; t < high - kSameParameter; ++t)
    parameters.PushBack(t);
  if (high > low) parameters.PushBack(high);
  return parameters;
}

Dtk_tab<Dtk_pnt> Dtk_Polyline::TrimmedPoints() const {
  Dtk_tab<Dtk_pnt> points;
  for (const double t : TrimmedParameters()) points.PushBack(EvaluatePoint(t).value);
  if (GetParamMin() > GetParamMax()) points.Reverse();
  return points;
}

Dtk_NurbsCurvePtr Dtk_Polyline::ToNurbs() const {
  if (!KeptNurbs()) {
    Dtk_tab<double> knots = TrimmedParameters();
    if (GetParamMin() > GetParamMax()) {
      const double sum = GetParamMin() + GetParamMax();
      knots.Reverse();
      for (double& knot : knots) knot = sum - knot;
    }
    Dtk_tab<uint8_t> multiplicities(knots.Count(), 1);
    *multiplicities.begin() = *(multiplicities.end() - 1) = 2;
    const Dtk_NurbsCurvePtr form =
        Dtk_NurbsCurve::CreateWithMultiplicities({1, knots, multiplicities, TrimmedPoints(), {}});
    if (form) form->SetKind(kTypeId);
    KeepNurbs(form);
  }
  return CopyKeptNurbs();
}

Dtk_PolylinePtr Dtk_Polyline::Discretize(int, double) const {
  const Dtk_PolylinePtr polyline = Create(TrimmedPoints());
  if (polyline) GiveAttributes(*polyline);
  return polyline;
}

void Dtk_Polyline::Reverse() {
  m_points.Reverse();
  ReleaseForms();
  SwapTrimEnds();
}
