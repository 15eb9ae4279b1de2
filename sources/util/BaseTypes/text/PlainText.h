// Plain texts in arrays of characters, as the records of fixed size hold them.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/text/Dtk_string.h"

// Copy a text into an array of `size` characters, end mark included. -1 when it had to be cut,
// which happens between characters, or when there is no room at all; else 0.
int dtk_strncpy(char* destination, size_t size, const char* source);
int dtk_wcsncpy(char16_t* destination, size_t size, const char16_t* source);

// Copies at most `count` bytes and is content when they are cut to the size. -1 without any room.
int dtk_strncpy_s(char* destination, size_t size, const char* source, size_t count);

// At most so many bytes from the start of a text in UTF-8, cut between characters.
std::string dtk_CutUtf8(std::string_view text, size_t mostBytes);

// 0 when the texts are equal but for the case of ASCII letters, else -1.
int dtk_EqualNoCase(std::string_view a, std::string_view b);
int dtk_EqualNoCaseN(std::string_view a, std::string_view b, int count);  // the first ones

void dtk_TrimTrailingSpaces(std::string& text);  // keeps the first character

// The bytes that pairs of hexadecimal digits stand for, up to the first other character. A zero
// byte becomes a space.
std::string dtk_HexToChars(const Dtk_string& digits);
