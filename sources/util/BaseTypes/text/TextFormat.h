// Formatted text by the rules of printf, the same in every locale.
#pragma once

#include <concepts>
#include <cstdint>
#include <cstdio>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

// One value to print. It knows its type: length marks as in "%ld" have no effect, and a conversion
// that doesn't fit the type gives way to the ordinary one ("%d", "%g" or "%s").
class Dtk_FormatValue {
 public:
  struct Integer {
    int64_t value;
    uint64_t bits;  // in the width of its type, for "%u" and "%x"
  };

  template <std::integral T>
  Dtk_FormatValue(T value)
      : m_value(Integer{static_cast<int64_t>(value),
                        static_cast<uint64_t>(value) & (~uint64_t{0} >> (64 - 8 * sizeof(T)))}) {}
  template <class T, class = std::enable_if_t<std::is_enum_v<T>>>
  Dtk_FormatValue(T value) : Dtk_FormatValue(static_cast<std::underlying_type_t<T>>(value)) {}
  Dtk_FormatValue(const void* pointer) : Dtk_FormatValue(reinterpret_cast<uintptr_t>(pointer)) {}
  Dtk_FormatValue(double value) : m_value(value) {}
  Dtk_FormatValue(const char* utf8) : m_value(std::string_view(utf8 ? utf8 : "")) {}
  Dtk_FormatValue(std::string_view utf8) : m_value(utf8) {}
  Dtk_FormatValue(const std::string& utf8) : m_value(std::string_view(utf8)) {}

  const auto& Get() const { return m_value; }

 private:
  std::variant<Integer, double, std::string_view> m_value;
};

std::string dtk_FormatValues(std::string_view format,
                             std::initializer_list<Dtk_FormatValue> values);

// Beside the conversions of printf there are "%k", a real number with the configured number of
// decimals but no zeros at its end ("2.5", "3.0"), and "%r", which keeps the zeros.
template <class... Values>
std::string dtk_FormatText(std::string_view format, const Values&... values) {
  return dtk_FormatValues(format, {Dtk_FormatValue(values)...});
}

// The same with a format of 16-bit text, as UTF-8 into a stream. The number of bytes, or -1.
int dtk_PrintValues(std::FILE* stream, std::u16string_view format,
                    std::initializer_list<Dtk_FormatValue> values);
template <class... Values>
int dtk_fwprintf(std::FILE* stream, std::u16string_view format, const Values&... values) {
  return dtk_PrintValues(stream, format, {Dtk_FormatValue(values)...});
}

// As sscanf, with a point for the decimal sign.
[[gnu::format(scanf, 2, 3)]] int dtk_sscanf(const char* text, const char* format, ...);
