/*
 * Turns samples of points and tangents into a cubic B-spline, or into an arc where the spans lie
 * on one. IwCheckHermiteSpan measures a proposed span against its curve, IwAppendHermiteSpan adds
 * spans in order to a growing list, and IwBuildCurveFromHermiteSpans makes the curve from that
 * list. Neighbouring spans share their joint, so n parameters go with 3n - 2 points, and every
 * third point ends a span. The blend weights stand apart from this.
 */
#include "sources/tslib/curves/HermiteSpans.h"

#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/IwHermiteCurve.h"

using enum IwStatus;

namespace {

constexpr double kShortSpan = 1e-3;      // of its stretch
constexpr double kShortestSpan = 1e-10;  // the same; a curve that isn't met by then jumps
constexpr double kSameJoint = 100;       // times the rounding
constexpr double kOnCircle = 1e-8;       // of the coordinates
constexpr double kFlattestArc = 100;     // its radius, in lengths of the curve

// The circle that touches both ends of the first span, without its end angle.
std::optional<IwArc> CircleOfFirstSpan(std::span<const IwVector3d> p) {
  // The normals to both end tangents, in their common plane, meet at the centre. Leaving (1, 0, 0)
  // along +Y and arriving at (0, 1, 0) along -X, both lines pass through the origin. Parallel
  // tangents give no plane and so no circle.
  const IwVector3d leaving = p[1] - p[0];
  const IwVector3d arriving = p[3] - p[2];
  IwVector3d normal = leaving.CrossProduct(arriving);
  if (normal.IsZero()) return std::nullopt;
  normal.Unitize();
  const IwLine3d radial{p[0], normal.CrossProduct(leaving)};
  const auto crossing = IwClosestPointsOfLines(radial, {p[3], normal.CrossProduct(arriving)});
  if (!crossing) return std::nullopt;

  const IwVector3d centre = radial.At(crossing->s);
  const IwVector3d axis = (p[0] - centre).CrossProduct(p[3] - centre);
  IwArc arc{{}, centre.DistanceTo(p[0])};
  // A rough length of the curve. At 2, a radius over 200 is refused, so nearly straight spans stay
  // cubics.
  const double size = std::max(p[0].DistanceTo(p[3]) + p[3].DistanceTo(p.back()), IwZeroAt(p[3]));
  if (axis.IsZero() || arc.radius > kFlattestArc * size) return std::nullopt;
  arc.placement.SetFromZAxis(centre, axis, p[0] - centre);
  return arc;
}

// The arc on which the ends of all spans lie, and their middles within the tolerance.
std::optional<IwArc> ArcOfSpans(std::span<const IwVector3d> p, double tolerance) {
  auto arc = CircleOfFirstSpan(p);
  if (!arc) return std::nullopt;
  const IwVector3d centre = arc->placement.GetOrigin();
  const double onCircle = (p[0].LargestCoordinate() + 1 + p[3].LargestCoordinate()) * kOnCircle;
  double sweep = 0;
  for (size_t k = 3; k < p.size(); k += 3) {
    if (std::abs(centre.DistanceTo(p[k]) - arc->radius) > onCircle) return std::nullopt;
    // A cubic's point at one half is (p0 + 3 p1 + 3 p2 + p3) / 8. Its distance from the circle
    // joins the error in the plane and the height above it.
    const IwVector3d middle =
        arc->placement.MapPointToLocal((p[k - 3] + 3 * (p[k - 2] + p[k - 1]) + p[k]) / 8);
    if (std::hypot(std::hypot(middle.x, middle.y) - arc->radius, middle.z) > tolerance) {
      return std::nullopt;
    }
    sweep += *(p[k - 3] - centre).AngleBetween(p[k] - centre);
  }
  // Four quarter spans add up to 360; rounding may take the sum just past it.
  arc->end = std::min(IwDegrees(sweep), 360.0);
  return arc;
}

// Null when the spans are no arc, or run along it at another pace.
IwResult<IwBSplinePtr> BuildArc(IwContext* context, const IwHermiteSpans& spans, double tolerance) {
  const auto arc = ArcOfSpans(spans.points, tolerance);
  if (!arc) return {};
  auto curve = IwBSplineCurve::CreateArc(context, 3, *arc);
  if (!curve) return curve;
  if (IwFailed(curve.value->Reparametrize({spans.parameters.front(), spans.parameters.back()}))) {
    return {};
  }
  for (size_t i = 0; i < spans.parameters.size(); ++i) {
    // Lying on the circle isn't enough: each joint must be met at its own parameter. A miss gives
    // null without an error.
    const auto point = curve.value->EvaluatePoint(spans.parameters[i]);
    if (!point || point->DistanceTo(spans.points[3 * i]) > tolerance) return {point.status};
  }
  return curve;
}

double CosineFall(double t) { return (1 + std::cos(kIwPi * t)) / 2; }

double CubicFall(double t) {
  // The curve runs from (0, 1) to (1, 0), level at both ends, but its x isn't its parameter. So it
  // is first crossed with the plane x = t, and the y there is the weight. Without a crossing the
  // fall is straight.
  const IwVector3d level{1.5, 0, 0};
  const IwHermiteCurve ease(nullptr, {{0, 1, 0}, level}, {{1, 0, 0}, level});
  const auto crossing = ease.LocalPropertySolve(
      {0, 1},
      {.property = IwProperty::kPlaneCrossing, .value = -t, .reference = {.direction = {1, 0, 0}}},
      t);
  if (!crossing || !*crossing) return 1 - t;
  return ease.EvaluatePoint((*crossing)->start.parameters[0])->y;
}

}  // namespace

IwResult<IwSampleAt> IwPeekSample(const IwSampleStack& stack) {
  if (stack.empty()) return {kError};
  return {kSuccess, stack.back()};
}

IwResult<IwSampleAt> IwPopSample(IwSampleStack& stack) {
  const auto top = IwPeekSample(stack);
  if (top) stack.pop_back();
  return top;
}

IwResult<IwSpanFit> IwCheckHermiteSpan(const IwCurve& curve, const IwSampleAt& start,
                                       const IwSampleAt& end, const IwStretch& stretch,
                                       double squaredTolerance) {
  const double length = end.t - start.t;
  if (length < IwZeroBeside(end.t)) return {kSuccess, {true}};
  if (length < kShortSpan * stretch.length) {
    // Twice the jump, squared as the distances here are: a jump of 0.01 allows 0.02.
    squaredTolerance = std::max(squaredTolerance, 4 * stretch.jump * stretch.jump);
  }
  const auto cubic = IwHermiteCurve::OverSpan(start.sample, end.sample, length);
  double largest = 0;
  for (const double fraction : {0.25, 0.5, 0.75}) {
    const auto point = curve.EvaluatePoint(start.t + fraction * length);
    if (!point) return {point.status};
    const double squared = (*point - *cubic.EvaluatePoint(fraction)).LengthSquared();
    if (squared > squaredTolerance) {
      // An ordinary miss is a success that answers false; on the shortest spans it is an error, so
      // that splitting can't go on without end. The largest value covers just the fractions before
      // the miss.
      return {length < kShortestSpan * stretch.length ? kError : kSuccess, {false, largest}};
    }
    largest = std::max(largest, squared);
  }
  return {kSuccess, {true, largest}};
}

IwStatus IwAppendHermiteSpan(const IwSampleAt& start, const IwSampleAt& end,
                             IwHermiteSpans& spans) {
  // The first span brings its start along; each later one must begin at the last joint, within
  // rounding.
  const IwVector3d& first = start.sample.point;
  if (spans.parameters.empty()) {
    spans.parameters.push_back(start.t);
    spans.points.push_back(first);
  } else if (std::abs(spans.parameters.back() - start.t) > kSameJoint * IwZeroBeside(start.t) ||
             first.DistanceTo(spans.points.back()) > kSameJoint * IwZeroAt(first)) {
    return kError;
  }
  const auto bezier =
      IwHermiteCurve::OverSpan(start.sample, end.sample, end.t - start.t).GetBezierPoints();
  spans.parameters.push_back(end.t);
  // Leaves out the shared first point, so two spans make 3 parameters and 7 points.
  spans.points.insert(spans.points.end(), bezier.begin() + 1, bezier.end());
  return kSuccess;
}

IwResult<IwBSplinePtr> IwBuildCurveFromHermiteSpans(IwContext* context, double tolerance,
                                                    IwHermiteSpans spans, IwArcs arcs) {
  if (spans.parameters.empty()) return {};
  if (spans.points.size() != 3 * spans.parameters.size() - 2) return {kDegenerate};
  // A single span isn't tried as an arc. Null without an error goes on to the cubics.
  if (arcs == IwArcs::kRecognize && spans.parameters.size() > 2) {
    if (auto arc = BuildArc(context, spans, tolerance); !arc || arc.value) return arc;
  }
  // Three at the inner joints lets each cubic keep its own Bezier points. With 3 parameters the
  // knots number 4 + 3 + 4 = 11, which is 7 points plus 4.
  std::vector<std::uint32_t> multiplicities(spans.parameters.size(), 3);
  multiplicities.front() = multiplicities.back() = 4;
  return IwBSplineCurve::CreateFromData(
      context,
      {3, 3, {std::move(spans.points)}, {std::move(spans.parameters), std::move(multiplicities)}});
}

IwResult<IwBSplinePtr> IwCreateHermiteSpline(IwContext* context, std::span<const IwVector3d> points,
                                             std::span<const IwVector3d> tangents,
                                             std::span<const double> parameters) {
  const size_t count = points.size();
  if (count < 2 || tangents.size() != count || parameters.size() != count) return {kError};
  if (parameters.front() > parameters.back()) return {IwReportStatus(kError)};
  const auto sampleAt = [&](size_t i) {
    return IwSampleAt{parameters[i], {points[i], tangents[i]}};
  };
  IwHermiteSpans spans;
  for (size_t i = 1; i < count; ++i) {
    const IwStatus status = IwAppendHermiteSpan(sampleAt(i - 1), sampleAt(i), spans);
    if (IwFailed(status)) return {status};
  }
  // The tolerance of 0 has no effect, as only the arc search reads it.
  return IwBuildCurveFromHermiteSpans(context, 0, std::move(spans), IwArcs::kAsCubics);
}

IwResult<IwBSplinePtr> IwApproximateCurveAtBreaks(const IwCurve& curve, IwContext* context,
                                                  double tolerance) {
  auto result = curve.ApproximateByBSpline(context, curve.GetKnotsAndMultiplicities().values,
                                           tolerance, IwArcs::kRecognize);
  return {result.status, std::move(result.value.curve)};
}

double IwBlendWeight(double t, IwBlendKind kind) {
  switch (kind) {
    case IwBlendKind::kCosine:
      return CosineFall(t);
    case IwBlendKind::kDoubleCosine:
      // The first fall is turned into a rise and eased again: at 0.25, 0.854 becomes 0.146 and
      // then 0.948, so the ends are flatter.
      return CosineFall(1 - CosineFall(t));
    case IwBlendKind::kCubic:
      return CubicFall(t);
    default:
      return 1 - t;
  }
}
