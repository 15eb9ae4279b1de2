#include "framework/Strings.h"

#include <iconv.h>
#include <wctype.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <clocale>
#include <filesystem>

#include "framework/Exceptions.h"

namespace ZEK {
namespace {

constexpr char kUtf8[] = "UTF-8";
constexpr char kUtf16[] = "UTF-16LE";
constexpr char kWide[] = "WCHAR_T";

class Converter {
 public:
  Converter(const char* to, const char* from) : handle_(iconv_open(to, from)) {
    if (handle_ == kNone) throw GeneralException(std::string("iconv doesn't convert to ") + to);
  }
  ~Converter() { iconv_close(handle_); }
  Converter(const Converter&) = delete;
  Converter& operator=(const Converter&) = delete;

  // `repair` gives the text for a unit at which the input is malformed.
  template <class To, class From, class Repair>
  std::basic_string<To> Convert(const std::basic_string<From>& text, Repair repair) {
    std::basic_string<To> result;
    std::array<To, 256> buffer;
    char* in = reinterpret_cast<char*>(const_cast<From*>(text.data()));
    size_t inLeft = text.size() * sizeof(From);
    while (inLeft > 0) {
      char* out = reinterpret_cast<char*>(buffer.data());
      size_t outLeft = sizeof(buffer);
      const size_t outcome = iconv(handle_, &in, &inLeft, &out, &outLeft);
      result.append(buffer.data(), buffer.size() - outLeft / sizeof(To));
      if (outcome == kFailure && errno != E2BIG) {
        result += repair(text[text.size() - inLeft / sizeof(From)]);
        in += sizeof(From);
        inLeft -= sizeof(From);
      }
    }
    return result;
  }

 private:
  static inline const iconv_t kNone = reinterpret_cast<iconv_t>(-1);
  static constexpr size_t kFailure = static_cast<size_t>(-1);

  iconv_t handle_;
};

template <class To>
std::basic_string<To> FromUtf8(const std::string& text, const char* encoding) {
  thread_local Converter converter(encoding, kUtf8);
  return converter.Convert<To>(
      text, [](char byte) { return static_cast<To>(static_cast<unsigned char>(byte)); });
}

template <class From>
std::string ToUtf8(const std::basic_string<From>& text, const char* encoding) {
  thread_local Converter converter(kUtf8, encoding);
  return converter.Convert<char>(text, [](From) { return "\uFFFD"; });
}

// Knows the letters of all scripts, whatever the process's locale.
locale_t AllLetters() {
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  static const locale_t letters = unicode ? unicode : newlocale(LC_CTYPE_MASK, "C", nullptr);
  return letters;
}

}  // namespace

UTF8String::UTF8String(const UTF16String& text) : text_(ToUtf8(text.Value(), kUtf16)) {}

UTF16String::UTF16String(const UTF8String& text)
    : text_(FromUtf8<char16_t>(text.Value(), kUtf16)) {}

UTF8String UTF8String::ToUpper() const {
  std::wstring wide = FromUtf8<wchar_t>(text_, kWide);
  for (wchar_t& letter : wide) {
    letter = static_cast<wchar_t>(towupper_l(static_cast<wint_t>(letter), AllLetters()));
  }
  return ToUtf8(wide, kWide);
}

bool IdSet::Contains(const UTF8String& id) const {
  return std::find(ids_.begin(), ids_.end(), id) != ids_.end();
}

void IdSet::AddWithUniquenessCheck(const UTF8String& id) {
  if (!Contains(id)) Add(id);
}

UTF8String StringUtil::NativePath(const UTF8String& path) {
  return ReplaceUnsupportCharacters(path, '/', "\\");
}

UTF8String StringUtil::ExtractBranchPath(const UTF8String& path) {
  return std::filesystem::path(NativePath(path).Value()).parent_path().string();
}

UTF8String StringUtil::ExtractFileNameNoExtension(const UTF8String& path) {
  return std::filesystem::path(NativePath(path).Value()).stem().string();
}

UTF8String StringUtil::ReplaceUnsupportCharacters(const UTF8String& text, char replacement,
                                                  std::string_view characters) {
  std::string result = text.Value();
  std::replace_if(
      result.begin(), result.end(),
      [&](char c) { return characters.find(c) != std::string_view::npos; }, replacement);
  return result;
}

UTF8String UniqueName::MakeUniqueName(const UTF8String& name) {
  const auto [entry, isNew] = lastNumbers_.emplace(name.ToUpper().Value(), 1);
  if (isNew) return name;
  int& lastNumber = entry->second;  // stays in place while others are added
  while (true) {
    const UTF8String candidate = name.Value() + delimiter_ + std::to_string(++lastNumber);
    if (lastNumbers_.emplace(candidate.ToUpper().Value(), 1).second) return candidate;
  }
}

}  // namespace ZEK
