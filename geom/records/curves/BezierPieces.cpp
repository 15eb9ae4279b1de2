/*
 * Cuts B-spline records into Bezier pieces by two routes. The split functions only regroup the
 * control points that a record already has, and neighbouring pieces share their border points.
 * nurbs_curve_to_bezier first has decompose_to_bezier insert the missing knots and drop negligible
 * spans; there each piece has its own degree + 1 points, so the loops step by the order and not by
 * the degree. CurvePiece makes the curve records for both routes.
 */
#include "geom/records/curves/BezierPieces.h"

#include <algorithm>

#include "geom/records/BSplineData.h"
#include "geom/records/RecordsByKind.h"
#include "numeric/KnotVector.h"
#include "sources/util/BaseTypes/text/Messages.h"

namespace records {

namespace {

constexpr int kHighestOrder = 22;
constexpr double kSameBreakpoint = 1e-6;

template <class T>
std::vector<T> Slice(const std::vector<T>& all, size_t first, size_t count) {
  const std::span<const T> part = std::span(all).subspan(first, count);
  return {part.begin(), part.end()};
}

// The points from `first` on, as one span.
std::shared_ptr<entity> CurvePiece(const BSpline& all, size_t first) {
  std::shared_ptr<entity> piece = new_bezier_curve();
  if (all.dimension == 4) piece = new_rational_b_spline_curve();
  const auto dimension = static_cast<size_t>(all.dimension);
  const size_t order = static_cast<size_t>(all.degree) + 1;
  // `first` counts points, while the array is flat. For a rational cubic and first = 3, the slice
  // starts at value 12 and takes 16. The header is left to the caller.
  store_spline(
      BSpline{
          all.degree, all.dimension, {}, Slice(all.points, first * dimension, order * dimension)},
      *piece);
  auto& data = *as<b_spline_curve_block>(piece.get());
  data.closed_curve = data.self_intersect = 0;
  return piece;
}

// Copies from the record's own grids, with u along the rows and v along the columns. With
// isRational set, the surface must have surface_weights, as they are read without a check.
std::shared_ptr<entity> SurfacePiece(const entity& surface, bool isRational, size_t row,
                                     size_t column) {
  const auto& whole = *as<b_spline_surface_block>(&surface);
  std::shared_ptr<entity> piece = new_bezier_surface();
  if (isRational) piece = new_rational_b_spline_surface();
  piece->header = surface.header;
  auto& data = *as<b_spline_surface_block>(piece.get());
  data.u_degree = whole.u_degree;
  data.v_degree = whole.v_degree;
  data.u_closed = data.v_closed = data.self_intersect = 0;
  const size_t width = static_cast<size_t>(whole.v_degree) + 1;
  for (size_t i = row; i <= row + static_cast<size_t>(whole.u_degree); ++i) {
    data.control_points_list.push_back(Slice(whole.control_points_list[i], column, width));
    if (isRational) {
      as<surface_weights>(piece.get())
          ->weights.push_back(Slice(as<surface_weights>(&surface)->weights[i], column, width));
    }
  }
  return piece;
}

// Passes the flat values through a temporary bezier_curve, because size_of takes a list of points.
double SizeOfPoints(const BSpline& curve, size_t first, size_t count) {
  const auto dimension = static_cast<size_t>(curve.dimension);
  bezier_curve plain;
  store_spline(BSpline{curve.degree,
                       curve.dimension,
                       {},
                       Slice(curve.points, first * dimension, count * dimension)},
               plain);
  return size_of(plain.control_points_list);
}

bezier_segments Refused(int status, const entity& curve, const std::string& reason) {
  const std::string words =
      "ERROR Curve " + std::to_string(curve.header.id) + " not process ( " + reason + " )";
  dtk_ReportMessage(words.c_str(), "Nurbs Curve to Bezier");
  return {status, {}};
}

}  // namespace

std::vector<std::shared_ptr<entity>> split_curve_into_bezier_segments(const entity& curve) {
  const auto* data = as<b_spline_curve_block>(&curve);
  if (!data) return {};
  rational_b_spline_curve points;  // whatever the knots are
  static_cast<b_spline_curve_block&>(points) = *data;
  if (const auto* rational = as<curve_weights>(&curve)) points.weights = rational->weights;
  const std::optional<BSpline> all = spline_of_curve(points);
  if (!all) return {};

  std::vector<std::shared_ptr<entity>> pieces;
  const auto degree = static_cast<size_t>(all->degree);
  // The last point of a piece is the first of the next, hence the step by degree. A cubic with 8
  // points gives pieces from points 0 to 3 and 3 to 6; point 7 can't fill another piece.
  for (size_t first = 0; first + degree < PointCount(*all); first += degree) {
    pieces.push_back(CurvePiece(*all, first));
    pieces.back()->header = curve.header;
  }
  return pieces;
}

grid_of<std::shared_ptr<entity>> split_surface_into_bezier_patches(const entity& surface) {
  const auto* data = as<b_spline_surface_block>(&surface);
  if (!data) return {};
  rational_b_spline_surface points;  // whatever the knots are
  static_cast<b_spline_surface_block&>(points) = *data;
  if (const auto* rational = as<surface_weights>(&surface)) points.weights = rational->weights;
  const std::optional<BSplineSurface> all = spline_of_surface(points);
  if (!all) return {};

  grid_of<std::shared_ptr<entity>> patches;
  const auto p = static_cast<size_t>(all->uDegree), q = static_cast<size_t>(all->vDegree);
  for (size_t row = 0; row + p < all->UCount(); row += p) {
    patches.emplace_back();
    for (size_t column = 0; column + q < all->VCount(); column += q)
      patches.back().push_back(SurfacePiece(surface, all->dimension == 4, row, column));
  }
  return patches;
}

BSpline decompose_to_bezier(const BSpline& curve) {
  const BSpline all = ToBezierPieces(curve);
  const size_t order = static_cast<size_t>(all.degree) + 1;
  const auto dimension = static_cast<size_t>(all.dimension);
  const double negligible = kNegligiblePart * SizeOfPoints(all, 0, PointCount(all));

  // A piece that is left out hands its start on to the next, or its end back to the last.
  BSpline kept{all.degree, all.dimension, Slice(all.knots, 0, order), {}};
  size_t start = 0;
  for (size_t first = 0; first < PointCount(all); first += order) {
    const double end = all.knots[first + order];
    // Both conditions are needed, since a curve may cover real distance within a tiny parameter
    // step. Take a cubic with breakpoints 0, 0.5, 0.5000005 and 1 whose middle piece is dropped:
    // `start` stays at 4, so the last piece gets points 4, 9, 10 and 11 and runs from 0.5 to 1.
    // That keeps the pieces joined and the domain without a gap.
    if (end - all.knots[first] <= kSameBreakpoint && SizeOfPoints(all, first, order) < negligible)
      continue;
    insert_values(std::span(all.points).subspan(start * dimension, dimension), kept.points.size(),
                  kept.points);
    insert_values(std::span(all.points).subspan((first + 1) * dimension, (order - 1) * dimension),
                  kept.points.size(), kept.points);
    kept.knots.insert(kept.knots.end(), order, end);
    start = first + order;
  }
  if (kept.points.empty()) return all;
  // If the final pieces were dropped, the last kept one is stretched to the curve's true end point
  // and end knot. Otherwise these two steps change nothing.
  std::ranges::copy(std::span(all.points).last(dimension),
                    std::span(kept.points).last(dimension).begin());
  std::ranges::fill(std::span(kept.knots).last(order), all.knots.back());
  return kept;
}

std::vector<double> find_breakpoints(const BSpline& curve) {
  return ToDistinctKnots(decompose_to_bezier(curve).knots).values;
}

// A position past the end appends. The values must not lie in `array` itself, because the
// insertion may move its storage.
void insert_values(std::span<const double> values, size_t position, std::vector<double>& array) {
  array.insert(array.begin() + static_cast<ptrdiff_t>(std::min(position, array.size())),
               values.begin(), values.end());
}

bezier_segments nurbs_curve_to_bezier(const rational_b_spline_curve_with_knots& curve) {
  // Order 22, which is degree 21, still passes. The sum below uses 1LL so that the largest int
  // degree doesn't overflow in the message.
  if (curve.degree >= kHighestOrder) {
    return Refused(bezier_segments::kOrderTooHigh, curve,
                   "order =" + std::to_string(curve.degree + 1LL));
  }
  const std::optional<BSpline> spline = spline_of_curve(curve);
  if (!spline) {
    return Refused(bezier_segments::kBadSpans, curve,
                   "segment =" + std::to_string(std::ssize(curve.knots) - 1));
  }
  const BSpline pieces = decompose_to_bezier(*spline);
  bezier_segments result;
  // Steps over whole pieces: 12 points of a cubic give pieces at 0, 4 and 8. Unlike the split
  // functions, this doesn't copy the curve's header to them.
  for (size_t first = 0; first < PointCount(pieces);
       first += static_cast<size_t>(pieces.degree) + 1)
    result.segments.push_back(CurvePiece(pieces, first));
  return result;
}

}  // namespace records
