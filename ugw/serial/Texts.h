// The texts of a part file. All of them hold UTF-8.
#pragma once

#include <string>
#include <string_view>

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

struct NullableText {
  NullableText() = default;
  NullableText(std::string_view text) : text(text), isNull(text.empty()) {}

  std::string text;
  bool isNull = true;  // an empty text is stored as null or as a text without characters

 protected:
  void Serialize(Flux& f, int8_t kind);
};

// The text of records; N, 3 or 4, is the kind that stands in front of it. `name = "Empty"` sets it,
// `name.text` is the text.
template <int8_t N>
struct UgString : NullableText {
  using NullableText::NullableText;
  UgString(const char* text) : NullableText(text) {}
  UgString(const std::string& text) : NullableText(text) {}

  void Serialize(Flux& f) { NullableText::Serialize(f, N); }
};

// A length of type T, then the bytes.
template <class T>
struct PrefixedString {
  std::string bytes;

  // What callers mean by the text: it ends at the first zero byte.
  std::string_view Text() const { return std::string_view(bytes).substr(0, bytes.find('\0')); }

  void Serialize(Flux& f) {
    bytes.resize(f.Count<T>(bytes.size(), 1));
    f.Items(std::span(bytes));
  }
};

// N bytes: the text, cut or filled with zeros.
template <size_t N>
struct BrutChain {
  std::string text;

  void Serialize(Flux& f) {
    std::string field = text;
    field.resize(N);
    f.Items(std::span(field));
    if (f.IsReading()) text = field.substr(0, field.find('\0'));
  }
};

}  // namespace Dtk_Ugw
