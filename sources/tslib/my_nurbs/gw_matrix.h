// A table of numbers in a work area, and the raising of one Bezier segment's degree with it.
#pragma once

#include "include/tslib/gw_curve.h"
#include "sources/tslib/my_nurbs/gw_work_area.h"

struct gw_matrix {
  gw_rows<double> rows;
};

inline void gw_matrix_clear(gw_matrix& matrix) { matrix = {}; }
inline bool gw_matrix_is_unset(const gw_matrix& matrix) { return matrix.rows.empty(); }
inline gw_matrix gw_matrix_alloc(size_t rows, size_t columns, gw_work_area& area) {
  return {area.take_rows<double>(rows, columns)};
}
bool gw_matrix_lacks_room(const gw_matrix& matrix, size_t rows, size_t columns);
// An unset matrix gets these sizes; a set one shrinks to them, and fails when it is too small.
gw_status gw_matrix_prepare(gw_matrix& matrix, size_t rows, size_t columns, gw_work_area& area);

// Row k gets k over 0 to k over k. The table is square, with 33 rows at most.
void gw_binomial_table(gw_rows<std::int32_t> table);

// Entry [i][j] is the share of the old pole j in the new pole i. Fails beyond degree 32.
gw_status gw_elevation_coefficients(size_t degree, size_t increase, gw_matrix& matrix,
                                    gw_work_area& area);
// The raised segment's poles from `first` on, as many as `raised` takes. An unset matrix is
// computed for this call.
gw_status gw_bezier_elevate(std::span<const gw_hpoint> poles, size_t increase,
                            gw_matrix coefficients, size_t first, std::span<gw_hpoint> raised);
