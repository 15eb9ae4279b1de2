/*
 * Writes straight geometry as B-splines of degree 1 and cuts B-splines that run straight down to
 * their two ends. Both reductions first test that the control points lie on a line and that no leg
 * turns back; only then does Chord evaluate the curve at its domain ends and join them over the
 * same domain. One reduction overwrites the spline's fields, the other puts a new record in its
 * place. The polyline and line functions edit their records directly.
 */
#include "geom/records/curves/StraightCurve.h"

#include <algorithm>

#include "geom/records/VectorRoutines.h"
#include "geom/records/curves/CurvePoint.h"

namespace records {
namespace {

// A repeated point counts as going on, since a leg of no length has no direction. Places 0, 2, 1
// on an axis fail: the legs 2 and -1 have the product -2.
bool GoesStraightOn(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c, double tolerance) {
  return points_collinear(a, b, c, tolerance) &&
         (a == b || b == c || (b - a).DotProduct(c - b) > 0);
}

// Needs at least one point. If the ends coincide the chord is zero, so any leg that moves fails
// the test and a closed curve never passes.
bool LegsPointForward(std::span<const Dtk_pnt> points) {
  const Dtk_dir chord = points.back() - points.front();
  return std::ranges::adjacent_find(points, [&](const Dtk_pnt& a, const Dtk_pnt& b) {
           return a != b && (b - a).DotProduct(chord) <= 0;
         }) == points.end();
}

// Over the same domain, and with the same header.
nurbs_curve_ptr Chord(const nurbs_curve& curve) {
  const b_spline_evaluator at(curve);
  if (!at.spline()) return nullptr;
  const Dtk_Range range = domain_of(*at.spline());
  // Evaluated rather than copied from the outer control points, which a curve with unclamped knots
  // doesn't reach.
  const auto start = at(range.start), end = at(range.end);
  if (!start || !end) return nullptr;
  return with_header(segment_to_b_spline(start->point, end->point, range), curve.header);
}

// The chord passes the same points at other parameters.
void MoveTrimsToChord(trimmed_curve& trimmed, const nurbs_curve& curve, const nurbs_curve& chord) {
  const b_spline_evaluator at(curve);
  const Dtk_pnt& start = chord.control_points_list[0];
  const Dtk_dir along = chord.control_points_list[1] - start;
  if (along.SquareNorm() == 0) return;
  // Each trim parameter becomes its point's share of the chord, carried over to the chord's knots:
  // a quarter of the way between knots 2 and 6 gives 3. Trims given as points, and parameters that
  // can't be evaluated, stay as they are.
  for (trimming_select* trim : {&trimmed.trim_1, &trimmed.trim_2})
    for (trimming_value& slot : trim->slots)
      if (double* t = std::get_if<double>(&slot))
        if (const Dtk_Result<curve_value> value = at(*t))
          *t = std::lerp(chord.knots[0], chord.knots[1],
                         (value->point - start).DotProduct(along) / along.SquareNorm());
}

}  // namespace

nurbs_curve_ptr segment_to_b_spline(const Dtk_pnt& from, const Dtk_pnt& to,
                                    const Dtk_Range& range) {
  constexpr int kLineForm = 6;
  const nurbs_curve_ptr form = to_record(BSpline{1,
                                                 3,
                                                 {range.start, range.start, range.end, range.end},
                                                 {from.x, from.y, from.z, to.x, to.y, to.z}});
  if (form) form->curve_form = kLineForm;
  return form;
}

nurbs_curve_ptr line_to_b_spline(const line& curve) {
  return segment_to_b_spline(curve.start_point, line_end_point(curve));
}

nurbs_curve_ptr polyline_to_b_spline(const polyline& curve) {
  uniform_curve corners;
  polyline_to_b_spline_points(curve, corners);
  return uniform_curve_to_b_spline(corners);
}

void polyline_to_b_spline_points(const polyline& curve, b_spline_curve_block& filled) {
  filled.degree = 1;
  filled.control_points_list = curve.points;
}

void set_line_ends(line& curve, const Dtk_pnt& start, const Dtk_pnt& end) {
  curve.dir = {(end - start).GetNormalized(), (end - start).Norm()};
  curve.start_point = start;
  curve.end_point = end;
  if (curve.pnt) curve.pnt = start;
}

bool straighten_b_spline_curve(curve_entity& curve, double tolerance) {
  auto* spline = curve.as<nurbs_curve>();
  if (!spline || spline->control_points_list.size() < 3) return false;
  const std::vector<Dtk_pnt>& p = spline->control_points_list;
  // Three points are tried first, to turn down a bent curve before the loop goes through all its
  // triples.
  if (!points_collinear(p.front(), p[p.size() / 2], p.back(), tolerance) || !LegsPointForward(p))
    return false;
  for (size_t i = 0; i + 2 < p.size(); ++i)
    if (!points_collinear(p[i], p[i + 1], p[i + 2], tolerance)) return false;
  const nurbs_curve_ptr chord = Chord(*spline);
  if (!chord) return false;
  // Nothing changes before the chord exists, so a failure leaves the curve as it was. The weights
  // go along, as their number must match the points.
  spline->degree = 1;
  spline->control_points_list = chord->control_points_list;
  spline->knots = chord->knots;
  spline->knot_multiplicities = chord->knot_multiplicities;
  spline->weights = chord->weights;
  return true;
}

void simplify_straight_b_spline(curve_entity& curve) {
  constexpr size_t kMostPointsLeftAlone = 5000;
  constexpr double kOnLine = 1e-4;
  auto* trimmed = curve.as<trimmed_curve>();
  const auto* spline =
      trimmed ? member_as<nurbs_curve>(trimmed->basis_curve) : curve.as<nurbs_curve>();
  if (!spline || spline->control_points_list.size() <= kMostPointsLeftAlone) return;
  const std::vector<Dtk_pnt>& points = spline->control_points_list;
  // Measured from the line through the ends, so small bends can't add up along thousands of points
  // as they could with neighbouring triples.
  const auto isOnLine = [&](const Dtk_pnt& p) {
    return point_line_distance(p, points.front(), points.back()) < kOnLine;
  };
  if (!LegsPointForward(points) || !std::ranges::all_of(points, isOnLine)) return;
  const nurbs_curve_ptr chord = Chord(*spline);
  if (!chord) return;
  if (!trimmed) return curve.set(chord);
  // Must come before the basis is replaced, because the trims' points are read off the old spline.
  MoveTrimsToChord(*trimmed, *spline, *chord);
  trimmed->basis_curve = with_header(holding<curve_entity>(chord), trimmed->basis_curve->header);
}

void remove_collinear_polyline_points(polyline& curve, double tolerance) {
  std::vector<Dtk_pnt>& points = curve.points;
  size_t kept = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    // The point after a dropped one is kept untested, so a, b, c, d, e on a line become a, c, e.
    // The last point always stays. Writing in place works because `kept` never overtakes `i`.
    if (i > 0 && i + 1 < points.size() &&
        GoesStraightOn(points[kept - 1], points[i], points[i + 1], tolerance))
      ++i;
    points[kept++] = points[i];
  }
  points.resize(kept);
}

bool insert_polyline_point(polyline& curve, const Dtk_pnt& p, size_t index) {
  if (index > curve.points.size()) return false;
  curve.points.insert(curve.points.begin() + static_cast<std::ptrdiff_t>(index), p);
  return true;
}

}  // namespace records
