#include "sources/tslib/curves/IwLine.h"

#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/geometry/SegmentIntersections.h"

using enum IwStatus;

namespace {

IwExtent3d BoxOf(const IwSegment& s) {
  return IwBoxesOfPoints(std::array{s.start, s.end}, std::nullopt, IwBoxKinds::kAligned).aligned;
}

IwClosedForm Decided(IwSolutionArray solutions = {}) { return {kSuccess, std::move(solutions)}; }

}  // namespace

IwLine::IwLine(IwContext* context, const IwLine3d& unitLine, IwExtent1d interval, double scale,
               std::uint32_t dimension)
    : IwBSplineCurve(context, dimension), m_line(unitLine), m_interval(interval), m_scale(scale) {
  SetForm(IwCurveForm::kPolyline);
}

IwLine::IwLine(IwContext* context, const IwLine3d& line, std::uint32_t dimension, Record record)
    : IwLine(context, line, kUnbounded, line.direction.Length(), dimension) {
  m_line.direction.Unitize();
  if (record == Record::kAtOnce) BuildCurveData();
}

IwResult<std::unique_ptr<IwLine>> IwLine::CreateFromPoints(IwContext* context,
                                                           std::uint32_t dimension,
                                                           const IwSegment& ends) {
  const auto direction = (ends.end - ends.start).Unitized();
  if (!direction) return {direction.status};
  return {kSuccess, IwNew<IwLine>(context, IwLine3d{ends.start, *direction}, IwExtent1d{0, 1},
                                  ends.start.DistanceTo(ends.end), dimension)};
}

IwLine::~IwLine() { NotifyAttributes(IwEvent::kBeforeDelete); }

IwResult<IwCurvePtr> IwLine::Copy(IwContext* context) const {
  return {kSuccess, IwNew<IwLine>(context, m_line, m_interval, m_scale, GetDimension())};
}

IwResult<IwCurvePtr> IwLine::RecognizeAnalyticCurve(IwContext* context, IwExtent1d interval) const {
  return CopyTrimmed(context, interval);
}

// As a B-spline.

IwStatus IwLine::BuildCurveData() const {
  const auto [a, b] = m_interval;
  gw_curve record = gw_curve_alloc(2, 1);
  record.knots = {a, a, b, b};
  record.SetPoint(0, At(a));
  record.SetPoint(1, At(b));
  KeepRecord(std::move(record));
  return kSuccess;
}

gw_distinct_knots IwLine::GetKnotsAndMultiplicities() const {
  return {{m_interval.min, m_interval.max}, {2, 2}};
}

IwResult<IwKnotContinuity> IwLine::GetContinuityAtKnots() const {
  return {kSuccess, {IwContinuityType::kC2, {IwContinuityType::kNone, IwContinuityType::kNone}}};
}

IwResult<IwEndPoles> IwLine::GetEndPoints() const {
  return {kSuccess, {{At(m_interval.min)}, {At(m_interval.max)}}};
}

// Queries.

IwStatus IwLine::Evaluate(double t, IwSide, std::span<IwVector3d> out) const {
  std::ranges::fill(out, IwVector3d{});
  if (!out.empty()) out[0] = At(t);
  if (out.size() > 1) out[1] = GetLine().direction;
  return kSuccess;
}

IwResult<IwVector3d> IwLine::EvaluatePoint(double t) const { return {kSuccess, At(t)}; }

IwResult<std::optional<IwLine3d>> IwLine::IsLinear(std::uint32_t, double) const {
  return {kSuccess, IwLine3d{At(m_interval.min), m_interval.GetLength() * GetLine().direction}};
}

double IwLine::ApproximateLength(IwExtent1d interval, std::uint32_t) const {
  return At(interval.min).DistanceTo(At(interval.max));
}

IwResult<IwCurveBoxes> IwLine::CalculateBoundingBox(IwExtent1d interval, IwBoxKinds kinds) const {
  return {kSuccess,
          IwBoxesOfPoints(std::array{At(interval.min), At(interval.max)}, std::nullopt, kinds)};
}

IwResult<IwPolyline> IwLine::Tessellate(IwExtent1d interval,
                                        const IwTessellationLimits& limits) const {
  return IwSampleEvenly(*this, interval, std::max(limits.steps, 1u));
}

// Changes.

template <class Edit>
void IwLine::Redefine(const Edit& edit) {
  Change([&] {
    edit();
    KeepRecord({});
  });
}

IwResult<IwExtent1d> IwLine::Trim(IwExtent1d interval) {
  if (IwFailed(IwExtent1d().Set(interval.min, interval.max))) return {kError};
  Redefine([&] { m_interval = interval; });
  return {kSuccess, interval};
}

IwStatus IwLine::TrimWithinBounds(IwExtent1d interval) {
  return IwAreSameIntervals(m_interval, interval) ? kSuccess : Trim(interval).status;
}

IwResult<IwExtent1d> IwLine::Reverse(IwExtent1d interval) {
  const double sum = m_interval.min + m_interval.max;
  Redefine([&] { m_line = {At(sum), -m_line.direction}; });
  return {kSuccess, {sum - interval.max, sum - interval.min}};
}

IwStatus IwLine::Reparametrize(IwExtent1d interval) {
  if (!(interval.min < interval.max)) return kError;
  const double ratio = m_interval.GetLength() / interval.GetLength();
  Redefine([&] {
    m_line.point = At(m_interval.min - interval.min * ratio);
    m_scale *= ratio;
    m_interval = interval;
  });
  return kSuccess;
}

IwStatus IwLine::Transform(const IwAxis2Placement& frame, const IwVector3d& scale) {
  const auto factor = IwUniformScale(scale, iw_site::kLineScale);
  if (!factor) return kError;
  Redefine([&] {
    m_line = {frame.MapPointToGlobal(*factor * m_line.point),
              frame.MapVectorToGlobal(m_line.direction)};
    m_scale *= *factor;
  });
  return kSuccess;
}

IwStatus IwLine::MakeTwoDimensional() {
  Redefine([&] {
    if (GetDimension() != 2) m_line.point.z = m_line.direction.z = 0;
    SetDimension(2);
  });
  return kSuccess;
}

IwStatus IwLine::MakeThreeDimensional() {
  Redefine([&] { SetDimension(3); });
  return kSuccess;
}

IwStatus IwLine::SetEndControlPoint(const IwVector3d& point, IwEnd end,
                                    std::optional<double> weight) {
  if (weight || !(m_interval.min < m_interval.max)) return kError;
  IwSegment ends = SegmentOver(m_interval);
  (end == IwEnd::kStart ? ends.start : ends.end) = point;
  Redefine([&] {
    m_line = ends.Line();
    m_scale = m_line.direction.Length() / m_interval.GetLength();
    m_line.direction.Unitize();
    m_line.point = At(-m_interval.min);
  });
  return kSuccess;
}

// Closed forms.

IwResult<double> IwLine::GetParameterOfPoint(const IwVector3d& point) const {
  return IwLineParameterOfPoint(GetLine(), point);
}

IwSolutions IwLine::AnalyticPointSolve(IwExtent1d interval, const IwVector3d& point,
                                       const IwQuestion& question) const {
  if (!IwHasClosedForm(question.mode)) return {kError};
  const auto foot = IwPointSegmentDistance(SegmentOver(interval), point);
  IwSolutions solutions{foot.status};
  if (foot && IwAnswersQuestion(foot->distance, question)) {
    solutions.value.Add(IwSolutionOn(*this, {interval.Evaluate(foot->t), foot->distance}));
  }
  return solutions;
}

IwSolutions IwLine::PointSolve(IwExtent1d interval, const IwVector3d& point,
                               const IwQuestion& question) {
  IwSolutions solutions{TrimWithinBounds(interval)};
  if (!solutions) return solutions;
  const auto distanceAt = [&](double t) { return At(t).DistanceTo(point); };
  const auto add = [&](double t) { solutions.value.Add(IwSolutionOn(*this, {t, distanceAt(t)})); };

  if (question.mode == IwSolveMode::kMaximum) {
    const double lead = distanceAt(interval.max) - distanceAt(interval.min);
    const bool endCounts = lead > -question.tolerance;
    if (!endCounts || lead < question.tolerance) add(interval.min);
    if (endCounts) add(interval.max);
    return solutions;
  }
  const auto foot = GetParameterOfPoint(point);
  if (!foot) return {foot.status};
  const double t = interval.Clamp(*foot);
  if (question.mode == IwSolveMode::kStationary && t != *foot) return solutions;
  if (question.mode != IwSolveMode::kWithinTolerance || distanceAt(t) <= question.tolerance) add(t);
  return solutions;
}

IwClosedForm IwLine::IntersectWithLine(IwExtent1d interval, const IwCurve& line,
                                       IwExtent1d lineInterval, double tolerance) const {
  if (&line == this) return Decided();
  const IwSegment a = SegmentOver(interval);
  const IwSegment b{*line.EvaluatePoint(lineInterval.min), *line.EvaluatePoint(lineInterval.max)};
  if (BoxOf(a).Widened(tolerance).IsDisjoint(BoxOf(b))) return Decided();
  if (a.Line().direction.IsZero() || b.Line().direction.IsZero()) return Decided();
  const auto contacts = IwSegmentIntersections(a, b, tolerance);
  if (!contacts) return {contacts.status};
  if (contacts->empty()) return Decided();

  const auto solutionAt = [&](const IwContact& contact) {
    const double s = *IwLineParameterOfPoint(a.Line(), contact.point);
    const double t = *IwLineParameterOfPoint(b.Line(), contact.point);
    return IwSolutionOfPair({interval.Evaluate(s), lineInterval.Evaluate(t)},
                            a.At(s).DistanceTo(b.At(t)));
  };
  IwSolution solution = solutionAt((*contacts)[0]);
  if (contacts->size() > 1) {
    solution.type = IwSolutionType::kRangeOfValues;
    solution.end = solutionAt((*contacts)[1]).start;
    if (solution.end.parameters[0] < solution.start.parameters[0])
      std::swap(solution.start, solution.end);
  }
  IwSolutionArray solutions;
  solutions.Add(solution);
  return Decided(std::move(solutions));
}

IwClosedForm IwLine::IntersectWithEllipse(IwExtent1d interval, const IwCurve& ellipse,
                                          IwExtent1d ellipseInterval, double tolerance) const {
  auto result = ellipse.IntersectWithLine(ellipseInterval, *this, interval, tolerance);
  if (!result || !result.value) return result;
  for (IwSolution& solution : *result.value) {
    std::swap(solution.start.parameters[0], solution.start.parameters[1]);
    std::swap(solution.end.parameters[0], solution.end.parameters[1]);
    std::swap(solution.references[0], solution.references[1]);
  }
  return result;
}

void IwLine::Dump() const {
  const auto dump = [](const char* label, const auto& value) {
    IwDumpLine(label);
    value.Dump();
  };
  dump("\n\nIwLine Dump - Point = ", m_line.point);
  dump("\n          Line Vector = ", m_line.direction);
  IwDumpFormatted("\n           Line Scale = %16.16f", m_scale);
  dump("\n       Line Start Point = ", At(m_interval.min));
  dump("\n         Line End Point = ", At(m_interval.max));
  dump("\n         AnalDomain = ", m_interval);
  IwDumpLine("\n\n");
  IwBSplineCurve::Dump();
}
