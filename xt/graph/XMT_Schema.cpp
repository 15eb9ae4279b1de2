/*
 * Reads the text of a schema into node types and works out how the record of each is laid out. The
 * constructor of XMT_Schema takes one line for a type and then one for each of its fields, whose
 * letter FromCode turns into a coding. XMT_SchemaNodeType derives offsets, runs and the lookup
 * table from the complete list of fields, so the list has to be final when it is passed in.
 */
#include "xt/graph/XMT_Schema.h"

#include <cassert>
#include <utility>

#include "xt/graph/TextPieces.h"

XMT_ElementType XMT_ElementType::FromCode(char code) {
  switch (code) {
    case 'c':
    case 'l':
    case 'u':
      return {XMT_Coding::kByte, 1};
    case 'n':
    case 'w':
      return {XMT_Coding::kInt16, 1};
    case 'd':
      return {XMT_Coding::kInt32, 1};
    case 'p':
    case 't':
      return {XMT_Coding::kReference, 1};
    case 'q':
      return {XMT_Coding::kAbsent, 1};
    case 'f':
      return {XMT_Coding::kReal, 1};
    case 'i':
      return {XMT_Coding::kReal, 2};
    case 'h':
    case 'v':
      return {XMT_Coding::kReal, 3};
    case 'b':
      return {XMT_Coding::kReal, 6};
    default:
      return {};
  }
}

XMT_SchemaField::XMT_SchemaField(std::string fieldName, char typeCode, uint32_t countKind,
                                 bool stored)
    : name(std::move(fieldName)),
      key(name),
      code(typeCode),
      type(XMT_ElementType::FromCode(typeCode)),
      count(countKind),
      isStored(stored) {}

XMT_SchemaNodeType::XMT_SchemaNodeType(std::string name, std::vector<XMT_SchemaField> fields)
    : m_name(std::move(name)), m_fields(std::move(fields)) {
  // Index 255 marks a free slot, so 254 is the last usable one. With at most 255 fields in 256
  // slots one stays free, and that ends the search in FindField.
  assert(m_fields.size() <= kNoField);
  m_fieldInSlot.fill(kNoField);
  for (size_t i = 0; i < m_fields.size(); ++i) {
    // A taken slot sends the field to the next one, and 255 is followed by 0. Two fields with hash
    // 200 land in 200 and 201; FindField probes in the same order.
    uint8_t slot = m_fields[i].key.ShortHash();
    while (m_fieldInSlot[slot] != kNoField) ++slot;
    m_fieldInSlot[slot] = static_cast<uint8_t>(i);
  }
  for (XMT_SchemaField& field : m_fields) {
    // Fields that aren't stored get an offset too but take no room. The variable field, being
    // last, gets the fixed size as its offset.
    field.offset = m_fixedSize;
    if (!field.isStored || field.IsVariable()) continue;
    const size_t numbers = field.type.numbers * field.FixedCount();
    m_fixedSize += field.type.Size() * field.FixedCount();
    // Neighbours of one coding merge even across fields: `d`, `v`, `f` become one 32-bit integer
    // and a run of four reals.
    if (!m_fixedRuns.empty() && m_fixedRuns.back().coding == field.type.coding) {
      m_fixedRuns.back().count += numbers;
    } else {
      m_fixedRuns.push_back({field.type.coding, numbers});
    }
  }
}

namespace {

// "12 BODY; Body; 1 23 0 " or "node_id; d; 1 0 0 ": two texts, then three numbers.
struct SchemaLine {
  // Each call cuts its piece off the front of the line, so `first` must stay declared before
  // `second`: members are initialised in that order.
  explicit SchemaLine(std::string_view line)
      : first(TakeUntil(line, "; ")), second(TakeUntil(line, "; ")) {
    for (int& number : numbers) number = ParseInteger(TakeUntil(line, " ")).value_or(0);
  }

  std::string_view first, second;
  std::array<int, 3> numbers;
};

}  // namespace

XMT_Schema::XMT_Schema(std::string_view schemaText) {
  while (!schemaText.empty() && !schemaText.starts_with('*')) {
    SchemaLine type(TakeUntil(schemaText, "\n"));
    std::vector<XMT_SchemaField> fields;
    // The second number of a type line is its number of fields: "12 BODY; Body; 1 23 0 " is
    // followed by 23 field lines.
    for (int i = 0; i < type.numbers[1]; ++i) {
      const SchemaLine field(TakeUntil(schemaText, "\n"));
      const auto [isStored, nodeClass, count] = field.numbers;
      fields.emplace_back(std::string(field.first), field.second.front(),
                          static_cast<uint32_t>(count), isStored != 0);
      fields.back().nodeClass = nodeClass;
    }
    // Cuts the number off "12 BODY", which leaves "BODY" as the name for the next statement.
    const int code = ParseInteger(TakeUntil(type.first, " ")).value_or(0);
    Define(code,
           std::make_shared<const XMT_SchemaNodeType>(std::string(type.first), std::move(fields)));
  }
}
