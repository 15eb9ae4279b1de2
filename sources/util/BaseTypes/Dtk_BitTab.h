// A growable table of bits, for marks and orientations.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Exception.h"

// Eight bits to a byte, the lowest one first. New bits are clear. An index outside the table throws
// "Out Of Range".
class Dtk_BitTab {
 public:
  Dtk_BitTab() = default;
  explicit Dtk_BitTab(size_t count) { Resize(count); }
  explicit Dtk_BitTab(std::span<const uint8_t> bytes)
      : m_bytes(bytes.begin(), bytes.end()), m_count(8 * bytes.size()) {}

  size_t Count() const { return m_count; }
  bool IsEmpty() const { return m_count == 0; }
  std::span<const uint8_t> Bytes() const { return m_bytes; }  // bits behind the last one are clear

  bool operator[](size_t i) const { return (m_bytes[Checked(i) / 8] >> i % 8 & 1) != 0; }
  void Set(size_t i, bool value) {
    if ((*this)[i] != value) Flip(i);
  }
  bool Flip(size_t i) {  // the new value
    m_bytes[Checked(i) / 8] ^= static_cast<uint8_t>(1 << i % 8);
    return (*this)[i];
  }

  void PushBack(bool value) {
    Resize(m_count + 1);
    Set(m_count - 1, value);
  }
  void PopBack() { Resize(Checked(m_count - 1)); }
  void Resize(size_t count) {
    m_bytes.resize((count + 7) / 8);
    if (count % 8 != 0) m_bytes.back() &= static_cast<uint8_t>((1 << count % 8) - 1);
    m_count = count;
  }
  void Reserve(size_t count) { m_bytes.reserve((count + 7) / 8); }
  void Clear() { Resize(0); }

  bool operator==(const Dtk_BitTab&) const = default;

 private:
  size_t Checked(size_t i) const {
    if (i >= m_count) dtk_ThrowOutOfRange();
    return i;
  }

  std::vector<uint8_t> m_bytes;
  size_t m_count = 0;
};
