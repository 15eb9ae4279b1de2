/*
 * Packs integers into few bits in two ways. Dtk_PackedIntTab stores distances from a base, all
 * equally wide, so an index leads straight to its bits; a value that doesn't fit makes it rebuild
 * the whole table. Dtk_PackedIntStream stores the differences between neighbours in a width that
 * changes on the way, so Decode must read from the first bit on.
 */
#include "sources/util/BaseTypes/PackedIntTab.h"

#include <algorithm>
#include <bit>

namespace {

constexpr unsigned kGreatestWidth = 32;

// Differences are taken modulo 2^32, so that any two integers have one.
uint32_t Difference(int32_t a, int32_t b) {
  return static_cast<uint32_t>(a) - static_cast<uint32_t>(b);
}
int32_t Sum(int32_t a, uint32_t difference) {
  return static_cast<int32_t>(static_cast<uint32_t>(a) + difference);
}

unsigned BitsFor(uint32_t value) { return static_cast<unsigned>(std::bit_width(value)); }

// The bits for a difference with its sign. Lengths are even.
unsigned LengthFor(uint32_t difference) {
  if (difference == 0) return 0;
  const bool isNegative = difference >> (kGreatestWidth - 1) != 0;
  // One bit more for the sign, rounded up to even: 5 needs 3 bits and gets 4, -1 needs none and
  // gets 2.
  return (BitsFor(isNegative ? ~difference : difference) + 2) / 2 * 2;
}

// Reads a stream bit after bit.
struct StreamReader {
  const Dtk_BitTab bits;
  size_t next = 0;
  unsigned length = 0;

  uint32_t ReadDifference() {
    if (bits[next++]) ReadLength();
    if (length == 0) return 0;
    // Starting with all ones keeps the bits above the length set, which extends a negative sign to
    // 32 bits.
    uint32_t difference = bits[next] ? ~uint32_t{0} : 0;  // the first bit is the sign
    for (unsigned i = 0; i < length; ++i) difference = difference << 1 | uint32_t{bits[next++]};
    return difference;
  }

  void ReadLength() {
    const bool grows = bits[next];
    // The test that fails has also consumed the opposite bit, which ends the steps: 1, 1, 0 adds
    // 4.
    while (bits[next++] == grows) {
      length = grows ? length + 2 : length - 2;
      // A length that shrinks below 0 wraps to a huge number and is caught here too.
      if (length > kGreatestWidth) dtk_ThrowOutOfRange();
    }
  }
};

}  // namespace

Dtk_PackedIntTab::Dtk_PackedIntTab(const Dtk_tab<int32_t>& values) {
  if (values.IsEmpty()) return;
  const auto [least, greatest] = std::minmax_element(values.begin(), values.end());
  m_base = *least;
  // At least 1, so that equal values take room as well: PushBack grows the table by its bits
  // alone.
  m_width = std::max(BitsFor(Difference(*greatest, *least)), 1u);
  m_bits.Reserve(values.Count() * m_width);
  // All values fit by now, so PushBack can't come back here through Append.
  for (const int32_t value : values) PushBack(value);
}

int32_t Dtk_PackedIntTab::operator[](size_t i) const {
  uint32_t stored = 0;
  for (unsigned bit = 0; bit < m_width; ++bit) stored |= uint32_t{m_bits[i * m_width + bit]} << bit;
  return Sum(m_base, stored);
}

Dtk_tab<int32_t> Dtk_PackedIntTab::Values() const {
  Dtk_tab<int32_t> values(Count());
  for (size_t i = 0; i < Count(); ++i) values[i] = (*this)[i];
  return values;
}

bool Dtk_PackedIntTab::Fits(int32_t value) const {
  // With base 10 and width 3, the values from 10 to 17 fit.
  return value >= m_base && BitsFor(Difference(value, m_base)) <= m_width;
}

void Dtk_PackedIntTab::Set(size_t i, int32_t value) {
  if (!Fits(value)) {
    Dtk_tab<int32_t> values = Values();
    // A bad index throws here, before the table has changed.
    values[i] = value;
    *this = Dtk_PackedIntTab(values);
    return;
  }
  const uint32_t stored = Difference(value, m_base);
  for (unsigned bit = 0; bit < m_width; ++bit)
    m_bits.Set(i * m_width + bit, (stored >> bit & 1) != 0);
}

void Dtk_PackedIntTab::PushBack(int32_t value) {
  if (!Fits(value)) return Append({value});
  m_bits.Resize(m_bits.Count() + m_width);
  Set(Count() - 1, value);
}

void Dtk_PackedIntTab::Append(const Dtk_tab<int32_t>& values) {
  Dtk_tab<int32_t> all = Values();
  all.Append(values);
  *this = Dtk_PackedIntTab(all);
}

void Dtk_PackedIntStream::PushBack(int32_t value) {
  const uint32_t difference = Difference(value, m_last);
  // From last value 0 and length 0, pushing 5 writes 1110 for the length 4, then 0101; pushing 4
  // next writes 101 for the length 2, then 11 for -1.
  PushLength(LengthFor(difference));
  // The highest bit goes first, because ReadDifference takes the first one as the sign.
  for (unsigned bit = m_length; bit-- > 0;) m_bits.PushBack((difference >> bit & 1) != 0);
  m_last = value;
  ++m_count;
}

void Dtk_PackedIntStream::Append(const Dtk_tab<int32_t>& values) {
  for (const int32_t value : values) PushBack(value);
}

// A clear bit keeps the length. Else a set bit, one bit for each step of 2, set when the length
// grows, and the opposite bit.
void Dtk_PackedIntStream::PushLength(unsigned length) {
  m_bits.PushBack(length != m_length);
  if (length == m_length) return;
  const bool grows = length > m_length;
  const unsigned steps = (grows ? length - m_length : m_length - length) / 2;
  for (unsigned i = 0; i < steps; ++i) m_bits.PushBack(grows);
  m_bits.PushBack(!grows);
  m_length = length;
}

Dtk_tab<int32_t> Dtk_PackedIntStream::Decode(std::span<const uint8_t> bytes, size_t count) {
  StreamReader reader{Dtk_BitTab(bytes)};
  Dtk_tab<int32_t> values;
  int32_t last = 0;
  // The count ends the reading, since the bits that fill up the last byte could pass for more
  // values. A stream that is too short throws at the index check of its bits.
  for (size_t i = 0; i < count; ++i) values.PushBack(last = Sum(last, reader.ReadDifference()));
  return values;
}
