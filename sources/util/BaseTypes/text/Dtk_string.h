// The text of the model: UTF-16 inside, UTF-8 outside, no locale anywhere.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <iosfwd>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"

struct Dtk_PathParts;

// A null string and an empty one are different values. Positions and counts are those of 16-bit
// units; -1 means none. A text ends at its first zero unit, as in C. The operations on paths accept
// "/" and "\" and write "/".
class Dtk_string {
 public:
  Dtk_string() = default;                // null
  Dtk_string(const char* utf8);          // null for a null pointer
  Dtk_string(const char16_t* text);      // null for a null pointer
  Dtk_string(std::string_view utf8);     // never null
  Dtk_string(std::u16string_view text);  // never null
  Dtk_string(const std::string& utf8) : Dtk_string(std::string_view(utf8)) {}
  explicit Dtk_string(double number);                // "%f"
  Dtk_string(double number, bool hasEightDecimals);  // then "%.8f", below 1 "%.8e", but 0 stays
  // Strict UTF-8. Bytes that are none are widened one by one.
  static Dtk_string FromUTF8(std::string_view bytes);
  static Dtk_string FromInteger(int64_t value);

  // The one way from text to bytes. A lone surrogate is written as U+FFFD.
  std::string ToUtf8() const;
  std::u16string_view Units() const { return m_text; }
  const char16_t* w_str() const { return m_isNull ? nullptr : m_text.c_str(); }
  int32_t Length() const { return static_cast<int32_t>(m_text.size()); }
  bool IsNull() const { return m_isNull; }
  bool IsNotNull() const { return !m_isNull; }
  bool IsEmpty() const { return m_text.empty(); }  // null or without a unit
  void Reset() { *this = Dtk_string(); }
  // The index isn't checked. To cut a text use ncpy, never a zero unit.
  char16_t& operator[](int32_t i) { return m_text[static_cast<size_t>(i)]; }
  char16_t CharAt(int32_t i) const { return m_text[static_cast<size_t>(i)]; }

  // The number at the start of the text, 0 when there is none. Status -1 for a null string,
  // dtkErrorOutOfRange for an integer beyond 32 bits.
  Dtk_Result<int32_t> ToDtkInt32() const;
  Dtk_Result<double> ToDtkDouble64() const;

  // Null comes before every text; the order is that of the units.
  bool operator==(const Dtk_string&) const = default;
  std::strong_ordering operator<=>(const Dtk_string& other) const;
  int cmp(const Dtk_string& other) const;  // -1, 0 or 1
  int icmp(const Dtk_string& other) const;
  int ncmp(const Dtk_string& other, size_t count) const;
  int nicmp(const Dtk_string& other, size_t count) const;

  // Null adds nothing. Two empty texts add up to null.
  Dtk_string& operator+=(const Dtk_string& other);
  friend Dtk_string operator+(const Dtk_string& a, const Dtk_string& b);
  void cat(const Dtk_string& other) { *this = *this + other; }
  void ncpy(const Dtk_string& other, size_t count);  // becomes the other's first units
  void SetInteger(int64_t value) { *this = FromInteger(value); }
  void AppendInteger(int64_t value) { *this += FromInteger(value); }
  void ToUpper();
  void ToLower();
  void replace(char16_t from, char16_t to);
  void removechar(char16_t unit);
  void TrimLeadingCharacters(char16_t unit);
  void TrimTrailingCharacters(char16_t unit);  // keeps the first unit
  void TrimLeadingAndTrailingCharacters(char16_t unit);

  int32_t find_first(char16_t unit) const;
  int32_t find_last(char16_t unit) const;
  int32_t find_substring(const Dtk_string& other) const;
  int32_t count_char_occurrences(char16_t unit) const;
  int32_t count_substring_occurrences(const Dtk_string& other) const;

  // Null when the position lies outside the text.
  Dtk_string left(int32_t last) const;              // units 0 to last
  Dtk_string LeftExclusive(int32_t end) const;      // units before end
  Dtk_string right(int32_t first) const;            // from first on
  Dtk_string RightExclusive(int32_t before) const;  // behind before
  Dtk_string Substring(uint64_t start, uint64_t count) const;
  Dtk_tab<Dtk_string> Split(const Dtk_string& delimiters) const;

  // The text as a path (files/FilePaths.cpp).
  std::FILE* FOpen(const char* mode) const;  // null when it can't be opened; errno stays
  void NormalizeSeparators();                // "\\" becomes "/"
  Dtk_PathParts SplitPath() const;           // the next four at once
  Dtk_string GetDrive() const;               // "c:", else empty
  Dtk_string GetDirectory() const;           // up to and including the last separator, else empty
  Dtk_string GetFileName() const;            // without directory and extension
  Dtk_string GetExtension() const;           // from the last dot on
  Dtk_string GetFullPath() const;            // drive and directory; null without a separator
  Dtk_string GetFileNameExt() const;         // behind the last separator
  bool test_extension(const Dtk_string& extension) const;  // true when it is another one
  bool FileExists() const;
  int64_t GetFileSize() const;  // 0 when it can't be opened
  int MakeDir() const;          // 0 or -1, as the two below
  int RemoveDir() const;
  int RemoveFile() const;

  friend std::ostream& operator<<(std::ostream& stream, const Dtk_string& text);  // or "NULL"

 private:
  std::u16string m_text;
  bool m_isNull = true;
};
