// The two forms of transmit data, binary and text, as the resaver and the writer fill them.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "sources/util/BaseTypes/GrowingBytes.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "xt/graph/NodeTypes.h"
#include "xt/graph/RecordBytes.h"
#include "xt/graph/TextEscapes.h"
#include "xt/graph/XMT_Lowlevel.h"

inline constexpr size_t kHeaderLineLength = 80;

// The header section around these lines. It opens with the characters in use, so that a reader can
// tell a file whose characters were translated.
inline std::string FramedHeader(const std::string& lines) {
  const auto mark = [](std::string text) {
    text.resize(kHeaderLineLength, '*');
    return text + '\n';
  };
  return mark("**ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz") +
         mark("**PARASOLID !\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~0123456789") + lines +
         mark("**END_OF_HEADER");
}

// Big-endian values.
class BinaryOutput {
 public:
  // Begins with the header section. What follows is likely to fit into the room.
  BinaryOutput(std::string_view header, size_t room) {
    m_bytes.Reserve(header.size() + room);
    Characters(header);
  }

  std::vector<std::byte> Take() { return m_bytes.Take(); }

  void FormatLetter() { Characters("PS"); }
  void Characters(std::string_view text) {
    std::ranges::copy(std::as_bytes(std::span(text)), m_bytes.Extend(text.size()));
  }
  void Byte(size_t number) { Number(static_cast<uint8_t>(number)); }
  void Logical(bool value) { Byte(value); }
  void Int16(int number) { Number(static_cast<uint16_t>(number)); }
  void Int32(int number) { Number(static_cast<uint32_t>(number)); }
  void Real(double number) { Number(std::bit_cast<uint64_t>(number)); }
  void Reference(int node) { m_bytes.EndAt(StoreReference(m_bytes.Room(sizeof node), node)); }

  // Each writes from a place in the records and answers the place behind. No number takes more
  // room in the data than there.
  const std::byte* FixedFields(int, const XMT_SchemaNodeType& type, const std::byte* from) {
    std::byte* to = m_bytes.Room(type.FixedSize());
    for (const XMT_SchemaNodeType::Run run : type.FixedRuns()) {
      to = StoreRun(to, run, from);
      from += run.Size();
    }
    m_bytes.EndAt(to);
    return from;
  }
  const std::byte* Elements(int, const XMT_SchemaField& field, size_t count,
                            const std::byte* from) {
    const XMT_SchemaNodeType::Run run{field.type.coding, field.type.numbers * count};
    m_bytes.EndAt(StoreRun(m_bytes.Room(run.Size()), run, from));
    return from + run.Size();
  }

 private:
  template <class Unsigned>
  void Number(Unsigned number) {
    StoreNumber(m_bytes.Extend(sizeof number), InOrder<std::endian::big>(number));
  }

  // Each answers the place behind what it has stored.
  static std::byte* StoreReference(std::byte* to, int node) {
    const auto stored = [](int half) {
      return InOrder<std::endian::big>(static_cast<uint16_t>(half));
    };
    if (node < kReferenceBase) return StoreNumber(to, stored(node + 1));
    to = StoreNumber(to, stored(-(node % kReferenceBase) - 1));
    return StoreNumber(to, stored(node / kReferenceBase));
  }

  static std::byte* StoreRun(std::byte* to, XMT_SchemaNodeType::Run run, const std::byte* from) {
    if (run.coding == XMT_Coding::kAbsent) return to;
    if (run.coding != XMT_Coding::kReference) return CopyInOrder<std::endian::big>(run, from, to);
    for (size_t i = 0; i < run.count; ++i) {
      to = StoreReference(to, LoadNumber<int>(from + i * sizeof(int)));
    }
    return to;
  }

  Dtk_GrowingBytes m_bytes;
};

// Lines of at most 80 characters, none of which ends with a blank: readers drop those.
class TextOutput {
 public:
  // Begins with the header section; or goes on in a line that has so many characters already.
  explicit TextOutput(std::string header, size_t column = 0)
      : m_text(std::move(header)), m_column(column) {}

  std::vector<std::byte> Take() {
    const auto bytes = std::as_bytes(std::span(m_text));
    return {bytes.begin(), bytes.end()};
  }

  void FormatLetter() { Put('T'); }
  void Characters(std::string_view text) {
    for (const char character : text) Character(character);
  }
  void Byte(size_t number) { Int32(static_cast<uint8_t>(number)); }
  void Logical(bool value) { Put(value ? 'T' : 'F'); }
  void Int16(int number) { Int32(number); }
  void Reference(int node) { Int32(node); }
  void Int32(int number) { Token(std::to_string(number)); }
  void Token(std::string_view token) {
    for (const char character : token) Put(character);
    Put(' ');
  }
  void EndLine() {
    if (std::exchange(m_column, 0) > 0) m_text += '\n';
  }

  const std::byte* FixedFields(int nodeType, const XMT_SchemaNodeType& type,
                               const std::byte* from) {
    for (const XMT_SchemaField& field : type.Fields()) {
      if (field.isStored && !field.IsVariable()) {
        from = Elements(nodeType, field, field.FixedCount(), from);
      }
    }
    return from;
  }
  const std::byte* Elements(int nodeType, const XMT_SchemaField& field, size_t count,
                            const std::byte* from) {
    const bool isEscaped = field.code == 'c' && nodeType == kXmtCharValues;
    for (; count > 0; --count, from += field.type.Size()) {
      if (isEscaped) {
        EscapedCharacter(LoadNumber<char>(from));
      } else {
        Element(field, from);
      }
    }
    return from;
  }

 private:
  static constexpr size_t kLineLength = 80;

  void Put(char character) {
    if (m_column >= kLineLength || (m_column == kLineLength - 1 && character == ' ')) {
      m_text += '\n';
      m_column = 0;
    }
    m_text += character;
    ++m_column;
  }

  // A character of the data. It can't move to the next line, where blanks would be lost before it.
  void Character(char character) {
    if (character == '\0') character = '?';
    Put(character == ' ' && m_column == kLineLength - 1 ? '_' : character);
  }

  void EscapedCharacter(char character) {
    const auto* escape = std::ranges::find(kTextEscapes, character, &TextEscape::character);
    if (escape == std::end(kTextEscapes)) return Character(character);
    Put('\\');
    Put(escape->code);
  }

  void Element(const XMT_SchemaField& field, const std::byte* from) {
    switch (field.type.coding) {
      case XMT_Coding::kByte:
        if (field.code == 'c') return Character(LoadNumber<char>(from));
        if (field.code == 'l') return Logical(LoadNumber<uint8_t>(from) != 0);
        return Int32(LoadNumber<uint8_t>(from));
      case XMT_Coding::kInt16:
        return Int32(field.code == 'w' ? LoadNumber<uint16_t>(from) : LoadNumber<int16_t>(from));
      case XMT_Coding::kInt32:
      case XMT_Coding::kReference:
        return Int32(LoadNumber<int32_t>(from));
      case XMT_Coding::kReal:
        return Reals(field.type.numbers, from);
      case XMT_Coding::kAbsent:
        return;
    }
  }

  // A null vector, interval or box is one "?".
  void Reals(size_t count, const std::byte* from) {
    constexpr int kDecimals = 15;
    if (LoadNumber<double>(from) == XMT_Lowlevel::kNullReal) return Put('?');
    for (; count > 0; --count, from += sizeof(double)) {
      Token(dtk_FixedText(LoadNumber<double>(from), kDecimals));
    }
  }

  std::string m_text;
  size_t m_column;
};
