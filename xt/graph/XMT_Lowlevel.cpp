/*
 * Reads transmit data into the graph once, at construction, and keeps the status of that. The
 * queries then join nodes and schema: a node's type number picks the definition, which tells the
 * name and the fields.
 */
#include "xt/graph/XMT_Lowlevel.h"

#include <algorithm>
#include <limits>

#include "sources/util/BaseTypes/files/ByteRuns.h"
#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "xt/graph/SchemaStore.h"
#include "xt/graph/TransmitReader.h"

namespace {

// Empty when the file can't be read.
std::vector<std::byte> FileContent(const Dtk_string& path) {
  const Dtk_OpenFile file(path.FOpen("rb"));
  if (!file) return {};
  return dtk_ReadBytes(file.get(), 0, std::numeric_limits<uint64_t>::max());
}

}  // namespace

// The class declares m_graph before m_status, so the graph is constructed by the time the reader
// fills it. Keep that order.
XMT_Lowlevel::XMT_Lowlevel(std::span<const std::byte> data)
    : m_status(ReadTransmitData(data, m_graph)) {}

// An unreadable file gives no bytes, and so the status kXmtNoData.
XMT_Lowlevel::XMT_Lowlevel(const Dtk_string& path) : XMT_Lowlevel(FileContent(path)) {}

std::string XMT_Lowlevel::GetTypeName(int nodeType) const {
  if (nodeType < 0 || nodeType >= XMT_Schema::kNodeTypes) return {};
  const auto& type = m_graph.schema[nodeType];
  return type ? type->Name() : std::string();
}

int XMT_Lowlevel::GetVariableCount(int node) const {
  const auto& type = m_graph.schema[GetNodeType(node)];
  const XMT_SchemaField* variable = type ? type->VariableField() : nullptr;
  // A variable field that isn't stored is not found either, and counts as 0.
  const auto field = variable ? FindField(node, variable->key) : std::nullopt;
  return field ? static_cast<int>(field->count) : 0;
}

int XMT_Lowlevel::GetHighestNodeType() const {
  int highest = 0;
  for (int node = 0; node < GetNodeCount(); ++node) highest = std::max(highest, GetNodeType(node));
  return highest;
}

std::optional<std::string> XMT_Lowlevel::GetSchemaText() const {
  return GetBuiltinSchemaText("sch_" + m_graph.schemaNumber + ".sch_txt");
}

std::string XMT_Lowlevel::HexByte(std::byte byte) { return dtk_HexByte(byte); }
