// Bytes as text, for people who look into records.
#pragma once

#include <cstddef>
#include <span>
#include <string>

#include "sources/util/BaseTypes/text/NumberText.h"

namespace Dtk_Ugw {

// "0A FF ": a blank follows each.
inline std::string HexDump(std::span<const std::byte> bytes) {
  std::string text;
  for (const std::byte byte : bytes) text += dtk_HexByte(byte);
  return text;
}

}  // namespace Dtk_Ugw
