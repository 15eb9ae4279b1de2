// Text, ids, and the names of files that are made of them.
#pragma once

#include <compare>
#include <cstddef>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "framework/Export.h"

namespace ZEK {

class UTF16String;

// Text in UTF-8. It turns into a UTF16String and back by itself, in any locale: bytes that are no
// UTF-8 are widened one by one, half a surrogate pair becomes U+FFFD.
class ZEK_API UTF8String {
 public:
  UTF8String() = default;
  UTF8String(const char* text) : text_(text) {}
  UTF8String(std::string_view text) : text_(text) {}
  UTF8String(std::string text) : text_(std::move(text)) {}
  UTF8String(const UTF16String& text);

  const std::string& Value() const { return text_; }
  bool IsEmpty() const { return text_.empty(); }
  [[nodiscard]] UTF8String ToUpper() const;

  friend bool operator==(const UTF8String&, const UTF8String&) = default;
  friend std::strong_ordering operator<=>(const UTF8String&, const UTF8String&) = default;

 private:
  std::string text_;
};

class ZEK_API UTF16String {
 public:
  UTF16String() = default;
  UTF16String(const char16_t* text) : text_(text) {}
  UTF16String(std::u16string text) : text_(std::move(text)) {}
  UTF16String(const UTF8String& text);

  const std::u16string& Value() const { return text_; }
  bool IsEmpty() const { return text_.empty(); }

  friend bool operator==(const UTF16String&, const UTF16String&) = default;
  friend std::strong_ordering operator<=>(const UTF16String&, const UTF16String&) = default;

 private:
  std::u16string text_;
};

// Ids in the order in which they were added.
class ZEK_API IdSet {
 public:
  IdSet() = default;
  IdSet(std::initializer_list<UTF8String> ids) : ids_(ids) {}

  size_t Size() const { return ids_.size(); }
  bool IsEmpty() const { return ids_.empty(); }
  const UTF8String& At(size_t index) const { return ids_.at(index); }
  auto begin() const { return ids_.begin(); }
  auto end() const { return ids_.end(); }
  bool Contains(const UTF8String& id) const;

  void Add(const UTF8String& id) { ids_.push_back(id); }  // one that is known to be new
  void AddWithUniquenessCheck(const UTF8String& id);

 private:
  std::vector<UTF8String> ids_;
};

// Paths may have "/" or "\" between their folders.
namespace StringUtil {
ZEK_API UTF8String NativePath(const UTF8String& path);         // with "/"
ZEK_API UTF8String ExtractBranchPath(const UTF8String& path);  // the folder; empty for a bare name
ZEK_API UTF8String ExtractFileNameNoExtension(const UTF8String& path);
// Each of the characters, which are ASCII, becomes the replacement.
ZEK_API UTF8String ReplaceUnsupportCharacters(const UTF8String& text, char replacement,
                                              std::string_view characters);
}  // namespace StringUtil

// Gives out names that differ from each other even when case doesn't count: the second "gear" is
// "gear_2", unless that is taken.
class ZEK_API UniqueName {
 public:
  void SetDelimiter(const UTF8String& delimiter) { delimiter_ = delimiter.Value(); }
  UTF8String MakeUniqueName(const UTF8String& name);

 private:
  std::string delimiter_ = "_";
  std::unordered_map<std::string, int> lastNumbers_;  // by name in upper case
};

}  // namespace ZEK
