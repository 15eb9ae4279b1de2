// Names for readers of transmit data that expect the Japanese code page 932, not UTF-8. All calls
// throw std::system_error where the C library lacks the code page.
#pragma once

#include <string>
#include <string_view>

#include "sources/util/BaseTypes/text/Dtk_string.h"

// A character that the code page lacks becomes the bytes FF FF.
std::string UnicodeTextToCp932(const Dtk_string& text);

// A byte that belongs to no character stands for itself, as in a Dtk_string.
Dtk_string Cp932TextToUnicode(std::string_view bytes);

// 0, or dtkErrorOutOfRange when there is such a byte.
int CheckCp932Text(std::string_view bytes);
