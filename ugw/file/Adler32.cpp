#include "ugw/file/Adler32.h"

#include <algorithm>
#include <array>

namespace Dtk_Ugw {
namespace {

constexpr uint64_t kPrime = 65521;

// Bytes are summed up in columns, which a processor does side by side.
constexpr size_t kColumns = 16;
constexpr size_t kMostRows = 4096;  // their weighted sums fit into 32 bits

}  // namespace

Adler32::Adler32(uint64_t count, uint64_t sum, uint64_t weighted)
    : m_count(count % kPrime), m_sum(sum % kPrime), m_weighted(weighted % kPrime) {}

Adler32::Adler32(std::span<const std::byte> bytes) {
  while (const size_t size = kColumns * std::min(bytes.size() / kColumns, kMostRows)) {
    *this = *this + OfRows(bytes.first(size));
    bytes = bytes.subspan(size);
  }
  for (const std::byte byte : bytes) {
    const auto value = std::to_integer<uint64_t>(byte);
    *this = *this + Adler32(1, value, value);
  }
}

Adler32 Adler32::OfRows(std::span<const std::byte> bytes) {
  std::array<uint32_t, kColumns> sums{}, weightedByRow{};
  for (size_t row = 0; row < bytes.size(); row += kColumns) {
    for (size_t column = 0; column < kColumns; ++column) {
      sums[column] += std::to_integer<uint32_t>(bytes[row + column]);
      weightedByRow[column] += sums[column];
    }
  }
  uint64_t sum = 0, weighted = 0;
  for (size_t column = 0; column < kColumns; ++column) {
    sum += sums[column];
    weighted += kColumns * weightedByRow[column] - column * sums[column];
  }
  return {bytes.size(), sum, weighted};
}

Adler32 Adler32::operator+(const Adler32& following) const {
  return {m_count + following.m_count, m_sum + following.m_sum,
          m_weighted + m_sum * following.m_count + following.m_weighted};
}

// The sums begin with a 1 in front of the first byte.
uint32_t Adler32::Value() const {
  return static_cast<uint32_t>((m_count + m_weighted) % kPrime << 16 | (1 + m_sum) % kPrime);
}

}  // namespace Dtk_Ugw
