// Fields that are always written with one value: `f(flag, constant<int16_t>(-1), owner);`.
// Reading drops what stands there.
#pragma once

#include <array>
#include <cstddef>

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

template <size_t N>
struct FixedBytes {
  std::array<std::byte, N> bytes;

  void Serialize(Flux& f) const {
    // A reading stream overwrites what it is given. The copy takes those bytes, and the constant
    // stays as it was.
    std::array<std::byte, N> copy = bytes;
    f.Bytes(copy);
    // Must come after Bytes: the noted range is the N bytes that end at the current position.
    f.NoteReplaced(N);
  }
};

template <StoredNumber T>
FixedBytes<sizeof(T)> constant(T value) {
  return {std::bit_cast<std::array<std::byte, sizeof(T)>>(value)};
}

template <StoredNumber T>
struct RepeatedConstant {
  T value;
  size_t count;

  void Serialize(Flux& f) const {
    // Each item notes its own range; the stream joins neighbours, so a run ends up as one.
    for (size_t i = 0; i < count; ++i) f(constant(value));
  }
};

// The value, `count` times.
template <StoredNumber T>
RepeatedConstant<T> constants(T value, size_t count) {
  return {value, count};
}

// `fixedBytes("001F00")`: three bytes.
template <size_t N>
consteval FixedBytes<N / 2> fixedBytes(const char (&hex)[N]) {
  // N counts the closing zero of the literal: "001F00" has N = 7, and 7 / 2 gives 3 bytes.
  static_assert(N % 2 == 1, "two digits for each byte");
  const auto digit = [](char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    // Reached only while compiling, where a throw makes the call an error.
    throw "not a hexadecimal digit";
  };
  FixedBytes<N / 2> run{};
  for (size_t i = 0; i < N / 2; ++i) {
    run.bytes[i] = std::byte(digit(hex[2 * i]) * 16 + digit(hex[2 * i + 1]));
  }
  return run;
}

}  // namespace Dtk_Ugw
