/*
 * Answers which parameters a curve or surface record covers, moves B-spline knots linearly to
 * another range, and tells whether a curve is closed and how long it is. Range queries go by the
 * kind of record and follow trims, replicas and offsets down to the geometry beneath. The changes
 * take the same way down, alter the knots there, and hand the applied map back up so that each
 * trim on the way is moved alike. A map is checked before the first knot is written, so a refused
 * change leaves the record as it was.
 */
#include "geom/records/curves/ParameterRange.h"

#include <numbers>

#include "geom/records/conversion/Trims.h"
#include "geom/records/curves/CurveEnds.h"
#include "geom/records/model/RecordUtilities.h"
#include "geom/records/surfaces/SurfaceToBSpline.h"

namespace records {
namespace {

constexpr double kPi = std::numbers::pi;

Dtk_Result<Dtk_Range> Between(double start, double end) { return {dtkNoError, {start, end}}; }

Dtk_Result<Dtk_Range> KnotRange(const std::vector<double>& knots) {
  if (knots.empty()) return {dtkTypeNotSupported};
  return Between(knots.front(), knots.back());
}

// Of the B-spline kinds without knots.
Dtk_Result<Dtk_Range> ImpliedRange(int kind, int degree, size_t count) {
  if (kind == code::bezier_curve || kind == code::bezier_surface) return Between(0, 1);
  // A cubic over 7 points has 7 - 3 = 4 spans and runs from 0 to 4. With pieces the division
  // rounds up, so the same 4 spans give (4 - 1) / 3 + 1 = 2. Bezier kinds have returned by now,
  // whatever their degree and count.
  const int spans = static_cast<int>(count) - std::max(degree, 0);
  if (degree < 1 || spans < 1) return {dtkTypeNotSupported};
  const bool hasPieces = kind == code::quasi_uniform_curve || kind == code::quasi_uniform_surface;
  return Between(0, hasPieces ? (spans - 1) / degree + 1 : spans);
}

Dtk_Result<Dtk_Range> RangeOf(const owned<curve_entity>& curve) {
  if (!curve) return {dtkTypeNotSupported};
  return curve_parameter_range(*curve);
}

// Only the first slot of each trim is looked at. Two numbers are returned in the order they stand,
// even if they fall, and the basis isn't asked. With a point as the first trim and 5 as the
// second, a circle gives 0 to 5.
Dtk_Result<Dtk_Range> TrimmedRange(const trimmed_curve& curve) {
  const double *start = std::get_if<double>(&curve.trim_1.slots[0]),
               *end = std::get_if<double>(&curve.trim_2.slots[0]);
  if (start && end) return Between(*start, *end);
  const Dtk_Result<Dtk_Range> basis = RangeOf(curve.basis_curve);
  return basis ? Between(start ? *start : basis->start, end ? *end : basis->end) : basis;
}

// One direction without a range spoils both, and its own status gives way to dtkTypeNotSupported.
Dtk_Result<Dtk_Domain> Box(const Dtk_Result<Dtk_Range>& u, const Dtk_Result<Dtk_Range>& v) {
  if (!u || !v) return {dtkTypeNotSupported, {0, 0, 0, 0}};
  return {dtkNoError, box_of(*u, *v)};
}

// The outer index of the net runs along u, the inner one along v. The v count is taken from the
// first row, so the rows must be equally long.
Dtk_Result<Dtk_Domain> NetRange(int kind, const b_spline_surface_block& net) {
  const grid_of<Dtk_pnt>& points = net.control_points_list;
  return Box(ImpliedRange(kind, net.u_degree, points.size()),
             ImpliedRange(kind, net.v_degree, points.empty() ? 0 : points[0].size()));
}

Dtk_Result<Dtk_Domain> SurfaceRange(const select* surface) {
  if (!surface) return {dtkTypeNotSupported, {0, 0, 0, 0}};
  if (const auto* s = surface->as<plane>())
    return {dtkNoError, {0, s->lengths[0], 0, s->lengths[1]}};
  if (surface->as<toroidal_surface>()) return {dtkNoError, {0, 2 * kPi, -kPi, kPi}};
  if (surface->as<surface_of_linear_extrusion>() || surface->as<ruled_surface>())
    return {dtkNoError, kUnitSquare};
  if (const auto* s = surface->as<surface_of_revolution>()) {
    if (!s->swept_curve) return {kNoProfile, {0, 0, 0, 0}};
    return Box(RangeOf(s->swept_curve), Between(0, 2 * kPi));
  }
  if (const auto* s = surface->as<rectangular_trimmed_surface>())
    return {dtkNoError, {s->u1, s->u2, s->v1, s->v2}};
  if (const auto* s = surface->as<parametric_surface>())
    return {dtkNoError, {s->u_start, s->u_end, s->v_start, s->v_end}};
  // Going on with s makes the tests below, and the member_kind() that NetRange gets, apply to s
  // and not to the select around it.
  if (const auto* s = surface->as<b_spline_surface>(); s && s->member()) return SurfaceRange(s);
  if (const auto* s = surface->as<surface_knots>())
    return Box(KnotRange(s->u_knots), KnotRange(s->v_knots));
  if (const auto* s = surface->as<b_spline_surface_block>())
    return NetRange(surface->member_kind(), *s);
  // Null ends the recursion with dtkTypeNotSupported.
  return SurfaceRange(underlying_surface(*surface));
}

void MapAll(std::vector<double>& knots, const range_map& map) {
  for (double& knot : knots) knot = map(knot);
}

// The map that was applied, if any.
std::optional<range_map> MapCurve(curve_entity& curve, const std::optional<Dtk_Range>& from,
                                  const Dtk_Range& to) {
  if (auto* trimmed = curve.as<trimmed_curve>()) {
    const auto map =
        trimmed->basis_curve ? MapCurve(*trimmed->basis_curve, from, to) : std::nullopt;
    // The basis comes first: if it can't be mapped, the trims must keep their numbers, which still
    // fit its old knots.
    if (!map) return map;
    // Numbers move with the knots so that they mark the same places: with a basis taken from 0..10
    // to 0..1, a trim at 5 becomes 0.5. Trims given as points need no change.
    for (trimming_select* trim : {&trimmed->trim_1, &trimmed->trim_2})
      for (trimming_value& slot : trim->slots)
        if (double* t = std::get_if<double>(&slot)) *t = (*map)(*t);
    return map;
  }
  auto* spline = curve.as<curve_knots>();
  if (!spline || spline->knots.empty()) return std::nullopt;
  // The fallback range is read even when `from` is given, so the test for empty knots has to stay
  // ahead of it. `from` may be wider than the knots: knots 2 to 4 with `from` 0 to 4 and `to` 0 to
  // 1 end up at 0.5 to 1.
  const range_map map{from.value_or(*KnotRange(spline->knots)), to};
  // A range without length gives a factor that isn't finite or isn't above 0, and a falling one
  // would put the knots in descending order.
  if (!map.rises()) return std::nullopt;
  MapAll(spline->knots, map);
  return map;
}

struct BoxMap {
  range_map u, v;
};

std::optional<BoxMap> MapSurface(surface_entity& surface, const std::optional<Dtk_Domain>& from,
                                 const Dtk_Domain& to) {
  if (auto* trimmed = surface.as<rectangular_trimmed_surface>()) {
    const auto map =
        trimmed->basis_surface ? MapSurface(*trimmed->basis_surface, from, to) : std::nullopt;
    if (!map) return map;
    for (double* u : {&trimmed->u1, &trimmed->u2}) *u = map->u(*u);
    for (double* v : {&trimmed->v1, &trimmed->v2}) *v = map->v(*v);
    return map;
  }
  auto* spline = surface.as<surface_knots>();
  const Dtk_Result<Dtk_Domain> own = surface_parameter_range(surface);
  // The range of a parametric_surface is read from its own four fields, which moving the knots
  // would leave behind.
  if (!spline || surface.as<parametric_surface>() || !own) return std::nullopt;
  const Dtk_Domain source = from.value_or(*own);
  const BoxMap map{{u_range(source), u_range(to)}, {v_range(source), v_range(to)}};
  // Both directions are tested before either is written, so the surface can't end up mapped in u
  // alone.
  if (!map.u.rises() || !map.v.rises()) return std::nullopt;
  MapAll(spline->u_knots, map.u);
  MapAll(spline->v_knots, map.v);
  return map;
}

// No sum of chords is negative, so this can't be mistaken for a length.
constexpr double kNoLength = -1;

// From the first trim to the second, also across the start of a closed conic.
Dtk_Result<Dtk_Range> WayBetweenTrims(const trimmed_curve& trimmed) {
  const trim_pair trims = trims_along_basis(trimmed);
  std::optional<Dtk_Range> angles;
  if (const auto* c = member_as<circle>(trimmed.basis_curve))
    angles = arc_range(*c, trims, trim_reading::parameter);
  if (const auto* c = member_as<ellipse>(trimmed.basis_curve))
    angles = arc_range(*c, trims, trim_reading::parameter);
  if (!angles) return trimmed_curve_parameters(trimmed);
  // Against the basis's sense the angles are swapped, so that start belongs to trim_1 and end to
  // trim_2, as ChordsLength expects of its first and last point.
  return trimmed.sense_agreement ? Between(angles->start, angles->end)
                                 : Between(angles->end, angles->start);
}

double ChordsLength(const curve_entity& curve, const trimmed_curve& trimmed, int chords) {
  const Dtk_Result<Dtk_Range> range = WayBetweenTrims(trimmed);
  if (!range) return kNoLength;
  const curve_function at = sampling_function(curve);
  // A trim's own point is preferred at the two ends; the points between are spaced evenly in
  // parameter. A half circle of radius 1 in 2 chords is measured at its ends and its middle and
  // gives 2 * 1.414 = 2.83, a little less than pi.
  const auto pointAt = [&](int i) -> Dtk_Result<Dtk_pnt> {
    const auto given = i == 0        ? trimmed.trim_1.point()
                       : i == chords ? trimmed.trim_2.point()
                                     : std::nullopt;
    if (given) return {dtkNoError, *given};
    return at(std::lerp(range->start, range->end, static_cast<double>(i) / chords));
  };
  double length = 0;
  for (int i = 0; i < chords; ++i) {
    const auto from = pointAt(i), to = pointAt(i + 1);
    if (!from || !to) return kNoLength;
    length += (*to - *from).Norm();
  }
  return length;
}

}  // namespace

Dtk_Result<Dtk_Range> curve_parameter_range(const curve_entity& curve) {
  const auto range = [&]() -> Dtk_Result<Dtk_Range> {
    if (curve.as<line>() || curve.as<conic>()) return Between(0, 1);
    if (curve.as<circle>()) return Between(0, 2 * kPi);
    if (const auto* c = curve.as<polyline>(); c && !c->points.empty())
      return Between(0, static_cast<double>(c->points.size() - 1));
    // Knots are asked for before the control point block, because ImpliedRange would ignore them.
    if (const auto* c = curve.as<curve_knots>()) return KnotRange(c->knots);
    if (const auto* c = curve.as<b_spline_curve_block>(); c && !curve.as<b_spline_curve>())
      return ImpliedRange(curve.member_kind(), c->degree, c->control_points_list.size());
    if (const auto* c = curve.as<trimmed_curve>()) return TrimmedRange(*c);
    if (const auto* c = curve.as<curve_replica>()) return RangeOf(c->parent_curve);
    if (const auto* c = curve.as<offset_curve_fields>()) return RangeOf(c->basis_curve);
    return {dtkTypeNotSupported};
  }();
  // A failure carries the range 0 to 0, whatever the branch above left in it.
  return {range.status, range ? *range : Dtk_Range{0, 0}};
}

Dtk_Result<Dtk_Domain> surface_parameter_range(const surface_entity& surface) {
  return SurfaceRange(&surface);
}

int reparametrize_curve(curve_entity& curve, const std::optional<Dtk_Range>& from,
                        const Dtk_Range& to) {
  return MapCurve(curve, from, to) ? 0 : kNotReparametrized;
}

int reparametrize_surface(surface_entity& surface, const std::optional<Dtk_Domain>& from,
                          const Dtk_Domain& to) {
  return MapSurface(surface, from, to) ? 0 : kNotReparametrized;
}

bool is_closed_curve(const curve_entity& curve) {
  constexpr double kEndsMeet = 0.001;
  // Only the value 1 counts as closed; any other value of the flag is taken as open.
  if (const auto* c = curve.as<nurbs_curve>()) return c->closed_curve == 1;
  if (const auto* c = curve.as<super_curve>()) {
    const owned<curve_entity>& first = c->curve ? c->curve : c->next;
    return first && is_closed_curve(*first);
  }
  // Ends that meet aren't enough: the basis must be closed as well, so a trimmed open curve that
  // returns to its start is not counted.
  if (const auto* c = curve.as<trimmed_curve>()) {
    const auto start = curve_start_point(curve), end = curve_end_point(curve);
    return c->basis_curve && start && end && start->IsEqual(*end, kEndsMeet) &&
           is_closed_curve(*c->basis_curve);
  }
  return curve.as<circle>() || curve.as<ellipse>();
}

double curve_entity_length(const curve_entity& curve, int chords) {
  if (const auto* c = curve.as<line>()) return (line_end_point(*c) - c->start_point).Norm();
  const auto* trimmed = curve.as<trimmed_curve>();
  return trimmed ? ChordsLength(curve, *trimmed, chords) : kNoLength;
}

}  // namespace records
