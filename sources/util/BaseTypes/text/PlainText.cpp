#include "sources/util/BaseTypes/text/PlainText.h"

#include <algorithm>
#include <charconv>

namespace {

// Whether a character goes on in this unit of UTF-8 or UTF-16.
bool IsContinued(char unit) { return (unit & 0xC0) == 0x80; }
bool IsContinued(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// The text at the front of an array, which needs no end mark.
template <class Unit>
std::basic_string_view<Unit> TextIn(const Unit* array, size_t size) {
  size_t length = 0;
  while (length < size && array[length]) ++length;
  return {array, length};
}

template <class Unit>
std::basic_string_view<Unit> CutBetweenCharacters(std::basic_string_view<Unit> text, size_t most) {
  if (text.size() <= most) return text;
  while (most > 0 && IsContinued(text[most])) --most;
  return text.substr(0, most);
}

template <class Unit>
int Copy(Unit* destination, size_t size, std::basic_string_view<Unit> text) {
  if (size == 0) return -1;
  const size_t count = CutBetweenCharacters(text, size - 1).copy(destination, size - 1);
  destination[count] = 0;
  return count == text.size() ? 0 : -1;
}

char Upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }

}  // namespace

int dtk_strncpy(char* destination, size_t size, const char* source) {
  return Copy(destination, size, TextIn(source, size));
}

int dtk_wcsncpy(char16_t* destination, size_t size, const char16_t* source) {
  return Copy(destination, size, TextIn(source, size));
}

int dtk_strncpy_s(char* destination, size_t size, const char* source, size_t count) {
  Copy(destination, size, TextIn(source, count));
  return size == 0 ? -1 : 0;
}

std::string dtk_CutUtf8(std::string_view text, size_t mostBytes) {
  return std::string(CutBetweenCharacters(text, mostBytes));
}

int dtk_EqualNoCase(std::string_view a, std::string_view b) {
  const auto same = [](char x, char y) { return Upper(x) == Upper(y); };
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), same) ? 0 : -1;
}

int dtk_EqualNoCaseN(std::string_view a, std::string_view b, int count) {
  const size_t length = static_cast<size_t>(std::max(count, 0));
  return dtk_EqualNoCase(a.substr(0, length), b.substr(0, length));
}

void dtk_TrimTrailingSpaces(std::string& text) {
  while (text.size() > 1 && text.back() == ' ') text.pop_back();
}

std::string dtk_HexToChars(const Dtk_string& digits) {
  const std::string text = digits.ToUtf8();
  std::string bytes;
  for (size_t i = 0; i + 2 <= text.size(); i += 2) {
    uint8_t byte = 0;
    const char* end = text.data() + i + 2;
    if (std::from_chars(text.data() + i, end, byte, 16).ptr != end) break;
    bytes += byte == 0 ? ' ' : static_cast<char>(byte);
  }
  return bytes;
}
