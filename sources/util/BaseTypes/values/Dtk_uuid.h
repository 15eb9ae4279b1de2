// An identifier of 128 bits, as four words; the first one counts most.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <iosfwd>

class Dtk_uuid {
 public:
  Dtk_uuid() = default;  // the null identifier
  Dtk_uuid(uint32_t word0, uint32_t word1, uint32_t word2, uint32_t word3)
      : m_words{word0, word1, word2, word3} {}

  uint32_t& operator[](size_t i) { return m_words[i < 4 ? i : 3]; }
  uint32_t operator[](size_t i) const { return m_words[i < 4 ? i : 3]; }

  int Compare(const Dtk_uuid& other) const;  // the words as signed numbers: -1, 0 or 1
  bool operator==(const Dtk_uuid&) const = default;
  bool IsNull() const { return *this == Dtk_uuid(); }
  void Increment();
  void Generate();  // words from dtk_NextRandom

 private:
  std::array<uint32_t, 4> m_words{};
};

std::ostream& operator<<(std::ostream& stream, const Dtk_uuid& id);

// The minimal standard generator, from 1 to 2147483646; one for the process, without a lock. It
// starts from the time and the process id. Any number is a good seed.
uint32_t dtk_NextRandom();
void dtk_SeedRandom(uint32_t seed);
