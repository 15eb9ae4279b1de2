#include "sources/util/curves/Dtk_Line.h"

#include <algorithm>
#include <array>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"

Dtk_LinePtr Dtk_Line::Create(const Dtk_pnt& start, const Dtk_pnt& end) {
  const Dtk_LinePtr line = CreateFromPointDirection({start, end - start});
  line->SetTrim({TrimMode::kByParameters, {0, 1}, start, end});
  return line;
}

Dtk_LinePtr Dtk_Line::CreateFromPointDirection(const Dtk_Axis& line) { return new Dtk_Line(line); }

size_t Dtk_Line::GetSize() const {
  return Dtk_Curve::GetSize() + sizeof(Dtk_Line) - sizeof(Dtk_Curve);
}

int Dtk_Line::Transform(const Dtk_transfo& transform) {
  Dtk_Curve::Transform(transform);
  m_line = {transform.TransformPoint(m_line.point), transform.TransformDir(m_line.direction)};
  return dtkNoError;
}

int Dtk_Line::Serialize(Dtk_SerialFile& file) {
  Dtk_Curve::Serialize(file);
  file.Transfer(m_line.point);
  file.Transfer(m_line.direction);
  return file.Status();
}

Dtk_Result<Dtk_Range> Dtk_Line::GetDomain() const { return TrimOrEndless(); }

Dtk_Result<Dtk_pnt> Dtk_Line::EvaluatePoint(double t) const {
  return {dtkNoError, m_line.point + t * m_line.direction};
}

Dtk_Result<Dtk_dir> Dtk_Line::EvaluateTangent(double) const {
  Dtk_dir tangent = m_line.direction;
  tangent.TryNormalize();
  return {dtkNoError, tangent};
}

Dtk_Result<Dtk_dir> Dtk_Line::EvaluateDerivative(double t, int order, Dtk_Extension) const {
  if (order == 0) return {dtkNoError, Dtk_dir(EvaluatePoint(t).value)};
  return {dtkNoError, order == 1 ? m_line.direction : Dtk_dir()};
}

Dtk_Result<double> Dtk_Line::GetParameterOfPoint(const Dtk_pnt& point) const {
  constexpr double kOnLine = 0.001;
  const double square = m_line.direction.SquareNorm();
  if (!(square > 0)) return {dtkErrorCannotCompute};
  const double t = (point - m_line.point).DotProduct(m_line.direction) / square;
  const bool isOnLine = (point - EvaluatePoint(t).value).Norm() < kOnLine;
  return {isOnLine ? dtkNoError : dtkWarningDegeneratePoint, t};
}

Dtk_pnt Dtk_Line::GetStartPoint() const {
  return IsTrimmed() ? StartPoint() : Dtk_pnt{-kUnbounded, -kUnbounded, -kUnbounded};
}

Dtk_pnt Dtk_Line::GetEndPoint() const {
  return IsTrimmed() ? EndPoint() : Dtk_pnt{kUnbounded, kUnbounded, kUnbounded};
}

Dtk_Result<Dtk_Box> Dtk_Line::GetBoundingBox(bool) const {
  if (!IsTrimmed()) return {dtkErrorNotProcessed};
  return {dtkNoError, BoxOf(std::array{StartPoint(), EndPoint()})};
}

Dtk_NurbsCurvePtr Dtk_Line::ToNurbs() const {
  constexpr double kShortest = 1e-8;  // in parameters
  if (!IsTrimmed()) return nullptr;
  if (!KeptNurbs()) {
    const auto [low, high] = std::minmax({GetParamMin(), GetParamMax()});
    if (!(high - low >= kShortest)) return nullptr;
    const Dtk_NurbsCurvePtr form = Dtk_NurbsCurve::CreateWithMultiplicities(
        {1, {low, high}, {2, 2}, {StartPoint(), EndPoint()}, {}});
    if (form) form->SetKind(kTypeId);
    KeepNurbs(form);
  }
  return CopyKeptNurbs();
}

Dtk_PolylinePtr Dtk_Line::Discretize(int samples, double tolerance) const {
  if (samples >= 3 && IsTrimmed()) return Dtk_Curve::Discretize(samples, tolerance);
  const Dtk_Range range = IsTrimmed() ? Dtk_Range{GetParamMin(), GetParamMax()} : Dtk_Range{0, 1};
  const Dtk_PolylinePtr polyline =
      Dtk_Polyline::Create(EvaluatePoint(range.start).value, EvaluatePoint(range.end).value);
  GiveAttributes(*polyline);
  return polyline;
}

void Dtk_Line::Reverse() {
  m_line.direction.Reverse();
  SwapTrimEnds();
}

void Dtk_Line::NormalizeParametrization() {
  const Dtk_Range range{GetParamMin(), GetParamMax()};
  const double speed = m_line.direction.Norm();
  if (!m_line.direction.TryNormalize() || !IsTrimmed()) return;
  Trim trim = GetTrim();
  trim.range = {range.start * speed, range.end * speed};
  SetTrim(trim);
}
