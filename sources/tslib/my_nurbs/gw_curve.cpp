/*
 * Holds the curve record together: access to its poles, sizing, checks, and building from outside
 * data. Poles lie in one array of numbers, three each or four with a weight, and coordinates
 * beside a weight are stored multiplied by it. Pole and SetPole deal in these stored values, Point
 * and SetPoint in real positions. Data from outside passes StorePoles and the knot checks, and is
 * clamped if it is not already. The check functions return true for a fault.
 */
#include "sources/tslib/my_nurbs/Clamping.h"
#include "sources/tslib/my_nurbs/gw_hpoint.h"

using enum gw_status;

namespace {

constexpr double kClosedDistance = 1e-7;

size_t PoleSize(const gw_curve& curve) { return static_cast<size_t>(curve.dimension); }
size_t KnotCount(size_t poles, int degree) { return poles + static_cast<size_t>(degree) + 1; }
bool IsWeightInRange(double w) { return kGwLeastWeight <= w && w <= kGwMostWeight; }

void GiveWeights(gw_curve& curve) {
  // The new array is filled before points and dimension change, because Pole and PointCount still
  // read the old layout. Poles without a weight get 1.
  std::vector<double> weighted(PointCount(curve) * 4);
  for (size_t i = 0; i < PointCount(curve); ++i)
    gw_hpoint_set({&weighted[i * 4], 4}, curve.Pole(i));
  curve.points = std::move(weighted);
  curve.dimension = 4;
}

void Flatten(gw_curve& curve) {
  for (size_t z = 2; z < curve.points.size(); z += PoleSize(curve)) curve.points[z] = 0;
}

}  // namespace

gw_hpoint gw_curve::Pole(size_t i) const {
  gw_hpoint pole = gw_hpoint_get({&points[i * PoleSize(*this)], PoleSize(*this)});
  // The stored z gives way to the marker, so that arithmetic on the pole knows it is planar.
  if (planar) pole.z = GW_NO_Z;
  return pole;
}

void gw_curve::SetPole(size_t i, const gw_hpoint& pole) {
  // One weighted pole turns the whole curve rational. This has to come before the index is
  // computed, as PoleSize grows from 3 to 4.
  if (pole.w != GW_NO_WEIGHT && !gw_curve_is_rational(*this)) GiveWeights(*this);
  gw_hpoint_set({&points[i * PoleSize(*this)], PoleSize(*this)},
                {pole.x, pole.y, planar ? 0 : pole.z, pole.w});
}

gw_vec3 gw_curve::Point(size_t i) const { return gw_hpoint_to_point(Pole(i)); }
double gw_curve::Weight(size_t i) const { return gw_curve_is_rational(*this) ? Pole(i).w : 1; }

void gw_curve::SetPoint(size_t i, const gw_vec3& point) {
  // The position is multiplied by the pole's present weight, so the weight stays and Point returns
  // the new position.
  SetPole(i, gw_hpoint_from_weighted(point, Pole(i).w));
}

gw_curve gw_curve_alloc(size_t poles, int degree) {
  return {
      {degree, 3, std::vector<double>(KnotCount(poles, degree)), std::vector<double>(poles * 3)}};
}

// An unset curve is allocated, while one that is set must already be large enough. The resizes
// below therefore only shrink, and a failure leaves a set curve as it was.
gw_status gw_curve_prepare(gw_curve& curve, size_t poles, int degree) {
  if (gw_curve_is_unset(curve)) curve = gw_curve_alloc(poles, degree);
  if (gw_curve_lacks_room(curve, poles, KnotCount(poles, degree))) return failed;
  curve.degree = degree;
  curve.knots.resize(KnotCount(poles, degree));
  curve.points.resize(poles * PoleSize(curve));
  return ok;
}

gw_status gw_curve_copy_into(const gw_curve& source, gw_curve& prepared) {
  if (gw_curve_prepare(prepared, PointCount(source), source.degree) != ok) return failed;
  // The assignment takes over the dimension and the planar flag too, so a target prepared with
  // three numbers per pole may come out with four.
  prepared = source;
  return ok;
}

void gw_curve_compact(gw_curve& curve) {
  curve.knots.shrink_to_fit();
  curve.points.shrink_to_fit();
}

size_t gw_curve_size(const gw_curve& curve) {
  return sizeof curve + (curve.knots.size() + curve.points.size()) * sizeof(double);
}

bool gw_curve_is_closed(const gw_curve& curve) {
  // Only the end positions are compared. The tangents may differ there.
  return curve.Point(0).DistanceTo(curve.Point(PointCount(curve) - 1)) < kClosedDistance;
}

void gw_curve_make_3d(gw_curve& curve) {
  Flatten(curve);
  curve.planar = false;
}

void gw_curve_make_planar(gw_curve& curve) {
  Flatten(curve);
  curve.planar = true;
}

bool gw_curve_lacks_room(const gw_curve& curve, size_t poles, size_t knots) {
  // Unset is tested first, before anything is counted.
  return gw_curve_is_unset(curve) || PointCount(curve) < poles || curve.knots.size() < knots;
}

bool gw_curve_check_layout(const gw_curve& curve) {
  // The dimension is tested before PointCount relies on it. Four poles of degree 3 need 8 knots.
  const bool fits = (curve.dimension == 3 || curve.dimension == 4) && curve.degree >= 0 &&
                    curve.knots.size() == KnotCount(PointCount(curve), curve.degree);
  if (!fits) gw_fail(gw_error::curve_layout, iw_site::kCurveSizes);
  return !fits;
}

bool my_nurbs::HasWeightOutOfRange(std::span<const double> numbers, int poleSize) {
  // With three numbers per pole the loop does not run, and the answer is false.
  for (size_t w = 3; poleSize == 4 && w < numbers.size(); w += 4) {
    if (!IsWeightInRange(numbers[w])) return true;
  }
  return false;
}

// Returns true on success, unlike the check above. On false the numbers may already be scaled, so
// the caller should drop them.
bool my_nurbs::BringWeightsIntoRange(std::span<double> numbers, int poleSize) {
  if (!HasWeightOutOfRange(numbers, poleSize)) return true;
  double most = 0;
  for (size_t w = 3; w < numbers.size(); w += 4) most = std::max(most, numbers[w]);
  // Scaling all four numbers of each pole by one factor leaves the curve in place. Weights 2 and 8
  // become a quarter of the maximum and the maximum. Their ratio stays, so too wide a spread still
  // fails.
  for (double& number : numbers) number = number / most * kGwMostWeight;
  return !HasWeightOutOfRange(numbers, poleSize);
}

bool gw_curve_weights_out_of_range(const gw_curve& curve) {
  return my_nurbs::HasWeightOutOfRange(curve.points, curve.dimension);
}

bool gw_curve_check(const gw_curve& curve) {
  // The layout comes first because the other two checks read the arrays by it.
  return gw_curve_check_layout(curve) || gw_curve_weights_out_of_range(curve) ||
         gw_knots_check_clamped(curve.knots, curve.degree);
}

std::optional<my_nurbs::StoredPoles> my_nurbs::StorePoles(std::span<const gw_vec3> poles,
                                                          std::span<const double> weights) {
  if (!weights.empty() && weights.size() != poles.size()) return std::nullopt;
  if (!std::ranges::all_of(weights, IsWeightInRange)) return std::nullopt;
  // Equal weights cancel out, so 2, 2, 2 is stored without weights, while 1, 2, 1 needs four
  // numbers per pole.
  const bool isRational = std::ranges::adjacent_find(weights, std::not_equal_to()) != weights.end();
  const size_t size = isRational ? 4 : 3;
  StoredPoles stored{static_cast<int>(size), std::vector<double>(poles.size() * size)};
  for (size_t i = 0; i < poles.size(); ++i) {
    // One sum tests all three: an infinity or NaN in any of them carries through, and opposite
    // infinities add up to NaN.
    if (!std::isfinite(poles[i].x + poles[i].y + poles[i].z)) return std::nullopt;
    gw_hpoint_set({&stored.numbers[i * size], size},
                  gw_hpoint_from_weighted(poles[i], isRational ? weights[i] : GW_NO_WEIGHT));
  }
  return stored;
}

gw_result<gw_curve> gw_curve_from_data(const gw_curve_data& data) {
  // The size test comes before the knots are read. The domain check also refuses too few poles:
  // degree 3 with 3 poles has 7 knots, but 8 are needed.
  if (data.degree < 1 || data.degree > kGwMostDegree ||
      data.knots.size() != KnotCount(data.poles.size(), data.degree) ||
      gw_knots_check_domain(data.knots, data.degree, data.interval)) {
    return {failed};
  }
  auto stored = my_nurbs::StorePoles(data.poles, data.weights);
  if (!stored) return {failed};
  gw_curve curve{{data.degree,
                  stored->poleSize,
                  {data.knots.begin(), data.knots.end()},
                  std::move(stored->numbers)}};
  const bool isWhole = data.interval == IwExtent1d{data.knots.front(), data.knots.back()};
  // Data that is already clamped and used over its whole range keeps its knots and poles
  // unchanged.
  if (isWhole && !gw_knots_check_clamped(data.knots, data.degree)) return {ok, std::move(curve)};
  // The order matters: the weights are brought into range last, after the steps that may change
  // the poles.
  if (gw_curve_clamp_to_domain(curve, data.interval) != ok ||
      gw_curve_reduce_multiplicity(curve) != ok ||
      !my_nurbs::BringWeightsIntoRange(curve.points, curve.dimension)) {
    return {failed};
  }
  return {ok, std::move(curve)};
}

gw_curve gw_make_segment(const gw_vec3& point, const gw_vec3& vector) {
  const gw_vec3 end = point + vector;
  // With knots 0 0 1 1 the parameter runs from 0 to 1, and t gives point + t * vector.
  return {{1, 3, {0, 0, 1, 1}, {point.x, point.y, point.z, end.x, end.y, end.z}}};
}
