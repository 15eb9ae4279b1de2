// Changes of a whole B-spline curve, and changed copies.
#include "sources/tslib/base/IwCache.h"
#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

// A cut that is nearer than this to a knot, relative to its size, goes through the knot.
constexpr double kTrimSnap = 1e-10;

// The tolerance grows with the size of the parameter but has a floor, so it still works near zero:
// at t = 0 it is 1e-10, at t = 999 it is 1e-7.
double SnapToleranceAt(double t) { return (std::abs(t) + 1) * kTrimSnap; }

// What CutOut hands back. An absent piece is not a failure by itself: the status tells success
// from failure, and a success without a piece means that the record can stay as it is.
struct Cut {
  IwExtent1d interval;
  std::optional<gw_curve> piece{};  // none when it is the whole curve
};

// Finds the part of the record between the two parameters without touching the record. Where
// nothing is cut off, the interval returned is the request itself, which may reach past the knots;
// where a piece is made, it is the interval after clamping and snapping.
IwResult<Cut> CutOut(const gw_curve* record, IwExtent1d request) {
  if (!record) return {kError};
  const IwExtent1d whole{record->knots.front(), record->knots.back()};
  // This comes before the range tests below, so a request that is wider than the curve on both
  // sides succeeds. With knots from 0 to 1, a request of -0.1 to 1.1 gives the whole curve, while
  // -0.1 to 0.5 fails below.
  if (IwCovers(request, whole, IwZeroIn(whole))) return {kSuccess, {request}};

  const double atStart = SnapToleranceAt(request.min);
  const double atEnd = SnapToleranceAt(request.max);
  const auto isEnd = [](double t, double end, double near) { return std::abs(t - end) < near; };
  // An end may lie outside the knots by no more than its tolerance, which absorbs round-off. With
  // knots from 0 to 1, a start of -5e-11 is accepted and then clamped to 0.
  if (!whole.Contains(request.min) && !isEnd(request.min, whole.min, atStart)) return {kError};
  if (!whole.Contains(request.max) && !isEnd(request.max, whole.max, atEnd)) return {kError};

  // Clamping goes first, so that the snapping starts from parameters the record has. Snapping
  // keeps the cut from leaving a sliver of a span beside a knot.
  IwExtent1d cut{IwSnapToKnot(record->knots, whole.Clamp(request.min), atStart),
                 IwSnapToKnot(record->knots, whole.Clamp(request.max), atEnd)};
  // Both ends may have snapped to the same knot, which leaves no length. The request is then taken
  // unsnapped, and is degenerate if it has no length of its own. The absolute value lets longer
  // reversed requests through to the order test below.
  if (std::abs(cut.GetLength()) < atStart + atEnd) {
    cut = request;
    if (cut.GetLength() < kIwZero) return {kDegenerate};
  }
  // After snapping, both ends may coincide with the ends of the curve although the first test
  // didn't see it. There is nothing to extract then.
  if (isEnd(cut.min, whole.min, atStart) && isEnd(cut.max, whole.max, atEnd)) {
    return {kSuccess, {request}};
  }
  // Reversed requests end here: kDegenerate is reported, but the caller receives kError.
  if (cut.min > cut.max) {
    IwReportStatus(kDegenerate);
    return {kError};
  }
  auto piece = gw_curve_extract(*record, cut.min, cut.max);
  if (!piece) return {kError};
  return {kSuccess, {cut, std::move(piece.value)}};
}

// Checks the arrays and turns them into a record with homogeneous poles. Everything is tested
// before it is read, and bad input gives kDegenerate, so callers can change their curve after this
// has succeeded.
IwResult<gw_curve> RecordOf(const IwBSplineArrays& arrays) {
  if (arrays.knots.empty() || arrays.degree < 1 || arrays.degree > kGwMostDegree)
    return {kDegenerate};
  if (arrays.dimension != 2 && arrays.dimension != 3) return {kDegenerate};
  std::vector<double> knots(arrays.knots.begin(), arrays.knots.end());
  // Some layouts leave out the first and the last knot, and these are put back by repeating the
  // outer ones. For degree 3, the knots 0 0 0 1 1 1 become 0 0 0 0 1 1 1 1, which makes 8 - 4 = 4
  // poles.
  if (arrays.lacksOuterKnots) {
    knots.insert(knots.begin(), arrays.knots.front());
    knots.push_back(arrays.knots.back());
  }
  const size_t order = static_cast<size_t>(arrays.degree) + 1;
  // A curve needs at least as many poles as its order. The test also keeps the unsigned
  // subtraction below from wrapping round.
  if (knots.size() < 2 * order) return {kDegenerate};
  const size_t count = knots.size() - order;
  const bool weighted = arrays.layout != IwPoleLayout::kCartesian;
  // The doubles that belong to one pole: two or three coordinates, and one more if there is a
  // weight.
  const size_t width = arrays.dimension + weighted;
  // The last pole needs its width but not a full stride. Four poles of width 3 and stride 5 need
  // 18 doubles: (18 - 3) / 5 = 3 = count - 1, while 17 give 2 and fail. Dividing avoids a product
  // that could overflow, and the first two tests rule out a wrapped difference and a zero stride.
  if (arrays.coordinates.size() < width || arrays.stride < width ||
      (arrays.coordinates.size() - width) / arrays.stride < count - 1) {
    return {kDegenerate};
  }

  gw_curve record = gw_curve_alloc(count, arrays.degree);
  record.knots = std::move(knots);
  for (size_t i = 0; i < count; ++i) {
    const auto c = arrays.coordinates.subspan(i * arrays.stride, width);
    const double weight = weighted ? c.back() : GW_NO_WEIGHT;
    // Poles are stored multiplied by their weight. In the kCartesianAndWeight layout they aren't
    // yet, so (2, 4, 6) with weight 0.5 is stored as (1, 2, 3, 0.5). In the other layouts the
    // coordinates go in unchanged.
    const double f = arrays.layout == IwPoleLayout::kCartesianAndWeight ? weight : 1;
    record.SetPole(i, {f * c[0], f * c[1], arrays.dimension == 3 ? f * c[2] : 0, weight});
  }
  if (arrays.dimension == 2) gw_curve_make_planar(record);
  if (gw_curve_check(record)) return {kDegenerate};
  return {kSuccess, std::move(record)};
}

}  // namespace

// Cutting.

IwResult<IwExtent1d> IwBSplineCurve::Trim(IwExtent1d interval) {
  CheckData();
  NotifyAttributes(IwEvent::kBeforeChange);
  auto cut = CutOut(GetCurveData(), interval);
  // A failed cut has no piece either, so this one test keeps the old record both on failure and
  // when the whole curve was asked for. The kAfterChange notice goes out after the new record is
  // in place.
  if (cut->piece) {
    KeepRecord(std::move(*cut.value.piece));
    NotifyAttributes(IwEvent::kAfterChange);
  }
  return {cut.status, cut->interval};
}

// Stricter than Trim, which accepts an interval that is wider than the whole curve: here the
// interval has to lie within the natural one, up to a tolerance.
IwStatus IwBSplineCurve::TrimWithinBounds(IwExtent1d interval) {
  if (!IwCovers(GetNaturalInterval(), interval, IwZeroIn(interval))) return kError;
  return Trim(interval).status;
}

// Leaves this curve alone. When the interval takes in the whole curve, the result is a plain copy
// with the natural interval, not the requested one; otherwise the extracted record is moved into
// the new curve.
IwResult<IwBSplinePtr> IwBSplineCurve::CopyPiece(IwContext* context, IwExtent1d interval) const {
  auto cut = CutOut(GetCurveData(), interval);
  if (!cut) return {cut.status};
  if (!cut->piece) return {kSuccess, IwNew<IwBSplineCurve>(context, *this)};
  return {kSuccess,
          IwBSplinePtr(new (context) IwBSplineCurve(context, *this, std::move(*cut.value.piece)))};
}

IwResult<IwCurvePtr> IwBSplineCurve::CopyTrimmed(IwContext* context, IwExtent1d interval) const {
  if (IsAnalytic()) return IwCurve::CopyTrimmed(context, interval);
  auto piece = CopyPiece(context, interval);
  return {piece.status, std::move(piece.value)};
}

// Walks the distinct knots and closes a piece at each inner knot that is no smoother than the
// level. For knots 0, 1, 2, 3 where that holds at 2 alone, the pieces run from 0 to 2 and from 2
// to 3. A failing piece discards those made before it.
IwResult<std::vector<IwBSplinePtr>> IwBSplineCurve::SplitAtDiscontinuities(
    IwContext* context, IwContinuityType level) const {
  const auto continuity = GetContinuityAtKnots();
  if (!continuity) return {continuity.status};
  const std::vector<double> knots = GetKnotsAndMultiplicities().values;

  std::vector<IwBSplinePtr> pieces;
  double start = knots.front();
  for (size_t i = 1; i < knots.size(); ++i) {
    // The last knot closes the final piece whatever its entry says, because the entries of the two
    // outer knots are placeholders.
    if (i + 1 < knots.size() && continuity->atKnots[i] > level) continue;
    auto piece = CopyPiece(context, {start, knots[i]});
    if (!piece) return {piece.status};
    pieces.push_back(std::move(piece.value));
    start = knots[i];
  }
  return {kSuccess, std::move(pieces)};
}

// Parameters and degree.

IwResult<IwExtent1d> IwBSplineCurve::Reverse(IwExtent1d interval) {
  if (!GetCurveData()) return {kError};
  Change([&] { gw_curve_reverse(OwnRecord()); });
  const IwExtent1d whole = GetNaturalInterval();
  // Mirrors a parameter about the middle of the curve, and the clamp removes round-off at the
  // ends. For a curve from 0 to 10, the interval 2 to 5 becomes 5 to 8; the old maximum gives the
  // new minimum, which keeps the interval rising.
  const auto mirrored = [&](double t) { return whole.Clamp(whole.max - (t - whole.min)); };
  interval.Set(mirrored(interval.max), mirrored(interval.min));
  return {kSuccess, interval};
}

// Stretches or shifts the knots to the new interval and leaves the poles alone, so the shape
// stays. The negated comparison refuses empty and reversed intervals and also NaN. An interval
// equal to the present one succeeds without a change.
IwStatus IwBSplineCurve::Reparametrize(IwExtent1d interval) {
  if (!GetCurveData() || !(interval.min < interval.max)) return kError;
  const IwExtent1d whole = GetNaturalInterval();
  if (IwAreEqual(whole.min, interval.min) && IwAreEqual(whole.max, interval.max)) return kSuccess;
  Change([&] { gw_knots_remap(OwnRecord().knots, interval); });
  return kSuccess;
}

// Asking for the present degree succeeds even where poles may not be edited, since that test comes
// first. A lower degree is an error. The raised record is built separately, so a failure leaves
// the curve unchanged.
IwStatus IwBSplineCurve::ElevateDegree(int degree) {
  if (degree == GetDegree()) return kSuccess;
  if (degree < GetDegree() || !AllowsPoleEdits()) return kError;
  auto raised = gw_curve_elevate_degree(*GetCurveData(), degree - GetDegree());
  return raised ? SetCurveData(std::move(raised.value)) : kError;
}

IwStatus IwBSplineCurve::RemoveKnots(double tolerance) {
  if (IsAnalytic()) return kSuccess;  // its record has none to spare
  if (!HasRecord()) return kError;
  // The reduction works on a separate record. If the knot count is unchanged, nothing was removed
  // and the curve keeps its record without going through a change.
  gw_curve reduced = gw_curve_remove_knots(*GetCurveData(), tolerance);
  return reduced.knots.size() == GetKnotCount() ? kSuccess : SetCurveData(std::move(reduced));
}

IwStatus IwBSplineCurve::SnapKnots(double tolerance) {
  if (!AllowsPoleEdits()) return kError;
  Change([&] { gw_knots_snap(OwnRecord().knots, tolerance); });
  return kSuccess;
}

// Motions and projections.

IwStatus IwBSplineCurve::Transform(const IwAxis2Placement& frame, const IwVector3d& scale) {
  if (!GetCurveData()) return kError;
  IwMatrix4 matrix = frame.GetMatrix();
  // Scales the first three entries of each row and leaves the fourth: with scale (2, 1, 1), the
  // row 1, 0, 0, 5 becomes 2, 0, 0, 5.
  for (auto& row : matrix) {
    for (size_t axis = 0; axis < 3; ++axis) row[axis] *= scale[axis];
  }
  Change([&] { gw_curve_transform(OwnRecord(), matrix); });
  return kSuccess;
}

IwStatus IwBSplineCurve::MakeTwoDimensional() {
  if (!GetCurveData()) return kError;
  // The shadow of a conic is another conic than its data describe.
  if (IsAnalytic() && !IsInPlane({{}, {0, 0, 1}}, kIwZero)->inPlane) return kError;
  // The dimension and the record have to agree, so both are altered inside one change.
  Change([&] {
    SetDimension(2);
    gw_curve_make_planar(OwnRecord());
  });
  return kSuccess;
}

IwStatus IwBSplineCurve::MakeThreeDimensional() {
  if (!GetCurveData()) return kError;
  Change([&] {
    SetDimension(3);
    if (GetCurveData()->planar) gw_curve_make_3d(OwnRecord());
  });
  return kSuccess;
}

IwResult<IwCurvePtr> IwBSplineCurve::CopyMirrored(IwContext* context,
                                                  const IwAxis2Placement& mirror) const {
  if (!GetCurveData()) return {kError};
  auto copy = IwNew<IwBSplineCurve>(context, *this);
  // The copy is new and nothing else holds it yet, so its record is altered directly instead of
  // through Change.
  gw_curve_transform(copy->OwnRecord(), mirror.GetMirrorMatrix());
  return {kSuccess, std::move(copy)};
}

IwResult<IwCurvePtr> IwBSplineCurve::ProjectOntoPlane(IwContext* context, IwProjection kind,
                                                      const IwPlane3d& plane,
                                                      const IwVector3d& directionOrEye) const {
  const bool central = kind == IwProjection::kCentral;
  if (plane.normal.IsZero() || (!central && kind != IwProjection::kParallel)) return {kDegenerate};
  // For a central projection this is the signed distance of the eye from the plane, for a parallel
  // one the direction's component along the normal. For the plane z = 0 with normal (0, 0, 2) and
  // the eye at (1, 1, 3) it is 6 / 2 = 3. Near zero, the eye lies in the plane or the direction
  // runs along it, and no shadow exists.
  const double height =
      central ? (directionOrEye - plane.point).Dot(plane.normal) / plane.normal.Length()
              : directionOrEye.Dot(plane.normal);
  if (std::abs(height) < kIwZero) return {kDegenerate};
  if (!GetCurveData()) return {kError};

  auto shadow =
      gw_curve_project_to_plane(*GetCurveData(), plane, directionOrEye,
                                central ? gw_projection::central : gw_projection::parallel);
  if (!shadow) return {kError};
  return {kSuccess, IwNew<IwBSplineCurve>(context, 3u, std::move(shadow.value))};
}

// Another record.

IwStatus IwBSplineCurve::SetCurveData(gw_curve record) {
  Change([&] { KeepRecord(std::move(record)); });
  return kSuccess;
}

// Replaces the record without going through Change, unlike SetCurveData. The curve's cache
// therefore has to be flushed here, or results of the old record would stay in it.
void IwBSplineCurve::AttachCurveData(gw_curve record) {
  IwCacheFlush(IwCacheType::kCurve, *this);
  KeepRecord(std::move(record));
}

// Keeps the address of the lender's record, not a copy, so the lender must keep it alive while
// this curve uses it. The curve's own record is emptied first.
void IwBSplineCurve::AttachCurveData(IwBorrowed borrowed) {
  AttachCurveData(gw_curve{});
  m_borrowed = &borrowed.record;
}

IwStatus IwBSplineCurve::SetFromData(const IwBSplineData& data,
                                     std::optional<IwExtent1d> interval) {
  if (!GetContext()) return kNoObject;
  if (IsAnalytic()) return kError;
  // The data are first made into a separate curve, whose record is then moved over. Data that fail
  // to make one leave this curve unchanged.
  const auto made = CreateFromData(GetContext(), data, interval);
  if (!made) return made.status;
  Change([&] {
    KeepRecord(std::move(made.value->m_record));
    SetDimension(data.dimension);
  });
  return kSuccess;
}

IwStatus IwBSplineCurve::SetDataFromArrays(const IwBSplineArrays& arrays) {
  if (IsAnalytic()) return kError;
  auto record = RecordOf(arrays);
  if (!record) return record.status;
  Change([&] {
    KeepRecord(std::move(record.value));
    SetDimension(arrays.dimension);
    m_form = arrays.form;
    m_knotFlag = 1;
  });
  return kSuccess;
}
