/*
 * Solves small linear systems by LU factors with row pivoting, and builds inverses, null vectors
 * and 3x3 eigenvectors on that. Solve and Invert factor a copy, then substitute with the noted
 * pivot rows. NullVector fixes one component at 1 and solves for the others. The eigenvector
 * search takes roots of the characteristic cubic and asks for a null vector of each shifted
 * matrix. A replaced pivot travels up as a warning, which NullVector takes as a sign to try
 * another component.
 */
#include "sources/tslib/geometry/IwMatrix.h"

#include <numeric>

#include "sources/tslib/geometry/PolynomialSolvers.h"

using enum IwStatus;

namespace {

constexpr size_t kMostRowsToSolve = 1000;
constexpr double kNoPivot = 1e-24;
constexpr double kReplacedPivot = 1e-12;
constexpr double kLargestNullComponent = 2;  // beyond it another component is the better 1
constexpr double kEigenResidual = 1e-6;      // what an eigenvalue or eigenvector may leave

// One number for each row; no memory of its own for a small matrix.
template <class T>
class PerRow {
 public:
  explicit PerRow(size_t rows) : m_large(rows > m_small.size() ? rows : 0), m_rows(rows) {}
  // The span points into this object, which must therefore outlive it.
  std::span<T> Span() { return {m_large.empty() ? m_small.data() : m_large.data(), m_rows}; }

 private:
  std::array<T, 6> m_small{};
  std::vector<T> m_large;
  size_t m_rows;
};

// Crout's step for one column. Answers the row whose element is largest beside its own scale.
size_t ReduceColumn(IwMatrix& a, size_t column, std::span<const double> scales) {
  size_t pivotRow = column;
  double best = 0;
  for (size_t i = 0; i < a.GetRows(); ++i) {
    // Rows must be reduced from the top down, because each one uses the finished elements above it
    // in the same column.
    for (size_t k = 0; k < std::min(i, column); ++k) a[i][column] -= a[i][k] * a[k][column];
    const double merit = std::abs(a[i][column]) * scales[i];
    // Rows above the diagonal are already placed and can't be pivots. The negated comparison
    // passes over a NaN, and among equals the last row wins.
    if (i < column || !(merit >= best)) continue;
    best = merit;
    pivotRow = i;
  }
  return pivotRow;
}

IwMatrix WithoutRowAndColumn(const IwMatrix& a, size_t j) {
  IwMatrix minor(a.GetRows() - 1, a.GetRows() - 1);
  for (size_t r = 0; r < minor.GetRows(); ++r) {
    // The comparisons add 1 from the removed index on: with j = 1, rows 0 and 1 of the minor come
    // from rows 0 and 2.
    for (size_t c = 0; c < minor.GetRows(); ++c) minor[r][c] = a[r + (r >= j)][c + (c >= j)];
  }
  return minor;
}

double Dot(std::span<const double> a, std::span<const double> b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

std::vector<double> WithInserted(std::vector<double> v, size_t j, double value) {
  v.insert(v.begin() + static_cast<ptrdiff_t>(j), value);
  return v;
}

// The other rows may have a solution that this one doesn't share, when they are nearly singular.
bool Satisfies(std::span<const double> row, std::span<const double> v) {
  // The allowance grows with the length of the row but doesn't fall below kEigenResidual.
  return std::abs(Dot(row, v)) <= kEigenResidual * std::max(1.0, std::sqrt(Dot(row, row)));
}

// For a column j that is zero off the diagonal: only row j involves that component.
std::vector<double> NullVectorBeside(const IwMatrix& a, size_t j) {
  // The whole column is zero, so the unit vector of that component is a solution.
  if (std::abs(a[j][j]) <= kIwZero) return WithInserted(std::vector<double>(a.GetRows() - 1), j, 1);
  const std::vector<double> others = *WithoutRowAndColumn(a, j).NullVector();
  if (others.empty()) return {};
  std::vector<double> v = WithInserted(others, j, 0);
  // Component j is still 0 here, so the product covers the others, and row j then fixes it. With
  // the row (2, 1, 3) and others (1, -1), the product is -2 and the component becomes 1.
  v[j] -= Dot(a[j], v) / a[j][j];
  return v;
}

// value * identity - a
IwMatrix Characteristic(IwMatrix a, double value) {
  a.Scale(-1);
  for (size_t i = 0; i < a.GetRows(); ++i) a[i][i] += value;
  return a;
}

}  // namespace

// A 6x6 matrix still fits in the fixed array, while 7x7 uses the vector. The accessors tell the
// two apart by whether the vector is empty.
IwMatrix::IwMatrix(size_t rows, size_t columns)
    : m_rows(rows),
      m_columns(columns),
      m_large(rows * columns > m_small.size() ? rows * columns : 0) {}

IwMatrix::IwMatrix(const IwVector3d& row0, const IwVector3d& row1, const IwVector3d& row2)
    : m_rows(3), m_columns(3), m_small{row0.x, row0.y, row0.z, row1.x, row1.y,
                                       row1.z, row2.x, row2.y, row2.z} {}

IwResult<IwMatrix> IwMatrix::Add(const IwMatrix& other) const {
  if (!other.HasShape(m_rows, m_columns)) return {kError};
  IwMatrix sum = *this;
  for (size_t r = 0; r < m_rows; ++r) {
    for (size_t c = 0; c < m_columns; ++c) sum[r][c] += other[r][c];
  }
  return {kSuccess, sum};
}

IwResult<IwMatrix> IwMatrix::Multiply(const IwMatrix& other) const {
  if (m_columns != other.m_rows) return {kError};
  IwMatrix product(m_rows, other.m_columns);
  for (size_t r = 0; r < m_rows; ++r) {
    for (size_t k = 0; k < m_columns; ++k) {
      // Adding onto the product relies on a new matrix being zero.
      for (size_t c = 0; c < other.m_columns; ++c) product[r][c] += (*this)[r][k] * other[k][c];
    }
  }
  return {kSuccess, product};
}

IwResult<std::vector<double>> IwMatrix::MultiplyVector(std::span<const double> x) const {
  if (x.size() != m_columns) return {kError};
  std::vector<double> y(m_rows);
  for (size_t r = 0; r < m_rows; ++r) y[r] = Dot((*this)[r], x);
  return {kSuccess, y};
}

void IwMatrix::Scale(double factor) {
  for (size_t r = 0; r < m_rows; ++r) {
    for (double& element : (*this)[r]) element *= factor;
  }
}

IwStatus IwMatrix::SetIdentity() {
  if (m_rows != m_columns) return kError;
  *this = IwMatrix(m_rows, m_rows);
  for (size_t i = 0; i < m_rows; ++i) (*this)[i][i] = 1;
  return kSuccess;
}

IwResult<double> IwMatrix::Determinant3x3() const {
  if (!HasShape(3, 3)) return {kError};
  const auto row = [&](size_t r) {
    return IwVector3d{(*this)[r][0], (*this)[r][1], (*this)[r][2]};
  };
  // The triple product of the rows equals the determinant.
  return {kSuccess, IwTripleProduct(row(0), row(1), row(2))};
}

IwStatus IwMatrix::LUDecompose(std::span<size_t> pivotRows) {
  if (m_rows != m_columns || pivotRows.size() < m_rows) return kDegenerate;
  IwMatrix& a = *this;
  PerRow<double> rowScales(m_rows);
  const std::span<double> scales = rowScales.Span();
  // Scales are gathered before anything is changed, so a row of zeros leaves the matrix intact.
  for (size_t i = 0; i < m_rows; ++i) {
    double largest = 0;
    for (const double element : a[i]) largest = std::max(largest, std::abs(element));
    if (largest < kNoPivot) return kError;
    // Candidates are compared relative to their own row. For the rows (1, 100) and (1, 1) the
    // merits in the first column are 0.01 and 1, so the second row becomes the pivot.
    scales[i] = 1 / largest;
  }

  IwStatus status = kSuccess;
  for (size_t j = 0; j < m_rows; ++j) {
    const size_t pivotRow = pivotRows[j] = ReduceColumn(a, j, scales);
    // Whole rows are swapped, including the multipliers already stored to the left, which keeps
    // the factors matched to the noted order.
    if (pivotRow != j) std::ranges::swap_ranges(a[pivotRow], a[j]);
    // The displaced row takes its scale along. The pivot row's own scale isn't needed again.
    scales[pivotRow] = scales[j];
    if (std::abs(a[j][j]) < kNoPivot) {
      a[j][j] = kReplacedPivot;
      status = kWarning;
    }
    // The lower factor has an unstored diagonal of 1, and the upper one keeps the pivots.
    for (size_t i = j + 1; i < m_rows; ++i) a[i][j] *= 1 / a[j][j];
  }
  return status;
}

IwStatus IwMatrix::LUBackSubstitute(std::span<const size_t> pivotRows, std::span<const double> b,
                                    std::span<double> x) const {
  if (m_rows != m_columns || std::min({pivotRows.size(), b.size(), x.size()}) < m_rows) {
    return kError;
  }
  const IwMatrix& a = *this;
  // After this copy b isn't read again, which is why x may be the same memory.
  for (size_t i = 0; i < m_rows; ++i) x[i] = b[i];
  for (size_t i = 0; i < m_rows; ++i) {
    // The swaps must be repeated in the order of the decomposition. Pivot rows are never above i,
    // so the components already solved stay put.
    std::swap(x[i], x[pivotRows[i]]);
    for (size_t k = 0; k < i; ++k) x[i] -= a[i][k] * x[k];
  }
  // Goes from the last row up, since each unknown needs those after it. The test decrements the
  // unsigned index before use, so it stops cleanly at 0.
  for (size_t i = m_rows; i-- > 0;) {
    if (std::abs(a[i][i]) < kNoPivot) return kError;
    for (size_t k = i + 1; k < m_rows; ++k) x[i] -= a[i][k] * x[k];
    x[i] /= a[i][i];
  }
  return kSuccess;
}

IwStatus IwMatrix::Solve(std::span<const double> b, std::span<double> x) const {
  if (!HasShape(b.size(), b.size()) || x.size() < m_rows || m_rows > kMostRowsToSolve) {
    return kDegenerate;
  }
  IwMatrix factors = *this;
  PerRow<size_t> pivotRows(m_rows);
  const IwStatus decomposed = factors.LUDecompose(pivotRows.Span());
  if (IwFailed(decomposed) && decomposed != kWarning) return kError;
  const IwStatus solved = factors.LUBackSubstitute(pivotRows.Span(), b, x);
  // A warning from the decomposition is passed on although x is filled, so callers who need a
  // regular matrix must compare with kSuccess.
  return IwFailed(solved) ? solved : decomposed;
}

IwStatus IwMatrix::Invert() {
  IwMatrix factors = *this;
  PerRow<size_t> pivotRows(m_rows);
  if (IwFailed(factors.LUDecompose(pivotRows.Span()))) return kError;
  // Each column of the inverse solves the system for one unit vector. The factors are a copy, so
  // the matrix can be overwritten meanwhile.
  for (size_t j = 0; j < m_rows; ++j) {
    std::vector<double> column(m_rows);
    column[j] = 1;
    factors.LUBackSubstitute(pivotRows.Span(), column, column);
    for (size_t i = 0; i < m_rows; ++i) (*this)[i][j] = column[i];
  }
  return kSuccess;
}

IwResult<std::vector<double>> IwMatrix::NullVector() const {
  if (m_rows != m_columns) return {kError};
  for (size_t j = 0; j < m_rows; ++j) {
    std::vector<double> x;
    double offDiagonal = 0;
    for (size_t i = 0; i < m_rows; ++i) {
      // Setting component j to 1 moves its column to the right-hand side. x holds that side first
      // and the solution later.
      if (i != j) offDiagonal += std::abs(x.emplace_back(-(*this)[i][j]));
    }
    if (offDiagonal < kIwZero) return {kSuccess, NullVectorBeside(*this, j)};

    const auto isSmall = [](double value) { return std::abs(value) <= kLargestNullComponent; };
    // A warning is not enough here: it means the smaller system is singular itself, as happens
    // when component j of the null vector is 0.
    if (WithoutRowAndColumn(*this, j).Solve(x, x) != kSuccess) continue;
    const std::vector<double> v = WithInserted(x, j, 1);
    // For the rows (10, -1) and (10, -1), j = 0 gives a second component of 10 and is refused,
    // while j = 1 gives (0.1, 1).
    if (std::ranges::all_of(x, isSmall) && Satisfies((*this)[j], v)) return {kSuccess, v};
  }
  return {};
}

IwResult<IwFew<double, 4>> IwMatrix::Eigenvalues3x3() const {
  if (!HasShape(3, 3)) return {kError};
  const IwMatrix& a = *this;
  const auto minor = [&](size_t i, size_t j) { return a[i][i] * a[j][j] - a[i][j] * a[j][i]; };
  // Coefficients rise from the constant term: minus the determinant, the sum of the principal
  // minors, minus the trace, and 1. The diagonal 1, 2, 3 gives -6, 11, -6, 1.
  const IwRoots values = IwSolveCubic({-*Determinant3x3(), minor(0, 1) + minor(0, 2) + minor(1, 2),
                                       -(a[0][0] + a[1][1] + a[2][2]), 1},
                                      kIwZero);
  for (const double value : values) {
    // A poor root is reported but stays in the result.
    if (std::abs(*Characteristic(a, value).Determinant3x3()) > kEigenResidual) {
      IwReportStatus(kError);
    }
  }
  return {kSuccess, values};
}

IwResult<IwFew<IwEigenvector, 3>> IwMatrix::Eigenvectors3x3() const {
  // The tolerances are absolute, and rounding in a large matrix exceeds them.
  double size = 1;
  for (size_t r = 0; r < m_rows; ++r) {
    for (const double element : (*this)[r]) size = std::max(size, std::abs(element));
  }
  IwMatrix unit = *this;
  // Scaling leaves the eigenvectors alone and divides the eigenvalues, which are multiplied back
  // below. With a largest element of 2000, a root of 0.5 stands for 1000.
  unit.Scale(1 / size);
  const auto values = unit.Eigenvalues3x3();
  if (!values) return {values.status};
  IwFew<IwEigenvector, 3> found;
  for (const double value : *values) {
    const IwMatrix singular = Characteristic(unit, value);
    const std::vector<double> v = *singular.NullVector();
    // A value without a usable vector is dropped, so fewer pairs than eigenvalues may come back.
    if (v.empty()) continue;
    const std::vector<double> residual = *singular.MultiplyVector(v);
    if (std::sqrt(Dot(residual, residual)) <= kEigenResidual)
      found.Add({value * size, {v[0], v[1], v[2]}});
  }
  return {kSuccess, found};
}

void IwMatrix::Dump() const {
  IwDumpFormatted("IwMatrix = %x,  # Rows = %zu,  # Columns = %zu\n", IwLow32(this), m_rows,
                  m_columns);
  for (size_t r = 0; r < m_rows; ++r) {
    IwDumpFormatted("      [%zu] = ", r);
    for (const double element : (*this)[r]) IwDumpFormatted("%16.16f   ", element);
    IwDumpLine("\n");
  }
}
