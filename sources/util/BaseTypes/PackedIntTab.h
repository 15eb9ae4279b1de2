// Tables of integers in few bits.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "sources/util/BaseTypes/Dtk_BitTab.h"
#include "sources/util/BaseTypes/Dtk_tab.h"

// Each value takes as many bits as the range of all values needs. A value outside the range packs
// the table anew. An index outside the table throws "Out Of Range".
class Dtk_PackedIntTab {
 public:
  Dtk_PackedIntTab() = default;
  explicit Dtk_PackedIntTab(const Dtk_tab<int32_t>& values);

  size_t Count() const { return m_bits.Count() / m_width; }
  unsigned Width() const { return m_width; }  // bits a value, 1 to 32

  int32_t operator[](size_t i) const;
  Dtk_tab<int32_t> Values() const;

  void Set(size_t i, int32_t value);
  void PushBack(int32_t value);
  void Append(const Dtk_tab<int32_t>& values);
  void Compact() { *this = Dtk_PackedIntTab(Values()); }  // to the range that is left
  void Clear() { *this = Dtk_PackedIntTab(); }

 private:
  bool Fits(int32_t value) const;

  Dtk_BitTab m_bits;
  int32_t m_base = 0;
  unsigned m_width = 1;
};

// Each value is stored as the difference to the one before, in about as many bits as that needs:
// small for sequences without leaps. Values are read from the start.
class Dtk_PackedIntStream {
 public:
  Dtk_PackedIntStream() = default;

  size_t Count() const { return m_count; }
  const Dtk_BitTab& Bits() const { return m_bits; }
  Dtk_tab<int32_t> Values() const { return Decode(m_bits.Bytes(), m_count); }

  void PushBack(int32_t value);
  void Append(const Dtk_tab<int32_t>& values);

  // The first values of a stream. Throws "Out Of Range" when the bytes don't hold them.
  static Dtk_tab<int32_t> Decode(std::span<const uint8_t> bytes, size_t count);

 private:
  void PushLength(unsigned length);

  Dtk_BitTab m_bits;
  size_t m_count = 0;
  int32_t m_last = 0;
  unsigned m_length = 0;  // bits of the last difference
};
