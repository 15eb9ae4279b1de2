// Small dense matrices and vectors of any size. A matrix is a list of equally long rows.
#pragma once

#include <span>

#include "geom/records/Record.h"

namespace records {

using matrix = grid_of<double>;

bool is_square(const matrix& m);

// A matrix that isn't square, or has a pivot below 1e-10, has no inverse and the determinant 0. One
// without rows is reported too.
struct inversion {
  double determinant = 0;
  matrix inverse;
};
inversion Pdtk_InverseMatrix(const matrix& m);
std::optional<matrix> Pdtk_InverseMatrixWithStatus(const matrix& m);

std::optional<matrix> multiply_matrices(const matrix& a, const matrix& b);  // none unless they fit
std::vector<double> multiply_matrix_vector(const matrix& m, std::span<const double> x);
matrix transpose_matrix(const matrix& m);

bool normalize_vector_n(std::span<double> v);  // one no longer than 1e-8 stays
void sort_ascending(std::span<double> v);
std::optional<double> vector_angle(const Dtk_dir& a, const Dtk_dir& b);  // none for a zero vector
std::array<double, 2> rotate_2d(double x, double y, double angle);

}  // namespace records
