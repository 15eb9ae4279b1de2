#include "ugw/writer/part/ColourDefinitionFile.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "ugw/om/display/COLOR_table.h"

namespace Dtk_Ugw {
namespace {

constexpr size_t kLongestHeading = 34, kLongestLine = 4999;  // bytes, with the line feed
constexpr size_t kMostColours = 217;
constexpr int32_t kNoNumber = -1, kHighestNumber = 32766;
constexpr int32_t kColourOfUnusedNumbers = 1;

struct ColourLine {
  Dtk_string name;
  Dtk_RGB colour;
  int32_t number = kNoNumber;
};

// With its line feed, which stands for CR LF too; a line that is too long comes in pieces. Empty at
// the end of the file.
std::string ReadLine(std::FILE* file) {
  std::string line;
  for (int c; line.size() < kLongestLine && (c = std::getc(file)) != EOF;) {
    if (c == '\n' && line.ends_with('\r')) line.pop_back();
    line += static_cast<char>(c);
    if (c == '\n') break;
  }
  return line;
}

std::vector<std::string> SplitIntoWords(const std::string& line) {
  constexpr std::string_view kBetweenWords = " \n";
  std::vector<std::string> words;
  for (size_t start, end = 0; (start = line.find_first_not_of(kBetweenWords, end)) != line.npos;) {
    end = line.find_first_of(kBetweenWords, start);
    words.push_back(line.substr(start, end - start));
  }
  return words;
}

bool StartsAsNumber(const std::string& word) {
  return word[0] == '.' || (word[0] >= '0' && word[0] <= '9');
}

Dtk_string JoinWords(std::span<const std::string> words) {
  std::string text;
  for (const std::string& word : words) text += text.empty() ? word : ' ' + word;
  return Dtk_string::FromUTF8(text);
}

// From 0 to 255.
std::optional<int32_t> ParseComponent(const std::string& word) {
  const std::optional<double> fraction = dtk_ParseReal(word);
  if (!fraction || *fraction < 0 || *fraction > 1) return std::nullopt;
  return static_cast<int32_t>(*fraction * 255);
}

std::optional<int32_t> ParseColourNumber(const std::string& word) {
  const long long number = std::strtoll(word.c_str(), nullptr, 10);
  if (number < kNoNumber || number > kHighestNumber) return std::nullopt;
  return static_cast<int32_t>(number);
}

std::optional<ColourLine> ParseColourLine(const std::string& line) {
  const std::vector<std::string> words = SplitIntoWords(line);
  const auto firstNumber = std::ranges::find_if(words, StartsAsNumber);
  const std::span name(words.begin(), firstNumber), numbers(firstNumber, words.end());
  if (name.empty() || numbers.size() < 3) return std::nullopt;

  const auto red = ParseComponent(numbers[0]);
  const auto green = ParseComponent(numbers[1]);
  const auto blue = ParseComponent(numbers[2]);
  const auto number = numbers.size() > 3 ? ParseColourNumber(numbers[3]) : kNoNumber;
  if (!red || !green || !blue || !number) return std::nullopt;
  return ColourLine{JoinWords(name), {*red, *green, *blue}, *number};
}

Dtk_Result<std::vector<ColourLine>> ReadColourLines(const Dtk_string& path) {
  const Dtk_OpenFile file(path.FOpen("rb"));
  if (!file) return {dtkErrorFileNotExist, {}};
  std::vector<ColourLine> lines;
  for (std::string text; !(text = ReadLine(file.get())).empty();) {
    if (text.size() <= kLongestHeading) continue;
    std::optional<ColourLine> line = ParseColourLine(text);
    if (!line || lines.size() == kMostColours) return {dtkErrorCorruptedFile, {}};
    lines.push_back(std::move(*line));
  }
  if (std::ferror(file.get())) return {dtkErrorFileNotExist, {}};
  return {dtkNoError, std::move(lines)};
}

}  // namespace

int ReadColorDefinitionFile(NewPart& part, const Dtk_string& path) {
  const auto [status, lines] = ReadColourLines(path);
  if (status == dtkErrorFileNotExist) return part.Refuse(status, "the file can't be read");
  if (status != dtkNoError) return part.Refuse(status, "it is no colour definition file");

  JLTab<int32_t> indexOfNumber;
  for (size_t index = 0; index < lines.size(); ++index) {
    const ColourLine& line = lines[index];
    const bool isInPalette = part.colors->SetPaletteColor(index, line.colour, line.name);
    if (!isInPalette || line.number == kNoNumber) continue;
    const auto number = static_cast<size_t>(line.number);
    if (number >= indexOfNumber.size()) indexOfNumber.resize(number + 1, kColourOfUnusedNumbers);
    indexOfNumber[number] = static_cast<int32_t>(index);
  }
  part.colors->SetColorNumbers(std::move(indexOfNumber));
  return dtkNoError;
}

}  // namespace Dtk_Ugw
