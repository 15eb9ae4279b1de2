#include "geom/records/BSplineData.h"

#include <algorithm>
#include <numeric>

namespace records {

namespace {

// Knots. Each answers none where they can't suit so many points.

std::vector<double> GivenKnots(const std::vector<double>& values, const std::vector<int>& counts,
                               int degree) {
  const auto isPossible = [degree](int count) { return count >= 0 && count <= degree + 1; };
  if (values.size() != counts.size() || !std::ranges::all_of(counts, isPossible)) return {};
  return ToFullKnots({values, counts});
}

std::vector<double> ClampedKnots(std::vector<double> breaks, int degree, int innerMultiplicity) {
  std::vector<int> counts(breaks.size(), innerMultiplicity);
  counts.front() = counts.back() = degree + 1;
  return ToFullKnots({std::move(breaks), std::move(counts)});
}

std::vector<double> ImpliedKnots(const record& r, int degree, size_t pointCount) {
  const bool isPiecewise = as<quasi_uniform_curve>(&r) || as<quasi_uniform_surface>(&r);
  const bool isOneSpan = as<bezier_curve>(&r) || as<bezier_surface>(&r);
  const int step = isPiecewise ? degree : 1;
  const int spans = isOneSpan ? 1 : (static_cast<int>(pointCount) - degree - 1) / step + 1;
  std::vector<double> breaks(static_cast<size_t>(spans) + 1);
  std::iota(breaks.begin(), breaks.end(), 0.0);
  return ClampedKnots(std::move(breaks), degree, step);
}

bool SuitsDegree(size_t pointCount, int degree) {
  return degree >= 1 && pointCount > static_cast<size_t>(degree);
}

bool Fit(const std::vector<double>& knots, int degree, size_t pointCount) {
  return knots.size() == pointCount + static_cast<size_t>(degree) + 1;
}

// Points

bool DiffersFromOne(const std::vector<double>& weights) {
  return std::ranges::any_of(weights, [](double w) { return w != 1; });
}

// The weights are null for a polynomial spline.
bool AppendPoints(const std::vector<Dtk_pnt>& points, const std::vector<double>* weights,
                  std::vector<double>& numbers) {
  if (weights && weights->size() != points.size()) return false;
  for (size_t i = 0; i < points.size(); ++i) {
    const double w = weights ? (*weights)[i] : 1;
    if (!(w > 0) || !std::isfinite(w * points[i].Norm())) return false;
    numbers.insert(numbers.end(), {w * points[i].x, w * points[i].y, w * points[i].z});
    if (weights) numbers.push_back(w);
  }
  return true;
}

struct Row {
  std::vector<Dtk_pnt> points;
  std::vector<double> weights;
};

Row RowOf(std::span<const double> numbers, int dimension) {
  Row row;
  for (size_t i = 0; i < numbers.size(); i += static_cast<size_t>(dimension)) {
    const double w = dimension == 4 ? numbers[i + 3] : 1;
    row.points.push_back(Dtk_pnt{numbers[i], numbers[i + 1], numbers[i + 2]} / w);
    row.weights.push_back(w);
  }
  return row;
}

void StoreKnots(const std::vector<double>& full, std::vector<double>& values,
                std::vector<int>& counts) {
  DistinctKnots distinct = ToDistinctKnots(full);
  values = std::move(distinct.values);
  counts = std::move(distinct.multiplicities);
}

// Storing checks nothing, reading does.
template <class Form, class Spline>
std::shared_ptr<Form> Stored(const Spline& spline) {
  if (!IsValid(spline)) return nullptr;
  auto made = std::make_shared<Form>();
  store_spline(spline, *made);
  return to_spline(*made) ? made : nullptr;
}

}  // namespace

std::optional<BSpline> spline_of_curve(const record& curve) {
  if (const auto* holder = as<b_spline_curve>(&curve); holder && holder->member())
    return spline_of_curve(*holder->member());
  const auto* data = as<b_spline_curve_block>(&curve);
  if (!data || !SuitsDegree(data->control_points_list.size(), data->degree)) return std::nullopt;
  const size_t count = data->control_points_list.size();
  const auto* given = as<curve_knots>(&curve);
  const auto* rational = as<curve_weights>(&curve);
  const auto* weights =
      rational && DiffersFromOne(rational->weights) ? &rational->weights : nullptr;

  BSpline spline{data->degree, weights ? 4 : 3, {}, {}};
  spline.knots = given ? GivenKnots(given->knots, given->knot_multiplicities, data->degree)
                       : ImpliedKnots(curve, data->degree, count);
  if (!AppendPoints(data->control_points_list, weights, spline.points) || !IsValid(spline))
    return std::nullopt;
  return spline;
}

std::optional<BSplineSurface> spline_of_surface(const record& surface) {
  if (const auto* holder = as<b_spline_surface>(&surface); holder && holder->member())
    return spline_of_surface(*holder->member());
  const auto* data = as<b_spline_surface_block>(&surface);
  if (!data) return std::nullopt;
  const grid_of<Dtk_pnt>& net = data->control_points_list;
  if (!SuitsDegree(net.size(), data->u_degree) || !SuitsDegree(net[0].size(), data->v_degree))
    return std::nullopt;
  const auto* given = as<surface_knots>(&surface);
  const auto* rational = as<surface_weights>(&surface);
  const bool isRational = rational && std::ranges::any_of(rational->weights, DiffersFromOne);
  if (isRational && rational->weights.size() != net.size()) return std::nullopt;

  BSplineSurface spline{data->u_degree, data->v_degree, isRational ? 4 : 3, {}, {}, {}};
  spline.uKnots = given ? GivenKnots(given->u_knots, given->u_multiplicities, data->u_degree)
                        : ImpliedKnots(surface, data->u_degree, net.size());
  spline.vKnots = given ? GivenKnots(given->v_knots, given->v_multiplicities, data->v_degree)
                        : ImpliedKnots(surface, data->v_degree, net[0].size());
  if (!Fit(spline.uKnots, data->u_degree, net.size())) return std::nullopt;
  for (size_t i = 0; i < net.size(); ++i) {
    if (!Fit(spline.vKnots, data->v_degree, net[i].size()) ||
        !AppendPoints(net[i], isRational ? &rational->weights[i] : nullptr, spline.points))
      return std::nullopt;
  }
  return IsValid(spline) ? std::optional(std::move(spline)) : std::nullopt;
}

void store_spline(const BSpline& spline, entity& curve) {
  auto* const data = as<b_spline_curve_block>(&curve);
  if (!data) return;
  Row row = RowOf(spline.points, spline.dimension);
  data->degree = spline.degree;
  data->control_points_list = std::move(row.points);
  if (auto* rational = as<curve_weights>(&curve)) rational->weights = std::move(row.weights);
  if (auto* given = as<curve_knots>(&curve))
    StoreKnots(spline.knots, given->knots, given->knot_multiplicities);
}

void store_spline(const BSplineSurface& spline, entity& surface) {
  auto* const data = as<b_spline_surface_block>(&surface);
  if (!data) return;
  data->u_degree = spline.uDegree;
  data->v_degree = spline.vDegree;
  data->control_points_list.clear();
  grid_of<double> weights;
  const size_t rowSize = spline.VCount() * static_cast<size_t>(spline.dimension);
  for (size_t i = 0; i < spline.UCount(); ++i) {
    Row row = RowOf(std::span(spline.points).subspan(i * rowSize, rowSize), spline.dimension);
    data->control_points_list.push_back(std::move(row.points));
    weights.push_back(std::move(row.weights));
  }
  if (auto* rational = as<surface_weights>(&surface)) rational->weights = std::move(weights);
  if (auto* given = as<surface_knots>(&surface)) {
    StoreKnots(spline.uKnots, given->u_knots, given->u_multiplicities);
    StoreKnots(spline.vKnots, given->v_knots, given->v_multiplicities);
  }
}

DistinctKnots bezier_knots(std::vector<double> breaks, int degree) {
  std::vector<int> multiplicities(breaks.size(), degree);
  if (!breaks.empty()) multiplicities.front() = multiplicities.back() = degree + 1;
  return {std::move(breaks), std::move(multiplicities)};
}

std::optional<BSpline> to_clamped_spline(const record& curve) {
  std::optional<BSpline> spline = spline_of_curve(curve);
  if (spline && domain_of(*spline) != Dtk_Range{spline->knots.front(), spline->knots.back()})
    CutToRange(*spline, DomainStart(*spline), DomainEnd(*spline));
  return spline;
}

nurbs_curve_ptr to_record(const BSpline& spline) { return Stored<nurbs_curve>(spline); }

nurbs_surface_ptr to_record(const BSplineSurface& spline) { return Stored<nurbs_surface>(spline); }

Dtk_Domain domain_of(const BSplineSurface& spline) {
  return {spline.uKnots[static_cast<size_t>(spline.uDegree)], spline.uKnots[spline.UCount()],
          spline.vKnots[static_cast<size_t>(spline.vDegree)], spline.vKnots[spline.VCount()]};
}

Dtk_pnt point_on_spline(const BSplineSurface& spline, double u, double v) {
  std::array<double, 4> p{0, 0, 0, 1};
  Evaluate(spline, Locate(spline, u, v), {},
           std::span(p).first(static_cast<size_t>(spline.dimension)));
  return Dtk_pnt{p[0], p[1], p[2]} / p[3];
}

bool is_finite(const Dtk_pnt& p) {
  return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

Dtk_Box box_around(std::span<const Dtk_pnt> points) {
  Dtk_Box box;
  for (const Dtk_pnt& p : points) box.Merge(p);
  return box;
}

double size_of(std::span<const Dtk_pnt> points) {
  if (points.empty()) return 0;
  const Dtk_Box box = box_around(points);
  return (box.max - box.min).Norm();
}

}  // namespace records
