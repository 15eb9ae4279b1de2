#include "xt/model/TextEncodings.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <system_error>

namespace {

constexpr char kCodePage[] = "CP932";
constexpr char kUtf8[] = "UTF-8";
constexpr std::string_view kNoCode = "\xFF\xFF";

class Converter {
 public:
  Converter(const char* to, const char* from) : m_handle(iconv_open(to, from)) {
    if (m_handle == reinterpret_cast<iconv_t>(-1)) {
      throw std::system_error(errno, std::generic_category(), kCodePage);
    }
  }
  ~Converter() { iconv_close(m_handle); }
  Converter(const Converter&) = delete;
  Converter& operator=(const Converter&) = delete;

  // Where the conversion stops, `takeFaulty` takes something from the front of the text and answers
  // what stands for it.
  template <class TakeFaulty>
  std::string Convert(std::string_view text, TakeFaulty takeFaulty) const {
    std::string converted;
    std::array<char, 256> part;
    while (!text.empty()) {
      char* in = const_cast<char*>(text.data());  // iconv only reads it
      char* out = part.data();
      size_t inLeft = text.size(), outLeft = part.size();
      const bool isStopped =
          iconv(m_handle, &in, &inLeft, &out, &outLeft) == static_cast<size_t>(-1) &&
          errno != E2BIG;
      converted.append(part.data(), out);
      text.remove_prefix(text.size() - inLeft);
      if (isStopped) converted += takeFaulty(text);
    }
    return converted;
  }

 private:
  iconv_t m_handle;
};

}  // namespace

std::string UnicodeTextToCp932(const Dtk_string& text) {
  return Converter(kCodePage, kUtf8).Convert(text.ToUtf8(), [](std::string_view& left) {
    const auto isInside = [](char byte) { return (byte & 0xC0) == 0x80; };
    const auto next = std::find_if_not(left.begin() + 1, left.end(), isInside);
    left.remove_prefix(static_cast<size_t>(next - left.begin()));
    return kNoCode;
  });
}

Dtk_string Cp932TextToUnicode(std::string_view bytes) {
  return Converter(kUtf8, kCodePage).Convert(bytes, [](std::string_view& left) {
    const Dtk_string byte(left.substr(0, 1));
    left.remove_prefix(1);
    return byte.ToUtf8();
  });
}

int CheckCp932Text(std::string_view bytes) {
  int status = dtkNoError;
  Converter(kUtf8, kCodePage).Convert(bytes, [&status](std::string_view& left) {
    status = dtkErrorOutOfRange;
    left = {};
    return "";
  });
  return status;
}

std::optional<uint16_t> UnicodeToCp932(char16_t character) {
  const std::string bytes = UnicodeTextToCp932(std::u16string_view(&character, 1));
  if (bytes == kNoCode) return std::nullopt;
  uint16_t code = 0;
  for (const char byte : bytes)
    code = static_cast<uint16_t>(code << 8 | static_cast<uint8_t>(byte));
  return code;
}

std::optional<char16_t> Cp932ToUnicode(uint16_t code) {
  std::string bytes = {static_cast<char>(code >> 8), static_cast<char>(code)};
  if (bytes[0] == 0) bytes.erase(0, 1);
  const Dtk_string text = Cp932TextToUnicode(bytes);
  if (CheckCp932Text(bytes) != dtkNoError || text.Length() != 1) return std::nullopt;
  return text.CharAt(0);
}

Dtk_string Cp932BytesToUnicode(std::string_view bytes) {
  Dtk_string text = "";
  for (const char& byte : bytes) text += Cp932TextToUnicode({&byte, 1});
  return text;
}

DecodedUtf8 Utf8ToUtf16(std::string_view bytes) {
  const Dtk_string text = Dtk_string::FromUTF8(bytes);
  return {text, text.Units().size() < bytes.substr(0, bytes.find('\0')).size()};
}
