/*
 * Checks the eigenvalue solver on random symmetric matrices of up to six rows, by building each
 * matrix again from the values and vectors found. It also expects sorted values and orthonormal
 * vectors, and a report of failure for undefined input.
 */
#include "numeric/SymmetricEigen.h"

#include <gmock/gmock.h>

#include <cmath>

#include "tests/numeric/RandomSpline.h"

// Sums of a few products v v^T: with fewer of them than rows, 0 is a multiple eigenvalue.
TEST(SymmetricEigen, OrthonormalVectorsAndRisingValuesGiveTheMatrixBack) {
  RandomSpline random(7);
  for (int round = 0; round < 200; ++round) {
    const size_t size = random.Integer(1, 6);
    // Sizes from 1e-100 to 1e100 show whether intermediate results overflow or vanish; the
    // tolerance for the sum grows with them.
    const double scale = std::pow(10, random.Integer(-100, 100));
    std::vector<double> matrix(size * size), v(size);
    for (int rank = random.Integer(0, 6); rank > 0; --rank) {
      std::ranges::generate(v, [&] { return random.Number(-1, 1); });
      for (size_t k = 0; k < matrix.size(); ++k) {
        // Signs alternate, so eigenvalues of both signs occur. The parentheses keep the matrix
        // exactly symmetric: v[i] * v[j] rounds like v[j] * v[i], but scale * v[i] * v[j] might
        // not round like its mirror image.
        matrix[k] += (rank % 2 ? scale : -scale) * (v[k / size] * v[k % size]);
      }
    }
    const EigenSystem system = SymmetricEigen(matrix, size);
    ASSERT_TRUE(system.converged);
    EXPECT_TRUE(std::ranges::is_sorted(system.values));
    for (size_t entry = 0; entry < matrix.size(); ++entry) {
      const size_t i = entry / size, j = entry % size;
      double sum = 0, product = 0;
      for (size_t k = 0; k < size; ++k) {
        // Vector k is row k of the vectors, so this adds up value × vector × transposed vector.
        sum += system.values[k] * system.vectors[k * size + i] * system.vectors[k * size + j];
        product += system.vectors[i * size + k] * system.vectors[j * size + k];
      }
      EXPECT_NEAR(sum, matrix[entry], 1e-13 * scale);
      EXPECT_NEAR(product, i == j, 1e-14);
    }
  }
  EXPECT_FALSE(SymmetricEigen(std::vector<double>{1, NAN, NAN, 1}, 2).converged);
}
