#include "geom/records/conversion/Polynomials.h"

#include <algorithm>

#include "numeric/BasisValues.h"
#include "numeric/PowerBasis.h"

namespace records {
namespace {

double ValueAt(const std::vector<double>& coefficients, double s) {
  double value = 0;
  for (size_t k = coefficients.size(); k-- > 0;) value = value * s + coefficients[k];
  return value;
}

matrix BezierValues(matrix grid, const parametric_patch& patch, size_t rows, size_t columns) {
  grid.resize(rows);
  for (auto& row : grid) {
    row.resize(columns);
    PowerToBezier(row, patch.v_end - patch.v_start);
  }
  grid = transpose_matrix(grid);
  for (auto& column : grid) PowerToBezier(column, patch.u_end - patch.u_start);
  return transpose_matrix(grid);
}

std::vector<Dtk_pnt> Zipped(std::span<const double> x, std::span<const double> y,
                            std::span<const double> z) {
  std::vector<Dtk_pnt> points;
  for (size_t i = 0; i < x.size(); ++i) points.push_back({x[i], y[i], z[i]});
  return points;
}

}  // namespace

matrix bernstein_conversion_matrix(int degree) {
  const size_t order = static_cast<size_t>(std::max(degree + 1, 0));
  matrix columns(order, std::vector<double>(order));
  for (size_t j = 0; j < order; ++j) {
    columns[j][j] = 1;
    PowerToBezier(columns[j], 1);
  }
  return transpose_matrix(columns);
}

void shift_polynomial(std::span<double> coefficients, double shift) {
  for (size_t done = 1; done < coefficients.size(); ++done)
    for (size_t k = coefficients.size() - 1; k >= done; --k)
      coefficients[k - 1] += shift * coefficients[k];
}

void reparametrize_polynomial(double a, double b, std::span<double> coefficients) {
  constexpr double kNegligible = 1e-10;
  shift_polynomial(coefficients, a);
  double factor = 1;
  for (double& c : coefficients) {
    c = std::abs(c * factor) <= kNegligible ? 0 : c * factor;
    factor *= b - a;
  }
}

size_t order_of(const parametric_segment& segment) {
  return std::max({segment.x.size(), segment.y.size(), segment.z.size()});
}

Dtk_pnt segment_point(const parametric_segment& segment, double t) {
  const double s = t - segment.t_start;
  return {ValueAt(segment.x, s), ValueAt(segment.y, s), ValueAt(segment.z, s)};
}

segment_coefficients copy_segment_coefficients(const parametric_segment& segment, size_t count) {
  segment_coefficients copies{segment.x, segment.y, segment.z};
  for (auto& list : copies) list.resize(count);
  return copies;
}

std::vector<Dtk_pnt> polynomial_to_bezier(segment_coefficients coefficients) {
  const size_t order = coefficients[0].size();
  if (order == 0) return {};
  for (auto& list : coefficients) {
    list.resize(order);
    PowerToBezier(list, 1);
  }
  return Zipped(coefficients[0], coefficients[1], coefficients[2]);
}

grid_of<Dtk_pnt> polynomial_patch_to_bezier(const parametric_patch& patch, int u_degree,
                                            int v_degree) {
  if (u_degree < 0 || v_degree < 0) return {};
  const size_t rows = static_cast<size_t>(u_degree) + 1,
               columns = static_cast<size_t>(v_degree) + 1;
  const matrix x = BezierValues(patch.x, patch, rows, columns),
               y = BezierValues(patch.y, patch, rows, columns),
               z = BezierValues(patch.z, patch, rows, columns);
  grid_of<Dtk_pnt> net;
  for (size_t i = 0; i < rows; ++i) net.push_back(Zipped(x[i], y[i], z[i]));
  return net;
}

parametric_segment bezier_to_power_basis(std::span<const Dtk_pnt> points) {
  parametric_segment segment;
  segment.t_end = 1;
  std::vector<Dtk_pnt> differences(points.begin(), points.end());
  const int degree = static_cast<int>(points.size()) - 1;
  for (int power = 0; power <= degree; ++power) {
    const Dtk_dir coefficient = binomial_coefficient(degree, power) * Dtk_dir(differences[0]);
    segment.x.push_back(coefficient.x);
    segment.y.push_back(coefficient.y);
    segment.z.push_back(coefficient.z);
    for (size_t i = 0; i + 1 < differences.size(); ++i)
      differences[i] = differences[i + 1] - differences[i];
    differences.pop_back();
  }
  return segment;
}

}  // namespace records
