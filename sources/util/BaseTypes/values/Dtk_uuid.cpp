/*
 * Makes, orders and prints identifiers of four words. Generate draws on one generator shared by
 * the whole process, so seeding it fixes the identifiers that follow.
 */
#include "sources/util/BaseTypes/values/Dtk_uuid.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <ostream>
#include <random>

namespace {

std::minstd_rand0& Random() {
  // Seeded at the first use; dtk_SeedRandom can start it anew at any time.
  static std::minstd_rand0 random(static_cast<uint32_t>(std::time(nullptr) + getpid()));
  return random;
}

}  // namespace

int Dtk_uuid::Compare(const Dtk_uuid& other) const {
  const auto [mine, theirs] = std::mismatch(m_words.begin(), m_words.end(), other.m_words.begin());
  if (mine == m_words.end()) return 0;
  // As signed numbers, a word of 0x80000000 sorts before 0.
  return static_cast<int32_t>(*mine) < static_cast<int32_t>(*theirs) ? -1 : 1;
}

void Dtk_uuid::Increment() {
  // Goes from the last word to the first and carries on only when a word wraps to 0: {0, 0, 0,
  // 0xFFFFFFFF} becomes {0, 0, 1, 0}.
  for (size_t i = m_words.size(); i-- > 0;)
    if (++m_words[i] != 0) return;
}

void Dtk_uuid::Generate() {
  for (uint32_t& word : m_words) {
    // One draw has fewer than 32 random bits, so each word is joined from the low halves of two.
    const uint32_t high = dtk_NextRandom();
    const uint32_t low = dtk_NextRandom();
    word = high << 16 | (low & 0xFFFF);
  }
}

std::ostream& operator<<(std::ostream& stream, const Dtk_uuid& id) {
  char text[48];
  std::snprintf(text, sizeof text, "%08x - %04x - %04x - %04x - %04x%08x", id[0], id[1] >> 16,
                id[1] & 0xFFFF, id[2] >> 16, id[2] & 0xFFFF, id[3]);
  return stream << text;
}

uint32_t dtk_NextRandom() { return static_cast<uint32_t>(Random()()); }

void dtk_SeedRandom(uint32_t seed) { Random().seed(seed); }
