/*
 * Changes to a placed conic reach two descriptions: the analytic one, made of placement, sizes and
 * interval, and the B-spline record. Reverse, Reparametrize and Transform let the base class
 * change the record and then bring the analytic members into line, while TrimWithinBounds starts
 * from the analytic interval and makes a new record. FollowRecord gives a derived class its chance
 * to catch up where the record was replaced, reversed or reparametrized.
 */
#include "sources/tslib/curves/IwPlacedConic.h"

#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

IwPlacedConic::IwPlacedConic(IwContext* context, const IwAxes& axes, IwExtent1d interval,
                             IwVector2d size, std::uint32_t dimension)
    : IwBSplineCurve(context, dimension), m_interval(interval), m_size(size) {
  m_placement.Set(axes.origin, axes.x, axes.y);
}

// A derived constructor has to call this, because MakeRecord is pure virtual and the base
// constructor cannot reach its override. Constructors return no status, so a failure is reported
// instead.
void IwPlacedConic::BuildFirstRecord(IwCurveForm form) {
  SetForm(form);
  if (const IwStatus status = BuildCurveData(); IwFailed(status)) IwReportStatus(status);
}

IwStatus IwPlacedConic::BuildCurveData() const {
  auto record = MakeRecord(m_interval);
  if (!record) return kError;
  KeepRecord(std::move(record.value));
  FollowRecord();
  return kSuccess;
}

IwResult<IwCurvePtr> IwPlacedConic::WithOwnRecord(std::unique_ptr<IwPlacedConic> copy) const {
  if (HasRecord()) copy->SetCurveData(*GetCurveData());
  return {kSuccess, std::move(copy)};
}

IwStatus IwPlacedConic::SetCurveData(gw_curve record) {
  IwBSplineCurve::SetCurveData(std::move(record));
  return FollowRecord();
}

IwVector3d IwPlacedConic::FromUnit(const IwVector3d& point) const {
  return m_placement.MapUVToGlobal({m_size.x * point.x, m_size.y * point.y});
}

// The inverse of FromUnit within the plane, so neither size may be 0. With sizes 4 and 2, the
// local point (4, 2) becomes (1, 1).
IwVector2d IwPlacedConic::ToUnit(const IwVector3d& point) const {
  const IwVector2d local = m_placement.MapPointToLocalUV(point);
  return {local.x / m_size.x, local.y / m_size.y};
}

IwStatus IwPlacedConic::EvaluateAnalytic(double t, IwSide, std::span<IwVector3d> out) const {
  if (out.empty() || out.size() > 2) return kError;
  const auto [point, derivative] = UnitSample(m_interval.Clamp(t));
  out[0] = FromUnit(point);
  if (out.size() == 2) {
    out[1] = m_placement.MapVectorToGlobal({m_size.x * derivative.x, m_size.y * derivative.y, 0});
  }
  return kSuccess;
}

// The trimmed record keeps its parameters, so what follows the record still holds.
IwResult<IwExtent1d> IwPlacedConic::Trim(IwExtent1d interval) {
  const IwExtent1d whole = GetNaturalInterval();
  if (HasRecord() && IwCovers(interval, whole, IwZeroIn(whole))) return {kSuccess, interval};
  // The ends are evaluated before the record is cut, and then turned into analytic parameters,
  // since `interval` counts in the record's parameter and m_interval does not.
  const auto start = GetParameterOfPoint(*EvaluatePoint(interval.min));
  const auto end = GetParameterOfPoint(*EvaluatePoint(interval.max));
  if (!start || !end) return {kError};
  const auto trimmed = IwBSplineCurve::Trim(interval);
  if (GetNaturalInterval() != whole) m_interval = IntervalBetween(*start, *end);
  return trimmed;
}

IwStatus IwPlacedConic::TrimWithinBounds(IwExtent1d analyticInterval) {
  if (IwAreSameIntervals(m_interval, analyticInterval)) return kSuccess;
  if (!(analyticInterval.min < analyticInterval.max)) return kError;
  // Made before Change, so that a failure leaves the curve as it was.
  auto record = MakeRecord(analyticInterval);
  if (!record) return kError;
  Change([&] {
    m_interval = analyticInterval;
    KeepRecord(std::move(record.value));
    FollowRecord();
  });
  return kSuccess;
}

IwResult<IwExtent1d> IwPlacedConic::Reverse(IwExtent1d interval) {
  const auto reversed = IwBSplineCurve::Reverse(interval);
  if (!reversed) return reversed;
  const auto [origin, x, y] = m_placement.GetAxes();
  // Turning Y round alone would move the arc, so the interval is mirrored with it: by default 0.5
  // to 2 becomes -2 to -0.5.
  m_placement.Set(origin, x, -y);
  m_interval = Mirrored(m_interval);
  return {FollowRecord(), *reversed};
}

IwStatus IwPlacedConic::Reparametrize(IwExtent1d interval) {
  const IwStatus status = IwBSplineCurve::Reparametrize(interval);
  return IwFailed(status) ? status : FollowRecord();
}

IwStatus IwPlacedConic::Transform(const IwAxis2Placement& frame, const IwVector3d& scale) {
  const auto factor = IwUniformScale(scale, iw_site::kConicScale);
  if (!factor || !GetCurveData()) return kError;
  // A negative factor turns the axes round, so that the sizes stay positive.
  const double sign = std::copysign(1.0, *factor);
  // The origin takes the signed factor and the sizes its absolute value. For -2, sizes 3 and 1
  // become 6 and 2, and both axes are negated.
  const auto [origin, x, y] = m_placement.GetAxes();
  IwAxis2Placement scaled;
  if (const IwStatus s = scaled.Set(*factor * origin, sign * x, sign * y); IwFailed(s)) return s;

  if (GetCurveData()->planar) gw_curve_make_3d(OwnRecord());  // it follows the placement anywhere
  const IwStatus status = IwBSplineCurve::Transform(frame, scale);
  m_placement = frame.MapPlacementToGlobal(scaled);
  m_size = {m_size.x * std::abs(*factor), m_size.y * std::abs(*factor)};
  return status;
}
