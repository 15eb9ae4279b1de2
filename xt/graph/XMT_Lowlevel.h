// Parasolid transmit data as a graph of nodes. This layer knows node types by number and fields by
// name; what a body or a face is, the layers above know.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "sources/util/BaseTypes/GrowingBytes.h"
#include "sources/util/BaseTypes/LargePages.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "xt/graph/NodeTypes.h"
#include "xt/graph/RecordBytes.h"
#include "xt/graph/XMT_Schema.h"

// What reading transmit data can end with.
enum XMT_ReadStatus : int {
  kXmtRead = 0,
  kXmtNoData = -1,            // a file that can't be opened, or nothing in it
  kXmtDataBehindEnd = -3,     // bytes behind the terminator
  kXmtDamaged = -6,           // cut short, or at odds with itself
  kXmtBadSchemaKey = -100,    // not two or three underscores
  kXmtUnknownSchema = -102,   // neither a text of ours nor differences in the data describe it
  kXmtBadDifferences = -106,  // an unknown command in the schema differences
  kXmtUnknownForm = -107,     // neither text nor one of the binary forms
};

// The type is here so that a search through all nodes needn't touch their records.
struct XMT_Node {
  XMT_Node() = default;  // one that is deleted, or never was
  XMT_Node(int nodeType, size_t place)
      : position(place & ((uint64_t{1} << 56) - 1)), type(static_cast<uint8_t>(nodeType)) {}

  uint64_t position : 56 = 0;  // where its record begins
  uint8_t type = kXmtTerminator;
};

// What a graph is made of. Records and nodes only grow.
struct XMT_Graph {
  std::string version;                                            // "28.01.194"
  std::string schemaKey;                                          // "SCH_2801194_18007"
  std::string schemaNumber;                                       // "18007"
  std::vector<std::pair<std::string, std::string>> headerFields;  // of the text before the data
  XMT_Schema schema;

  // One after another: the fields as the schema lays them out, in the machine's byte order.
  Dtk_GrowingBytes records;
  Dtk_LargeVector<XMT_Node> nodes;  // by index; node 0 is the terminator (node type 1)
};

// A field of one node. It stays valid while the graph grows.
struct XMT_Field {
  size_t NumberCount() const { return count * type.numbers; }

  size_t position;  // of the first element, in the records
  size_t count;     // elements
  XMT_ElementType type;
};

// Nodes keep their indices, from 1 on; 0 in a reference means no node. Any index may be asked for:
// one that no node has reads as a node without fields.
//
// Look at Status() first: unless it is 0, the graph is empty.
class XMT_Lowlevel {
 public:
  explicit XMT_Lowlevel(const Dtk_string& path);
  explicit XMT_Lowlevel(std::span<const std::byte> data);  // only read here

  int Status() const { return m_status; }  // 0 or one of XMT_ReadStatus

  int GetNodeCount() const { return static_cast<int>(m_graph.nodes.size()); }  // with node 0
  // 0 beyond the last index; 1 for a node that was deleted, or that the data left out.
  int GetNodeType(int node) const {
    if (node < 0 || node >= GetNodeCount()) return 0;
    return m_graph.nodes[static_cast<size_t>(node)].type;
  }
  bool HasNode(int node) const { return GetNodeType(node) > kXmtTerminator; }
  int GetHighestNodeType() const;
  std::string GetTypeName(int nodeType) const;
  std::optional<XMT_Field> FindField(int node, XMT_FieldName name) const;
  int GetVariableCount(int node) const;  // elements of the field whose length differs, else 0

  const XMT_Graph& Graph() const { return m_graph; }
  std::optional<std::string> GetSchemaText() const;  // of the built-in schema with its number
  static std::string HexByte(std::byte byte);        // "0A "

  static constexpr double kNullReal = -3.14158e13;  // stands for a real that isn't set

 protected:
  XMT_Graph m_graph;

 private:
  int m_status;
};

inline std::optional<XMT_Field> XMT_Lowlevel::FindField(int node, XMT_FieldName name) const {
  const auto& type = m_graph.schema[GetNodeType(node)];
  const XMT_SchemaField* field = type ? type->FindField(name) : nullptr;
  if (!field || !field->isStored) return std::nullopt;
  const size_t position = m_graph.nodes[static_cast<size_t>(node)].position + field->offset;
  if (!field->IsVariable()) return XMT_Field{position, field->FixedCount(), field->type};
  const auto count = LoadNumber<uint32_t>(&m_graph.records[position]);
  return XMT_Field{position + sizeof count, count, field->type};
}
