/*
 * Parses the embedded text into one table for format 45 and one for 60, on first use, and answers
 * lookups by name or row from them. The Take functions eat a line from its front, so the order of
 * their calls is the order of the columns. Names are views into that text and the tables are
 * static, so results stay valid while the program runs.
 */
#include "ugw/file/BuiltinClasses.h"

#include <xxhash.h>

#include <algorithm>
#include <charconv>
#include <string>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "ugw/file/data/classes.txt.h"

namespace Dtk_Ugw::UGS {
namespace {

using Table = std::unordered_map<std::string_view, BuiltinClass>;

// Takes the next word from a line; nothing at its end or in front of a comment.
std::string_view TakeWord(std::string_view& line) {
  line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
  if (line.starts_with('#')) line = {};
  const std::string_view word = line.substr(0, line.find(' '));
  line.remove_prefix(word.size());
  return word;
}

int32_t TakeNumber(std::string_view& line) {
  const std::string_view word = TakeWord(line);
  int32_t number = 0;
  // A missing or unreadable word leaves 0.
  std::from_chars(word.data(), word.data() + word.size(), number);
  return number;
}

// Four bytes as digits, the lowest first.
uint64_t TakeLayout(std::string_view& line) {
  const std::string_view word = TakeWord(line);
  uint64_t layout = 0;
  // Goes from the last pair to the first, which so ends up lowest: 01020000 gives 0x00000201.
  for (size_t i = word.size(); i >= 2; i -= 2) {
    uint8_t byte = 0;
    std::from_chars(word.data() + i - 2, word.data() + i, byte, 16);
    layout = layout << 8 | byte;
  }
  return layout;
}

// What the low half of a key is computed from.
std::string Ancestry(const Table& table, std::string_view name) {
  if (name.empty()) return "";
  const BuiltinClass& entry = table.at(name);
  // The root's names come first, and a base that the table lacks makes at() throw.
  std::string bytes = Ancestry(table, entry.baseName).append(entry.areaName).append(name);
  bytes.append(reinterpret_cast<const char*>(&entry.areaNumber), sizeof entry.areaNumber);
  return bytes;
}

Table ReadTable(int format) {
  const std::string_view otherFormat = format == 45 ? "60" : "45";
  Table table;
  BuiltinClass area;
  for (std::string_view text = embedded::classes; !text.empty();) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));

    const std::string_view keyword = TakeWord(line);
    // A keyword without a format at its end counts for both tables.
    if (keyword.empty() || keyword.ends_with(otherFormat)) continue;
    const std::string_view name = TakeWord(line);
    if (keyword == "area") {
      const int32_t number45 = TakeNumber(line), number60 = TakeNumber(line);
      area.areaName = name;
      area.areaNumber = format == 45 ? number45 : number60;
      continue;
    }
    // Copies the latest area, so an area line must stand above its classes.
    BuiltinClass& entry = table[name] = area;
    entry.name = name;
    entry.format = static_cast<uint16_t>(format);
    entry.kind = keyword.starts_with("class") ? 'T' : 'A';
    entry.number = TakeNumber(line);
    entry.baseName = TakeWord(line);
    if (entry.baseName == "_") entry.baseName = {};
    if (format == 60 && entry.kind == 'T') entry.key = TakeLayout(line) << 32;
  }
  // A second pass, as a base may stand below the classes derived from it.
  for (auto& [name, entry] : table) {
    if (entry.key == 0) continue;
    const std::string ancestry = Ancestry(table, name);
    // The layout was shifted up by 32 bits, so the hash fills an empty low half.
    entry.key |= XXH32(ancestry.data(), ancestry.size(), 0);
  }
  return table;
}

const Table& TableOf(int format) {
  static const Table tables[] = {ReadTable(45), ReadTable(60)};
  // Format 53 gets the first table, 54 the second.
  return tables[format >= kNewBlockLayout];
}

std::vector<BuiltinClass> Rows() {
  std::vector<BuiltinClass> rows;
  for (const int format : {45, 60})
    for (const auto& [name, entry] : TableOf(format)) rows.push_back(entry);
  std::ranges::sort(rows, {}, [](const BuiltinClass& row) {
    // False sorts before true, which puts these two names in front; the hash table itself has no
    // dependable order.
    return std::tuple(row.format, row.name != "UGS::OM::RootObject", row.name != "UGS::RM_part",
                      row.name);
  });
  return rows;
}

}  // namespace

const BuiltinClass& BuiltinClassRow(int32_t row) {
  static const std::vector<BuiltinClass> rows = Rows();
  static const BuiltinClass end;
  return row >= 0 && row < std::ssize(rows) ? rows[static_cast<size_t>(row)] : end;
}

const BuiltinClass* FindBuiltinClass(std::string_view name, int format) {
  const Table& table = TableOf(format);
  const auto found = table.find(name);
  return found == table.end() ? nullptr : &found->second;
}

}  // namespace Dtk_Ugw::UGS
