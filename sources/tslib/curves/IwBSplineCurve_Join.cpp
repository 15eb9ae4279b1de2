// One B-spline curve out of several, or out of the pieces of one.
#include "sources/tslib/curves/CurveParameters.h"
#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

constexpr double kWidestJoint = 1e-3;  // of the coordinates in a chain, of the lengths in a pair
constexpr std::uint32_t kLengthChords = 10;
constexpr std::uint32_t kLineSamples = 5;
constexpr double kNearEnd = 0.01;   // of the interval: such a crossing stands for the end
constexpr double kNearSeam = 0.05;  // of the interval: such a crossing leaves the seam alone

// Chains.

// With the chain's dimension and degree.
IwResult<gw_curve> LinkOf(const IwBSplineCurve& curve, const IwBSplineData& chain,
                          IwOrientation orientation) {
  // The changes are made to a copy of the record, so the curve that was passed in stays as it is.
  gw_result<gw_curve> link{gw_status::ok, *curve.GetCurveData()};
  if (link->degree < chain.degree)
    link = gw_curve_elevate_degree(*link, chain.degree - link->degree);
  if (!link) return {kError};
  if (chain.dimension == 2) gw_curve_make_planar(link.value);
  if (orientation == IwOrientation::kReversed) gw_curve_reverse(link.value);
  return {kSuccess, std::move(link.value)};
}

// The chain's last knot is there degree times, ready for the next link.
IwStatus AppendLink(const gw_curve& link, IwBSplineData& chain) {
  auto& [points, weights] = chain.poles;
  auto& [knots, multiplicities] = chain.knots;
  const gw_distinct_knots own = gw_knots_distinct(link.knots);
  // The first link starts the chain with nothing but its first pole and knot. The code below then
  // treats it like any other link: the gap is 0, the factor 1 and the shift 0.
  if (points.empty()) {
    chain.poles = {{link.Point(0)}, {link.Weight(0)}};
    chain.knots = {{own.values.front()}, {own.multiplicities.front()}};
  }
  // The permitted gap grows with the coordinates: if the largest is 9, it is (9 + 1) * 1e-3 =
  // 0.01.
  if (link.Point(0).DistanceTo(points.back()) >
      (points.back().LargestCoordinate() + 1) * kWidestJoint) {
    return kDegenerate;
  }
  if (std::abs(link.Weight(0)) < kIwZero || std::abs(weights.back()) < kIwZero) return kError;

  // Multiplying all the weights of a link by one factor leaves its shape alone and makes the
  // weights agree at the joint. If the chain ends with weight 2 and the link starts with 0.5, the
  // factor is 4, and link weights of 0.5 and 1 become 2 and 4.
  const double factor = weights.back() / link.Weight(0);
  // Starts at 1 because the chain already has the pole at the joint; across a small gap, the
  // chain's point is the one that stays.
  for (size_t i = 1; i < PointCount(link); ++i) {
    points.push_back(link.Point(i));
    weights.push_back(factor * link.Weight(i));
  }
  // Moves the link's knots to where the chain ends and keeps their spacing. If the chain ends at 3
  // and the link has knots 5, 6 and 8, the shift is -2 and 4 and 6 are added.
  const double shift = knots.back() - own.values.front();
  for (size_t i = 1; i < own.values.size(); ++i) {
    knots.push_back(own.values[i] + shift);
    multiplicities.push_back(own.multiplicities[i]);
  }
  // One knot is held back so that the end can serve as an inner joint. Two cubic links with four
  // knots at each end give multiplicities 4, 3, 3 here and 4, 3, 4 once Join has put the last one
  // back: 11 knots for 7 poles.
  --multiplicities.back();
  return kSuccess;
}

// Pairs.

// From the end that is joined to the other one.
IwResult<IwSegment> ChordFrom(const IwBSplineCurve& curve, IwEnd end) {
  const auto ends = curve.GetEndPoints();
  IwSegment chord{ends->start.point, ends->end.point};
  if (end == IwEnd::kEnd) std::swap(chord.start, chord.end);
  return {ends.status, chord};
}

bool IsStraight(const IwCurve& curve, double tolerance) {
  return curve.IsLinear(kLineSamples, tolerance)->has_value();
}

bool IsBeside(const IwSegment& segment, const IwVector3d& point, double tolerance) {
  const auto foot = IwPointSegmentDistance(segment, point);
  return foot && foot->distance < tolerance;
}

// Moves the joined end of a straight curve out to a new point and leaves its direction as it was.
// A line stays a line and gets a longer range; another straight curve gets a new segment as its
// record.
IwStatus Prolong(IwBSplineCurve& straight, IwEnd end, const IwVector3d& from,
                 const IwVector3d& to) {
  if (straight.IsKindOf(IwType::kLine)) {
    const auto t = straight.GetParameterOfPoint(to);
    if (!t) return t.status;
    IwExtent1d range = straight.GetAnalyticInterval();
    end == IwEnd::kEnd ? range.Set(range.min, *t) : range.Set(*t, range.max);
    return straight.TrimWithinBounds(range);
  }
  // When the start is moved, the new point becomes the start of the segment, so the curve still
  // runs the same way.
  gw_curve record =
      end == IwEnd::kEnd ? gw_make_segment(from, to - from) : gw_make_segment(to, from - to);
  if (straight.GetDimension() == 2) gw_curve_make_planar(record);
  return straight.SetCurveData(std::move(record));
}

// Crossings.

IwResult<std::vector<double>> CrossingsOf(IwBSplineCurve& curve,
                                          std::span<const IwCurve* const> cutters,
                                          IwCrossingEnds ends) {
  // Finds one parameter for each cutter, in the order of the cutters, and fails if one of them has
  // no crossing. With pinned ends it may reverse the caller's curve in place.
  const IwExtent1d whole = curve.GetNaturalInterval();
  const double tolerance = IwCrossingTolerance(curve);
  const bool pinned = ends == IwCrossingEnds::kOnOuterCutters;
  std::vector<double> crossings;
  for (const IwCurve* cutter : cutters) {
    const auto t = IwParameterNearestTo(curve, *cutter, tolerance);
    if (!t || !*t) return {t ? kError : t.status};
    // A first crossing in the later half means that the curve runs against the cutters. This is
    // decided at the first cutter, so that the later crossings are found on the reversed curve. On
    // a closed curve the position says nothing about direction.
    if (pinned && crossings.empty() && **t > whole.GetMid() && !curve.IsClosed(whole)) {
      if (const auto reversed = curve.Reverse(whole); !reversed) return {reversed.status};
    }
    crossings.push_back(IwSnapToKnot(std::array{whole.min, whole.max}, **t, tolerance));
  }
  // The outer cutters stand for the ends of the curve, wherever exactly their crossings were
  // found. This also replaces the first parameter, which may date from before the reversal.
  if (pinned) {
    crossings.front() = whole.min;
    crossings.back() = whole.max;
  }
  return {kSuccess, std::move(crossings)};
}

// Crossings that don't rise are searched for once more on the curve reversed in place, because the
// old parameters no longer fit it. The second result is returned in whatever order it has;
// ReparametrizePiecewise can handle falling pairs.
IwResult<std::vector<double>> RisingCrossingsOf(IwBSplineCurve& curve,
                                                std::span<const IwCurve* const> cutters,
                                                IwCrossingEnds ends) {
  auto crossings = CrossingsOf(curve, cutters, ends);
  if (!crossings || std::ranges::is_sorted(*crossings)) return crossings;
  if (const auto reversed = curve.Reverse(curve.GetNaturalInterval()); !reversed)
    return {reversed.status};
  return CrossingsOf(curve, cutters, ends);
}

// Adds the ends that no outer parameter stands for.
void AddEnds(std::vector<double>& parameters, IwExtent1d whole) {
  // The outer parameters are copied before anything is inserted, so the second test isn't affected
  // by the first insertion. The list must not be empty. On a curve from 0 to 10 the margin is 0.1:
  // for 0.05 and 5, the first stands for the start, and only 10 is added.
  const auto isThere = [&, first = parameters.front(), last = parameters.back()](double end) {
    return std::min(std::abs(first - end), std::abs(last - end)) <= kNearEnd * whole.GetLength();
  };
  if (!isThere(whole.min)) parameters.insert(parameters.begin(), whole.min);
  if (!isThere(whole.max)) parameters.push_back(whole.max);
}

}  // namespace

IwResult<IwBSplinePtr> IwBSplineCurve::Join(IwContext* context,
                                            std::span<const IwBSplineCurve* const> curves,
                                            std::span<const IwOrientation> orientations) {
  if (curves.empty() || (!orientations.empty() && orientations.size() != curves.size()))
    return {kDegenerate};
  IwBSplineData chain;
  // The highest degree and the lowest dimension have to be known before any link is made, since
  // each link is brought to both.
  for (const IwBSplineCurve* curve : curves) {
    if (!curve || !curve->GetCurveData()) return {kError};
    chain.degree = std::max(chain.degree, curve->GetDegree());
    chain.dimension = std::min(chain.dimension, curve->GetDimension());
  }
  // Without orientations, every curve is joined in its own direction.
  for (size_t i = 0; i < curves.size(); ++i) {
    const auto link =
        LinkOf(*curves[i], chain, orientations.empty() ? IwOrientation::kKept : orientations[i]);
    const IwStatus status = link ? AppendLink(*link, chain) : link.status;
    if (IwFailed(status)) return {status};
  }
  // Puts back the end knot that AppendLink held back for a further link.
  ++chain.knots.multiplicities.back();
  return CreateFromData(context, chain);
}

IwResult<IwBSplinePtr> IwBSplineCurve::Join(IwContext* context,
                                            std::span<const IwBSplinePtr> curves) {
  // A null pointer is passed on as it is and makes the other Join return kError.
  std::vector<const IwBSplineCurve*> links;
  for (const IwBSplinePtr& curve : curves) links.push_back(curve.get());
  return Join(context, links);
}

// Extends this curve in place and keeps its direction. Two straight curves become one longer one;
// otherwise the records are chained by Join. The curve is changed after the new record is
// complete, so a failed chain leaves it as it was.
IwStatus IwBSplineCurve::JoinWithCurve(IwEnd end, const IwBSplineCurve& other, IwEnd otherEnd) {
  const auto own = ChordFrom(*this, end);
  const auto added = ChordFrom(other, otherEnd);
  if (!own || !added) return kError;
  // The permitted gap depends on both lengths together: for curves of about 4 and 6 it is 0.01.
  const double tolerance =
      kWidestJoint * (ApproximateLength(GetNaturalInterval(), kLengthChords) +
                      other.ApproximateLength(other.GetNaturalInterval(), kLengthChords));
  if (own->start.DistanceTo(added->start) > tolerance) return kError;

  if (IsAnalytic() && !IsKindOf(IwType::kLine)) return kError;
  // Runs between the two ends that aren't joined. The joint has to lie beside it, or the second
  // curve would double back: going from 0 to 5 and back to 3 leaves the joint 2 away from the
  // segment between 0 and 3.
  const IwSegment whole{own->end, added->end};
  if (IsStraight(*this, tolerance) && IsStraight(other, tolerance) &&
      IsBeside(whole, own->start, tolerance) && IsBeside(whole, added->start, tolerance)) {
    return Prolong(*this, end, whole.start, whole.end);
  }
  if (!AllowsPoleEdits()) return kError;

  std::array<const IwBSplineCurve*, 2> curves{this, &other};
  // Joining like ends needs the other curve reversed. For two starts, the other one is reversed
  // and put first, so that it finishes where this curve begins.
  std::array orientations{IwOrientation::kKept,
                          end == otherEnd ? IwOrientation::kReversed : IwOrientation::kKept};
  if (end == IwEnd::kStart) {
    std::ranges::reverse(curves);
    std::ranges::reverse(orientations);
  }
  const auto joined = Join(GetContext(), curves, orientations);
  if (!joined) return kError;
  Change([&] {
    KeepRecord(std::move(joined.value->m_record));
    SetDimension(joined.value->GetDimension());
  });
  return kSuccess;
}

// Cuts the curve at t and joins the pieces in swapped order. For a curve from 0 to 10 and t = 3,
// the part from 3 to 10 comes first and the part from 0 to 3 follows, with its knots shifted to 10
// to 13. Join fails if the old ends don't meet. The range test keeps both pieces from being empty
// and refuses NaN.
IwResult<IwBSplinePtr> IwBSplineCurve::MoveStart(IwContext* context, double t) const {
  const IwExtent1d whole = GetNaturalInterval();
  if (!(whole.min + kIwZero <= t && t <= whole.max - kIwZero)) return {kError};
  auto behind = CopyPiece(context, {t, whole.max});
  auto before = CopyPiece(context, {whole.min, t});
  if (!behind || !before) return {behind ? before.status : behind.status};
  return Join(context, std::array{std::move(behind.value), std::move(before.value)});
}

// Maps each stretch between neighbouring old parameters to the matching new one. Old 0, 4, 10 and
// new 0, 5, 10 stretch the first piece and squeeze the second. The new parameters must rise, or
// Reparametrize refuses the piece.
IwResult<IwBSplinePtr> IwBSplineCurve::ReparametrizePiecewise(IwContext* context,
                                                              std::span<const double> newParameters,
                                                              std::span<const double> oldParameters,
                                                              double tolerance) const {
  if (newParameters.size() != oldParameters.size() || newParameters.size() < 2) return {kError};
  const std::vector<double> knots = GetKnotsAndMultiplicities().values;
  std::vector<IwBSplinePtr> pieces;
  for (size_t i = 1; i < newParameters.size(); ++i) {
    const double from = IwSnapToKnot(knots, oldParameters[i - 1], tolerance);
    const double to = IwSnapToKnot(knots, oldParameters[i], tolerance);
    auto piece = CopyPiece(context, {std::min(from, to), std::max(from, to)});
    if (!piece) return piece;
    // A falling pair was cut in rising order, which CopyPiece needs, so the piece is turned round
    // afterwards.
    if (from > to) gw_curve_reverse(piece.value->OwnRecord());
    if (IwFailed(piece.value->Reparametrize({newParameters[i - 1], newParameters[i]}))) {
      return {IwReportStatus(kError)};
    }
    pieces.push_back(std::move(piece.value));
  }
  return Join(context, pieces);
}

// Returns copies whose crossings with the cutters lie at the same target parameters. The copies
// are in the order of the curves, but the curves themselves may have been reversed on the way,
// even when a later one fails.
IwResult<std::vector<IwBSplinePtr>> IwBSplineCurve::AlignCurveCrossings(
    IwContext* context, std::span<IwBSplineCurve* const> curves,
    std::span<const IwCurve* const> cutters, std::vector<double> targets, IwCrossingEnds ends) {
  if (curves.empty()) return {};
  if (cutters.empty() || targets.empty()) return {kError};
  if (ends == IwCrossingEnds::kFree) AddEnds(targets, curves.front()->GetNaturalInterval());

  IwResult<std::vector<IwBSplinePtr>> aligned;
  for (IwBSplineCurve* curve : curves) {
    auto crossings = RisingCrossingsOf(*curve, cutters, ends);
    if (!crossings) return {crossings.status};
    const IwExtent1d whole = curve->GetNaturalInterval();
    // The targets had their ends added by the same rule, measured on the first curve. Both lists
    // must come out equally long, or ReparametrizePiecewise refuses them.
    if (ends == IwCrossingEnds::kFree) AddEnds(crossings.value, whole);
    auto copy = curve->ReparametrizePiecewise(context, targets, *crossings,
                                              kIwCrossingSnap * whole.GetLength());
    if (!copy) return {copy.status};
    aligned.value.push_back(std::move(copy.value));
  }
  return aligned;
}

// Replaces entries of the span in place, so those handled before a failure stay replaced. Curves
// that aren't smoothly closed, or that this curve doesn't cross, are passed over.
IwStatus IwCurve::MoveSeamsToCrossings(IwContext* context, std::span<IwCurvePtr> curves) const {
  const double tolerance = IwCrossingTolerance(*this);
  for (IwCurvePtr& curve : curves) {
    const IwExtent1d whole = curve->GetNaturalInterval();
    if (!curve->IsClosedSmooth(whole)) continue;
    const auto t = IwParameterNearestTo(*curve, *this, tolerance);
    if (!t) return t.status;
    // A crossing close to the seam isn't worth a move: on a curve of length 10, that is anything
    // nearer than 0.5 to either end.
    if (!*t || std::min(**t - whole.min, whole.max - **t) < kNearSeam * whole.GetLength()) continue;

    const auto* spline = dynamic_cast<const IwBSplineCurve*>(curve.get());
    if (!spline) return kNoObject;
    auto moved = spline->MoveStart(
        context, IwSnapToBreakParameter(*curve, **t, kIwCrossingSnap * whole.GetLength()));
    if (!moved) return moved.status;
    curve = std::move(moved.value);
  }
  return kSuccess;
}
