// The node types of transmit data: which fields a node has, and where each lies in its record.
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// How one number is stored. kAbsent takes four zero bytes in a record and nothing in the data.
enum class XMT_Coding : uint8_t { kByte, kInt16, kInt32, kReal, kReference, kAbsent };

// Bytes in a record.
inline size_t XMT_CodingSize(XMT_Coding coding) {
  static constexpr uint8_t kSizes[] = {1, 2, 4, 8, 4, 4};
  return kSizes[static_cast<size_t>(coding)];
}

// The name of a field as one number, made when compiling if the name is written out: a large body
// is asked for millions of fields. Data that bring another name for the same number gain nothing
// that the name itself wouldn't give them.
class XMT_FieldName {
 public:
  template <size_t N>
  consteval XMT_FieldName(const char (&name)[N]) : XMT_FieldName(std::string_view(name)) {}
  template <std::convertible_to<std::string_view> Text>
  requires(!std::is_array_v<Text>) constexpr XMT_FieldName(const Text& name) {
    for (const char letter : std::string_view(name)) {
      m_hash = (m_hash ^ static_cast<uint8_t>(letter)) * 0x100000001B3;  // FNV-1a
    }
  }

  bool operator==(const XMT_FieldName&) const = default;
  uint8_t ShortHash() const { return static_cast<uint8_t>(m_hash >> 32); }

 private:
  uint64_t m_hash = 0xCBF29CE484222325;
};

// The elements of a field, by the type code of the schema texts: a vector `v` is three reals.
struct XMT_ElementType {
  XMT_Coding coding = XMT_Coding::kByte;
  size_t numbers = 0;

  size_t Size() const { return numbers * XMT_CodingSize(coding); }
  static XMT_ElementType FromCode(char code);  // without numbers when there is no such code
};

struct XMT_SchemaField {
  XMT_SchemaField(std::string fieldName, char typeCode, uint32_t countKind, bool stored);

  bool IsVariable() const { return count == 1; }
  size_t FixedCount() const { return count > 1 ? count : 1; }

  std::string name;
  XMT_FieldName key;
  char code;
  XMT_ElementType type;
  uint32_t count;     // 0 one element, 1 as many as the node says, else that many
  bool isStored;      // the others are listed, but transmit data don't carry them
  int nodeClass = 0;  // what a reference names: a node type, or from 1000 on a family of them
  size_t offset = 0;  // in the record
};

// Fields lie packed, in their order. A variable field, always the last one, begins with the number
// of its elements as a 32-bit integer.
class XMT_SchemaNodeType {
 public:
  // Numbers of one coding in a row, whatever fields they belong to.
  struct Run {
    XMT_Coding coding;
    size_t count;

    size_t Size() const { return count * XMT_CodingSize(coding); }  // in a record
  };

  XMT_SchemaNodeType(std::string name, std::vector<XMT_SchemaField> fields);  // at most 255

  const std::string& Name() const { return m_name; }
  const std::vector<XMT_SchemaField>& Fields() const { return m_fields; }
  // Null when there is none.
  const XMT_SchemaField* FindField(XMT_FieldName name) const {
    for (uint8_t slot = name.ShortHash(); m_fieldInSlot[slot] != kNoField; ++slot) {
      const XMT_SchemaField& field = m_fields[m_fieldInSlot[slot]];
      if (field.key == name) return &field;
    }
    return nullptr;
  }

  // The last field when its length differs from node to node, else null.
  const XMT_SchemaField* VariableField() const {
    return !m_fields.empty() && m_fields.back().IsVariable() ? &m_fields.back() : nullptr;
  }

  const std::vector<Run>& FixedRuns() const { return m_fixedRuns; }  // of the other fields
  size_t FixedSize() const { return m_fixedSize; }

  size_t RecordSize(size_t variableCount) const {
    const XMT_SchemaField* variable = VariableField();
    if (!variable || !variable->isStored) return m_fixedSize;
    return m_fixedSize + sizeof(uint32_t) + variableCount * variable->type.Size();
  }

 private:
  static constexpr uint8_t kNoField = 255;

  std::string m_name;
  std::vector<XMT_SchemaField> m_fields;
  std::array<uint8_t, 256> m_fieldInSlot;  // that of its short hash, or the next free one
  std::vector<Run> m_fixedRuns;
  size_t m_fixedSize = 0;
};

// Copies share the node types.
class XMT_Schema {
 public:
  static constexpr int kNodeTypes = 256;
  // In data with schema differences, in place of the number of fields of a node type.
  static constexpr uint8_t kNoDifferences = 255;

  XMT_Schema() = default;
  explicit XMT_Schema(std::string_view schemaText);  // one of GetBuiltinSchemaText

  // Null for a node type that the schema doesn't describe.
  const std::shared_ptr<const XMT_SchemaNodeType>& operator[](int nodeType) const {
    return m_types[static_cast<size_t>(nodeType)];
  }
  void Define(int nodeType, std::shared_ptr<const XMT_SchemaNodeType> definition) {
    m_types[static_cast<size_t>(nodeType)] = std::move(definition);
  }

 private:
  std::array<std::shared_ptr<const XMT_SchemaNodeType>, kNodeTypes> m_types;
};
