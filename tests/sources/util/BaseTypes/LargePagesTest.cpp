/*
 * Checks that a large vector keeps its values while growing and unmaps its memory when replaced.
 */
#include "sources/util/BaseTypes/LargePages.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <numeric>

namespace {

bool IsMapped(const void* address) {
  constexpr uintptr_t kAnyPage = 64 << 10;
  const uintptr_t page = reinterpret_cast<uintptr_t>(address) / kAnyPage * kAnyPage;
  // It fails for memory that isn't mapped, and needs an address at the start of a page, hence the
  // rounding down.
  return msync(reinterpret_cast<void*>(page), 1, MS_ASYNC) == 0;
}

TEST(LargeVector, GrowsBeyondTheHeapAndGivesItsPagesBack) {
  constexpr int64_t kCount = 1'000'000;
  Dtk_LargeVector<int64_t> numbers;
  for (int64_t i = 1; i <= kCount; ++i) numbers.push_back(i);
  numbers.shrink_to_fit();  // no whole number of pages
  EXPECT_EQ(std::reduce(numbers.begin(), numbers.end()), kCount * (kCount + 1) / 2);

  // Kept as a mere address; it is not read after the vector is gone.
  const int64_t* const last = &numbers.back();
  EXPECT_TRUE(IsMapped(last));
  numbers = Dtk_LargeVector<int64_t>();
  EXPECT_FALSE(IsMapped(last));
}

}  // namespace
