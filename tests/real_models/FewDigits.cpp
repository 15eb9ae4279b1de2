#include "tests/real_models/FewDigits.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

namespace {

// Of the first token: a text in quotes, a comment, a word or number, or a sign.
size_t TokenLength(std::string_view text) {
  constexpr std::string_view kInWords =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_#.+-";
  const auto upTo = [&](std::string_view end) {
    const size_t at = text.find(end, 1);
    return at == text.npos ? text.size() : at + end.size();
  };
  if (text.starts_with("'")) return upTo("'");
  if (text.starts_with("/*")) return upTo("*/");
  return std::clamp<size_t>(text.find_first_not_of(kInWords), 1, text.size());
}

std::string WithFewDigits(const std::string& token) {
  char* end = nullptr;
  const double value = std::strtod(token.c_str(), &end);
  const bool isReal = token.find('.') != token.npos && end == token.c_str() + token.size();
  if (!isReal) return token;
  char rounded[32];
  std::snprintf(rounded, sizeof rounded, "%.5E", value);
  return rounded;
}

}  // namespace

std::filesystem::path RoundedCopy(const std::filesystem::path& step,
                                  const std::filesystem::path& folder) {
  std::stringstream given;
  given << std::ifstream(step, std::ios::binary).rdbuf();
  const std::string text = given.str();
  const std::filesystem::path copy = folder / ("rounded-" + step.filename().string());
  std::ofstream out(copy, std::ios::binary);
  for (std::string_view rest = text; !rest.empty();) {
    const std::string token(rest.substr(0, TokenLength(rest)));
    out << WithFewDigits(token);
    rest.remove_prefix(token.size());
  }
  return copy;
}
