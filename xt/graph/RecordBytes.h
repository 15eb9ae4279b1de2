// Numbers at any place in a row of bytes.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

// Binary transmit data hold a smaller node index in one 16-bit number, and any other in two: the
// remainder and the quotient by this.
inline constexpr int kReferenceBase = 32767;

template <class Number>
Number LoadNumber(const std::byte* from) {
  Number number;
  std::memcpy(&number, from, sizeof number);
  return number;
}

// Answers the place behind the number.
template <class Number>
std::byte* StoreNumber(std::byte* to, Number number) {
  std::memcpy(to, &number, sizeof number);
  return to + sizeof number;
}

// An unsigned number from or into another byte order than that of the machine.
template <std::endian kOrder, class Unsigned>
Unsigned InOrder(Unsigned number) {
  if constexpr (kOrder == std::endian::native || sizeof number == 1) {
    return number;
  } else if constexpr (sizeof number == 2) {
    return __builtin_bswap16(number);
  } else if constexpr (sizeof number == 4) {
    return __builtin_bswap32(number);
  } else {
    return __builtin_bswap64(number);
  }
}
