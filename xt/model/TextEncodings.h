// Names for readers of transmit data that expect the Japanese code page 932, not UTF-8. All calls
// throw std::system_error where the C library lacks the code page.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/text/Dtk_string.h"

struct DecodedUtf8 {
  Dtk_string text;
  bool hasLongSequences = false;  // of several bytes
};
DecodedUtf8 Utf8ToUtf16(std::string_view bytes);

// A character that the code page lacks becomes the bytes FF FF.
std::string UnicodeTextToCp932(const Dtk_string& text);

// A byte that belongs to no character stands for itself, as in a Dtk_string.
Dtk_string Cp932TextToUnicode(std::string_view bytes);

// 0, or dtkErrorOutOfRange when there is such a byte.
int CheckCp932Text(std::string_view bytes);

// One character. A code of two bytes has its first one in the upper half. Empty when the code page
// lacks the character, or the code.
std::optional<uint16_t> UnicodeToCp932(char16_t character);
std::optional<char16_t> Cp932ToUnicode(uint16_t code);

// As Cp932TextToUnicode, for a text without codes of two bytes: each byte is taken by itself.
Dtk_string Cp932BytesToUnicode(std::string_view bytes);
