#include "sources/util/BaseTypes/text/Dtk_string.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <ostream>

#include "sources/util/BaseTypes/text/NumberText.h"
#include "sources/util/BaseTypes/text/TextFormat.h"

namespace {

constexpr char32_t kReplacementCharacter = 0xFFFD;

bool IsHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool IsLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

struct Decoded {
  char32_t character;
  size_t length;  // bytes
};

// The character at the front of the bytes; a byte that starts no UTF-8 character stands for itself.
Decoded DecodeUtf8(std::string_view bytes) {
  const auto at = [&](size_t i) { return static_cast<unsigned char>(bytes[i]); };
  const unsigned char lead = at(0);
  const Decoded widened{lead, 1};
  const size_t length = lead < 0xC2 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 1;
  if (length == 1 || length > bytes.size()) return widened;

  char32_t character = lead & (0x7Fu >> length);
  for (size_t i = 1; i < length; ++i) {
    if ((at(i) & 0xC0) != 0x80) return widened;
    character = character << 6 | (at(i) & 0x3Fu);
  }
  constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
  const bool isSurrogate = IsHighSurrogate(character) || IsLowSurrogate(character);
  if (character < kSmallest[length] || character > 0x10FFFF || isSurrogate) return widened;
  return {character, length};
}

std::u16string Utf16FromUtf8(std::string_view bytes) {
  std::u16string text;
  text.reserve(bytes.size());
  while (!bytes.empty()) {
    const auto [character, length] = DecodeUtf8(bytes);
    bytes.remove_prefix(length);
    if (character < 0x10000) {
      text += static_cast<char16_t>(character);
    } else {
      text += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
      text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    }
  }
  return text;
}

void AppendUtf8(std::string& bytes, char32_t character) {
  const auto push = [&](char32_t byte) { bytes += static_cast<char>(byte); };
  if (character < 0x80) return push(character);
  if (character < 0x800) {
    push(0xC0 | character >> 6);
  } else if (character < 0x10000) {
    push(0xE0 | character >> 12);
    push(0x80 | (character >> 6 & 0x3F));
  } else {
    push(0xF0 | character >> 18);
    push(0x80 | (character >> 12 & 0x3F));
    push(0x80 | (character >> 6 & 0x3F));
  }
  push(0x80 | (character & 0x3F));
}

// Case follows Unicode, not the locale of the process.
locale_t CaseRules() {
  static const locale_t rules = [] {
    const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return unicode ? unicode : newlocale(LC_CTYPE_MASK, "C", nullptr);
  }();
  return rules;
}

char16_t Upper(char16_t unit) { return static_cast<char16_t>(towupper_l(unit, CaseRules())); }
char16_t Lower(char16_t unit) { return static_cast<char16_t>(towlower_l(unit, CaseRules())); }

int Sign(std::strong_ordering order) { return order < 0 ? -1 : order > 0 ? 1 : 0; }

int CompareNoCase(std::u16string_view a, std::u16string_view b) {
  return Sign(std::lexicographical_compare_three_way(
      a.begin(), a.end(), b.begin(), b.end(), [](char16_t x, char16_t y) {
        return x == y ? std::strong_ordering::equal : Upper(x) <=> Upper(y);
      }));
}

// Null before every text; empty when both are texts.
std::optional<int> CompareNull(const Dtk_string& a, const Dtk_string& b) {
  if (a.IsNotNull() && b.IsNotNull()) return std::nullopt;
  return a.IsNotNull() - b.IsNotNull();
}

int32_t Position(size_t found) {
  return found == std::u16string_view::npos ? -1 : static_cast<int32_t>(found);
}

}  // namespace

Dtk_string::Dtk_string(const char* utf8) {
  if (utf8) *this = Dtk_string(std::string_view(utf8));
}

Dtk_string::Dtk_string(const char16_t* text) {
  if (text) *this = Dtk_string(std::u16string_view(text));
}

Dtk_string::Dtk_string(std::string_view utf8)
    : m_text(Utf16FromUtf8(utf8.substr(0, utf8.find('\0')))), m_isNull(false) {}

Dtk_string::Dtk_string(std::u16string_view text)
    : m_text(text.substr(0, text.find(u'\0'))), m_isNull(false) {}

Dtk_string::Dtk_string(double number) : Dtk_string(dtk_FixedText(number)) {}

Dtk_string::Dtk_string(double number, bool hasEightDecimals)
    : Dtk_string(dtk_FormatText(!hasEightDecimals || number == 0 ? "%f"
                                : std::abs(number) < 1           ? "%.8e"
                                                                 : "%.8f",
                                number)) {}

Dtk_string Dtk_string::FromUTF8(std::string_view bytes) { return Dtk_string(bytes); }

Dtk_string Dtk_string::FromInteger(int64_t value) { return Dtk_string(std::to_string(value)); }

std::string Dtk_string::ToUtf8() const {
  std::string bytes;
  bytes.reserve(m_text.size());
  for (size_t i = 0; i < m_text.size(); ++i) {
    char32_t character = m_text[i];
    if (IsHighSurrogate(character) && i + 1 < m_text.size() && IsLowSurrogate(m_text[i + 1])) {
      character = 0x10000 + ((character - 0xD800) << 10) + (m_text[++i] - 0xDC00u);
    } else if (IsHighSurrogate(character) || IsLowSurrogate(character)) {
      character = kReplacementCharacter;
    }
    AppendUtf8(bytes, character);
  }
  return bytes;
}

std::ostream& operator<<(std::ostream& stream, const Dtk_string& text) {
  return stream << (text.m_isNull ? "NULL" : text.ToUtf8());
}

Dtk_Result<int32_t> Dtk_string::ToDtkInt32() const {
  if (m_isNull) return {Dtk_Status::kFailed};
  const std::string text = ToUtf8();
  const char* first = text.data() + std::min(text.find_first_not_of(" \t\r\n\v\f"), text.size());
  const char* const end = text.data() + text.size();
  if (first != end && *first == '+') ++first;
  int32_t value = 0;
  const auto result = std::from_chars(first, end, value);
  if (result.ec == std::errc::result_out_of_range) return {dtkErrorOutOfRange};
  return {dtkNoError, value};
}

Dtk_Result<double> Dtk_string::ToDtkDouble64() const {
  if (m_isNull) return {Dtk_Status::kFailed};
  return {dtkNoError, dtk_ParseReal(ToUtf8()).value_or(0)};
}

std::strong_ordering Dtk_string::operator<=>(const Dtk_string& other) const {
  if (m_isNull || other.m_isNull) return other.m_isNull <=> m_isNull;
  return Units() <=> other.Units();
}

int Dtk_string::cmp(const Dtk_string& other) const { return Sign(*this <=> other); }

int Dtk_string::icmp(const Dtk_string& other) const {
  if (const auto order = CompareNull(*this, other)) return *order;
  return CompareNoCase(m_text, other.m_text);
}

int Dtk_string::ncmp(const Dtk_string& other, size_t count) const {
  if (const auto order = CompareNull(*this, other)) return *order;
  return Sign(Units().substr(0, count) <=> other.Units().substr(0, count));
}

int Dtk_string::nicmp(const Dtk_string& other, size_t count) const {
  if (count == 0) return 0;
  if (const auto order = CompareNull(*this, other)) return *order;
  return CompareNoCase(Units().substr(0, count), other.Units().substr(0, count));
}

Dtk_string& Dtk_string::operator+=(const Dtk_string& other) {
  if (other.m_isNull) return *this;
  m_text += other.m_text;
  m_isNull = m_text.empty();
  return *this;
}

Dtk_string operator+(const Dtk_string& a, const Dtk_string& b) {
  if (a.m_isNull) return b;
  Dtk_string sum = a;
  sum += b;
  return sum;
}

void Dtk_string::ncpy(const Dtk_string& other, size_t count) {
  *this = other;
  m_text.resize(std::min(count, m_text.size()));
}

void Dtk_string::ToUpper() { std::transform(m_text.begin(), m_text.end(), m_text.begin(), Upper); }

void Dtk_string::ToLower() { std::transform(m_text.begin(), m_text.end(), m_text.begin(), Lower); }

void Dtk_string::replace(char16_t from, char16_t to) {
  if (to == 0) return m_text.resize(std::min(m_text.find(from), m_text.size()));
  std::replace(m_text.begin(), m_text.end(), from, to);
}

void Dtk_string::removechar(char16_t unit) { std::erase(m_text, unit); }

void Dtk_string::TrimLeadingCharacters(char16_t unit) {
  m_text.erase(0, m_text.find_first_not_of(unit));
}

void Dtk_string::TrimTrailingCharacters(char16_t unit) {
  if (m_text.empty()) return;
  const size_t last = m_text.find_last_not_of(unit);
  m_text.resize(last == std::u16string::npos ? 1 : last + 1);
}

void Dtk_string::TrimLeadingAndTrailingCharacters(char16_t unit) {
  TrimLeadingCharacters(unit);
  TrimTrailingCharacters(unit);
}

int32_t Dtk_string::find_first(char16_t unit) const { return Position(m_text.find(unit)); }

int32_t Dtk_string::find_last(char16_t unit) const { return Position(m_text.rfind(unit)); }

int32_t Dtk_string::find_substring(const Dtk_string& other) const {
  if (IsEmpty() || other.m_isNull) return -1;
  return Position(m_text.find(other.m_text));
}

int32_t Dtk_string::count_char_occurrences(char16_t unit) const {
  if (m_isNull) return -1;
  return static_cast<int32_t>(std::count(m_text.begin(), m_text.end(), unit));
}

int32_t Dtk_string::count_substring_occurrences(const Dtk_string& other) const {
  if (IsEmpty() || other.m_isNull) return -1;
  if (other.m_text.empty()) return 0;
  int32_t count = 0;
  size_t at = 0;
  while ((at = m_text.find(other.m_text, at)) != std::u16string::npos) {
    at += other.m_text.size();
    ++count;
  }
  return count;
}

Dtk_string Dtk_string::left(int32_t last) const {
  if (last < 0 || last >= Length()) return {};
  return Units().substr(0, static_cast<size_t>(last) + 1);
}

Dtk_string Dtk_string::LeftExclusive(int32_t end) const {
  if (end < 0 || end >= Length()) return {};
  return Units().substr(0, static_cast<size_t>(end));
}

Dtk_string Dtk_string::right(int32_t first) const {
  if (first < 0 || first >= Length()) return {};
  return Units().substr(static_cast<size_t>(first));
}

Dtk_string Dtk_string::RightExclusive(int32_t before) const {
  if (before < 0 || before >= Length()) return {};
  return Units().substr(static_cast<size_t>(before) + 1);
}

Dtk_string Dtk_string::Substring(uint64_t start, uint64_t count) const {
  if (m_isNull || start > m_text.size() || count > m_text.size() + 1 - start) return {};
  return Units().substr(start, count);
}

Dtk_tab<Dtk_string> Dtk_string::Split(const Dtk_string& delimiters) const {
  Dtk_tab<Dtk_string> tokens;
  if (m_isNull || delimiters.m_isNull) return tokens;
  size_t end = 0;
  for (size_t start; (start = m_text.find_first_not_of(delimiters.m_text, end)) != m_text.npos;) {
    end = std::min(m_text.find_first_of(delimiters.m_text, start), m_text.size());
    tokens.PushBack(Units().substr(start, end - start));
  }
  return tokens;
}
