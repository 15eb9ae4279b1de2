// Warped and blended copies of B-spline curves, and well sized tangents for cubic segments.
#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/HermiteSpans.h"
#include "sources/tslib/geometry/PolynomialSolvers.h"

using enum IwStatus;

namespace {

constexpr double kCollapsed = 1e-10;   // of the coordinates: ends that are sent to one point
constexpr double kShortestLeg = 0.03;  // of its length; a leg isn't cut shorter

// The length of the tangents at which the control polygon's legs are equal; none when no length
// is better than another.
std::optional<double> EqualLegTangentLength(const IwVector3d& chord, const IwVector3d& unitSum) {
  // With legs of length L along the unit tangents, the middle leg is chord - L * unitSum; setting
  // its length to L gives this quadratic, constant term first. For a chord of length 3 with both
  // tangents along it, 9 - 12L + 3L² = 0 has the roots 1 and 3.
  const IwRoots legs = IwSolveQuadratic(
      {chord.LengthSquared(), -2 * chord.Dot(unitSum), unitSum.LengthSquared() - 1}, kIwZero);
  if (legs.empty()) return 2 * chord.Length();
  double leg = legs[0];
  // Takes the smallest root that isn't negative, whatever their order. In the example that is 1,
  // so the tangents get the length 3, three times the leg.
  if (legs.size() > 1 && (leg < 0 || (0 <= legs[1] && legs[1] < leg))) leg = legs[1];
  return leg > 0 ? std::optional(3 * leg) : std::nullopt;
}

// The share of a leg that stays on its side of the other end's tangent.
IwResult<double> ShareBeforeTangent(const IwLine3d& leg, const IwLine3d& tangent) {
  // This lies in the plane of the leg and the tangent, at right angles to the tangent. The plane
  // built on it therefore contains the tangent and is met by the leg where the leg crosses the
  // tangent's line.
  const IwVector3d normal =
      leg.direction.CrossProduct(tangent.direction).CrossProduct(tangent.direction);
  if (normal.IsZero()) return {kSuccess, 1};
  const IwPlane3d plane{tangent.point, *normal.Unitized()};
  const auto heightAt = [&](double t) { return (leg.At(t) - plane.point).Dot(plane.normal); };
  if (heightAt(0) * heightAt(1) >= 0) return {kSuccess, 1};
  const auto share = IwLinePlaneIntersection(leg, plane);
  // A crossing very near the leg's start would leave next to no tangent, so the leg then keeps its
  // full length.
  return {share.status, *share < kShortestLeg ? 1 : *share};
}

}  // namespace

IwResult<IwBSplinePtr> IwBSplineCurve::WarpEnds(IwContext* context, const IwWarp& warp) const {
  const auto ends = GetEndPoints();
  if (!ends) return {ends.status};
  IwSegment chord{ends->start.point, ends->end.point};
  // A closed curve has no chord between its ends, so the middle of its range serves as the second
  // reference point, and endMove then applies to that point.
  if ((chord.end - chord.start).IsZero()) chord.end = *EvaluatePoint(GetNaturalInterval().GetMid());
  const IwLine3d old = chord.Line();
  if (old.direction.IsZero()) return {kError};

  const IwLine3d sent = IwSegment{chord.start + warp.startMove, chord.end + warp.endMove}.Line();
  const bool collapses =
      sent.direction.Length() <
      (sent.point.LargestCoordinate() + 1 + chord.end.LargestCoordinate()) * kCollapsed;
  const double scale = collapses     ? 0
                       : warp.scales ? sent.direction.Length() / old.direction.Length()
                                     : 1;
  const auto twist = IwMotionOf(warp.twist);

  // Each pole keeps its place along the chord, and its way from there.
  auto copy = IwNew<IwBSplineCurve>(context, *this);
  // The copy is edited through its own record, so this curve stays as it was.
  gw_curve& record = copy->OwnRecord();
  for (size_t i = 0; i < PointCount(record); ++i) {
    // With a chord from (0, 0) to (4, 0) stretched to a length of 8, the pole (1, 1) has its place
    // at 0.25 and goes to (2, 2) when the warp scales, or to (2, 1) when it doesn't. Ends that
    // collapse send all poles to one point, before the twist.
    const double along = *IwLineParameterOfPoint(old, record.Point(i));
    const IwVector3d moved =
        sent.At(collapses ? 0 : along) + scale * (record.Point(i) - old.At(along));
    record.SetPoint(i, twist ? twist->MapPointToGlobal(moved) : moved);
  }
  return {kSuccess, std::move(copy)};
}

// It would need both curves on the same knots.
IwResult<IwBSplinePtr> IwBSplineCurve::Blend(IwContext*, const IwBSplineCurve&, double) const {
  return {IwUnsupportedOperation()};
}

IwStatus IwBSplineCurve::BlendSets(IwContext* context, IwExtent1d interval,
                                   std::span<const IwBSplineCurve* const> first,
                                   std::span<const IwBSplineCurve* const> second, IwBlendKind kind,
                                   std::span<const double> parameters,
                                   std::span<IwBSplinePtr> blends) {
  const bool hasBothSets = !first.empty() && !second.empty();
  if (hasBothSets && parameters.size() < blends.size()) return kError;
  for (size_t i = 0; i < blends.size(); ++i) {
    // Entries that are already filled stay as they are, and with both sets present an entry whose
    // parameter lies outside the interval is passed over.
    if (blends[i] || (hasBothSets && !interval.Contains(parameters[i]))) continue;
    const IwBSplineCurve* a = i < first.size() ? first[i] : nullptr;
    const IwBSplineCurve* b = i < second.size() ? second[i] : nullptr;
    if (a && b) {
      // A parameter of 3 in the interval 2 to 6 gives the place 0.25. The lower bound on the
      // length avoids a division by zero.
      const double place = (parameters[i] - interval.min) / std::max(interval.GetLength(), kIwZero);
      auto blend = a->Blend(context, *b, IwBlendWeight(place, kind));
      // The first failure ends the run; blends made before it stay in place.
      if (!blend) return blend.status;
      blends[i] = std::move(blend.value);
    } else if (a || b) {
      // With a curve on one side only, the entry is a plain copy of it, and no parameter is read.
      blends[i] = IwNew<IwBSplineCurve>(context, a ? *a : *b);
    }
  }
  return kSuccess;
}

IwResult<IwHermiteEnds> IwBSplineCurve::ScaleHermiteTangents(IwHermiteEnds ends,
                                                             IwTangentLimit limit) {
  auto& [points, tangents, higher] = ends;
  const auto leaving = tangents[0].Unitized();
  const auto arriving = tangents[1].Unitized();
  if (!leaving || !arriving) return {kDegenerate};
  const auto length = EqualLegTangentLength(points[1] - points[0], *leaving + *arriving);

  std::array<double, 2> factors{};
  for (size_t end = 0; end < 2; ++end) {
    // Without a preferred length the tangents keep their own, subject to the limit below.
    factors[end] = length ? *length / tangents[end].Length() : 1;
    if (limit == IwTangentLimit::kNone) continue;
    // A Bezier leg is a third of the tangent. The one at the end runs backwards from its point,
    // hence the sign.
    const IwLine3d leg{points[end], (end == 0 ? 1 : -1) * factors[end] / 3 * tangents[end]};
    const auto share = ShareBeforeTangent(leg, {points[1 - end], tangents[1 - end]});
    if (!share) return {share.status};
    factors[end] *= *share;
  }
  for (size_t end = 0; end < 2; ++end) tangents[end] = factors[end] * tangents[end];
  // Entries 0 and 1 are second derivatives at the start and the end, entries 2 and 3 third ones.
  // They grow with the square and the cube of the factor, so a factor of 2 gives 4 and 8. With
  // other counts they are left alone.
  if (higher.size() == 2 || higher.size() == 4) {
    for (size_t i = 0; i < higher.size(); ++i)
      higher[i] = std::pow(factors[i % 2], i < 2 ? 2 : 3) * higher[i];
  }
  return {kSuccess, std::move(ends)};
}
