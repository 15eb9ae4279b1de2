// Curves cut into pieces.
#include "sources/tslib/curves/CurveSupport.h"

using enum IwStatus;

namespace {

constexpr double kCutThroughKnot = 1e-6;  // a cut that is nearer to a knot goes through it

// The first piece that fails ends the work, and the pieces made before it are dropped.
IwResult<IwCurveList> PiecesOver(const IwCurve& curve, IwContext* context,
                                 std::span<const IwExtent1d> intervals) {
  IwResult<IwCurveList> pieces;
  for (const IwExtent1d& interval : intervals) {
    auto piece = curve.CopyTrimmed(context, interval);
    if (!piece) return {piece.status};
    pieces.value.push_back(std::move(piece.value));
  }
  return pieces;
}

}  // namespace

IwResult<IwCurvePtr> IwCurve::SplitAt(IwContext* context, double t) {
  const IwExtent1d whole = GetNaturalInterval();
  if (!whole.Contains(t)) return {kError};
  // The rear piece has to be copied before Trim shortens this curve to the front piece, since that
  // part is gone afterwards. This also leaves the curve untouched if the copy fails.
  auto behind = CopyTrimmed(context, {t, whole.max});
  if (!behind) return behind;
  if (const auto before = Trim({whole.min, t}); !before) return {before.status};
  return behind;
}

IwResult<IwCurveList> IwCurve::SplitAtParameters(IwContext* context,
                                                 std::span<const double> rising) const {
  const std::vector<double> knots = GetKnotsAndMultiplicities().values;
  std::vector<IwExtent1d> intervals{GetNaturalInterval()};
  for (const double wanted : rising) {
    // The last interval is the part not yet cut, so the parameters have to rise; one that lies
    // behind an earlier cut is an error. Cuts at 3 and 7 turn 0 to 10 into 0 to 3, 3 to 7 and 7 to
    // 10.
    const IwExtent1d rest = intervals.back();
    const double t = IwSnapToKnot(knots, wanted, kCutThroughKnot);
    // A repeated cut, or one at an end of the curve, would make an empty piece and is skipped.
    if (std::abs(t - rest.min) < kIwZero || std::abs(t - rest.max) < kIwZero) continue;
    if (!rest.Contains(t)) return {kError};
    intervals.back().max = t;
    intervals.push_back({t, rest.max});
  }
  return PiecesOver(*this, context, intervals);
}

IwResult<IwCurveList> IwCurve::ClipByPlane(IwContext* context, const IwPlane3d& plane) const {
  const IwExtent1d whole = GetNaturalInterval();
  const auto test = IsInPlane(plane, IwZeroBeside(ApproximateLength(whole)));
  if (!test) return {test.status};
  // A curve that lies in the plane is kept whole, as it has no crossings to be cut at.
  if (test->inPlane) return PiecesOver(*this, context, {&whole, 1});

  // With -normal·point as the constant, normal·p plus it is the height over the plane: for z = 2
  // and an upward unit normal, a point at z = 5 gets 3.
  const auto ranges = GlobalPropertySolve(whole, {IwProperty::kAbovePlane,
                                                  kIwZero,
                                                  -plane.normal.Dot(plane.point),
                                                  {.direction = plane.normal}});
  if (!ranges) return {ranges.status};
  std::vector<IwExtent1d> intervals;
  for (const IwSolution& range : *ranges) {
    intervals.push_back({range.start.parameters[0], range.end.parameters[0]});
  }
  return PiecesOver(*this, context, intervals);
}
