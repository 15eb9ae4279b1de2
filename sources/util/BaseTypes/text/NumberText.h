// Numbers as text and back, the same in every locale.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string dtk_RealText(double value);                     // shortest that reads back the same
std::string dtk_FixedText(double value, int decimals = 6);  // "%f"

// The finite number at the start of a text, behind blanks. Takes "." and ",".
std::optional<double> dtk_ParseReal(std::string_view text);
