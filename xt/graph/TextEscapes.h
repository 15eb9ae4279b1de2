// Characters that can't stand for themselves in the text form of transmit data. Only the texts of
// CHAR_VALUES nodes can hold them.
#pragma once

struct TextEscape {
  char character;
  char code;  // behind the backslash
};
inline constexpr TextEscape kTextEscapes[] = {{'\\', '\\'}, {'\n', 'n'}, {'\r', 'r'}, {'\0', '0'}};
inline constexpr char kNineBlanks = '9';  // the code for nine blanks in a row; only read
