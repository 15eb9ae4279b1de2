#include "sources/util/BaseTypes/text/NumberText.h"

#include <algorithm>
#include <charconv>
#include <limits>

std::string dtk_RealText(double value) {
  char text[32];
  const auto result = std::to_chars(text, text + sizeof text, value);
  return {text, result.ptr};
}

std::string dtk_FixedText(double value, int decimals) {
  const int places = std::max(decimals, 0);
  constexpr int kSignDigitsAndPoint = std::numeric_limits<double>::max_exponent10 + 3;
  std::string text(static_cast<size_t>(kSignDigitsAndPoint + places), '\0');
  const auto result = std::to_chars(text.data(), text.data() + text.size(), value,
                                    std::chars_format::fixed, places);
  text.resize(static_cast<size_t>(result.ptr - text.data()));
  return text;
}

std::optional<double> dtk_ParseReal(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\v\f"), text.size()));
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  std::string number(text.substr(0, text.find_first_not_of("+-.,0123456789eE")));
  std::replace(number.begin(), number.end(), ',', '.');
  double value = 0;
  const auto result = std::from_chars(number.data(), number.data() + number.size(), value);
  if (result.ec != std::errc()) return std::nullopt;
  return value;
}

std::string dtk_HexByte(std::byte byte) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  const auto value = std::to_integer<size_t>(byte);
  return {kDigits[value / 16], kDigits[value % 16], ' '};
}
