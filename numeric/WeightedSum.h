#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <memory>
#include <span>

// The inner loop of all evaluation of splines, and its working room.

// Room for the numbers of one call, on the stack unless they are many.
class ScratchNumbers {
 public:
  explicit ScratchNumbers(size_t size) : size_(size) {
    if (size > small_.size()) large_ = std::make_unique<double[]>(size);
  }
  std::span<double> Numbers() { return {large_ ? large_.get() : small_.data(), size_}; }

 private:
  size_t size_;
  std::array<double, 128> small_;
  std::unique_ptr<double[]> large_;
};

// The sum of successive points, each times its factor.
template <size_t kDimension>
void WeightedSum(const double* points, std::span<const double> factors, double* result) {
  std::array<double, kDimension> sum{};
  for (const double factor : factors) {
#pragma GCC unroll 4
    for (double& coordinate : sum) coordinate += factor * *points++;
  }
#pragma GCC unroll 4
  for (const double coordinate : sum) *result++ = coordinate;
}

inline void WeightedSum(const double* points, std::span<const double> factors,
                        std::span<double> result) {
  switch (result.size()) {
    case 2:
      return WeightedSum<2>(points, factors, result.data());
    case 3:
      return WeightedSum<3>(points, factors, result.data());
    case 4:
      return WeightedSum<4>(points, factors, result.data());
    default:
      std::ranges::fill(result, 0.0);
      for (const double factor : factors) {
        for (double& coordinate : result) coordinate += factor * *points++;
      }
  }
}

// Of the points span - degree to span those that exist: the outer intervals of an end that isn't
// clamped have fewer.
struct PointsInReach {
  PointsInReach(size_t span, size_t degree, size_t pointCount)
      : first(span < degree ? 0 : span - degree),
        count(std::min(span + 1, pointCount) - first),
        skipped(first + degree - span) {}

  // Their part of the degree + 1 factors.
  std::span<const double> Factors(const double* all) const { return {all + skipped, count}; }

  size_t first, count, skipped;
};
