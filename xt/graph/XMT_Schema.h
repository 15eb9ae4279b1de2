// The node types of transmit data: which fields a node has, and where each lies in its record.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// How one number is stored. kAbsent takes four zero bytes in a record and nothing in the data.
enum class XMT_Coding : uint8_t { kByte, kInt16, kInt32, kReal, kReference, kAbsent };
size_t XMT_CodingSize(XMT_Coding coding);  // bytes in a record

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
  char code;
  XMT_ElementType type;
  uint32_t count;     // 0 one element, 1 as many as the node says, else that many
  bool isStored;      // the others are listed, but transmit data don't carry them
  int nodeClass = 0;  // what a reference names: a node type, or from 1000 on a family of them
  size_t offset = 0;  // in the record, behind the byte with the node type
};

// Fields lie packed, in their order. A variable field, always the last one, begins with the number
// of its elements as a 32-bit integer.
class XMT_SchemaNodeType {
 public:
  // Numbers of one coding in a row, whatever fields they belong to.
  struct Run {
    XMT_Coding coding;
    size_t count;
  };

  XMT_SchemaNodeType(std::string name, std::vector<XMT_SchemaField> fields);

  const std::string& Name() const { return m_name; }
  const std::vector<XMT_SchemaField>& Fields() const { return m_fields; }
  // Null when there is none. Mostly one comparison: names with the same first letter are rare.
  const XMT_SchemaField* FindField(std::string_view name) const;

  // The last field when its length differs from node to node, else null.
  const XMT_SchemaField* VariableField() const {
    return !m_fields.empty() && m_fields.back().IsVariable() ? &m_fields.back() : nullptr;
  }

  const std::vector<Run>& FixedRuns() const { return m_fixedRuns; }  // of the other fields
  size_t RecordSize(size_t variableCount) const;  // with the byte for the node type

 private:
  static constexpr size_t kLetters = 32;
  static constexpr uint8_t kNoField = 255;

  static size_t LetterOf(std::string_view name) {
    return static_cast<uint8_t>(name.front()) % kLetters;
  }

  std::string m_name;
  std::vector<XMT_SchemaField> m_fields;
  std::array<uint8_t, kLetters> m_firstWithLetter;  // where to begin the search for a name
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
