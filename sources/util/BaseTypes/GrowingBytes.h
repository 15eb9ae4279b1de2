// A row of bytes that grows at its end, in very many small steps.
#pragma once

#include <cstddef>
#include <utility>
#include <vector>

// A step costs one comparison, and memory is touched only a little ahead of what is used: room
// that is reserved in vain costs nothing. Growing may move the bytes.
class Dtk_GrowingBytes {
 public:
  Dtk_GrowingBytes() = default;
  Dtk_GrowingBytes(const Dtk_GrowingBytes&) = default;
  Dtk_GrowingBytes(Dtk_GrowingBytes&& other) noexcept { *this = std::move(other); }
  Dtk_GrowingBytes& operator=(const Dtk_GrowingBytes&) = default;
  Dtk_GrowingBytes& operator=(Dtk_GrowingBytes&& other) noexcept {
    m_ready = std::exchange(other.m_ready, {});
    m_size = std::exchange(other.m_size, 0);
    return *this;
  }

  void Reserve(size_t size);

  // Adds so many zeros, and answers where they begin.
  std::byte* Extend(size_t count) {
    std::byte* const added = Room(count);
    m_size += count;
    return added;
  }
  // For a step whose length is known afterwards: the end, with at least so many zeros behind it;
  // then the new end. What lies behind that must be zeros still.
  std::byte* Room(size_t count) {
    if (count > m_ready.size() - m_size) MakeRoom(count);
    return m_ready.data() + m_size;
  }
  void EndAt(const std::byte* end) { m_size = static_cast<size_t>(end - m_ready.data()); }

  size_t size() const { return m_size; }
  std::byte* data() { return m_ready.data(); }
  const std::byte* data() const { return m_ready.data(); }
  std::byte& operator[](size_t i) { return m_ready[i]; }
  const std::byte& operator[](size_t i) const { return m_ready[i]; }

  std::vector<std::byte> Take();  // without a copy; leaves none

 private:
  void MakeRoom(size_t count);

  std::vector<std::byte> m_ready;  // the bytes, then zeros
  size_t m_size = 0;
};
