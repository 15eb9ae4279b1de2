#pragma once

#include <cstddef>
#include <span>
#include <vector>

// Eigenvalues and eigenvectors of a small symmetric matrix, by Jacobi's rotations, to the last
// digits whatever its scale.
struct EigenSystem {
  std::vector<double> values;   // rising
  std::vector<double> vectors;  // orthonormal; that of values[k] from vectors[k * size] on
  bool converged = true;        // false only for entries that aren't finite
};

// `rows` holds size * size entries; those below the diagonal are not read.
EigenSystem SymmetricEigen(std::span<const double> rows, size_t size);
