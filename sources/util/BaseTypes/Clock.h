// The calendar time that all dates in files come from.
#pragma once

#include <cstdint>
#include <optional>

struct Clock {
  static int64_t Now();  // seconds since 1970, UTC

  // For tests and for files that must come out the same: the clock stands still until it is given
  // nothing.
  static void Fix(std::optional<int64_t> seconds);
};
