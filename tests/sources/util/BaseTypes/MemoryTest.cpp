/*
 * Checks the C-style allocation functions: new blocks are filled with zeros, a request for no
 * bytes gives null, and a failed resize leaves the old block alone.
 */
#include "sources/util/BaseTypes/Memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>

namespace {

bool IsZero(const void* block, size_t size) {
  const auto* bytes = static_cast<const char*>(block);
  return std::all_of(bytes, bytes + size, [](char byte) { return byte == 0; });
}

TEST(Memory, GivesZeroFilledBlocksAndNoneForNoBytes) {
  struct {
    void* block;
    size_t size;
  } const cases[] = {{st_malloc(1000), 1000},       {st_calloc(10, 100), 1000},
                     {st_realloc(nullptr, 16), 16}, {st_malloc(0), 0},
                     {st_calloc(0, 8), 0},          {st_calloc(8, 0), 0},
                     {st_realloc(nullptr, 0), 0}};
  for (const auto& [block, size] : cases) {
    EXPECT_EQ(block != nullptr, size != 0);
    // With size 0 nothing is read, so the null blocks may pass through here and on to st_free,
    // which answers 0 for them too.
    EXPECT_TRUE(IsZero(block, size));
    EXPECT_EQ(st_free(block), 0);
  }
}

TEST(Memory, ResizesKeepingTheContents) {
  auto* block = static_cast<char*>(st_malloc(8));
  std::fill_n(block, 8, 'x');
  block = static_cast<char*>(st_realloc(block, 16));
  // Only the first eight bytes are compared, as the old block had no more.
  EXPECT_EQ(std::count(block, block + 8, 'x'), 8);
  EXPECT_EQ(st_realloc(block, 0), nullptr);  // freed: a sanitizer would see a leak
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they end the program instead
TEST(Memory, AnswersNullWhenItRunsOut) {
  EXPECT_EQ(st_calloc(SIZE_MAX / 2, 4), nullptr);  // more bytes than a size can tell
  void* const block = st_malloc(8);
  testing::internal::CaptureStderr();
  // No allocator can serve this size. The old block stays valid with its zeros, so it still has to
  // be freed below.
  void* const grown = st_realloc(block, PTRDIFF_MAX);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "> st_realloc : impossible d'allouer de la memoire\n");
  EXPECT_EQ(grown, nullptr);
  EXPECT_TRUE(IsZero(block, 8));
  st_free(block);
}
#endif

}  // namespace
