// The two forms of transmit data, binary and text, as the reader takes them: number by number. What
// can't be read throws a ReadFault.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/text/NumberText.h"
#include "xt/graph/NodeTypes.h"
#include "xt/graph/RecordBytes.h"
#include "xt/graph/TextEscapes.h"
#include "xt/graph/TextPieces.h"
#include "xt/graph/XMT_Lowlevel.h"

// Takes numbers, characters and node references from the front of a view of the data, and stores
// fields in records for which the caller has made room. GraphReader gets either class as its
// template argument, so both must offer the same calls. For a node it calls FixedFields first,
// then Elements for the variable field at the place behind the count. The view must outlive the
// input; a copy of an input keeps a place to return to. A ReadFault ends the whole reading, and
// ReadTransmitData turns it into a status.
struct ReadFault {
  int status = kXmtDamaged;
};

template <std::endian kOrder>
class BinaryInput {
 public:
  // No record takes more than this many times the room of its data: a reference takes four bytes
  // in place of two.
  static constexpr size_t kMostGrowth = 2;

  explicit BinaryInput(std::string_view data) : m_left(std::as_bytes(std::span(data))) {}

  size_t Left() const { return m_left.size(); }
  int HighestReference() const { return m_highestReference; }  // in the fields read so far

  uint8_t Byte() { return Number<uint8_t>(); }
  int16_t Int16() { return static_cast<int16_t>(Number<uint16_t>()); }
  int32_t Int32() { return static_cast<int32_t>(Number<uint32_t>()); }
  bool Logical() { return Byte() != 0; }
  char Character() { return static_cast<char>(Byte()); }
  std::string Characters(size_t count) {
    const std::byte* from = Take(count);
    return {reinterpret_cast<const char*>(from), count};
  }

  // A first half that isn't negative holds the index plus 1: 6 means node 5, and 0 gives -1, which
  // AddNode refuses. A negative one holds the remainder, and a second half the multiples of
  // kReferenceBase: -6 and 2 mean 5 + 2 * kReferenceBase.
  int Reference() {
    const int low = Int16();
    if (low >= 0) return low - 1;
    const int high = Int16();
    if (high < 0 || low < -kReferenceBase) throw ReadFault();
    return -low - 1 + kReferenceBase * high;
  }

  // Stores the fields in a record and answers the place behind them.
  std::byte* FixedFields(int, const XMT_SchemaNodeType& type, std::byte* to) {
    return Runs(type.FixedRuns(), to);
  }
  std::byte* Elements(int, const XMT_SchemaField& field, size_t count, std::byte* to) {
    // The elements lie one behind another, so they make a single run: 4 elements of 3 numbers are
    // 12 numbers.
    const XMT_SchemaNodeType::Run run{field.type.coding, field.type.numbers * count};
    return Runs({&run, 1}, to);
  }

 private:
  const std::byte* Take(size_t size) {
    // Must come before the view moves, since callers read from the pointer without a further
    // check.
    if (size > m_left.size()) throw ReadFault();
    const std::byte* from = m_left.data();
    m_left = m_left.subspan(size);
    return from;
  }

  template <class Unsigned>
  Unsigned Number() {
    return InOrder<kOrder>(LoadNumber<Unsigned>(Take(sizeof(Unsigned))));
  }

  // Reads with a copy, which stays in registers: any byte that is stored might be one of *this.
  [[gnu::flatten]] std::byte* Runs(std::span<const XMT_SchemaNodeType::Run> runs, std::byte* to) {
    BinaryInput input = *this;
    for (const XMT_SchemaNodeType::Run run : runs) to = input.Numbers(run, to);
    *this = input;
    return to;
  }

  std::byte* Numbers(XMT_SchemaNodeType::Run run, std::byte* to) {
    if (run.coding == XMT_Coding::kAbsent) return to + run.Size();
    // Other numbers have the same size in the data as in the record and can be copied as a block.
    // References take two or four bytes there, so each must be decoded to find the next.
    if (run.coding != XMT_Coding::kReference) return CopyInOrder<kOrder>(run, Take(run.Size()), to);
    for (size_t i = 0; i < run.count; ++i) {
      const int node = Reference();
      // ReserveNamedIndices keeps new nodes off the indices named here. A node's own index comes
      // through Reference() directly and isn't counted.
      m_highestReference = std::max(m_highestReference, node);
      to = StoreNumber(to, node);
    }
    return to;
  }

  std::span<const std::byte> m_left;
  int m_highestReference = 0;
};

// Numbers end with a blank; characters, logicals and the "?" of a null real stand alone. Line
// breaks must be taken out before.
class TextInput {
 public:
  // Six reals of eight bytes come from a single "?". ReadFields multiplies this by what is left to
  // refuse a count that the data can't fill, before it extends the records.
  static constexpr size_t kMostGrowth = 48;  // a box that is null

  explicit TextInput(std::string_view data) : m_left(data) {}

  size_t Left() const { return m_left.size(); }
  int HighestReference() const { return m_highestReference; }  // in the fields read so far

  uint8_t Byte() { return static_cast<uint8_t>(Int32()); }
  // The cast keeps the low 16 bits, so an unsigned 65535 in the text is stored with the same bits
  // as -1.
  int16_t Int16() { return static_cast<int16_t>(Int32()); }
  int32_t Int32() {
    // The whole token must be a number in the range of int: "12x" fails, and so does the empty
    // token between two blanks.
    const std::optional<int> number = ParseInteger(Token());
    if (!number) throw ReadFault();
    return *number;
  }
  int Reference() {
    constexpr int kLargest = kReferenceBase * kReferenceBase;  // that binary data can hold
    // Text holds the index as it is, without the 1 that binary data add.
    const int node = Int32();
    if (node < 0 || node > kLargest) throw ReadFault();
    return node;
  }
  bool Logical() { return Character() == 'T'; }
  char Character() { return Characters(1).front(); }
  std::string Characters(size_t count) {
    if (count > m_left.size()) throw ReadFault();
    const std::string_view characters = m_left.substr(0, count);
    m_left.remove_prefix(count);
    return std::string(characters);
  }

  std::byte* FixedFields(int nodeType, const XMT_SchemaNodeType& type, std::byte* to) {
    for (const XMT_SchemaField& field : type.Fields()) {
      // The variable field waits for Elements, and a field that isn't stored has nothing in the
      // text to take.
      if (field.isStored && !field.IsVariable()) {
        to = Elements(nodeType, field, field.FixedCount(), to);
      }
    }
    return to;
  }
  std::byte* Elements(int nodeType, const XMT_SchemaField& field, size_t count, std::byte* to) {
    // Here count means characters after decoding, so the text may hold more or fewer of them.
    if (field.code == 'c' && nodeType == kXmtCharValues) return EscapedCharacters(count, to);
    for (; count > 0; --count) to = Element(field, to);
    return to;
  }

 private:
  bool TakeNull() {
    const bool isNull = m_left.starts_with('?');
    if (isNull) m_left.remove_prefix(1);
    return isNull;
  }

  std::string_view Token() {
    // Without a blank TakeUntil would answer all the rest, and a number that was cut short would
    // pass for a whole one. Joined puts a blank at the very end for the last number.
    if (m_left.find(' ') == m_left.npos) throw ReadFault();
    return TakeUntil(m_left, " ");
  }

  double Real() {
    if (TakeNull()) return XMT_Lowlevel::kNullReal;
    const std::string_view token = Token();
    const std::optional<double> number = dtk_ParseReal(token);
    if (!number || std::ranges::count(token, '.') > 1) throw ReadFault();
    return *number;
  }

  std::byte* Element(const XMT_SchemaField& field, std::byte* to) {
    switch (field.type.coding) {
      case XMT_Coding::kByte:
        // A character and a logical take one place without a blank behind it; other bytes are
        // decimal numbers that end with one.
        if (field.code == 'c') return StoreNumber(to, Character());
        return StoreNumber(to, field.code == 'l' ? uint8_t{Logical()} : Byte());
      case XMT_Coding::kInt16:
        return StoreNumber(to, Int16());
      case XMT_Coding::kInt32:
        return StoreNumber(to, Int32());
      case XMT_Coding::kReference: {
        const int node = Reference();
        m_highestReference = std::max(m_highestReference, node);
        return StoreNumber(to, node);
      }
      case XMT_Coding::kReal:
        return Reals(field.type.numbers, to);
      case XMT_Coding::kAbsent:
        break;
    }
    return to + field.type.Size();
  }

  // One "?" stands for a whole vector, interval or box.
  std::byte* Reals(size_t count, std::byte* to) {
    // A "?" in front makes all numbers null at once. Further on it stands for one number: "1 ?2 "
    // gives 1, null and 2.
    const bool isNull = TakeNull();
    for (; count > 0; --count) to = StoreNumber(to, isNull ? XMT_Lowlevel::kNullReal : Real());
    return to;
  }

  std::byte* EscapedCharacters(size_t count, std::byte* to) {
    // Decoded here first, because nine blanks can go beyond count, and the record has no room for
    // them.
    std::string text;
    while (text.size() < count) {
      const char character = Character();
      if (character != '\\') {
        text += character;
        continue;
      }
      const char code = Character();
      const auto* escape = std::ranges::find(kTextEscapes, code, &TextEscape::code);
      if (code == kNineBlanks) {
        text.append(9, ' ');
      } else {
        text += escape == std::end(kTextEscapes) ? character : escape->character;
      }
    }
    // With a count of 5, "ab" and the code for nine blanks make 11 characters, which is damaged
    // data.
    if (text.size() > count) throw ReadFault();
    return std::ranges::copy(std::as_bytes(std::span(text)), to).out;
  }

  std::string_view m_left;
  int m_highestReference = 0;
};
