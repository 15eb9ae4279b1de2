// Numbers at any place in a row of bytes.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "xt/graph/XMT_Schema.h"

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

// Each answers the place behind the copy.
template <std::endian kOrder, class Unsigned>
std::byte* CopyInOrder(size_t count, const std::byte* from, std::byte* to) {
  for (; count > 0; --count, from += sizeof(Unsigned)) {
    to = StoreNumber(to, InOrder<kOrder>(LoadNumber<Unsigned>(from)));
  }
  return to;
}

template <std::endian kOrder>
inline std::byte* CopyInOrder(XMT_SchemaNodeType::Run run, const std::byte* from, std::byte* to) {
  switch (run.coding) {
    case XMT_Coding::kByte:
      return CopyInOrder<kOrder, uint8_t>(run.count, from, to);
    case XMT_Coding::kInt16:
      return CopyInOrder<kOrder, uint16_t>(run.count, from, to);
    case XMT_Coding::kReal:
      return CopyInOrder<kOrder, uint64_t>(run.count, from, to);
    default:
      return CopyInOrder<kOrder, uint32_t>(run.count, from, to);
  }
}
