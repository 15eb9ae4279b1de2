// What a curve answers when its class has nothing to say.
#include "include/tslib/iwcurve.h"

#include "sources/tslib/base/IwCache.h"

using enum IwStatus;

// Reports the error and also returns it, so a default below can refuse in a single return.
IwStatus IwUnsupportedOperation() { return IwReportStatus(kError); }

// The next curve at this address must not find this one's cache.
IwCurve::~IwCurve() { IwCacheFlush(IwCacheType::kCurve, *this); }

void IwCurve::NotifyAttributes(IwEvent event, IwObject* a, IwObject* b) {
  // The cache is cleared before the change, while its entries still match the curve, and before
  // the base class hears of the event. Other events leave it alone.
  if (event == IwEvent::kBeforeChange || event == IwEvent::kBeforeDelete) {
    IwCacheFlush(IwCacheType::kCurve, *this);
  }
  IwAObject::NotifyAttributes(event, a, b);
}

IwResult<IwCurveSample> IwCurve::EvaluateSample(double t, IwSide side) const {
  // The size of this buffer tells Evaluate how much is wanted: the position and the first
  // derivative. On failure the status goes out with whatever the buffer then holds.
  std::array<IwVector3d, 2> values;
  const IwStatus status = Evaluate(t, side, values);
  return {status, {values[0], values[1]}};
}

IwStatus IwCurve::EvaluateAnalytic(double t, IwSide side, std::span<IwVector3d> out) const {
  // A class without a separate analytic evaluation answers with its ordinary one.
  return Evaluate(t, side, out);
}

IwResult<IwCurvePtr> IwCurve::CopyTrimmed(IwContext* context, IwExtent1d interval) const {
  auto copy = Copy(context);
  // The copy is what gets trimmed, so this curve keeps its interval. If trimming fails, the copy
  // is dropped and only the status returns.
  if (!copy) return copy;
  if (const auto trimmed = copy.value->Trim(interval); !trimmed) return {trimmed.status};
  return copy;
}

IwSolutions IwCurve::PointSolve(IwExtent1d interval, const IwVector3d& point,
                                const IwQuestion& question) {
  // Falls back on the general search, which a class with something quicker can replace.
  return GlobalPointSolve(interval, point, question);
}

// No closed form.

IwSolutions IwCurve::AnalyticPointSolve(IwExtent1d, const IwVector3d&, const IwQuestion&) const {
  // Returned without a report, unlike the refusals that go through IwUnsupportedOperation.
  return {kError};
}

IwClosedForm IwCurve::IntersectWithLine(IwExtent1d, const IwCurve&, IwExtent1d, double) const {
  return {};
}

IwClosedForm IwCurve::IntersectWithEllipse(IwExtent1d, const IwCurve&, IwExtent1d, double) const {
  return {};
}

IwResult<std::optional<IwLine3d>> IwCurve::IsLinear(std::uint32_t, double) const { return {}; }

// Not offered.

IwExtent1d IwCurve::GetNaturalInterval() const {
  // The return type has no room for a status, so the failure shows only in the report; the caller
  // receives an interval of zero length.
  IwReportStatus(kError, iw_site::kNoInterval);
  return {0, 0};
}

bool IwCurve::IsRational() const {
  // As with the interval, the report is the only sign that false is no real answer.
  IwUnsupportedOperation();
  return false;
}

IwStatus IwCurve::Evaluate(double, IwSide, std::span<IwVector3d>) const {
  // EvaluateSample and EvaluateAnalytic both end here unless they are overridden, so a class that
  // supplies Evaluate gets all three.
  return IwUnsupportedOperation();
}

IwResult<IwPlaneTest> IwCurve::IsInPlane(const IwPlane3d&, double) const {
  return {IwUnsupportedOperation()};
}

IwResult<IwCurvePtr> IwCurve::CopyMirrored(IwContext*, const IwAxis2Placement&) const {
  return {IwUnsupportedOperation()};
}

IwResult<IwCurvePtr> IwCurve::ProjectOntoPlane(IwContext*, IwProjection, const IwPlane3d&,
                                               const IwVector3d&) const {
  return {IwUnsupportedOperation()};
}

IwResult<double> IwCurve::GetParameterOfPoint(const IwVector3d&) const {
  return {IwUnsupportedOperation()};
}

IwStatus IwCurve::Transform(const IwAxis2Placement&, const IwVector3d&) {
  return IwUnsupportedOperation();
}

// Does not fall back on Evaluate, so a class must supply this one separately.
IwResult<IwVector3d> IwCurve::EvaluatePoint(double) const { return {IwUnsupportedOperation()}; }
// CopyTrimmed is built on this and on Trim, and works only in a class that supplies both.
IwResult<IwCurvePtr> IwCurve::Copy(IwContext*) const { return {IwUnsupportedOperation()}; }
IwResult<IwExtent1d> IwCurve::Trim(IwExtent1d) { return {IwUnsupportedOperation()}; }
IwResult<IwExtent1d> IwCurve::Reverse(IwExtent1d) { return {IwUnsupportedOperation()}; }
IwStatus IwCurve::BuildCurveData() const { return IwUnsupportedOperation(); }
IwStatus IwCurve::TrimWithinBounds(IwExtent1d) { return IwUnsupportedOperation(); }
IwStatus IwCurve::Reparametrize(IwExtent1d) { return IwUnsupportedOperation(); }
IwStatus IwCurve::MakeTwoDimensional() { return IwUnsupportedOperation(); }
IwStatus IwCurve::MakeThreeDimensional() { return IwUnsupportedOperation(); }
// Also fails without a report.
IwStatus IwCurve::WriteToFile(const std::string&, IwFileHeader) const { return kError; }
