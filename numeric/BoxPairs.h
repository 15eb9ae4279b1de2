#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

// Which of many boxes meet, without trying each against each: the time grows with the number of
// boxes and of pairs found, times a logarithm.

// Boxes in the plane leave the third coordinate at 0. Bounds may be infinite. A box with low > high
// or not-a-number on some axis is empty and meets nothing.
struct AxisBox {
  std::array<double, 3> low{};
  std::array<double, 3> high{};
};

struct BoxPair {
  size_t first = 0;
  size_t second = 0;

  friend auto operator<=>(const BoxPair&, const BoxPair&) = default;
};

// Boxes that only touch do meet; who wants a tolerance widens them first. The pairs come in the
// order of two nested loops: by `first`, then by `second`.

// Within one list, with first < second.
std::vector<BoxPair> BoxPairs(std::span<const AxisBox> boxes);
// One box of each list.
std::vector<BoxPair> BoxPairs(std::span<const AxisBox> first, std::span<const AxisBox> second);
