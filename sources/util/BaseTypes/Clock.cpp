/*
 * Answers with the fixed time while one is set, otherwise with the system's clock.
 */
#include "sources/util/BaseTypes/Clock.h"

#include <atomic>
#include <chrono>

namespace {

constexpr int64_t kRunning = INT64_MIN;
std::atomic<int64_t> fixedTime = kRunning;

}  // namespace

int64_t Clock::Now() {
  // Read once, so that a Fix on another thread can't change it between test and answer.
  const int64_t fixed = fixedTime;
  if (fixed != kRunning) return fixed;
  using std::chrono::system_clock;
  return std::chrono::duration_cast<std::chrono::seconds>(system_clock::now().time_since_epoch())
      .count();
}

void Clock::Fix(std::optional<int64_t> seconds) { fixedTime = seconds.value_or(kRunning); }
