/*
 * Makes NURBS curves from points: arcs and blends by setting a few poles, cubics from points with
 * tangents or samples of a curve, and interpolating curves by solving for the poles. The
 * interpolating functions differ in where their parameters and knots come from; apart from
 * polylines they all meet in Through, which tries again with other parameters when the system
 * fails. Where a curve may swing out, a second one is made, and the lengths of the two pole
 * polygons decide. Failure travels up as a null pointer.
 */
#include "cdtk/nurbs/fit/ThroughPoints.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/NurbsRepair.h"
#include "cdtk/nurbs/fit/BezierChain.h"
#include "numeric/CubicSpline.h"
#include "numeric/PeriodicValue.h"

namespace {

using namespace cdtk;
using Ptr = CDtk3d_CNurbs::Ptr;
using Points = std::vector<Dtk_pnt>;
using Tangents = CDtk_EndTangents<Dtk_dir>;

constexpr double kQuarterCircleWeight = std::numbers::sqrt2 / 2;
constexpr size_t kFewestInRing = 3;
constexpr double kSuspectPolygon = 1.5;  // its length by that of the polyline through the points

template <class Nurbs>
std::unique_ptr<Nurbs> OverPoleCount(std::unique_ptr<Nurbs> curve) {
  if (curve) curve->NormalizeToPoleCount();
  return curve;
}

// --- Blends ---

// The length of the two outer legs with which each of the two inner ones is as long.
double BlendLeg(const CDtk_BlendEnd& start, const CDtk_BlendEnd& end) {
  // With unit tangents and scales of 1, each inner leg is half of |chord + leg * spread|. Setting
  // that equal to leg gives a quadratic equation, of which the positive root is taken. From (1, 0)
  // going up and from (0, 1) going right, product is -2, openness is 2 and the leg is 0.414, as in
  // a quarter circle.
  constexpr double kOpposite = 0.01, kShortestLeg = 0.01;
  const Dtk_dir spread = start.tangent - end.tangent, chord = start.point - end.point;
  const double openness = 4 - spread.SquareNorm();
  if (openness < kOpposite) {
    // Opposite tangents bring openness close to 0, by which the root would be divided. A chord of
    // 4 along them gives four legs of 1; a chord square to them gives outer legs of half its
    // length.
    const double leg = std::abs(chord.DotProduct(start.tangent)) / 4;
    return leg < kShortestLeg ? chord.Norm() / 2 : leg;
  }
  const double product = spread.DotProduct(chord);
  return (product + std::sqrt(product * product + openness * chord.SquareNorm())) / openness;
}

// --- Cubics ---

Dtk_dir TangentOrChord(std::span<const Dtk_pnt> points, std::span<const Dtk_dir> tangents,
                       size_t i) {
  constexpr double kMissing = 1e-4;
  // A given tangent keeps its length, which therefore scales the leg made from it. A missing one
  // takes the direction between the two neighbours, or at an end that of the one chord there.
  if (tangents[i].Norm() >= kMissing) return tangents[i];
  return (points[std::min(i + 1, points.size() - 1)] - points[i > 0 ? i - 1 : 0]).GetNormalized();
}

// The legs are a third of the chords.
Ptr CubicSpans(std::span<const Dtk_pnt> points, std::span<const Dtk_dir> tangents,
               std::span<const double> params, bool balancesSeam) {
  constexpr double kSmoothSeam = 0.001;  // a sine
  const size_t count = points.size();
  if (count < 2 || tangents.size() < count || params.size() < count) return nullptr;
  const auto tangent = [&](size_t i) { return TangentOrChord(points, tangents, i); };
  const auto leg = [&](size_t span) { return Distance(points[span], points[span + 1]) / 3; };
  Points poles{points[0]};
  // Each span adds three poles and starts in the last pole of the one before: 4 points make 10
  // poles.
  for (size_t i = 0; i + 1 < count; ++i)
    poles.insert(poles.end(), {points[i] + leg(i) * tangent(i),
                               points[i + 1] - leg(i) * tangent(i + 1), points[i + 1]});
  // Where the curve closes without a corner, both legs at the seam take the shorter length. With
  // unit tangents and end chords of 3 and 6 the legs are 1 and 2, and both become 1.
  if (balancesSeam && Distance(points.front(), points.back()) < kTolerance &&
      CrossNorm(tangent(0), tangent(count - 1)) < kSmoothSeam) {
    const double shorter = std::min(leg(0), leg(count - 2));
    poles[1] = points.front() + shorter * tangent(0);
    poles[poles.size() - 2] = points.back() - shorter * tangent(count - 1);
  }
  return CDtk3d_CNurbs::Make(
      {4, std::move(poles), {}, CDtk_MakeKnotsFromBreaks(3, 0, params.first(count))});
}

// Ends that are apart by no more than rounding become one point. The derivatives are averaged with
// their lengths, so speeds of 2 and 4 become 3, but only when their directions are within about 11
// degrees, so that a real corner stays.
void CloseSeam(Points& points, std::vector<Dtk_dir>& derivatives) {
  constexpr double kEndsMeet = 1e-8, kStandsStill = 1e-6;
  constexpr double kSmoothSeam = 0.98;  // a cosine
  if (!(Distance(points.front(), points.back()) < kEndsMeet)) return;
  points.front() = points.back() = Midpoint(points.front(), points.back());
  Dtk_dir first = derivatives.front(), last = derivatives.back();
  if (first.Normalize() > kStandsStill && last.Normalize() > kStandsStill &&
      first.DotProduct(last) > kSmoothSeam)
    derivatives.front() = derivatives.back() = (derivatives.front() + derivatives.back()) / 2;
}

template <class Pnt>
std::vector<double> Flattened(const std::vector<Pnt>& points) {
  std::vector<double> numbers;
  for (const Pnt& point : points) numbers.insert(numbers.end(), {point.x, point.y, point.z});
  return numbers;
}

Ptr CubicThroughSamples(CDtk3d_Samples samples, std::vector<Dtk_dir> derivatives) {
  if (samples.points.size() < 2) return nullptr;
  CloseSeam(samples.points, derivatives);
  const std::optional<BSpline> cubic =
      CubicThroughPoints({3, Flattened(samples.points), Flattened(derivatives), samples.params});
  auto repaired = cubic ? CDtk_RepairCurve(CDtk_TablesOf(*cubic)) : std::nullopt;
  return repaired ? CDtk3d_CNurbs::Make(std::move(repaired->tables)) : nullptr;
}

// With another sample in each span where the cubic strays from the curve, unless the span is
// shorter than the tolerance, or the curve jumps there: an offset does so at a corner.
CDtk3d_Samples WithMissedPlaces(const CDtk3d_Samples& samples, const CDtk3d_Curve& curve,
                                const CDtk3d_CNurbs& cubic, double tolerance) {
  constexpr double kJumpPart = 1e-9;  // of the curve's range
  const auto& [points, params] = samples;
  const double jump = kJumpPart * (params.back() - params.front());
  CDtk3d_Samples closer{{points.front()}, {params.front()}};
  const auto add = [&](double t, const Dtk_pnt& point) {
    closer.params.push_back(t);
    closer.points.push_back(point);
  };
  for (size_t i = 1; i < params.size(); ++i) {
    const auto strays = [&](double share) {
      const double t = std::lerp(params[i - 1], params[i], share);
      return Distance(cubic.PointAt(t), curve.PointAt(t)) > tolerance;
    };
    const double middle = std::midpoint(params[i - 1], params[i]);
    // The distance is measured at both quarters, but the new sample goes in the middle and halves
    // the span. An unchanged number of samples tells CDtk_CubicAlong that there was nothing to
    // add.
    if (params[i] - params[i - 1] > jump && Distance(points[i - 1], points[i]) > tolerance &&
        (strays(0.25) || strays(0.75)))
      add(middle, curve.PointAt(middle));
    add(params[i], points[i]);
  }
  return closer;
}

// --- Interpolation, in space and in the plane ---

std::optional<Points> SolveOnce(const Points& points, const CDtk_Collocation& where,
                                const Tangents& tangents) {
  if (!tangents.Any()) return CDtk_InterpolatePoints3dNoTangent({points}, where);
  auto poles = CDtk_InterpolatePoints3d({points}, where, tangents, CDtk_Shortcut::kYes);
  if (!poles) return std::nullopt;
  return std::move(poles->points);
}
auto SolveOnce(const CDtk2d_CNurbs::Points& points, const CDtk_Collocation& where,
               const CDtk2d_CNurbs::EndTangents& tangents) {
  return tangents.Any() ? CDtk2d_CNurbs::SolveInterpolationWithTangents(points, where, tangents)
                        : CDtk2d_CNurbs::SolveInterpolation(points, where);
}

auto ParamsOfLongLists(const Points& points, bool periodic) {
  return CDtkTools_ParametrizePoints(points, periodic);
}
auto ParamsOfLongLists(const CDtk2d_CNurbs::Points& points, bool periodic) {
  return CDtk2d_CNurbs::ChordLengthParams(points, periodic);
}

CDtk_Collocation StretchedTo(CDtk_Collocation where, KnotRange range) {
  // Knots and parameters go through the same map, so each point keeps its place among the knots.
  // For a range from 2 to 6, 0.25 becomes 3.
  for (std::vector<double>* values : {&where.knots, &where.params})
    for (double& t : *values) t = Stretched(t, {0, 1}, range);
  return where;
}

// A system that is all but singular passes its points with wide swings between them.
template <class Nurbs>
std::unique_ptr<Nurbs> UnlessItSwingsOut(std::unique_ptr<Nurbs> curve,
                                         std::unique_ptr<Nurbs> second) {
  constexpr double kSwingsOut = 1.02;  // the ratio of the polygons' lengths
  // A null first curve gives way to the second, and a null second never wins. Against a second
  // polygon of length 100, a first one of 101 stays and one of 103 goes.
  const bool takesSecond = second && (!curve || curve->Shape().PolygonLength() >
                                                    kSwingsOut * second->Shape().PolygonLength());
  return takesSecond ? std::move(second) : std::move(curve);
}

template <class Nurbs, class Pnt>
std::unique_ptr<Nurbs> Through(const std::vector<Pnt>& points, CDtk_Collocation where,
                               CDtk_EndTangents<CDtk_Vector<Pnt>> tangents) {
  if (where.periodic && points.size() < kFewestInRing) return nullptr;
  if (where.periodic) tangents = {};
  if (!AreSoundKnots(where.knots, where.order, where.periodic)) return nullptr;
  std::optional<std::vector<Pnt>> poles = SolveOnce(points, where, tangents);
  if (!poles) {
    // A failed system gets one more try, with knots made for the new parameters. They are
    // stretched to the range of the old knots, read before where is replaced, so that the curve
    // keeps the range it was asked for.
    std::optional<std::vector<double>> params = ParamsOfLongLists(points, where.periodic);
    if (!params) return nullptr;
    where = StretchedTo(CDtk_AveragedKnots(std::move(*params), where.order, where.periodic),
                        KnotRangeOf(where.knots, where.order, where.periodic));
    poles = SolveOnce(points, where, tangents);
  }
  if (!poles) return nullptr;
  return Nurbs::Make({where.order,
                      std::move(*poles),
                      {},
                      std::move(where.knots),
                      {where.periodic, where.uniform, true}});
}

template <class Nurbs, class Pnt>
std::unique_ptr<Nurbs> Polyline(std::vector<Pnt> points, int order, bool periodic) {
  if (periodic && points.size() < kFewestInRing) return nullptr;
  return Nurbs::Make({std::min(order, 2), std::move(points), {}, {}, {false, true, true}});
}

template <class Pnt>
bool GivesPolyline(const std::vector<Pnt>& points, int order) {
  return order < 3 || points.size() < 3;
}

// The values next to the ends with a tangent go that part of the way to their inner neighbours.
template <class Value, class Dir>
void FillTangentPlaces(std::vector<Value>& values, const CDtk_EndTangents<Dir>& tangents,
                       double part) {
  const size_t last = values.size() - 1;
  if (values.size() < 3) return;
  // With a part of 1/3, the value between 0 and 3 becomes 1. With three values and two tangents
  // both lines set the middle one, and the end's result stays.
  if (tangents.start) values[1] = values[0] + part * (values[2] - values[0]);
  if (tangents.end) values[last - 1] = values[last] + part * (values[last - 2] - values[last]);
}

template <class Nurbs, class Pnt>
std::unique_ptr<Nurbs> OnFittedKnots(std::vector<Pnt> points, int order,
                                     const CDtk_EndTangents<CDtk_Vector<Pnt>>& tangents,
                                     bool periodic, auto parametrize) {
  if (GivesPolyline(points, order))
    return OverPoleCount(Polyline<Nurbs>(std::move(points), order, periodic));
  // The reserved places are filled before parametrize sees the points, since whatever stood there
  // would otherwise count in the parameters.
  if (!periodic) FillTangentPlaces(points, tangents, 0.5);
  std::optional<CDtk_Collocation> where = parametrize(points, order, periodic);
  if (!where) return nullptr;
  std::unique_ptr<Nurbs> curve = Through<Nurbs>(points, *where, tangents);
  // A polygon more than half as long again as the polyline hints at wide swings, so a curve on
  // averaged knots competes with the first. The order is taken from where, as parametrize may have
  // lowered it.
  if (curve && where->uniform &&
      curve->Shape().PolygonLength() > kSuspectPolygon * PolylineLength(points)) {
    where = CDtk_AveragedKnots(*ParamsOfLongLists(points, periodic), where->order, periodic);
    curve = UnlessItSwingsOut(std::move(curve), Through<Nurbs>(points, *where, tangents));
  }
  return OverPoleCount(std::move(curve));
}

template <class Value>
void AddTangentPlaces(std::vector<Value>& values, const Tangents& tangents) {
  constexpr size_t kLongList = 5;
  // A list of up to four values gets extra places; in a longer one the values next to the ends are
  // overwritten. With a start tangent the parameters 0 and 3 become 0, 1 and 3.
  if (values.size() < kLongList) {
    if (tangents.start) values.insert(values.begin(), Value(values.front()));
    if (tangents.end) values.push_back(Value(values.back()));
  }
  FillTangentPlaces(values, tangents, 1.0 / 3);
}

// Where each pole has the most say.
std::vector<double> ParamsOfPoles(const CDtk_Collocation& where) {
  const KnotRange range = KnotRangeOf(where.knots, where.order, where.periodic);
  std::vector<double> params;
  // Each pole gets the mean of the order - 1 knots after its first one: 0, 0, 0, 0, 1, 1, 1, 1
  // with order 4 give 0, 1/3, 2/3 and 1. In a ring such a mean may lie outside the range and is
  // brought back into it.
  for (auto first = where.knots.begin(); first + where.order != where.knots.end(); ++first) {
    const double mean = std::accumulate(first + 1, first + where.order, 0.0) / (where.order - 1);
    params.push_back(where.periodic ? PeriodicValue(mean, range.start, range.end) : mean);
  }
  return params;
}

CDtk_Collocation RingAtParams(std::vector<double> params, int order) {
  // The way from the last point back to the first has no parameter of its own and gets the mean
  // step: 0, 1, 2, 3 make a turn from 0 to 4.
  const double steps = static_cast<double>(params.size() - 1);
  const KnotRange turn{params.front(), params.back() + (params.back() - params.front()) / steps};
  for (double& t : params) t = Stretched(t, turn, {0, 1});
  CDtk_Collocation where = CDtk_AveragedKnots(params, order, true);
  // The averaging turned the parameters round, and this shift makes up for it. If the first one
  // came out as 0.75 in a turn from 0 to 4, the range becomes 1 to 5 and the first point lies at
  // 4, one whole turn after the given 0.
  const double seam = (1 - where.params.front()) * (turn.end - turn.start);
  return StretchedTo(std::move(where), {turn.start + seam, turn.end + seam});
}

}  // namespace

Ptr CDtk_NurbsOnRange(CDtk_NurbsData<Dtk_pnt> data, double t1, double t2) {
  // Cleared before the curve is made, so that the trimming works on an open curve.
  data.form.periodic = false;
  Ptr curve = CDtk3d_CNurbs::Make(std::move(data));
  return curve && curve->TrimToRange(t1, t2) ? std::move(curve) : nullptr;
}

// An exact quarter of a circle when the two legs are equally long and square to each other; other
// corners give a quarter of an ellipse.
Ptr CDtk_ThreePointArc(const Dtk_pnt& start, const Dtk_pnt& corner, const Dtk_pnt& end) {
  return CDtk3d_CNurbs::FromPoles(3, {start, corner, end}, {1, kQuarterCircleWeight, 1});
}

// The centre and the start fix the circle, and the arc first ends on it in the direction of the
// given end. Then the outer legs are laid along the tangents and the last pole moves to the real
// end, so that an end at a slightly different radius is still met exactly.
Ptr CDtk_TangentArc(const Dtk_Axis& start, const Dtk_Axis& end, const Dtk_pnt& centre) {
  Dtk_dir toStart = start.point - centre;
  const double radius = toStart.Normalize();
  const Dtk_dir toEnd = (end.point - centre).GetNormalized();
  Dtk_dir normal = toStart.CrossProduct(toEnd);
  if (normal.Norm() < kTolerance &&
      toStart.DotProduct(toEnd) < 0)  // half a turn: the tangent tells
    normal = toStart.CrossProduct(start.direction);
  // An end in the same direction from the centre as the start leaves no plane to turn in, and
  // gives null.
  if (!(normal.Normalize() >= kTolerance)) return nullptr;
  Ptr arc = CDtk3d_CNurbs::FromCurve(
      CDtk3d_Circle(CDtk3d_Circle::Arc{centre, start.point, centre + radius * toEnd, normal}));
  // With three poles the middle one would serve both ends, and the second tangent would undo the
  // first.
  if (arc && arc->PoleCount() < 4) arc = arc->RaiseOrder(4);
  if (!arc) return nullptr;

  CDtk_NurbsData<Dtk_pnt> data = arc->Shape().Tables();
  Points& poles = data.poles;
  Dtk_pnt& handle = poles[poles.size() - 2];
  poles[1] = CDtk_OntoTangent(poles[1], poles[0], start.direction);
  // The handle moves by the same step as the last pole, which keeps the leg on the tangent. This
  // has to come before the last pole is replaced.
  handle = CDtk_OntoTangent(handle, poles.back(), end.direction) + (end.point - poles.back());
  poles.back() = end.point;
  data.form.interpolated = true;
  return OverPoleCount(CDtk3d_CNurbs::Make(std::move(data)));
}

Ptr CDtk_RationalBlend(const CDtk_BlendEnd& start, const CDtk_BlendEnd& end) {
  CDtk_NurbsData<Dtk_pnt> data{.order = 3, .form = {.interpolated = true}};
  if (end.tangent.Norm() > kTolerance) {
    // The middle pole is set halfway between its neighbours, so the legs on both sides of it are
    // in line and leave no corner. Scales other than 1 change the outer legs after BlendLeg has
    // balanced them.
    const double leg = BlendLeg(start, end);
    const Dtk_pnt second = start.point + leg * start.scale * start.tangent;
    const Dtk_pnt fourth = end.point + leg * end.scale * end.tangent;
    data.poles = {start.point, second, Midpoint(second, fourth), fourth, end.point};
    data.weights = {start.weight, kQuarterCircleWeight, (start.weight + end.weight) / 2,
                    kQuarterCircleWeight, end.weight};
    data.knots = CDtk_MakeBreakKnots(2, 0, 2);
  } else {
    // Without an end tangent one leg, along the start's, has to do. Its length comes from the
    // distance between the points, which therefore must not coincide.
    if (start.point.IsEqual(end.point, kTolerance)) return nullptr;
    const double leg = Distance(start.point, end.point) * start.scale / 2;
    data.poles = {start.point, start.point + leg * start.tangent, end.point};
    data.weights = {start.weight, kQuarterCircleWeight, end.weight};
  }
  return OverPoleCount(CDtk3d_CNurbs::Make(std::move(data)));
}

Ptr CDtk_PiecewiseCubic(std::span<const Dtk_pnt> points, std::span<const Dtk_dir> tangents) {
  std::vector<double> even;
  for (size_t i = 0; i < points.size(); ++i) even.push_back(static_cast<double>(i));
  // Two equal neighbours leave no parameters by chords; the points are then simply counted, 0, 1,
  // 2 and so on.
  const std::vector<double> params = CDtkTools_ParametrizePoints(points, false).value_or(even);
  return OverPoleCount(CubicSpans(points, tangents, params, false));
}

Ptr CDtk_PiecewiseCubic(std::span<const Dtk_pnt> points, std::span<const Dtk_dir> tangents,
                        std::span<const double> params) {
  return CubicSpans(points, tangents, params, true);
}

Ptr CDtk_CubicAlong(const CDtk3d_Curve& curve, double tolerance) {
  constexpr int kMostRounds = 20;          // each halves the steps at a corner
  constexpr size_t kMostSamples = 10'000;  // no cubic comes within a tolerance of 0
  CDtk3d_Samples samples = curve.Discretize(curve.Start(), curve.End(), tolerance);
  // Each round makes a new cubic from the old samples and the added ones. After 20 refinements, or
  // when the next list would pass the most samples allowed, the last cubic is returned although it
  // may still stray.
  for (int round = 0;; ++round) {
    std::vector<Dtk_dir> derivatives;
    for (const double t : samples.params) derivatives.push_back(curve.DerivativeAt(t));
    Ptr cubic = CubicThroughSamples(samples, std::move(derivatives));
    if (!cubic || round == kMostRounds) return cubic;
    CDtk3d_Samples closer = WithMissedPlaces(samples, curve, *cubic, tolerance);
    const size_t count = closer.points.size();
    if (count == samples.points.size() || count > kMostSamples) return cubic;
    samples = std::move(closer);
  }
}

Ptr CDtk_Interpolate(Points points, int order, const Tangents& tangents, bool periodic) {
  return OnFittedKnots<CDtk3d_CNurbs>(std::move(points), order, tangents, periodic,
                                      [](const Points& places, int itsOrder, bool isRing) {
                                        return CDtkTools_InterpolationParameters({places}, itsOrder,
                                                                                 isRing);
                                      });
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::Interpolate(Points points, int order, const EndTangents& tangents,
                                              bool periodic) {
  return OnFittedKnots<CDtk2d_CNurbs>(std::move(points), order, tangents, periodic,
                                      ComputeInterpolationParams);
}

Ptr CDtk_InterpolateAtParams(CDtk3d_Samples samples, int order, const Tangents& tangents,
                             bool periodic) {
  auto& [points, params] = samples;
  if (points.size() < 2 || params.size() != points.size()) return nullptr;
  if (!periodic) {
    // Both lists have the same length here, so they get their places alike and stay in step.
    AddTangentPlaces(points, tangents);
    AddTangentPlaces(params, tangents);
  }
  if (GivesPolyline(points, order)) return Polyline<CDtk3d_CNurbs>(points, order, periodic);
  order = std::min(order, static_cast<int>(points.size()));
  CDtk_Collocation where =
      periodic ? RingAtParams(params, order) : CDtk_AveragedKnots(params, order, false);
  where.uniform = true;
  // The result isn't normalized, so that its parameters stay those of the samples.
  return Through<CDtk3d_CNurbs>(points, std::move(where), tangents);
}

Ptr CDtk_InterpolateOnKnots(Points points, CDtk_Collocation where) {
  const int count = static_cast<int>(points.size());
  where.order = std::min(where.order, count);
  // An empty list of points has lowered the order to 0 and ends here too.
  if (where.order < 2 || where.params.size() != points.size()) return nullptr;
  if (where.knots.empty())
    where.knots = CDtkTools_MakeUniformKnots(count, where.order, where.periodic);
  where.uniform = true;
  return Through<CDtk3d_CNurbs>(points, std::move(where), {});
}

Ptr CDtk_InterpolateWithKnots(Points points, int order, std::vector<double> knots,
                              const Tangents& tangents, CDtk_NurbsForm form) {
  auto where = CDtkTools_InterpolationParameters({points}, order, form.periodic, std::move(knots));
  if (!where) return nullptr;
  where->uniform = form.uniform;
  // At order 2 the points are the poles, and a tangent would pull one off its place.
  const Tangents used = where->order > 2 ? tangents : Tangents{};
  Ptr curve = Through<CDtk3d_CNurbs>(points, *where, used);

  // The parameters were found without a look at the knots, and may make the curve swing out.
  where->params = ParamsOfPoles(*where);
  // The second curve has its parameters at the means of the knots, where each pole has a share in
  // its own point, as a solvable system needs. It wins only when the first is missing or has a
  // polygon over 2% longer.
  return UnlessItSwingsOut(std::move(curve),
                           Through<CDtk3d_CNurbs>(points, std::move(*where), used));
}
