// Numbers as text and back, the same in every locale.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

std::string dtk_RealText(double value);                     // shortest that reads back the same
std::string dtk_FixedText(double value, int decimals = 6);  // "%f"

// The finite number at the start of a text, behind blanks. Takes "." and ",".
std::optional<double> dtk_ParseReal(std::string_view text);

std::string dtk_HexByte(std::byte byte);  // "0A ", with its blank
