// The two parameter directions of a surface. As numbers they are 0 and 1, so that what exists once
// for each direction can stand in an array.
#pragma once

#include <array>

namespace parameter {
enum Along { kU, kV };
}
using parameter::Along;

inline constexpr std::array kBothDirections{Along::kU, Along::kV};

constexpr Along Across(Along along) { return along == Along::kU ? Along::kV : Along::kU; }
