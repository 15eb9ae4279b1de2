/*
 * Writes the transmit data as a stream of fields, in text or binary form. The constructor picks
 * the form and writes the opening fields; then each record begins with WriteNodeType, followed by
 * its fields in order, and Finish adds the terminator and hands over the bytes. Fields carry no
 * labels, so the order of the calls is the layout. The current record is remembered, so that the
 * first unsound number can be traced to it.
 */
#include "xt/model/DtkXtOutput.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <ctime>
#include <string>

#include "sources/util/BaseTypes/Clock.h"

namespace {

constexpr std::string_view kModeller = ": TRANSMIT FILE created by modeller version 1800141";
constexpr std::string_view kSchemaKey = "SCH_1800141_18007";

// "Sat_Dec__6_18:41:52_2026_"
std::string DateText() {
  const std::time_t now = Clock::Now();
  // ctime_r needs 26 characters: 24 of text, a line break and the closing zero. The line break
  // becomes the final "_".
  char text[26] = "";
  std::string date = ctime_r(&now, text) ? text : "";
  std::ranges::replace_if(
      date, [](char letter) { return letter <= ' '; }, '_');
  return date;
}

std::string HeaderSection(const Dtk_string& path) {
  // A line break in the name would end the field, and begin one of the name's making.
  std::string name = path.GetFileNameExt().ToUtf8();
  std::ranges::replace_if(
      name, [](char letter) { return letter == '\n' || letter == '\r'; }, '_');
  return FramedHeader(
      "**PART1;\nMC=unknown;\nMC_MODEL=unknown;\nMC_ID=unknown;\nOS=unknown;\n"
      "OS_RELEASE=unknown;\nFRU=unknown;\nAPPL=WriterZovuviz_DTK;\nSITE=unknown;\nUSER=unknown;\n"
      "Format=text;\nGUISE=transmit;\nKEY=unknown;\nFILE=" +
      name + ";\nDATE=" + DateText() + ";\n**PART2;\nSCH=" + std::string(kSchemaKey) +
      ";\nUSFLD_SIZE=0;\n**PART3;\n");
}

std::variant<BinaryOutput, TextOutput> FormOf(bool isText, const Dtk_string& path, size_t room) {
  // Only the text form gets the header section, and only the binary one the expected size.
  if (isText) return TextOutput(HeaderSection(path));
  return BinaryOutput("", room);
}

}  // namespace

DtkXtOutput::DtkXtOutput(bool isText, const Dtk_string& path, size_t expectedSize)
    : m_form(FormOf(isText, path, expectedSize)) {
  OnForm([](auto& form) {
    form.FormatLetter();
    for (const std::string_view text : {kModeller, kSchemaKey}) {
      // Each text follows its length, here 17 for the schema key. The length is taken from the
      // text, so the two can't drift apart.
      form.Int32(static_cast<int>(text.size()));
      form.Characters(text);
    }
    form.Int32(0);  // no user fields
  });
}

std::vector<std::byte> DtkXtOutput::Finish() {
  // Uncounted, so that the terminator shows up neither in the type counts nor as the current
  // record.
  WriteUncountedNodeType(kXmtTerminator, 0);
  if (auto* text = std::get_if<TextOutput>(&m_form)) text->EndLine();
  return std::visit([](auto& form) { return form.Take(); }, m_form);
}

// --- Records ---

void DtkXtOutput::WriteNodeType(XMT_NodeType type, int index, std::optional<size_t> length) {
  m_current = {type, index};
  // Types beyond the largest known one share slot 0, which keeps the index within the table.
  ++m_typeCounts[type > GetMaxNodeType() ? 0 : static_cast<size_t>(type)];
  WriteUncountedNodeType(type, index, length);
}

void DtkXtOutput::WriteUncountedNodeType(XMT_NodeType type, int index,
                                         std::optional<size_t> length) {
  Field(static_cast<int16_t>(type));
  if (length) Field(static_cast<int32_t>(*length));
  Field(XtIndex{index});
}

int DtkXtOutput::GetTypeCount(int type) const {
  return type >= 0 && type <= GetMaxNodeType() ? m_typeCounts[static_cast<size_t>(type)] : 0;
}

// --- Fields ---

void DtkXtOutput::Field(int32_t number) {
  OnForm([=](auto& form) { form.Int32(number); });
}
// The argument's type alone chooses how a field is written, so changing the type of a value that
// is passed changes the output too.
void DtkXtOutput::Field(int16_t number) {
  OnForm([=](auto& form) { form.Int16(number); });
}
void DtkXtOutput::Field(char16_t unit) {
  OnForm([=](auto& form) { form.Int16(unit); });
}
void DtkXtOutput::Field(uint8_t number) {
  OnForm([=](auto& form) { form.Byte(number); });
}
void DtkXtOutput::Field(bool logical) {
  OnForm([=](auto& form) { form.Logical(logical); });
}
void DtkXtOutput::Field(char letter) {
  OnForm([&](auto& form) { form.Characters({&letter, 1}); });
}
void DtkXtOutput::Field(XtIndex record) {
  OnForm([=](auto& form) { form.Reference(record.value); });
}

void DtkXtOutput::Field(double real) {
  constexpr int kDecimals = 14;
  // Larger ones are as good as unset to readers.
  const bool isSound = std::abs(real) <= -XMT_Lowlevel::kNullReal;
  // The comparison is false for NaN as well, so that counts as unsound. Only the first case is
  // kept, and the number is written all the same.
  if (!isSound && !m_unsound) m_unsound = m_current;
  if (auto* binary = std::get_if<BinaryOutput>(&m_form)) return binary->Real(real);
  char text[32];
  // 0.1 becomes 1.00000000000000e-01. The longest result has 22 characters, so the buffer
  // suffices, and to_chars doesn't depend on the locale.
  const auto end =
      std::to_chars(text, std::end(text), real, std::chars_format::scientific, kDecimals);
  std::get<TextOutput>(m_form).Token({text, end.ptr});
}

void DtkXtOutput::Field(const XtSpeltReal& real) {
  // Text keeps the given spelling, with no rounding to 14 decimals; binary has use only for the
  // value.
  if (auto* text = std::get_if<TextOutput>(&m_form)) return text->Token(real.text);
  Field(real.value);
}

void DtkXtOutput::Field(const std::optional<double>& real) { real ? Field(*real) : WriteNull(1); }

// One that was too long for its length to be a number has none left.
void DtkXtOutput::Field(const Dtk_dir& direction) {
  if (direction == Dtk_dir() && !m_unsound) m_unsound = m_current;
  // The cast picks the overload for points; without it, this one would call itself.
  Field(static_cast<const Dtk_pnt&>(direction));
}

void DtkXtOutput::Field(const std::optional<Dtk_pnt>& vector) {
  vector ? Field(*vector) : WriteNull(3);
}

void DtkXtOutput::WriteNull(int reals) {
  // In text a single "?" stands for the whole value, even a vector. Binary has a fixed size, so
  // each of its reals gets the null value.
  if (IsText()) return Field('?');
  for (; reals > 0; --reals) Field(XMT_Lowlevel::kNullReal);
}

void DtkXtOutput::WriteText(std::string_view text) {
  if (auto* binary = std::get_if<BinaryOutput>(&m_form)) return binary->Characters(text);
  std::string escaped;
  // Doubles each backslash and copies the rest. A space at the very end then becomes "_", while
  // those inside stay.
  for (const char letter : text) escaped.append(letter == '\\' ? 2 : 1, letter);
  if (escaped.ends_with(' ')) escaped.back() = '_';
  std::get<TextOutput>(m_form).Characters(escaped);
}
