// Reads little-endian values one after the other, for tests that take files apart by themselves.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string_view>
#include <type_traits>

using ByteSpan = std::span<const std::byte>;

// Throws std::runtime_error when asked for more than there is.
class ByteCursor {
 public:
  explicit ByteCursor(ByteSpan bytes, size_t place = 0) : m_bytes(bytes), m_place(place) {
    if (place > bytes.size()) throw std::runtime_error("a place lies behind the end");
  }

  size_t Place() const { return m_place; }
  size_t Left() const { return m_bytes.size() - m_place; }

  ByteSpan Take(size_t count) {
    if (count > Left()) throw std::runtime_error("the bytes end too early");
    m_place += count;
    return m_bytes.subspan(m_place - count, count);
  }

  template <class T>
  requires std::is_arithmetic_v<T> T Get() {
    T value;
    std::memcpy(&value, Take(sizeof(T)).data(), sizeof(T));
    return value;
  }

  std::string_view Text(size_t count) {
    return {reinterpret_cast<const char*>(Take(count).data()), count};
  }

  // A text behind its length.
  template <std::signed_integral Length>
  std::string_view Text() {
    return Text(static_cast<size_t>(Get<Length>()));  // a negative length is beyond any end
  }

 private:
  ByteSpan m_bytes;
  size_t m_place;
};
