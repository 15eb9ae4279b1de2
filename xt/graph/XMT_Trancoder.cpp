/*
 * Lays a graph out anew by another schema. Transcode checks first, then sets the old graph aside
 * and copies its nodes one by one, in order of index, into an empty graph of the new release.
 * MoveBodyBoundaries is a separate step that has an effect only once the bodies have the newer
 * fields.
 */
#include "xt/graph/XMT_Trancoder.h"

#include <string>
#include <utility>

#include "xt/graph/NodeTypes.h"
#include "xt/graph/SchemaStore.h"

namespace {

bool DescribesAll(const XMT_Schema& schema, const XMT_Lowlevel& graph) {
  for (int node = 0; node < graph.GetNodeCount(); ++node) {
    if (!schema[graph.GetNodeType(node)]) return false;
  }
  return true;
}

// Without nodes yet.
XMT_Graph GraphOfRelease(std::string_view schemaNumber, const XMT_Schema& schema) {
  // Other numbers get the 28.01 release: "13006" leads to the key "SCH_2801194_13006".
  const bool isOf31 = schemaNumber.starts_with("31001");
  XMT_Graph graph;
  graph.version = isOf31 ? "31.01.042" : "28.01.194";
  graph.schemaKey = isOf31 ? "SCH_3101042_" : "SCH_2801194_";
  graph.schemaKey += schemaNumber;
  graph.schemaNumber = schemaNumber;
  graph.schema = schema;
  return graph;
}

}  // namespace

int XMT_Trancoder::Transcode(std::string_view schemaNumber) {
  if (Status() != kXmtRead) return Status();
  const XMT_Schema* schema = FindBuiltinSchema(schemaNumber);
  if (!schema || !DescribesAll(*schema, *this)) return kXmtUnknownSchema;

  // The graph leaves this object here, so whatever can refuse the work has to come before.
  const XMT_Lowlevel_Accessors source(std::move(*this));
  m_graph = GraphOfRelease(schemaNumber, *schema);
  m_graph.headerFields = source.Graph().headerFields;
  for (int node = 0; node < source.GetNodeCount(); ++node) {
    const int type = source.GetNodeType(node);
    if (node > 0 && type == kXmtTerminator) {
      // An empty entry holds the place of a deleted node; without it all later nodes would move
      // down and references would miss them.
      m_graph.nodes.emplace_back();
      continue;
    }
    AppendCopy(source, node);
    // A copied field that the source didn't have would be 0, but this one needs the character '?'.
    if (type == kXmtLimit && source.IsFieldMissing(node, "term_use")) {
      SetField(node, "term_use", '?');
    }
  }
  return kXmtRead;
}

void XMT_Trancoder::MoveBodyBoundaries() {
  constexpr std::pair<const char*, const char*> kMoves[] = {{"surface", "boundary_mesh"},
                                                            {"curve", "boundary_polyline"}};
  // Meant to run once: a second pass would read the cleared old fields and overwrite the moved
  // references with 0.
  for (const int body : CollectNodes(kXmtBody)) {
    for (const auto& [from, to] : kMoves) {
      if (IsFieldMissing(body, to)) continue;
      SetField(body, to, GetNodeRefField(body, from));
      SetField(body, from, 0);
    }
  }
}

void XMT_Trancoder::AppendRawBytes(std::span<const std::byte> bytes) {
  std::ranges::copy(bytes, m_graph.records.Extend(bytes.size()));
}
