#include "geom/records/conversion/Matrices.h"

#include <algorithm>
#include <numbers>
#include <numeric>

#include "numeric/DenseSystem.h"
#include "sources/util/BaseTypes/text/Messages.h"

namespace records {
namespace {

bool HasColumns(const matrix& m, size_t count) {
  return std::ranges::all_of(m, [&](const auto& row) { return row.size() == count; });
}

inversion Invert(const matrix& m, const char* messageForNoRows) {
  constexpr double kSmallestPivot = 1e-10;
  if (m.empty()) dtk_ReportMessage(messageForNoRows, "Memory");
  if (m.empty() || !is_square(m)) return {};
  std::vector<double> entries;
  for (const auto& row : m) entries.insert(entries.end(), row.begin(), row.end());
  const DenseSystem system(entries, m.size());
  if (system.SmallestPivot() < kSmallestPivot) return {};
  entries = system.Inverse();
  inversion result{system.Determinant(), {}};
  for (auto row = entries.begin(); row != entries.end(); row += std::ssize(m))
    result.inverse.emplace_back(row, row + std::ssize(m));
  return result;
}

}  // namespace

bool is_square(const matrix& m) { return HasColumns(m, m.size()); }

inversion Pdtk_InverseMatrix(const matrix& m) {
  return Invert(m, "Memory error in Pdtk_InverseMatrix");
}

std::optional<matrix> Pdtk_InverseMatrixWithStatus(const matrix& m) {
  inversion result = Invert(m, "Memory error in Pdtk_InverseMatrixWithStatus");
  if (result.inverse.empty()) return std::nullopt;
  return std::move(result.inverse);
}

std::optional<matrix> multiply_matrices(const matrix& a, const matrix& b) {
  if (!HasColumns(a, b.size()) || (!b.empty() && !HasColumns(b, b[0].size()))) return std::nullopt;
  const matrix columns = transpose_matrix(b);
  matrix product;
  for (const auto& row : a) product.push_back(multiply_matrix_vector(columns, row));
  return product;
}

std::vector<double> multiply_matrix_vector(const matrix& m, std::span<const double> x) {
  std::vector<double> product;
  for (const auto& row : m)
    product.push_back(std::inner_product(
        x.begin(), x.begin() + std::min(std::ssize(x), std::ssize(row)), row.begin(), 0.0));
  return product;
}

matrix transpose_matrix(const matrix& m) {
  matrix columns;
  for (size_t i = 0; i < m.size(); ++i) {
    if (columns.size() < m[i].size()) columns.resize(m[i].size(), std::vector<double>(m.size()));
    for (size_t j = 0; j < m[i].size(); ++j) columns[j][i] = m[i][j];
  }
  return columns;
}

bool normalize_vector_n(std::span<double> v) {
  constexpr double kNoLength = 1e-8;
  const double length = std::sqrt(std::inner_product(v.begin(), v.end(), v.begin(), 0.0));
  if (!(length > kNoLength)) return false;
  for (double& entry : v) entry /= length;
  return true;
}

void sort_ascending(std::span<double> v) { std::ranges::sort(v); }

std::optional<double> vector_angle(const Dtk_dir& a, const Dtk_dir& b) {
  constexpr double kZero = 1e-10;
  const double lengths = a.Norm() * b.Norm(), product = a.DotProduct(b);
  if (lengths < kZero) return std::nullopt;
  if (std::abs(product) < kZero) return std::numbers::pi / 2;
  const double cosine = product / lengths;
  return std::acos(std::abs(std::abs(cosine) - 1) < kZero ? std::copysign(1.0, cosine) : cosine);
}

std::array<double, 2> rotate_2d(double x, double y, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {x * c - y * s, x * s + y * c};
}

}  // namespace records
