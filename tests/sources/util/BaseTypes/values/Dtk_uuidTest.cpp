/*
 * Checks an id of four 32-bit words, the first the most significant: counting, order, printing and
 * random generation.
 */
#include "sources/util/BaseTypes/values/Dtk_uuid.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

constexpr uint32_t kFull = 0xFFFFFFFF;

TEST(Dtk_uuid, CountsThroughItsWords) {
  const std::pair<Dtk_uuid, Dtk_uuid> cases[] = {
      {{}, {0, 0, 0, 1}},
      {{0, 0, 0, kFull}, {0, 0, 1, 0}},
      {{7, kFull, kFull, kFull}, {8, 0, 0, 0}},
      {{kFull, kFull, kFull, kFull}, {}},
  };
  for (auto [id, next] : cases) {
    id.Increment();
    EXPECT_EQ(id, next);
  }
}

TEST(Dtk_uuid, ComparesWordsAsSignedNumbers) {
  // As a signed number 0x80000000 is negative and so comes before zero.
  const Dtk_uuid ascending[] = {{0x80000000, 9, 9, 9}, {}, {0, 0, 0, 1}, {0, 1, kFull, 0}};
  for (const Dtk_uuid& a : ascending)
    for (const Dtk_uuid& b : ascending) EXPECT_EQ(a.Compare(b), (&a > &b) - (&a < &b));
}

TEST(Dtk_uuid, PrintsItsGroups) {
  std::ostringstream stream;
  stream << Dtk_uuid(10, 1, 2, 3) << "\n" << Dtk_uuid(1, 0xFEDCBA98, 0x87654321, kFull);
  EXPECT_EQ(stream.str(),
            "0000000a - 0000 - 0001 - 0000 - 000200000003\n"
            "00000001 - fedc - ba98 - 8765 - 4321ffffffff");
}

TEST(Dtk_uuid, GeneratesFromTheMinimalStandardGenerator) {
  dtk_SeedRandom(1);
  for (int i = 1; i < 10'000; ++i) dtk_NextRandom();
  EXPECT_EQ(dtk_NextRandom(), 1043618065u);  // as published

  dtk_SeedRandom(1);
  Dtk_uuid id;
  id.Generate();
  // The upper half comes from the first draw, the lower from the second, which is 16807 squared.
  EXPECT_EQ(id[0], 16807u << 16 | (282475249u & 0xFFFF));

  // Both seeds are 0 modulo 2^31 - 1, where multiplying alone would repeat the same number
  // forever.
  for (const uint32_t stuck : {0u, 2147483647u}) {
    dtk_SeedRandom(stuck);
    id.Generate();
    const Dtk_uuid first = id;
    id.Generate();
    EXPECT_NE(id, first);
  }
}

}  // namespace
