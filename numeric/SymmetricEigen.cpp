#include "numeric/SymmetricEigen.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace {

// Each sweep doubles the digits; a dozen suffice for any matrix of numbers.
constexpr int kMostSweeps = 50;

// The matrix on its way to a diagonal one, and the rotations so far: row k becomes a vector.
class Jacobi {
 public:
  Jacobi(std::span<const double> rows, size_t size)
      : size_(size), matrix_(size * size), vectors_(size * size) {
    for (size_t i = 0; i < size; ++i) {
      vectors_[i * size + i] = 1;
      for (size_t j = i; j < size; ++j) At(i, j) = At(j, i) = rows[i * size + j];
    }
  }

  bool Diagonalize() {
    if (!std::ranges::all_of(matrix_, [](double x) { return std::isfinite(x); })) return false;
    for (int sweep = 0; sweep < kMostSweeps; ++sweep) {
      if (!Sweep()) return true;
    }
    return false;
  }

  EigenSystem Result(bool converged) {
    std::vector<size_t> order(size_);
    std::iota(order.begin(), order.end(), 0);
    if (converged) std::ranges::stable_sort(order, {}, [&](size_t k) { return At(k, k); });
    EigenSystem system{{}, {}, converged};
    for (const size_t k : order) {
      system.values.push_back(At(k, k));
      const std::span vector(&vectors_[k * size_], size_);
      system.vectors.insert(system.vectors.end(), vector.begin(), vector.end());
    }
    return system;
  }

 private:
  double& At(size_t row, size_t column) { return matrix_[row * size_ + column]; }

  // Whether there was anything left to do.
  bool Sweep() {
    bool rotated = false;
    for (size_t p = 0; p < size_; ++p) {
      for (size_t q = p + 1; q < size_; ++q) {
        const double diagonal = std::sqrt(std::abs(At(p, p))) * std::sqrt(std::abs(At(q, q)));
        if (std::abs(At(p, q)) <= std::numeric_limits<double>::epsilon() * diagonal) continue;
        Annul(p, q);
        rotated = true;
      }
    }
    return rotated;
  }

  // By the smaller of the two rotations that do it.
  void Annul(size_t p, size_t q) {
    const double cotangent = (At(q, q) - At(p, p)) / (2 * At(p, q));  // of twice the angle
    const double tangent = 1 / (cotangent + std::copysign(std::hypot(cotangent, 1), cotangent));
    const double cosine = 1 / std::hypot(tangent, 1);
    const auto rotate = [cosine, sine = tangent * cosine](double& a, double& b) {
      const double former = a;
      a = cosine * former - sine * b;
      b = sine * former + cosine * b;
    };
    At(p, p) -= tangent * At(p, q);
    At(q, q) += tangent * At(p, q);
    At(p, q) = At(q, p) = 0;
    for (size_t k = 0; k < size_; ++k) {
      rotate(vectors_[p * size_ + k], vectors_[q * size_ + k]);
      if (k == p || k == q) continue;
      rotate(At(p, k), At(q, k));
      At(k, p) = At(p, k);
      At(k, q) = At(q, k);
    }
  }

  size_t size_;
  std::vector<double> matrix_, vectors_;
};

}  // namespace

EigenSystem SymmetricEigen(std::span<const double> rows, size_t size) {
  Jacobi jacobi(rows, size);
  return jacobi.Result(jacobi.Diagonalize());
}
