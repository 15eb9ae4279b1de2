#include "numeric/DenseSystem.h"

DenseSystem::DenseSystem(std::span<const double> rows, size_t size) : factors_(size, size, size) {
  for (size_t row = 0; row < size; ++row) {
    for (size_t column = 0; column < size; ++column) {
      factors_(row, column) = rows[row * size + column];
    }
  }
  singular_ = !factors_.Factor();
}

std::vector<double> DenseSystem::Inverse() const {
  const size_t size = factors_.Size();
  std::vector<double> inverse(size * size);
  for (size_t i = 0; i < size; ++i) inverse[i * size + i] = 1;
  Solve(inverse, size);
  return inverse;
}
