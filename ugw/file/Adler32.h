// The check sum of RFC 1950.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace Dtk_Ugw {

// `a + b` is the sum of the bytes of a followed by those of b: none has to be read twice.
class Adler32 {
 public:
  explicit Adler32(std::span<const std::byte> bytes);

  uint32_t Value() const;
  Adler32 operator+(const Adler32& following) const;

 private:
  Adler32(uint64_t count, uint64_t sum, uint64_t weighted);
  static Adler32 OfRows(std::span<const std::byte> bytes);

  // Each modulo the prime. In the weighted sum the last byte counts once, the one before it twice.
  uint64_t m_count = 0, m_sum = 0, m_weighted = 0;
};

}  // namespace Dtk_Ugw
