/*
 * Raises the degree of Bezier pieces and whole curves while keeping their shape. A table of
 * binomials yields a matrix, and each raised pole is one row of it applied to the old poles. A
 * caller may pass a matrix in to be used again, or leave it unset to have it computed for that one
 * call. Whole curves go through RaiseDegree instead.
 */
#include "sources/tslib/my_nurbs/gw_hpoint.h"
#include "sources/tslib/my_nurbs/gw_matrix.h"

using enum gw_status;

bool gw_matrix_lacks_room(const gw_matrix& matrix, size_t rows, size_t columns) {
  return matrix.rows.size() < rows || (rows > 0 && matrix.rows[0].size() < columns);
}

gw_status gw_matrix_prepare(gw_matrix& matrix, size_t rows, size_t columns, gw_work_area& area) {
  if (gw_matrix_is_unset(matrix)) matrix = gw_matrix_alloc(rows, columns, area);
  if (gw_matrix_lacks_room(matrix, rows, columns)) return failed;
  // Only the views are cut, to exactly the size asked for, so a larger matrix passes too.
  matrix.rows = matrix.rows.first(rows);
  for (std::span<double>& row : matrix.rows) row = row.first(columns);
  return ok;
}

void gw_binomial_table(gw_rows<std::int32_t> table) {
  for (size_t k = 0; k < table.size(); ++k) {
    table[k][0] = table[k][k] = 1;
    for (size_t j = 1; j < k; ++j) table[k][j] = table[k - 1][j - 1] + table[k - 1][j];
  }
}

gw_status gw_elevation_coefficients(size_t degree, size_t increase, gw_matrix& matrix,
                                    gw_work_area& area) {
  const size_t raised = degree + increase;
  if (raised > kGwMostDegree || gw_matrix_prepare(matrix, raised + 1, degree + 1, area) != ok) {
    return failed;
  }
  gw_work_area local(area.pool());
  const auto over = local.take_rows<std::int32_t>(raised + 1, raised + 1);
  gw_binomial_table(over);
  for (size_t i = 0; i <= raised; ++i) {
    for (size_t j = 0; j <= degree; ++j) {
      // Raising degree 2 by 1 makes row 1 equal to 1/3, 2/3, 0: a third of pole 0 plus two thirds
      // of pole 1.
      matrix.rows[i][j] =
          j > i ? 0 : 1.0 * over[degree][j] * over[increase][i - j] / over[raised][i];
    }
  }
  return ok;
}

// Row first gives raised[0], so a part of the new poles can be had alone. The output must not
// overlap poles, which are read again for each result.
gw_status gw_bezier_elevate(std::span<const gw_hpoint> poles, size_t increase,
                            gw_matrix coefficients, size_t first, std::span<gw_hpoint> raised) {
  gw_work_area local;
  if (gw_matrix_is_unset(coefficients) &&
      gw_elevation_coefficients(poles.size() - 1, increase, coefficients, local) != ok) {
    return failed;
  }
  if (gw_matrix_lacks_room(coefficients, first + raised.size(), poles.size())) return failed;
  for (size_t i = 0; i < raised.size(); ++i) {
    raised[i] = {};
    for (size_t j = 0; j < poles.size(); ++j) {
      gw_hpoint_add_scaled(coefficients.rows[first + i][j], poles[j], raised[i]);
    }
  }
  return ok;
}

gw_result<gw_curve> gw_curve_elevate_degree(const gw_curve& curve, int increase) {
  // Subtracting here keeps a huge increase from overflowing the sum.
  if (increase < 0 || increase > kGwMostDegree - curve.degree) {
    return {gw_fail(gw_error::degree, iw_site::kElevationDegree)};
  }
  if (gw_knots_check_clamped(curve.knots, curve.degree)) return {failed};
  gw_curve raised = curve;
  RaiseDegree(raised, curve.degree + increase);
  return {ok, std::move(raised)};
}
