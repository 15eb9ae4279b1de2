// B-spline curves from their data, and from geometric input.
#include <numeric>

#include "sources/tslib/curves/CurveSupport.h"
#include "sources/tslib/curves/HermiteSpans.h"
#include "sources/tslib/curves/IwEllipse.h"
#include "sources/tslib/curves/IwLine.h"
#include "sources/tslib/curves/IwOpenConics.h"

using enum IwStatus;

namespace {

constexpr double kClosedPolygon = 1e-6;  // end poles farther apart than this are reported

bool IsDimension(std::uint32_t dimension) { return dimension == 2 || dimension == 3; }

// The record is flattened before the curve takes it, so the kCreated event already finds it
// planar.
IwBSplinePtr NewCurve(IwContext* context, std::uint32_t dimension, gw_curve record) {
  if (dimension == 2) gw_curve_make_planar(record);
  return IwNew<IwBSplineCurve>(context, dimension, std::move(record));
}

// Checks counts only, not the order of the knots. The multiplicities must add up to the poles plus
// the degree plus one: 5 poles of a cubic need 9 knots.
bool SizesFit(const IwBSplineData& data) {
  const auto& [points, weights] = data.poles;
  const auto& [values, multiplicities] = data.knots;
  if (data.degree < 1 || data.degree > kGwMostDegree) return false;
  const size_t order = static_cast<size_t>(data.degree) + 1;
  return (weights.empty() || weights.size() == points.size()) && points.size() >= order &&
         values.size() == multiplicities.size() &&
         std::accumulate(multiplicities.begin(), multiplicities.end(), size_t{0}) ==
             points.size() + order;
}

// i / divisor for so many i, each once.
gw_distinct_knots EvenKnots(size_t count, size_t divisor) {
  gw_distinct_knots knots{{}, std::vector<std::uint32_t>(count, 1)};
  for (size_t i = 0; i < count; ++i) {
    knots.values.push_back(static_cast<double>(i) / static_cast<double>(divisor));
  }
  return knots;
}

gw_distinct_knots Clamped(gw_distinct_knots knots, int degree) {
  knots.multiplicities.front() = knots.multiplicities.back() =
      static_cast<std::uint32_t>(degree + 1);
  return knots;
}

// Repeats the poles after the first until the last ones match the first ones, which closes the
// curve smoothly on even knots. For a cubic with 5 poles, the last equal to the first, it appends
// poles 1 and 2 and makes 7. Ends too far apart are reported, but the work goes on with the first
// pole moved onto the last.
void WrapAround(IwControlPoints& poles, size_t degree) {
  auto& [points, weights] = poles;
  if (points.front().DistanceTo(points.back()) > kClosedPolygon) {
    IwReportStatus(kError);
    points.front() = points.back();
  }
  for (size_t i = 1; i < degree; ++i) {
    points.push_back(points[i]);
    if (!weights.empty()) weights.push_back(weights[i]);
  }
}

// Written as radius >= kIwZero so that NaN is refused along with radii that are too small.
bool IsArc(std::uint32_t dimension, const IwArc& arc, IwArcMode mode) {
  constexpr IwExtent1d kTurn{0, 360};
  return IsDimension(dimension) && arc.radius >= kIwZero && kTurn.Contains(arc.start) &&
         kTurn.Contains(arc.end) && (mode == IwArcMode::kQuadratic || mode == IwArcMode::kQuintic);
}

gw_arc_degree DegreeOf(IwArcMode mode) {
  return mode == IwArcMode::kQuintic ? gw_arc_degree::quintic : gw_arc_degree::quadratic;
}

// Conics.

// The equation in axes that are turned until it has no mixed term.
struct TurnedConic {
  // Stands for a x² + c y² + d x + e y + f = 0 in the turned axes; angle, in radians, leads from
  // the original X axis to the turned one.
  double angle, a, c, d, e, f;

  // The origin is given in the turned axes and is turned back here. The further turn affects only
  // the directions of the placement, not its origin.
  IwAxis2Placement PlacementAt(IwVector2d origin, double furtherTurn) const {
    const auto along = [](double to) { return IwVector3d{std::cos(to), std::sin(to), 0}; };
    IwAxis2Placement placement;
    placement.Set(origin.x * along(angle) + origin.y * along(angle + kIwPi / 2),
                  along(angle + furtherTurn), along(angle + furtherTurn + kIwPi / 2));
    return placement;
  }
  // Four times the determinant of the conic's symmetric matrix. It is zero for a conic that falls
  // apart into lines or a point, such as x² - y² = 0.
  double Determinant() const { return 4 * a * c * f - a * e * e - c * d * d; }
};

TurnedConic WithoutMixedTerm(const IwConicEquation& q) {
  double angle = 0;
  // The mixed term vanishes where tan(2 * angle) = b / (a - c). For xy - 1 = 0 the angle is 45
  // degrees, which gives a = 0.5 and c = -0.5. With b at 0 the axes stay as they are, so the
  // equation's own x and y are kept.
  if (q.b != 0) angle = std::abs(q.a - q.c) < kIwZero ? kIwPi / 4 : std::atan2(q.b, q.a - q.c) / 2;
  const double c = std::cos(angle);
  const double s = std::sin(angle);
  return {angle,
          c * c * q.a + c * s * q.b + s * s * q.c,
          s * s * q.a - c * s * q.b + c * c * q.c,
          c * q.d + s * q.e,
          c * q.e - s * q.d,
          q.f};
}

IwResult<IwBSplinePtr> CreateCentralConic(IwContext* context, const TurnedConic& q) {
  // Completing the squares gives a (x - cx)² + c (y - cy)² = level, from which the half axes
  // follow. For x² + 4y² - 4 = 0 the level is 4, and they are 2 and 1. Neither a nor c may be zero
  // here, which CreateConic ensures.
  const double level = q.d * q.d / (4 * q.a) + q.e * q.e / (4 * q.c) - q.f;
  const IwVector2d centre{-q.d / (2 * q.a), -q.e / (2 * q.c)};
  const double x = std::sqrt(std::abs(level / q.a));
  const double y = std::sqrt(std::abs(level / q.c));
  const IwAxis2Placement placement = q.PlacementAt(centre, 0);
  if (q.a * q.c < 0) {
    // When level and c differ in sign, level and a agree, so the branches cross the turned X axis.
    // For xy - 1 = 0 the level is 1 and c is -0.5, so x = y = √2 along the 45 degree line, with a
    // vertex at (1, 1). Otherwise the placement takes a further quarter turn and the half axes
    // swap.
    if (level / q.c < 0) return IwHyperbola::CreateHyperbola(context, placement, x, y);
    return IwHyperbola::CreateHyperbola(context, q.PlacementAt(centre, kIwPi / 2), y, x);
  }
  if ((q.a + q.c) * q.Determinant() > -kIwZero) return {kError};  // no real points
  if (std::abs(x - y) < kIwZero) return IwCircle::CreateFullCircle(context, placement, x);
  return IwEllipse::CreateEllipse(context, placement, x, y);
}

IwResult<IwBSplinePtr> CreateParabola(IwContext* context, const TurnedConic& q) {
  // One square term is next to nothing, and the larger one decides the axis. Here y² - 4x = 0
  // gives a focal length of 1; a negative one means that the parabola opens the other way, hence
  // the half turn. Dividing by d relies on the determinant test in CreateConic, since with a at 0
  // the determinant is -c d².
  if (std::abs(q.c) >= std::abs(q.a)) {
    const double focal = -q.d / (4 * q.c);
    const IwVector2d vertex{(q.e * q.e / (4 * q.c) - q.f) / q.d, -q.e / (2 * q.c)};
    return IwParabola::CreateParabola(context, q.PlacementAt(vertex, focal < 0 ? kIwPi : 0),
                                      std::abs(focal));
  }
  // The same with the axes' roles exchanged, so the parabola opens along the turned Y axis: x² -
  // 4y = 0 gives a focal length of 1 and a quarter turn forward.
  const double focal = -q.e / (4 * q.a);
  const IwVector2d vertex{-q.d / (2 * q.a), (q.d * q.d / (4 * q.a) - q.f) / q.e};
  return IwParabola::CreateParabola(context, q.PlacementAt(vertex, std::copysign(kIwPi / 2, focal)),
                                    std::abs(focal));
}

}  // namespace

IwResult<IwBSplinePtr> IwBSplineCurve::CreateFromData(IwContext* context, const IwBSplineData& data,
                                                      std::optional<IwExtent1d> interval) {
  if (!IsDimension(data.dimension) || !SizesFit(data)) return {kDegenerate};
  std::vector<double> knots;
  for (size_t i = 0; i < data.knots.values.size(); ++i) {
    knots.insert(knots.end(), data.knots.multiplicities[i], data.knots.values[i]);
  }
  // The span between two knots that differ by rounding has no tangent worth following.
  gw_knots_snap(knots, kIwZero);
  // A B-spline is fully defined only from knot number degree to knot number point count. For 7
  // cubic poles on the knots 0/11 to 10/11 that is 3/11 to 7/11; for clamped knots it is the whole
  // range.
  IwExtent1d part{knots[static_cast<size_t>(data.degree)], knots[data.poles.points.size()]};
  if (interval) {
    // The ends asked for are put onto knots that they miss only by rounding, so that cutting there
    // leaves no sliver of a span.
    part = {IwSnapToKnot(knots, interval->min, kIwZero),
            IwSnapToKnot(knots, interval->max, kIwZero)};
  }
  auto record =
      gw_curve_from_data({data.degree, knots, data.poles.weights, data.poles.points, part});
  if (!record) return {kError};

  IwBSplinePtr curve = NewCurve(context, data.dimension, std::move(record.value));
  // The constructor has already sent kCreated by now, so whoever handles that event sees the curve
  // before these two are set.
  curve->m_knotFlag = data.knotFlag;
  curve->m_form = data.form;
  return {kSuccess, std::move(curve)};
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateUniform(IwContext* context, std::uint32_t dimension,
                                                     int degree, IwControlPoints poles,
                                                     IwClosure closure) {
  const size_t count = poles.points.size();
  const auto p = static_cast<size_t>(degree);
  // The degree is tested first, because a negative one has become a huge p.
  if (degree < 1 || count <= p) return {kDegenerate};
  if (!poles.weights.empty() && poles.weights.size() != count) return {kDegenerate};

  if (closure == IwClosure::kOpen) {
    // Five cubic poles get the knots 0, 0.5 and 1 with the multiplicities 4, 1 and 4, which makes
    // the 9 they need.
    return CreateFromData(context, {dimension, degree, std::move(poles),
                                    Clamped(EvenKnots(count - p + 1, count - p), degree)});
  }
  WrapAround(poles, p);
  // WrapAround has left count + degree - 1 poles, which together with degree + 1 makes count + 2 *
  // degree knots: 11 for 5 cubic poles.
  return CreateFromData(
      context, {dimension, degree, std::move(poles), EvenKnots(count + 2 * p, count + 2 * p)});
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateDegenerate(IwContext* context, std::uint32_t dimension,
                                                        const IwVector3d& point) {
  if (!IsDimension(dimension)) return {kDegenerate};
  // Two equal poles on the knots 0 and 1 make a curve that stays at the point. CreateLine can't
  // serve here, as it refuses a chord without length.
  return CreateUniform(context, 3, 1, {{point, point}}, IwClosure::kOpen);
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateLine(IwContext* context, std::uint32_t dimension,
                                                  const IwSegment& segment, IwLineClass lineClass) {
  const IwVector3d chord = segment.end - segment.start;
  // The negated comparison refuses a NaN length as well as a short one.
  if (!IsDimension(dimension) || !(chord.Length() >= kIwZero)) return {kDegenerate};
  if (lineClass == IwLineClass::kAnalytic) {
    auto line = IwLine::CreateFromPoints(context, dimension, segment);
    return {line.status, std::move(line.value)};
  }
  IwBSplinePtr curve = NewCurve(context, dimension, gw_make_segment(segment.start, chord));
  curve->m_form = IwCurveForm::kPolyline;
  return {kSuccess, std::move(curve)};
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateCollapsedLine(IwContext* context,
                                                           const IwVector3d& point) {
  auto curve = CreateDegenerate(context, 3, point);
  if (curve) curve.value->m_form = IwCurveForm::kPolyline;
  return curve;
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateArc(IwContext* context, std::uint32_t dimension,
                                                 const IwArc& arc, IwArcMode mode) {
  if (!IsArc(dimension, arc, mode)) return {kDegenerate};
  auto record =
      gw_make_arc(arc.placement.GetAxes(), arc.radius, {arc.start, arc.end}, DegreeOf(mode));
  if (!record) return {kError};
  IwBSplinePtr curve = NewCurve(context, dimension, std::move(record.value));
  curve->m_form = IwCurveForm::kCircularArc;
  return {kSuccess, std::move(curve)};
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateEllipticArc(IwContext* context,
                                                         std::uint32_t dimension, const IwArc& arc,
                                                         double yRadius, IwArcMode mode) {
  if (!IsArc(dimension, arc, mode) || !(yRadius >= kIwZero)) return {kDegenerate};
  auto record = gw_make_elliptic_arc(arc.placement.GetAxes(), arc.radius, yRadius,
                                     {arc.start, arc.end}, DegreeOf(mode));
  if (!record) return {kError};
  IwBSplinePtr curve = NewCurve(context, dimension, std::move(record.value));
  curve->m_form = IwCurveForm::kEllipticArc;
  return {kSuccess, std::move(curve)};
}

// Takes the shorter way round. The radius comes from the start alone, and the end gives only a
// direction: around the origin from (2, 0, 0) towards (0, 5, 0), the arc has radius 2 and stops at
// (0, 2, 0).
IwResult<IwBSplinePtr> IwBSplineCurve::CreateArcThroughEnds(IwContext* context,
                                                            const IwVector3d& centre,
                                                            const IwSegment& ends, IwArcMode mode) {
  const IwVector3d from = ends.start - centre;
  const IwVector3d to = ends.end - centre;
  const IwVector3d normal = from.CrossProduct(to);
  const double angle = std::atan2(normal.Length(), from.Dot(to));
  // Near 0 or 180 degrees the cross product no longer fixes a plane for the arc.
  if (normal.IsZero() || angle < kIwZeroAngle || angle > kIwPi - kIwZeroAngle) return {kError};

  IwArc arc{{}, from.Length(), 0, IwDegrees(angle)};
  // With the X axis through the start and the normal from start to end, the arc runs forward from
  // 0 to the angle.
  arc.placement.SetFromZAxis(centre, normal, from);
  return CreateArc(context, 3, arc, mode);
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateCardinalSpline(IwContext* context,
                                                            std::vector<IwVector3d> points,
                                                            std::vector<double> tensions,
                                                            IwClosure closure) {
  if (points.size() < 2 || tensions.size() != points.size()) return {kDegenerate};
  const bool closed = closure == IwClosure::kClosed;
  if (closed) {
    // Closing repeats the first point as the last, together with its tension, so that the final
    // span leads back to the start.
    points.push_back(points.front());
    tensions.push_back(tensions.front());
  }
  const size_t last = points.size() - 1;
  const gw_distinct_knots knots = EvenKnots(points.size(), 1);

  const auto isTaut = [](double tension) { return std::abs(tension - 1) < kIwZero; };
  // A tension of 1 makes the tangent zero. When the first is 1 all of them have to be, and the
  // result is a polyline of degree 1 instead of cubic spans.
  if (isTaut(tensions.front())) {
    if (!std::ranges::all_of(tensions, isTaut)) return {kError};
    return CreateFromData(context, {3, 1, {std::move(points)}, Clamped(knots, 1)});
  }
  std::vector<IwVector3d> tangents;
  for (size_t i = 0; i <= last; ++i) {
    // On a closed curve the neighbours skip the repeated point: with 4 points last is 4, so point
    // 0 has point 3 before it and point 4 has point 1 after it. At an open end the point stands in
    // for its missing neighbour.
    const size_t before = i > 0 ? i - 1 : closed ? last - 1 : 0;
    const size_t after = i < last ? i + 1 : closed ? 1 : last;
    // The tangents are per unit of parameter, matching the knots 0, 1, 2 and so on. At tension 0,
    // neighbours 4 apart give a tangent of length 2.
    tangents.push_back((1 - tensions[i]) / 2 * (points[after] - points[before]));
  }
  return IwCreateHermiteSpline(context, points, tangents, knots.values);
}

IwResult<IwBSplinePtr> IwBSplineCurve::CreateConic(IwContext* context,
                                                   const IwConicEquation& equation) {
  const TurnedConic conic = WithoutMixedTerm(equation);
  // Refuses conics that fall apart into lines or a point, and NaN too. CreateParabola divides by d
  // or e and relies on this.
  if (!(std::abs(conic.Determinant()) >= kIwZero)) return {kError};
  if (std::abs(conic.a * conic.c) >= kIwZero) return CreateCentralConic(context, conic);
  return CreateParabola(context, conic);
}
