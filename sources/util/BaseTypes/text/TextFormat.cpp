#include "sources/util/BaseTypes/text/TextFormat.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdarg>
#include <optional>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/text/NumberText.h"

namespace {

using Integer = Dtk_FormatValue::Integer;

constexpr std::string_view kLengthMarks = "hlLjzt";

// What stands between the percent sign and its end, as in "%-8.3f".
struct Conversion {
  bool left = false, plus = false, space = false, zeros = false;
  size_t width = 0;
  std::optional<int> precision;
  char letter = 0;

  bool IsOneOf(std::string_view letters) const { return letters.find(letter) != letters.npos; }
};

bool Take(std::string_view& format, char c) {
  if (!format.starts_with(c)) return false;
  format.remove_prefix(1);
  return true;
}

int TakeNumber(std::string_view& format) {
  int number = 0;
  const auto result = std::from_chars(format.data(), format.data() + format.size(), number);
  format.remove_prefix(static_cast<size_t>(result.ptr - format.data()));
  return std::max(number, 0);
}

Conversion TakeConversion(std::string_view& format) {
  Conversion c;
  const auto takeFlag = [&](char mark, bool& flag) {
    const bool isThere = Take(format, mark);
    flag = flag || isThere;
    return isThere;
  };
  while (takeFlag('-', c.left) || takeFlag('+', c.plus) || takeFlag(' ', c.space) ||
         takeFlag('0', c.zeros)) {
  }
  c.width = static_cast<size_t>(TakeNumber(format));
  if (Take(format, '.')) c.precision = TakeNumber(format);
  format.remove_prefix(std::min(format.find_first_not_of(kLengthMarks), format.size()));
  if (!format.empty()) c.letter = format.front();
  format.remove_prefix(format.empty() ? 0 : 1);
  return c;
}

std::string Pad(const Conversion& c, std::string_view sign, std::string_view body) {
  const size_t length = sign.size() + body.size();
  const size_t missing = std::max(c.width, length) - length;
  const bool hasZeros = c.zeros && !c.left;
  std::string text(c.left || hasZeros ? 0 : missing, ' ');
  text += sign;
  text.append(hasZeros ? missing : 0, '0');
  text += body;
  return text.append(c.left ? missing : 0, ' ');
}

std::string PadNumber(const Conversion& c, bool isNegative, std::string digits) {
  if (c.IsOneOf("EGX")) {
    for (char& digit : digits) digit = digit >= 'a' ? static_cast<char>(digit - 'a' + 'A') : digit;
  }
  return Pad(c, isNegative ? "-" : c.plus ? "+" : c.space ? " " : "", digits);
}

std::string RealDigits(double size, std::chars_format format, int precision) {
  std::string text(static_cast<size_t>(precision) + 16, '\0');
  const auto result =
      std::to_chars(text.data(), text.data() + text.size(), size, format, precision);
  text.resize(static_cast<size_t>(result.ptr - text.data()));
  return text;
}

// Keeps the first decimal. Long numbers are written with an exponent.
std::string WithoutZerosAtEnd(double size, int decimals) {
  constexpr size_t kLongest = 20;
  std::string text = dtk_FixedText(size, decimals);
  if (text.size() > kLongest) return RealDigits(size, std::chars_format::scientific, 6);
  const size_t point = text.find('.');
  while (point != text.npos && text.size() > point + 2 && text.back() == '0') text.pop_back();
  return text;
}

std::string DigitsOf(const Conversion& c, double size) {
  const int precision = c.precision.value_or(6);
  if (c.IsOneOf("fF")) return dtk_FixedText(size, precision);
  if (c.IsOneOf("eE")) return RealDigits(size, std::chars_format::scientific, precision);
  if (!c.IsOneOf("kr")) return RealDigits(size, std::chars_format::general, precision);
  const int decimals = Dtk_API::GetConfiguration().NB_DECIMALE;
  return c.letter == 'r' ? dtk_FixedText(size, decimals) : WithoutZerosAtEnd(size, decimals);
}

std::string Print(Conversion c, double value) {
  c.zeros = c.zeros && std::isfinite(value);
  const std::string digits = DigitsOf(c, std::abs(value));
  const bool isZero = c.letter == 'k' && digits == "0.0";
  return PadNumber(c, std::signbit(value) && !isZero, digits);
}

std::string Print(const Conversion& c, Integer integer) {
  if (c.IsOneOf("eEfFgGkr")) return Print(c, static_cast<double>(integer.value));
  if (c.letter == 'c') return Pad(c, "", std::string(1, static_cast<char>(integer.value)));

  const bool isNegative = integer.value < 0 && !c.IsOneOf("uoxXp");
  const int base = c.IsOneOf("xXp") ? 16 : c.letter == 'o' ? 8 : 10;
  char digits[32];
  const auto end =
      std::to_chars(digits, digits + sizeof digits,
                    isNegative ? -static_cast<uint64_t>(integer.value) : integer.bits, base);
  std::string text(digits, end.ptr);
  const size_t fewest = static_cast<size_t>(c.precision.value_or(1));
  text.insert(0, std::max(fewest, text.size()) - text.size(), '0');
  return PadNumber(c, isNegative, (c.letter == 'p' ? "0x" : "") + text);
}

std::string Print(Conversion c, std::string_view text) {
  c.zeros = false;
  return Pad(c, "", c.precision ? text.substr(0, static_cast<size_t>(*c.precision)) : text);
}

}  // namespace

std::string dtk_FormatValues(std::string_view format,
                             std::initializer_list<Dtk_FormatValue> values) {
  std::string text;
  const Dtk_FormatValue* next = values.begin();
  while (!format.empty()) {
    const size_t plain = std::min(format.find('%'), format.size());
    text += format.substr(0, plain);
    format.remove_prefix(plain);
    if (!Take(format, '%')) break;
    if (Take(format, '%')) {
      text += '%';
      continue;
    }
    const Conversion c = TakeConversion(format);
    if (next == values.end()) continue;
    text += std::visit([&c](const auto& value) { return Print(c, value); }, (next++)->Get());
  }
  return text;
}

int dtk_PrintValues(std::FILE* stream, std::u16string_view format,
                    std::initializer_list<Dtk_FormatValue> values) {
  const std::string text = dtk_FormatValues(Dtk_string(format).ToUtf8(), values);
  const bool isWritten = std::fwrite(text.data(), 1, text.size(), stream) == text.size();
  return isWritten ? static_cast<int>(text.size()) : -1;
}

int dtk_sscanf(const char* text, const char* format, ...) {
  static const locale_t kPlain = newlocale(LC_ALL_MASK, "C", nullptr);
  const locale_t before = uselocale(kPlain);  // of this thread alone
  std::va_list targets;
  va_start(targets, format);
  const int count = std::vsscanf(text, format, targets);
  va_end(targets);
  uselocale(before);
  return count;
}
