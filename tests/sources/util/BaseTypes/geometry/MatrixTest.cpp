/*
 * Checks the matrix of any size, Dtk_matrix, and the 3x3 matrix CDtk3d_Matrix. Inverses are
 * multiplied with their originals and compared with the identity, while other results are compared
 * with values worked out by hand. Much of it concerns the limits: which matrices are refused as
 * singular, and that a refused operation leaves the matrix as it was.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "sources/util/BaseTypes/Dtk_Exception.h"
#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"
#include "sources/util/BaseTypes/geometry/Dtk_matrix.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

namespace {

// Takes the elements row by row, so six elements in 3 columns make 2 rows. Their number must be a
// multiple of the columns, or the copy would run past the end. It also relies on the rows lying
// one after another in memory.
Dtk_matrix Matrix(size_t columns, std::initializer_list<double> elements) {
  Dtk_matrix matrix(elements.size() / columns, columns);
  std::copy(elements.begin(), elements.end(), matrix[0]);
  return matrix;
}

// Element (row, column) is 1 / (row + column + 1). For size 3, i = 5 is row 1, column 2 and gives
// 1/4.
Dtk_matrix Hilbert(size_t size) {
  Dtk_matrix matrix(size, size);
  for (size_t i = 0; i < size * size; ++i) {
    matrix(i / size, i % size) = 1.0 / static_cast<double>(i / size + i % size + 1);
  }
  return matrix;
}

void ExpectNear(const Dtk_matrix& a, const Dtk_matrix& b, double tolerance) {
  // A failed ASSERT leaves only this function, which keeps the loops from reading outside the
  // smaller matrix.
  ASSERT_EQ(a.RowCount(), b.RowCount());
  ASSERT_EQ(a.ColumnCount(), b.ColumnCount());
  for (size_t row = 0; row < a.RowCount(); ++row) {
    for (size_t column = 0; column < a.ColumnCount(); ++column) {
      EXPECT_NEAR(a(row, column), b(row, column), tolerance) << row << ' ' << column;
    }
  }
}

TEST(Matrix, DeterminantsAndInversesOfHilbertMatrices) {
  // The exact determinants are 1/2160 and 1/6048000. Scaling them to 1 makes the tolerance a
  // relative one.
  EXPECT_NEAR(Hilbert(3).Determinant() * 2160, 1, 1e-12);
  EXPECT_NEAR(Hilbert(4).Determinant() * 6'048'000, 1, 1e-12);
  for (const size_t size : {1, 2, 3, 4}) {
    Dtk_matrix inverse = Hilbert(size);
    ASSERT_TRUE(inverse.Invert());
    // Hilbert matrices magnify rounding errors more and more as they grow, hence the wide
    // tolerance.
    ExpectNear(inverse * Hilbert(size), Dtk_matrix::Identity(size), 1e-9);
  }
}

TEST(Matrix, InvertsUpToItsLimits) {
  const struct {
    const char* what;
    Dtk_matrix matrix;
    // The limit depends on the size: a 2x2 matrix with determinant 1e-11 is refused, but a 3x3 one
    // with 1e-33 is inverted.
    bool invertible;
  } cases[] = {
      {"2x2 of rank 1", Matrix(2, {1, 2, 2, 4}), false},
      {"3x3 of rank 2", Matrix(3, {1, 2, 3, 4, 5, 6, 7, 8, 9}), false},
      {"4x4 of rank 2", Matrix(4, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}), false},
      {"not square", Matrix(3, {1, 0, 0, 0, 1, 0}), false},
      {"small number", Matrix(1, {1e-11}), true},
      {"smaller number", Matrix(1, {1e-14}), false},
      {"small 2x2", Matrix(2, {1e-11, 0, 0, 1}), false},
      {"small 3x3", Matrix(3, {1e-11, 0, 0, 0, 1e-11, 0, 0, 0, 1e-11}), true},
      {"rows to exchange", Matrix(2, {0, 1, 1, 0}), true},
  };
  for (const auto& one : cases) {
    Dtk_matrix inverse = one.matrix;
    EXPECT_EQ(inverse.Invert(), one.invertible) << one.what;
    // A refused matrix must come back unchanged, so it is compared with the original instead of
    // the identity.
    const Dtk_matrix expected =
        one.invertible ? Dtk_matrix::Identity(one.matrix.RowCount()) : one.matrix;
    ExpectNear(one.invertible ? inverse * one.matrix : inverse, expected, 1e-15);
  }
}

TEST(Matrix, InvertsItsTopLeftBlockAlone) {
  // Only the block is inverted: 2 and 4 become 0.25 and 0.5 in exchanged places. The last column
  // 7, 8, 9 stays, so the result is not the inverse of the whole placement.
  Dtk_matrix placement = Matrix(4, {0, 2, 0, 7, 4, 0, 0, 8, 0, 0, 1, 9, 0, 0, 0, 1});
  EXPECT_TRUE(placement.Invert3x3());
  EXPECT_EQ(placement, Matrix(4, {0, 0.25, 0, 7, 0.5, 0, 0, 8, 0, 0, 1, 9, 0, 0, 0, 1}));
  for (const Dtk_matrix& before : {Matrix(3, {1, 2, 3, 4, 5, 6, 7, 8, 9}), Hilbert(2)}) {
    Dtk_matrix matrix = before;
    EXPECT_FALSE(matrix.Invert3x3());
    EXPECT_EQ(matrix, before);
  }
}

TEST(Matrix, MinorsAddUpToTheDeterminant) {
  const Dtk_matrix matrix = Matrix(4, {2, 1, 0, 3, -1, 4, 2, 0, 5, 0, 1, 1, 3, 2, -2, 6});
  double sum = 0;
  for (size_t row = 0; row < 4; ++row) {
    // Expansion along the first column: Minor(row) leaves out that row and column 0, and the signs
    // alternate.
    sum += (row % 2 == 0 ? 1 : -1) * matrix(row, 0) * matrix.Minor(row).value().Determinant();
  }
  EXPECT_NEAR(sum, matrix.Determinant(), 1e-12);
  EXPECT_FALSE(matrix.Minor(4));
}

TEST(Matrix, Products) {
  const Dtk_matrix a = Matrix(3, {1, 2, 3, 4, 5, 6});
  Dtk_matrix transposed = a;
  transposed.Transpose();
  EXPECT_EQ(transposed, Matrix(2, {1, 4, 2, 5, 3, 6}));
  EXPECT_EQ(a * transposed, Matrix(2, {14, 32, 32, 77}));
  // Sizes that do not fit are reported in three ways: operator* gives a 1x1 matrix holding 1,
  // NewProduct gives nothing, and operator+ throws.
  EXPECT_EQ(a * a, Matrix(1, {1}));
  EXPECT_FALSE(a.NewProduct(a));
  EXPECT_EQ(a + a * 2 - a, a * 2);
  EXPECT_THROW(a + Matrix(1, {1}), Dtk_Exception);
}

TEST(Matrix, BlocksFitOrAreRefused) {
  Dtk_matrix matrix;
  EXPECT_TRUE(matrix.IsIdentity4());
  const Dtk_matrix block = Matrix(2, {5, 6, 7, 8});
  EXPECT_EQ(matrix.Paste(block, 3, 3), -1);
  // size_t(-1) + 2 wraps around to 1, so a check that simply adds the block size to the position
  // would accept this.
  EXPECT_EQ(matrix.Paste(block, size_t(-1), 0), -1);
  EXPECT_TRUE(matrix.IsIdentity4());
  EXPECT_EQ(matrix.Paste(block, 2, 2), 0);
  EXPECT_EQ(matrix, Matrix(4, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 5, 6, 0, 0, 7, 8}));
  // The four numbers are the first and last row and the first and last column, ends included: rows
  // 1 to 3 of columns 1 and 2.
  EXPECT_EQ(matrix.SubMatrix({1, 3, 1, 2}), Matrix(2, {1, 0, 0, 5, 0, 7}));
  EXPECT_FALSE(matrix.SubMatrix({0, size_t(-1), 0, 3}));
  EXPECT_FALSE(matrix.SubMatrix({0, 4, 0, 3}));
}

TEST(Matrix3, InvertsAboveItsLimit) {
  for (const double determinant : {1e-13, -1.0000001e-13, 6.0}) {
    // With zeros below the diagonal the determinant is the product of the diagonal, here the
    // chosen number.
    const CDtk3d_Matrix before({determinant, 2, 3}, {0, 1, 4}, {0, 0, 1});
    CDtk3d_Matrix matrix = before;
    EXPECT_EQ(matrix.Invert(), determinant);
    // Exactly 1e-13 is still refused and the matrix stays unchanged, though Invert returns the
    // determinant in either case. The difference is then zero, and adding the identity lets
    // IsIdentity check that.
    if (determinant == 1e-13) {
      EXPECT_TRUE((matrix - before + CDtk3d_Matrix::Identity()).IsIdentity(1e-300));
    } else {
      EXPECT_TRUE((matrix * before).IsIdentity(1e-12));
    }
  }
}

TEST(Matrix3, RotationsActOnRows) {
  const double quarter = std::numbers::pi / 2;
  const CDtk3d_Matrix aboutZ = CDtk3d_Matrix::Rotation({0, 0, 1}, quarter);
  // The right factor is the inverse of the expected rotation, which therefore takes the row (1, 0,
  // 0) to (0, 1, 0).
  EXPECT_TRUE((aboutZ * CDtk3d_Matrix({0, -1, 0}, {1, 0, 0}, {0, 0, 1})).IsIdentity(1e-15));

  CDtk3d_Matrix both;
  both.SetRotationFromAngles(0.3, 0.7);
  const CDtk3d_Matrix aboutY = CDtk3d_Matrix::Rotation({0, 1, 0}, 0.3);
  const CDtk3d_Matrix aboutX = CDtk3d_Matrix::Rotation({1, 0, 0}, -0.7);
  // The transpose of a rotation is its inverse, so this means both = aboutX * aboutY. A row
  // multiplied by it is turned about x first, by the negative second angle.
  EXPECT_TRUE((both * (aboutX * aboutY).Transposed()).IsIdentity(1e-15));
}

TEST(Matrix3, SolvesThreeEquations) {
  const CDtk3d_Matrix matrix({2, 1, 0}, {0, 3, 1}, {1, 0, 4});
  const Dtk_dir solution(1, -2, 3);
  // The right side is computed from the known solution: (1, -2, 3) gives (0, -3, 13).
  EXPECT_EQ(dtk_Solve3x3(matrix, solution.MultiplyByMatrix(matrix)), solution);
  EXPECT_FALSE(dtk_Solve3x3({{1, 2, 3}, {1, 2, 3}, {0, 0, 1}}, solution));
}

TEST(Dtk_matrix, InvertsWithoutExchangeOfRowsOnlyWhereThatWorks) {
  Dtk_matrix swap(2, 2);
  swap(0, 1) = swap(1, 0) = 1;
  EXPECT_FALSE(swap.Invert(Dtk_matrix::Rows::kInTheirOrder));
  // Without exchanging rows, elimination needs a pivot other than 0 at each step. The 2 provides
  // the first one.
  swap(0, 0) = 2;
  Dtk_matrix inverse = swap;
  ASSERT_TRUE(inverse.Invert(Dtk_matrix::Rows::kInTheirOrder));
  EXPECT_EQ(inverse * swap * Dtk_matrix::Identity(2, 3), Dtk_matrix::Identity(2, 3));
}

}  // namespace
