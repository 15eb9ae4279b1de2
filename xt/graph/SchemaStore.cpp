#include "xt/graph/SchemaStore.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <mutex>

#include "xt/graph/TextPieces.h"
#include "xt/schemas/node-types.txt.h"

namespace {

constexpr std::string_view kPrefix = "sch_";
constexpr std::string_view kSuffix = ".sch_txt";

std::string SchemaName(std::string_view number) {
  return std::string(kPrefix).append(number).append(kSuffix);
}

// Numbers with a schema of their own, in ascending order.
const std::vector<int>& SchemaNumbers() {
  static const std::vector<int> numbers = [] {
    constexpr std::string_view kLine = "\nschemas ";
    std::string_view text = embedded::node_types;
    text.remove_prefix(text.find(kLine) + kLine.size());
    std::vector<int> found;
    for (std::string_view line = TakeUntil(text, "\n"); !line.empty();) {
      found.push_back(ParseInteger(TakeUntil(line, " ")).value());
    }
    return found;
  }();
  return numbers;
}

// Whether a definition holds: from the first number on, no longer from the second on, and so forth.
bool Holds(std::string_view numbers, int schema) {
  bool holds = false;
  while (!numbers.empty()) holds ^= ParseInteger(TakeUntil(numbers, " ")).value() <= schema;
  return holds;
}

// The text of one node type from "CODE NAME; DESCRIPTION; NUMBERS" and "NAME TYPE CLASS COUNT"
// lines.
std::string DefinitionText(std::string_view head, std::string_view fields) {
  std::string lines;
  int count = 0;
  bool isVariable = false;
  for (; !fields.empty(); ++count) {
    std::string_view line = TakeUntil(fields, "\n");
    lines.append(TakeUntil(line, " ")).append("; ").append(TakeUntil(line, " "));
    lines.append("; 1 ").append(line).append(" \n");
    isVariable = line.ends_with(" 1");
  }
  return std::string(head) + "; 1 " + std::to_string(count) + (isVariable ? " 1 \n" : " 0 \n") +
         lines;
}

std::string SchemaText(int schema) {
  std::string text;
  std::string_view all = embedded::node_types;
  while (!all.empty()) {
    std::string_view definition = TakeUntil(all, "\n\n");
    const std::string_view head = TakeUntil(definition, "\n");
    const size_t numbers = head.rfind("; ");
    if (head.starts_with('#') || numbers == head.npos) continue;
    if (Holds(head.substr(numbers + 2), schema)) {
      text += DefinitionText(head.substr(0, numbers), definition);
    }
  }
  return text + "*\n";
}

}  // namespace

std::optional<std::string> GetBuiltinSchemaText(std::string_view name) {
  for (int number : SchemaNumbers()) {
    if (name == SchemaName(std::to_string(number))) return SchemaText(number);
  }
  return std::nullopt;
}

std::vector<std::string> ListBuiltinSchemaNames() {
  std::vector<std::string> names;
  for (int number : SchemaNumbers()) names.push_back(SchemaName(std::to_string(number)));
  return names;
}

const XMT_Schema* FindBuiltinSchema(std::string_view number) {
  static std::mutex mutex;
  static std::map<std::string, XMT_Schema, std::less<>> schemas;
  const std::scoped_lock lock(mutex);
  const auto known = schemas.find(number);
  if (known != schemas.end()) return &known->second;
  const std::optional<std::string> text = GetBuiltinSchemaText(SchemaName(number));
  if (!text) return nullptr;
  return &schemas.emplace(number, XMT_Schema(*text)).first->second;
}

const XMT_Schema* FindBuiltinSchemaUpTo(std::string_view number) {
  const std::optional<int> wanted = ParseInteger(number);
  const std::vector<int>& known = SchemaNumbers();
  if (!wanted || *wanted < known.front()) return nullptr;
  return FindBuiltinSchema(std::to_string(*std::prev(std::ranges::upper_bound(known, *wanted))));
}
