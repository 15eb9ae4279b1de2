#pragma once

#include <array>
#include <cstddef>
#include <limits>
#include <span>
#include <stdexcept>
#include <vector>

// An array of doubles whose sizes are known at run time only, indexed like nested C arrays:
// a[i][j][k]. The numbers lie in one block, the last index running fastest, and start as 0.
template <size_t kRank>
class DoubleArray {
 public:
  // Throws std::length_error for a size below 1, and for more numbers than an int can count.
  explicit DoubleArray(const std::array<int, kRank>& sizes) {
    size_t count = 1;
    for (size_t level = kRank; level-- > 0;) {
      strides_[level] = count;
      count *= sizes[level] < 1 ? 0 : static_cast<size_t>(sizes[level]);
      if (count == 0 || count > kMostNumbers) throw std::length_error("DoubleArray: bad size");
    }
    numbers_.resize(count);
  }

  // What is left when the first indices are given.
  template <class Number, size_t kLeft>
  struct Slice {
    decltype(auto) operator[](size_t i) const {
      if constexpr (kLeft == 1) {
        return first[i];
      } else {
        return Slice<Number, kLeft - 1>{first + i * *strides, strides + 1};
      }
    }

    Number* first;
    const size_t* strides;
  };

  auto operator[](size_t i) { return Slice<double, kRank>{numbers_.data(), strides_.data()}[i]; }
  auto operator[](size_t i) const {
    return Slice<const double, kRank>{numbers_.data(), strides_.data()}[i];
  }

  std::span<double> Numbers() { return numbers_; }
  std::span<const double> Numbers() const { return numbers_; }

 private:
  static constexpr size_t kMostNumbers = std::numeric_limits<int>::max();

  std::array<size_t, kRank> strides_{};
  std::vector<double> numbers_;
};

inline DoubleArray<3> alloc_double_array_3d(int n1, int n2, int n3) {
  return DoubleArray<3>({n1, n2, n3});
}

inline DoubleArray<4> alloc_double_array_4d(int n1, int n2, int n3, int n4) {
  return DoubleArray<4>({n1, n2, n3, n4});
}

inline DoubleArray<5> alloc_double_array_5d(int n1, int n2, int n3, int n4, int n5) {
  return DoubleArray<5>({n1, n2, n3, n4, n5});
}
