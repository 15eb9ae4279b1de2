#include "geom/records/curves/CurveToPolyline.h"

#include <algorithm>
#include <numbers>

#include "geom/records/VectorRoutines.h"
#include "geom/records/boundary/CurveChain.h"
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/curves/PointParameter.h"
#include "numeric/FitPlan.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace records {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kMostPoints = 5000;

Dtk_Result<polyline> Through(std::vector<Dtk_pnt> points, int status = dtkNoError) {
  polyline made;
  made.points = std::move(points);
  return {status, std::move(made)};
}

Dtk_Result<polyline> WithHeader(Dtk_Result<polyline> made, const entity_header& header) {
  if (made) made.value.header = header;
  return made;
}

std::vector<double> EvenSteps(const Dtk_Range& range, int count) {
  return Subdivided(std::array{range.start, range.end}, std::max(count, 2) - 1);
}

Dtk_Result<polyline> Evenly(const curve_function& at, const Dtk_Range& range) {
  auto points = sample_points(at, EvenSteps(range, Dtk_API::GetConfiguration().DISCRETISATION));
  return Through(std::move(points.value), points.status);
}

// Refining

struct StepTest {
  double tolerance = 0;
  int mode = 0;

  bool Passes(const Dtk_pnt& from, const Dtk_pnt& middle, const Dtk_pnt& to) const {
    if (mode != kByChordDeviation) return points_collinear(middle, from, to, tolerance);
    return (middle - (from + (to - from) / 2)).Norm() <= tolerance;
  }
};

struct Step {
  double start, end;
  Dtk_pnt from, to;
};

// Both halves are tested too, since the middle of an S lies on its chord.
bool IsStraight(const curve_function& at, const Step& step, const Dtk_pnt& middle,
                const StepTest& test) {
  const auto isHalfStraight = [&](double part, const Dtk_pnt& from, const Dtk_pnt& to) {
    const Dtk_Result<Dtk_pnt> between = at(std::lerp(step.start, step.end, part));
    return between && test.Passes(from, *between, to);
  };
  return test.Passes(step.from, middle, step.to) && isHalfStraight(0.25, step.from, middle) &&
         isHalfStraight(0.75, middle, step.to);
}

Dtk_Result<curve_samples> Refined(const curve_function& at, const Dtk_Range& range,
                                  const StepTest& test) {
  constexpr double kShortestStep = 0.001;  // of the range
  // What lies ahead, the next point last.
  std::vector<double> ahead =
      EvenSteps(range, std::min(Dtk_API::GetConfiguration().BASE_DISCRETISATION, kMostPoints));
  std::ranges::reverse(ahead);
  auto pointsAhead = sample_points(at, ahead);
  if (!pointsAhead) return {pointsAhead.status};

  curve_samples done;
  while (!ahead.empty()) {
    const bool maySplit =
        !done.parameters.empty() && done.parameters.size() + ahead.size() < kMostPoints &&
        std::abs(ahead.back() - done.parameters.back()) > kShortestStep * std::abs(range.Length());
    if (maySplit) {
      const double t = (done.parameters.back() + ahead.back()) / 2;
      const Dtk_Result<Dtk_pnt> middle = at(t);
      if (!middle) return {middle.status};
      const Step step{done.parameters.back(), ahead.back(), done.chain.points.back(),
                      pointsAhead->back()};
      if (!IsStraight(at, step, *middle, test)) {
        ahead.push_back(t);
        pointsAhead.value.push_back(*middle);
        continue;
      }
    }
    done.parameters.push_back(ahead.back());
    done.chain.points.push_back(pointsAhead->back());
    ahead.pop_back();
    pointsAhead.value.pop_back();
  }
  return {dtkNoError, std::move(done)};
}

Dtk_Result<polyline> ChainOf(Dtk_Result<curve_samples> samples) {
  return {samples.status, std::move(samples.value.chain)};
}

// Curves of degree 1

bool HasDegreeOne(const curve_entity* curve) {
  if (!curve) return false;
  if (const auto* c = curve->as<b_spline_curve_block>()) return c->degree == 1;
  if (const auto* c = curve->as<trimmed_curve>()) return HasDegreeOne(c->basis_curve.get());
  if (const auto* c = curve->as<curve_replica>()) return HasDegreeOne(c->parent_curve.get());
  if (const auto* c = curve->as<offset_curve_fields>()) return HasDegreeOne(c->basis_curve.get());
  return curve->as<line>() || curve->as<polyline>();
}

Dtk_Result<curve_samples> Corners(const nurbs_curve_ptr& form) {
  const std::optional<BSpline> spline = form ? to_spline(*form) : std::nullopt;
  if (!spline || spline->degree != 1) return {dtkTypeNotSupported};
  return {dtkNoError,
          {Through(form->control_points_list).value,
           {spline->knots.begin() + 1, spline->knots.end() - 1}}};
}

// The curve that a select of B-splines holds, or that its own block makes.
std::shared_ptr<curve_entity> Unwrapped(const b_spline_curve& holder) {
  if (holder.member()) return holding<curve_entity>(holder.share());
  auto own = std::make_shared<uniform_curve>();
  static_cast<b_spline_curve_block&>(*own) = holder;
  return holding<curve_entity>(own);
}

// Whole curves

Dtk_Result<polyline> FullCircle(const circle& curve) {
  const std::optional<placed_frame> frame = frame_of(curve);
  if (!frame) return {dtkTypeNotSupported};
  const bool isLevel = Dtk_dir(frame->z.x, frame->z.y, 0) == Dtk_dir();
  const Dtk_pnt start = frame->origin + curve.radius * (isLevel ? Dtk_dir(1, 0, 0) : frame->x);
  return circle_arc_to_polyline(curve, start, start);
}

Dtk_Result<polyline> Joined(const composite_curve& curve) {
  constexpr double kEndsMeet = 0.001;
  composite_curve pieces;
  for (const auto& segment : curve.segments) {
    if (!segment || !segment->parent_curve) continue;
    Dtk_Result<polyline> piece = curve_to_polyline(*segment->parent_curve);
    if (!piece->points.empty())
      pieces.segments.push_back(new_segment_of(
          holding<curve_entity>(std::make_shared<polyline>(std::move(piece.value)))));
  }
  if (pieces.segments.empty()) return {dtkTypeNotSupported};
  orient_chain_segments(pieces, kEndsMeet);
  std::vector<Dtk_pnt> points;
  for (const auto& segment : pieces.segments) {
    const std::vector<Dtk_pnt>& more = segment->parent_curve->as<polyline>()->points;
    const bool goesOn = !points.empty() && points.back().IsEqual(more.front(), kEndsMeet);
    points.insert(points.end(), more.begin() + (goesOn ? 1 : 0), more.end());
  }
  return Through(std::move(points));
}

Dtk_Result<polyline> OfForm(const nurbs_curve_ptr& form, const std::optional<StepTest>& test) {
  const std::optional<BSpline> spline = form ? to_spline(*form) : std::nullopt;
  if (!spline) return {dtkTypeNotSupported};
  if (!test) return Evenly(sampling_function(*form), domain_of(*spline));
  return ChainOf(form->degree == 1 ? Corners(form)
                                   : Refined(sampling_function(*form), domain_of(*spline), *test));
}

// In even steps where there is no test.
Dtk_Result<polyline> Whole(const curve_entity& curve, const std::optional<StepTest>& test) {
  if (const auto* c = curve.as<line>()) return Through({c->start_point, line_end_point(*c)});
  if (const auto* c = curve.as<polyline>()) return Through(c->points);
  if (const auto* c = curve.as<circle>())
    return test ? ChainOf(Refined(conic_function(*c), {0, 2 * kPi}, *test)) : FullCircle(*c);
  if (const auto* c = curve.as<ellipse>())
    return test ? ChainOf(Refined(conic_function(*c), {0, 2 * kPi}, *test))
                : ellipse_arc_to_polyline(*c);
  if (const auto* c = curve.as<composite_curve>()) return Joined(*c);
  const nurbs_curve_ptr fit = test ? nullptr : convert_curve_to_b_spline_tol(curve);
  return OfForm(fit ? fit : curve_to_b_spline(curve).form, test);
}

std::vector<double> PieceEnds(const nurbs_curve& curve, const Dtk_Range& domain) {
  const bool mayJump = std::ranges::count(curve.knot_multiplicities, curve.degree + 1) > 0;
  std::vector<double> ends{domain.start};
  for (size_t i = 0; i < curve.knots.size(); ++i)
    if (domain.start < curve.knots[i] && curve.knots[i] < domain.end &&
        (!mayJump || curve.knot_multiplicities[i] > curve.degree))
      ends.push_back(curve.knots[i]);
  ends.push_back(domain.end);
  return ends;
}

}  // namespace

Dtk_Result<polyline> curve_to_polyline(const curve_entity& curve) {
  return WithHeader(Whole(curve, std::nullopt), curve.header);
}

Dtk_Result<polyline> curve_to_polyline_tol(const curve_entity& curve, double tolerance, int mode) {
  return WithHeader(Whole(curve, StepTest{tolerance, mode}), curve.header);
}

Dtk_Result<polyline> circle_arc_to_polyline(const circle& curve, const Dtk_pnt& a, const Dtk_pnt& b,
                                            bool forward) {
  constexpr double kStep = kPi / 6, kSameAngle = 1e-8;
  trim_pair trims;
  trims.start.slots[0] = a;
  trims.end.slots[0] = b;
  const std::optional<Dtk_Range> angles = arc_range(curve, trims, trim_reading::first_slot);
  if (!angles) return {dtkTypeNotSupported};
  std::vector<double> inner;
  for (int k = 1; k * kStep < angles->Length() - kSameAngle; ++k)
    inner.push_back(angles->start + k * kStep);
  auto points = sample_points(conic_function(curve), inner);
  if (!points) return {points.status};
  points.value.insert(points.value.begin(), a);
  points.value.push_back(b);
  if (!forward) std::ranges::reverse(points.value);
  return WithHeader(Through(std::move(points.value)), curve.header);
}

Dtk_Result<polyline> ellipse_arc_to_polyline(const ellipse& curve, const trim_pair& trims) {
  const std::optional<Dtk_Range> angles = arc_range(curve, trims, trim_reading::first_slot);
  if (!angles) return {dtkTypeNotSupported};
  return WithHeader(Evenly(conic_function(curve), *angles), curve.header);
}

Dtk_Result<polyline> sample_curve_to_polyline(const curve_entity& curve, const Dtk_Range& range) {
  return Evenly(sampling_function(curve), range);
}

Dtk_Result<curve_samples> curve_to_polyline_with_parameters(const curve_entity& curve,
                                                            const Dtk_Range& range,
                                                            double tolerance, int mode) {
  if (const auto* c = curve.as<super_curve>(); c && preferred_curve(*c))
    return curve_to_polyline_with_parameters(*preferred_curve(*c), range, tolerance, mode);
  if (const auto* c = curve.as<b_spline_curve>())
    return curve_to_polyline_with_parameters(*Unwrapped(*c), range, tolerance, mode);
  if (HasDegreeOne(&curve)) {
    nurbs_curve_ptr form = curve_to_b_spline(curve).form;
    if (!form) form = convert_curve_to_b_spline_tol(curve);  // an offset that goes round corners
    if (!form || form->degree == 1) return Corners(form);
    return Refined(sampling_function(*form), {form->knots.front(), form->knots.back()},
                   {tolerance, mode});
  }
  return Refined(sampling_function(curve), range, {tolerance, mode});
}

Dtk_Result<polyline> sample_curve_to_polyline_tol(const curve_entity& curve, const Dtk_Range& range,
                                                  double tolerance, int mode) {
  return ChainOf(curve_to_polyline_with_parameters(curve, range, tolerance, mode));
}

std::vector<polyline> b_spline_curve_to_polylines(const nurbs_curve& curve) {
  const std::optional<BSpline> spline = to_spline(curve);
  if (!spline) return {};
  if (curve.degree == 1)
    return {WithHeader(Through(curve.control_points_list), curve.header).value};
  const std::vector<double> ends = PieceEnds(curve, domain_of(*spline));
  const StepTest test{Dtk_API::GetConfiguration().SEUIL_COLINEARITE};
  const curve_function at = sampling_function(curve);
  std::vector<polyline> pieces;
  for (size_t i = 0; i + 1 < ends.size(); ++i) {
    // At a jump the knot itself belongs to the next piece.
    const Dtk_Range range{ends[i],
                          i + 2 < ends.size() ? std::nextafter(ends[i + 1], ends[i]) : ends[i + 1]};
    Dtk_Result<polyline> piece = WithHeader(ChainOf(Refined(at, range, test)), curve.header);
    if (!piece) return {};
    pieces.push_back(std::move(piece.value));
  }
  return pieces;
}

}  // namespace records
