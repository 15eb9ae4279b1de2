#pragma once

#include <string>

namespace ZEK {

// To at most so many bytes.
inline void CutBetweenCharacters(std::string& utf8, size_t maxLength) {
  if (utf8.size() <= maxLength) return;
  const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
  while (continuesCharacter(utf8[maxLength])) --maxLength;
  utf8.resize(maxLength);
}

}  // namespace ZEK
