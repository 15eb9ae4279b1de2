/*
 * Solves for the B-spline through given points and judges how well it follows an exact curve.
 * fit_through factors the plan's system, solves it for the control points and then lists each knot
 * once; callers with several curves on one plan can take these steps themselves and reuse the
 * system. Other functions derive parameters and knots from points, evaluate single basis functions
 * and invert matrices. The matrix functions share a workspace for each thread, which also holds
 * the tolerance of the inversion.
 */
#include "geom/records/fits/FitKernel.h"

#include <algorithm>
#include <numeric>

#include "numeric/BSplineBasis.h"

namespace records {
namespace {

thread_local matrix_workspace t_workspace;

matrix& ClearBlock(matrix& m, size_t size) {
  for (size_t i = 0; i < size; ++i) std::fill_n(m[i].begin(), size, 0.0);
  return m;
}

// The row count is tested first, as a span of `size` rows can't be taken from a shorter matrix.
bool HasBlock(const matrix& m, size_t size) {
  return m.size() >= size && std::ranges::all_of(std::span(m).first(size), [&](const auto& row) {
           return row.size() >= size;
         });
}

}  // namespace

// Fits

std::optional<Interpolation> interpolation_matrix(const FitPlan& plan) {
  if (!AreValidKnots(plan.knots, plan.degree)) return std::nullopt;
  return Interpolation::Create(plan.degree, plan.knots, plan.parameters);
}

nurbs_curve_ptr b_spline_from_interpolation(std::span<const Dtk_pnt> points,
                                            const Interpolation& system) {
  std::vector<double> coordinates;
  coordinates.reserve(3 * points.size());
  for (const Dtk_pnt& p : points) coordinates.insert(coordinates.end(), {p.x, p.y, p.z});
  BSpline spline = system.Through(std::move(coordinates), 3);
  const nurbs_curve_ptr form = to_record(spline);
  if (!form) return nullptr;
  // The record gets the full knot list with multiplicities of 1. The knots are moved out only
  // after to_record has read the spline.
  form->knots = std::move(spline.knots);
  form->knot_multiplicities.assign(form->knots.size(), 1);
  return form;
}

void compress_knot_vector(nurbs_curve& curve) {
  const std::optional<BSpline> spline = to_spline(curve);
  if (!spline) return;
  // The knots 0, 0, 0, 1, 1, 1 become 0 and 1 with multiplicities 3 and 3. A list that is already
  // short comes out the same.
  DistinctKnots distinct = ToDistinctKnots(spline->knots);
  curve.knots = std::move(distinct.values);
  curve.knot_multiplicities = std::move(distinct.multiplicities);
}

nurbs_curve_ptr fit_through(const FitPlan& plan, std::span<const Dtk_pnt> points) {
  const auto system =
      points.size() == plan.parameters.size() ? interpolation_matrix(plan) : std::nullopt;
  const nurbs_curve_ptr form = system ? b_spline_from_interpolation(points, *system) : nullptr;
  if (form) compress_knot_vector(*form);
  return form;
}

bool fit_follows(const nurbs_curve_ptr& fit, const nurbs_curve& exact, const FitPlan& plan) {
  constexpr double kMostDeviation = 1e-4;  // of the size
  if (!fit) return false;
  const b_spline_evaluator onFit(*fit), onExact(exact);
  // The fit passes through the samples by construction, so its errors show at the midpoints, which
  // this adds between them.
  const std::vector<double> places = Subdivided(plan.parameters, 2);
  Dtk_Box box;
  double deviation = 0;
  for (const double t : places) {
    const auto has = onFit(t), wanted = onExact(t);
    if (!has || !wanted) return false;
    box.Merge(wanted->point);
    deviation = std::max(deviation, (has->point - wanted->point).Norm());
  }
  // The size is the diagonal of the box around the exact points: a box of 3 by 4 by 0 has 5 and
  // allows 0.0005.
  return deviation <= kMostDeviation * (box.max - box.min).Norm();
}

// Parameters and knots for given points

std::vector<double> chord_length_parameters(std::span<const Dtk_pnt> points, double total,
                                            bool closed) {
  if (points.empty()) return {};
  std::vector<double> parameters{0};
  for (size_t i = 1; i < points.size(); ++i)
    parameters.push_back(parameters.back() + (points[i] - points[i - 1]).Norm());
  if (closed) parameters.push_back(parameters.back() + (points.front() - points.back()).Norm());
  // All points coincide, so their indices serve as lengths. A given total would not suit these and
  // is dropped.
  if (parameters.back() == 0) {
    std::iota(parameters.begin(), parameters.end(), 0.0);
    total = 0;
  }
  const double length = total > 0 ? total : parameters.back();
  for (double& t : parameters) t /= length;
  // Set outright, against rounding and totals that differ from the sum. Places 0, 1, 4 give 0,
  // 0.25, 1, and with a total of 8 they give 0, 0.125, 1.
  parameters.back() = 1;
  return parameters;
}

std::vector<double> averaged_knot_vector(std::span<const double> parameters, int degree) {
  const size_t p = static_cast<size_t>(degree);
  if (degree < 1 || parameters.size() <= p) return {};
  std::vector<double> knots(p + 1, parameters.front());
  // Each inner knot is the mean of `degree` successive parameters, leaving out the first and last.
  // For 0, 1, 2, 3, 4 and degree 3 the only one is 2, between four knots of 0 and four of 4.
  for (size_t j = 1; j + p < parameters.size(); ++j) {
    const auto window = parameters.subspan(j, p);
    knots.push_back(std::accumulate(window.begin(), window.end(), 0.0) / degree);
  }
  knots.insert(knots.end(), p + 1, parameters.back());
  return knots;
}

bool insert_double_at(std::vector<double>& values, size_t index, double value) {
  if (index > values.size()) return false;
  values.insert(values.begin() + static_cast<std::ptrdiff_t>(index), value);
  return true;
}

// For callers who solve systems of their own

double basis_function_value(size_t i, double u, int degree, std::span<const double> knots) {
  const size_t p = static_cast<size_t>(degree);
  if (degree < 0 || i + p + 1 >= knots.size() || !(knots.front() <= u && u <= knots.back()))
    return 0;
  const size_t span = FindSpan(knots, u);
  // On a span only the functions from span - p to span differ from 0, and an empty span has none.
  if (i > span || i + p < span || knots[span] == knots[span + 1]) return 0;
  std::vector<double> values(p + 1);
  BasisValues(knots, degree, span, u, values);
  // The values begin with function span - p. With degree 3 and span 5 they belong to functions 2
  // to 5, so function 4 is at index 2.
  return values[i + p - span];
}

matrix_workspace& init_matrix_workspace(size_t size) {
  // Starting afresh also resets the tolerance, which ensure_matrix_workspace leaves as it is.
  t_workspace = {};
  return ensure_matrix_workspace(size);
}

matrix_workspace& ensure_matrix_workspace(size_t size) {
  // Growing replaces both matrices and loses their contents, so ask for the larger size before
  // filling either. For a smaller size the larger matrices stay, and only their leading blocks
  // count.
  if (size > t_workspace.system.size())
    t_workspace.system = t_workspace.inverse = matrix(size, std::vector<double>(size));
  return t_workspace;
}

matrix& workspace_system_matrix(size_t size) {
  return ClearBlock(ensure_matrix_workspace(size).system, size);
}

matrix& workspace_inverse_matrix(size_t size) {
  return ClearBlock(ensure_matrix_workspace(size).inverse, size);
}

bool invert_matrix_gauss_jordan(matrix& system, size_t size, matrix& inverse) {
  if (!HasBlock(system, size) || !HasBlock(inverse, size)) return false;
  ClearBlock(inverse, size);
  for (size_t i = 0; i < size; ++i) inverse[i][i] = 1;
  // Takes a multiple of the pivot row from another row in both matrices, so that the steps turning
  // the system into the identity turn the identity into the inverse. The tolerance is the
  // thread's, even for a caller's own matrices.
  const auto eliminate = [&](size_t row, size_t pivot) {
    const double factor = system[row][pivot] / system[pivot][pivot];
    if (std::abs(factor) <= t_workspace.tolerance) return;
    for (matrix* m : {&system, &inverse})
      for (size_t j = 0; j < size; ++j) (*m)[row][j] -= factor * (*m)[pivot][j];
  };
  for (size_t k = 0; k < size; ++k) {
    // Besides 0 this refuses subnormal, infinite and NaN pivots, before anything is divided by
    // them. Both matrices are then left half worked.
    if (!std::isnormal(system[k][k])) return false;
    for (size_t i = k + 1; i < size; ++i) eliminate(i, k);
  }
  for (size_t k = size; k-- > 0;)
    for (size_t i = k; i-- > 0;) eliminate(i, k);
  for (size_t i = 0; i < size; ++i) {
    // Copied, because the loop overwrites the diagonal element while later columns and the inverse
    // still need its old value.
    const double pivot = system[i][i];
    for (matrix* m : {&system, &inverse})
      for (size_t j = 0; j < size; ++j) (*m)[i][j] /= pivot;
  }
  return true;
}

}  // namespace records
