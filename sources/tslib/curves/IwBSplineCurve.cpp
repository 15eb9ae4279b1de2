// The life of a B-spline curve, and what is read straight from its record.
#include "include/tslib/IwBSplineCurve.h"

#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

// Gives the copy a record of its own, even when the source only borrows one. A source that can't
// supply a record is reported, and the copy starts out empty.
gw_curve RecordToCopy(const IwBSplineCurve& source) {
  if (const gw_curve* record = source.GetCurveData()) return *record;
  IwReportStatus(kError);
  return {};
}

IwPole CartesianPole(const gw_curve& record, size_t i) {
  return {record.Point(i), record.Weight(i)};
}

}  // namespace

IwBSplineCurve::IwBSplineCurve(IwContext* context, std::uint32_t dimension)
    : IwCurve(context, dimension) {}

IwBSplineCurve::IwBSplineCurve(IwContext* context, std::uint32_t dimension, gw_curve record)
    : IwCurve(context, dimension), m_record(std::move(record)) {
  NotifyAttributes(IwEvent::kCreated);
}

// Only the address is kept, so the borrowed record must outlive the curve, or at least last until
// OwnRecord or KeepRecord ends the borrowing. No kCreated event is sent.
IwBSplineCurve::IwBSplineCurve(IwContext* context, std::uint32_t dimension, IwBorrowed borrowed)
    : IwCurve(context, dimension), m_borrowed(&borrowed.record) {}

IwBSplineCurve::IwBSplineCurve(IwContext* context, const IwBSplineCurve& source)
    : IwBSplineCurve(context, source, RecordToCopy(source)) {}

IwBSplineCurve::IwBSplineCurve(IwContext* context, const IwBSplineCurve& source, gw_curve record)
    : IwCurve(context, source),
      m_record(std::move(record)),
      m_knotFlag(source.m_knotFlag),
      m_form(source.m_form) {
  NotifyAttributes(IwEvent::kCreated);
}

IwBSplineCurve::~IwBSplineCurve() {
  // A borrowing curve sent no kCreated when it was made, so it sends no kBeforeDelete either.
  if (HasRecord() && !IsBorrowed()) NotifyAttributes(IwEvent::kBeforeDelete);
}

IwResult<IwCurvePtr> IwBSplineCurve::Copy(IwContext* context) const {
  return {kSuccess, IwNew<IwBSplineCurve>(context, *this)};
}

void IwBSplineCurve::CheckData() const {
  if (!HasRecord()) BuildCurveData();
}

IwStatus IwBSplineCurve::BuildCurveData() const { return HasRecord() ? kSuccess : kError; }

// A borrowed record comes first; otherwise a record that isn't there yet is built on this first
// request. The result is null when building fails, so callers have to test it.
const gw_curve* IwBSplineCurve::GetCurveData() const {
  if (m_borrowed) return m_borrowed;
  if (!HasRecord()) CheckData();
  return HasRecord() ? &m_record : nullptr;
}

// Ends any borrowing, as GetCurveData would otherwise go on returning the borrowed record in place
// of this one.
void IwBSplineCurve::KeepRecord(gw_curve record) const {
  m_record = std::move(record);
  m_borrowed = nullptr;
}

// Copies a borrowed record before the first change, so that its owner never sees the edit. Unlike
// GetCurveData it builds nothing: the record must be there already.
gw_curve& IwBSplineCurve::OwnRecord() {
  if (m_borrowed) KeepRecord(*m_borrowed);
  return m_record;
}

// Sizes and knots.

int IwBSplineCurve::GetDegree() const {
  const gw_curve* record = GetCurveData();
  return record ? record->degree : 0;
}

size_t IwBSplineCurve::GetControlPointCount() const {
  const gw_curve* record = GetCurveData();
  return record ? PointCount(*record) : 0;
}

size_t IwBSplineCurve::GetKnotCount() const {
  const gw_curve* record = GetCurveData();
  return record ? record->knots.size() : 0;
}

size_t IwBSplineCurve::GetBreakPointCount() const {
  const gw_curve* record = GetCurveData();
  if (!record) return 0;
  // Starts at one for the first break, then adds one for each span of some length. A cubic with
  // the knots 0,0,0,0,1,2,2,2,2 has 5 poles, so spans 3 and 4 are looked at and the count is 3.
  size_t count = 1;
  for (size_t i = static_cast<size_t>(record->degree); i < PointCount(*record); ++i) {
    if (std::abs(record->knots[i + 1] - record->knots[i]) >= kIwZero) ++count;
  }
  return count;
}

IwExtent1d IwBSplineCurve::GetNaturalInterval() const {
  const gw_curve* record = GetCurveData();
  // The outermost knots are taken as the ends of the curve, which holds for clamped knots. Without
  // a record, or with knots that fall, the error is reported and an empty extent returned.
  if (record && record->knots.front() <= record->knots.back()) {
    return {record->knots.front(), record->knots.back()};
  }
  IwReportStatus(kError);
  return {};
}

gw_distinct_knots IwBSplineCurve::GetKnotsAndMultiplicities() const {
  const gw_curve* record = GetCurveData();
  return record ? gw_knots_distinct(record->knots) : gw_distinct_knots{};
}

// Both indices are included, so 2 to 5 needs room for 4 values. A reversed range copies nothing
// and still succeeds.
IwStatus IwBSplineCurve::CopyKnots(size_t first, size_t last, std::span<double> out) const {
  if (first > last) return kSuccess;
  if (last >= GetKnotCount() || last - first >= out.size()) return kError;
  std::ranges::copy(std::span(GetCurveData()->knots).subspan(first, last - first + 1), out.begin());
  return kSuccess;
}

// Poles.

bool IwBSplineCurve::IsRational() const {
  const gw_curve* record = GetCurveData();
  return record && gw_curve_is_rational(*record);
}

IwControlPoints IwBSplineCurve::GetControlPointsAndWeights() const {
  IwControlPoints poles;
  const gw_curve* record = GetCurveData();
  for (size_t i = 0; record && i < PointCount(*record); ++i) {
    poles.points.push_back(record->Point(i));
    // The weights stay empty for a curve that isn't rational, a form that CreateFromData accepts
    // as well.
    if (gw_curve_is_rational(*record)) poles.weights.push_back(record->Weight(i));
  }
  return poles;
}

IwResult<IwBSplineData> IwBSplineCurve::GetData() const {
  if (!GetCurveData()) return {kError};
  return {kSuccess,
          {GetDimension(), GetDegree(), GetControlPointsAndWeights(), GetKnotsAndMultiplicities(),
           m_form, m_knotFlag}};
}

IwResult<IwPole> IwBSplineCurve::GetControlPoint(IwPoleLayout layout, size_t index) const {
  const gw_curve* record = GetCurveData();
  if (!record || index >= PointCount(*record)) return {kError};
  if (layout == IwPoleLayout::kCartesian) return {kSuccess, {record->Point(index)}};
  if (!gw_curve_is_rational(*record)) return {kDegenerate};
  if (layout == IwPoleLayout::kCartesianAndWeight) return {kSuccess, CartesianPole(*record, index)};
  // The remaining layout returns the pole as the record stores it, with z set to 0 when the record
  // is planar.
  const gw_hpoint stored = record->Pole(index);
  return {kSuccess, {{stored.x, stored.y, record->planar ? 0 : stored.z}, stored.w}};
}

IwStatus IwBSplineCurve::CopyControlPoints(IwPoleLayout layout, size_t first, size_t last,
                                           size_t stride, std::span<double> out) const {
  if (first > last || last >= GetControlPointCount()) return kError;
  const bool withWeight = layout != IwPoleLayout::kCartesian;
  if (withWeight && !IsRational()) return kDegenerate;
  const size_t axes = GetDimension() == 3 ? 3 : 2;
  // The last pole needs only its own numbers, not a whole stride: three poles in space with
  // weights at a stride of 4 need 2 * 4 + 3 + 1 = 12 places.
  if ((last - first) * stride + axes + withWeight > out.size()) return kError;

  for (size_t i = first; i <= last; ++i) {
    // This can't fail, because the index range and the need for weights were checked above.
    const IwPole pole = *GetControlPoint(layout, i);
    const std::span<double> place = out.subspan((i - first) * stride);
    for (size_t axis = 0; axis < axes; ++axis) place[axis] = pole.point[axis];
    if (withWeight) place[axes] = pole.weight;
  }
  return kSuccess;
}

IwResult<IwEndPoles> IwBSplineCurve::GetEndPoints() const {
  const gw_curve* record = GetCurveData();
  if (!record) return {kError};
  return {kSuccess, {CartesianPole(*record, 0), CartesianPole(*record, PointCount(*record) - 1)}};
}

IwResult<std::vector<IwVector3d>> IwBSplineCurve::GetControlPointsInInterval(
    IwExtent1d interval) const {
  const gw_curve* record = GetCurveData();
  if (!record) return {kError};
  const IwExtent1d natural = GetNaturalInterval();
  if (!IwCovers(natural, interval, IwZeroIn(interval))) return {kDegenerate};

  size_t first = 0;
  size_t last = PointCount(*record) - 1;
  if (interval != natural) {
    // Span k is shaped by the poles k - degree to k. Looking right from the start and left from
    // the end keeps out spans that only touch the interval: for a cubic with the knots
    // 0,0,0,0,1,2,2,2,2 and the interval 1 to 2, both searches give span 4, hence the poles 1 to
    // 4.
    const auto from = gw_find_span(record->knots, record->degree, interval.min, IwSide::kFromRight);
    const auto to = gw_find_span(record->knots, record->degree, interval.max, IwSide::kFromLeft);
    if (!from || !to) return {kError};
    // They cross when the interval is a single knot.
    first = std::min(*from, *to) - static_cast<size_t>(record->degree);
    last = std::max(*from, *to);
  }
  auto poles = gw_curve_cartesian_poles(*record, first, last);
  return {poles ? kSuccess : kError, std::move(poles.value)};
}
