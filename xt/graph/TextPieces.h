// Taking a text apart from its front.
#pragma once

#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>

// The text before the separator, or all of it; what lies behind the separator stays.
inline std::string_view TakeUntil(std::string_view& text, std::string_view separator) {
  const size_t end = text.find(separator);
  const std::string_view piece = text.substr(0, end);
  text.remove_prefix(end == text.npos ? text.size() : end + separator.size());
  return piece;
}

// Empty unless the whole text is one decimal number.
inline std::optional<int> ParseInteger(std::string_view text) {
  int value = 0;
  const char* end = text.data() + text.size();
  const auto result = std::from_chars(text.data(), end, value);
  if (result.ec != std::errc() || result.ptr != end) return std::nullopt;
  return value;
}
