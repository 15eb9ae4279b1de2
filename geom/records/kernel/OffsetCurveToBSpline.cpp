/*
 * Makes offset curves by giving a basis to the kernel with a distance and a reference direction.
 * The whole basis is tried first; the tolerant entry falls back to the route by spans, which can
 * also be called on its own. There the basis is cut into its spans, each is offset alone, and
 * neighbouring offsets are joined by an arc, a cut where they cross, a straight piece or a small
 * move of an end. Joints are worked from first to last and change the spans beside them, so a span
 * is final only after both its joints are done.
 */
#include "geom/records/kernel/OffsetCurveToBSpline.h"

#include "geom/records/BSplineData.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/curves/KnotRemoval.h"
#include "geom/records/kernel/KernelCurves.h"
#include "geom/records/kernel/KernelSession.h"

namespace records {
namespace {

using general_curve = rational_b_spline_curve_with_knots;

// Serves three steps: the fit of an offset, the search for crossings, and the check that an arc
// ends where the next offset starts.
constexpr double kOffsetTolerance = 1e-6;
constexpr double kShortEndSpan = 1e-5;  // in parameter
// A joint with a gap up to this is closed by moving an end; a wider one needs a cut or a piece
// between.
constexpr double kSamePlace = 1e-4;     // of neighbouring poles, and of the ends at a joint
constexpr double kNoGap = 1e-8;

struct Offset {
  double distance;
  IwVector3d reference;

  Offset(double by, const Dtk_dir& d) : distance(by), reference{d.x, d.y, d.z} {}

  // None with points that aren't finite: the search for crossings wouldn't end.
  IwBSplinePtr Of(const IwBSplinePtr& basis) const {
    if (!basis) return nullptr;
    IwBSplinePtr moved =
        IwApproximateOffsetCurve(*basis, Dtk_TslibContext(), kOffsetTolerance, reference, distance)
            .value;
    // The record made here is thrown away; whether one can be made is the test.
    return moved && iw_to_b_spline_curve(*moved) ? std::move(moved) : nullptr;
  }
};

std::shared_ptr<general_curve> OffsetWhole(const general_curve& basis,
                                           const offset_curve_3d& curve) {
  // A basis that the kernel refuses arrives as null and Of hands the null on, so one check of the
  // result is enough.
  const IwBSplinePtr offset =
      Offset(curve.distance, curve.ref_direction).Of(b_spline_curve_to_iw(basis));
  return offset ? iw_to_b_spline_curve(*offset) : nullptr;
}

// Span by span

struct Span {
  // Kept beside the offset because Connect reads the corner and both tangents from it.
  IwBSplinePtr basis;
  IwBSplinePtr offset;
  // Place among all pieces of the basis. Dropped spans leave holes in the numbering: without piece
  // 2, spans 1 and 3 meet, and Connect sees that they share no corner.
  size_t index;
};

IwCurveSample StartOf(const IwCurve& c) { return *c.EvaluateSample(c.GetNaturalInterval().min); }
// Sampled from the left, so that the derivative is that of the curve arriving at its end.
IwCurveSample EndOf(const IwCurve& c) {
  return *c.EvaluateSample(c.GetNaturalInterval().max, IwSide::kFromLeft);
}

bool HasCoincidentPoles(const gw_curve& span) {
  for (size_t i = 1; i < PointCount(span); ++i) {
    if (span.Point(i).DistanceTo(span.Point(i - 1)) < kSamePlace) return true;
  }
  return false;
}

// Without those whose offset has a cusp, and without a collapsed one at an end. Empty when any
// other span can't be offset.
std::vector<Span> OffsetSpans(const gw_curve& basis, const Offset& offset) {
  const std::vector<gw_curve> pieces = gw_curve_decompose(basis);
  std::vector<Span> spans;
  for (size_t i = 0; i < pieces.size(); ++i) {
    IwBSplinePtr piece = dtk_nurbs_curve_to_iw(Dtk_NurbsCurve::Create(pieces[i]));
    IwBSplinePtr moved = offset.Of(piece);
    // A basis of one piece is both ends at once; if it has collapsed, the list stays empty, which
    // JoinSpans treats like a failure.
    const bool isEnd = i == 0 || i + 1 == pieces.size();
    if (!moved && !(isEnd && HasCoincidentPoles(pieces[i]))) return {};
    // A span with a cusp is passed over without failing the rest; the gap it leaves is closed in
    // Connect.
    if (moved && !*moved->HasDegeneratePoint()) {
      spans.push_back({std::move(piece), std::move(moved), i});
    }
  }
  return spans;
}

// Closes a small gap by changing the end of the first curve only; the start of the next one stays
// where it is.
bool MoveEndTo(IwBSplineCurve& curve, const IwVector3d& point) {
  const IwExtent1d range = curve.GetNaturalInterval();
  if (EndOf(curve).point.DistanceTo(point) > kNoGap) {
    const auto onCurve = curve.FindPointParameter(range, point, kSamePlace, range.max);
    // Only a hit in the second half shortens the curve. On 0 to 1, a hit at 0.98 trims to 0.98,
    // while one at 0.3 would throw most of the curve away and is ignored.
    if (*onCurve && (*onCurve)->parameter > range.GetMid() &&
        !curve.Trim({range.min, (*onCurve)->parameter})) {
      return false;
    }
  }
  gw_curve record = *curve.GetCurveData();
  // A clamped curve ends at its last pole, so this puts the end exactly on the point, whether or
  // not it was trimmed before.
  record.SetPoint(PointCount(record) - 1, point);
  return !IwFailed(curve.SetCurveData(std::move(record)));
}

// Ends both at their crossing nearest to the corner, unless nothing of one would be left.
void CutAtCrossing(Span& before, Span& after, const IwVector3d& corner) {
  const IwExtent1d first = before.offset->GetNaturalInterval();
  const IwExtent1d second = after.offset->GetNaturalInterval();
  const IwSolutions crossings =
      before.offset->GlobalCurveIntersect(first, *after.offset, second, kOffsetTolerance);
  // Without a crossing both offsets stay as they are, and Connect bridges the gap with a line.
  if (!crossings || crossings->empty()) return;
  const auto fromCorner = [&](const IwSolution& crossing) {
    return before.offset->EvaluatePoint(crossing.start.parameters[0])->DistanceTo(corner);
  };
  // The first parameter counts on the offset before the corner, the second on the one after it.
  const auto& at = std::ranges::min_element(*crossings, {}, fromCorner)->start.parameters;
  auto head = before.offset->CopyPiece(Dtk_TslibContext(), {first.min, at[0]});
  auto tail = after.offset->CopyPiece(Dtk_TslibContext(), {at[1], second.max});
  // Both pieces must exist before either offset is replaced; otherwise one would be cut and the
  // other not.
  if (!head || !tail) return;
  before.offset = std::move(head.value);
  after.offset = std::move(tail.value);
}

// Makes the two offsets meet, or answers the piece that goes between them.
IwResult<IwBSplinePtr> Connect(Span& before, Span& after, const Offset& offset) {
  IwContext* context = Dtk_TslibContext();
  // Measured anew at each call, since CutAtCrossing may have replaced both offsets in between.
  const auto gap = [&] {
    return IwSegment{EndOf(*before.offset).point, StartOf(*after.offset).point};
  };
  const auto isOpen = [&] { return gap().Line().direction.Length() > kSamePlace; };
  if (isOpen() && after.index == before.index + 1) {
    const auto [corner, arriving] = EndOf(*before.basis);
    const IwVector3d leaving = StartOf(*after.basis).derivative;
    // The sign tells the inside of a corner from the outside. With reference z, arriving along x
    // and leaving along y, the product is 1: a positive distance lies outside and takes an arc, a
    // negative one lies inside and is cut. Zero, as for parallel tangents, goes with the inside.
    if (offset.distance * IwTripleProduct(offset.reference, arriving, leaving) <= 0) {
      CutAtCrossing(before, after, corner);
    } else if (auto arc = IwBSplineCurve::CreateArcThroughEnds(context, corner, gap())) {
      if (EndOf(*arc.value).point.DistanceTo(gap().end) < kOffsetTolerance) return arc;
    }
  }
  // Reached with a gap when the spans weren't neighbours in the basis, when no cut closed it, or
  // when the arc missed its end.
  if (isOpen()) return IwBSplineCurve::CreateLine(context, 3, gap());
  // Success without a value means that the offsets now meet and nothing goes between them.
  return {MoveEndTo(*before.offset, gap().end) ? IwStatus::kSuccess : IwStatus::kError};
}

IwBSplinePtr JoinSpans(std::vector<Span> spans, const Offset& offset) {
  if (spans.empty()) return nullptr;
  std::vector<IwBSplinePtr> chain;
  for (size_t i = 0; i + 1 < spans.size(); ++i) {
    IwResult<IwBSplinePtr> between = Connect(spans[i], spans[i + 1], offset);
    if (!between) return nullptr;
    // Moved only after Connect, which may still cut this offset or shift its end.
    chain.push_back(std::move(spans[i].offset));
    if (between.value) chain.push_back(std::move(between.value));
  }
  if (chain.empty()) return std::move(spans.back().offset);
  chain.push_back(std::move(spans.back().offset));
  return IwBSplineCurve::Join(Dtk_TslibContext(), chain).value;
}

}  // namespace

Dtk_Result<Dtk_NurbsCurvePtr> offset_dtk_curve_by_spans(const Dtk_NurbsCurve& basis,
                                                        double distance, const Dtk_dir& reference) {
  BSpline part = basis.Spline();
  const IwExtent1d domain{DomainStart(part), DomainEnd(part)};
  // The curve's own limits may lie outside the knots or run backwards: on knots 0 to 1, limits 1.2
  // and 0.3 cut the spline to 0.3 to 1.
  const double a = domain.Clamp(basis.GetParamMin());
  const double b = domain.Clamp(basis.GetParamMax());
  if (!CutToRange(part, std::min(a, b), std::max(a, b))) return {dtkErrorNullPointer};
  // The kernel drops spans between knots that differ by rounding: they have no offset.
  const IwBSplinePtr whole = dtk_nurbs_curve_to_iw(Dtk_NurbsCurve::Create(part));
  if (!whole) return {dtkErrorNullPointer};
  const Offset offset(distance, reference);
  const Dtk_NurbsCurvePtr joined =
      iw_to_dtk_nurbs_curve(JoinSpans(OffsetSpans(*whole->GetCurveData(), offset), offset).get());
  return {joined ? dtkNoError : dtkErrorNullPointer, joined};
}

// Has no second way: null as soon as the conversion or the offset of the whole basis fails.
std::shared_ptr<general_curve> offset_curve_to_b_spline(const offset_curve_3d& curve) {
  const auto basis = curve.basis_curve ? curve_to_b_spline(*curve.basis_curve).form : nullptr;
  return basis ? OffsetWhole(*basis, curve) : nullptr;
}

std::shared_ptr<general_curve> offset_curve_to_b_spline_tol(const offset_curve_3d& curve) {
  if (!curve.basis_curve) return nullptr;
  std::shared_ptr<general_curve> basis = curve_to_b_spline_tol(*curve.basis_curve).form;
  // Taken as a copy of its own, because the next step removes spans from it in place.
  if (!basis) basis = curve_to_b_spline(*curve.basis_curve).unshared();
  if (!basis) return nullptr;
  remove_short_end_spans(*basis, kShortEndSpan);
  if (auto whole = OffsetWhole(*basis, curve)) return whole;

  // The span route starts from the same shortened basis that couldn't be offset whole.
  const std::optional<BSpline> spline = spline_of_curve(*basis);
  const Dtk_NurbsCurvePtr nurbs = spline ? Dtk_NurbsCurve::Create(*spline) : nullptr;
  if (!nurbs) return nullptr;
  const auto joined = offset_dtk_curve_by_spans(*nurbs, curve.distance, curve.ref_direction);
  if (!joined) return nullptr;
  auto made = std::make_shared<general_curve>();
  store_spline(joined.value->Spline(), *made);
  return made;
}

}  // namespace records
