/*
 * Picks the built-in schema for a version and lays finished data out anew by it. The data are read
 * into a graph, transcoded, completed and saved again.
 */
#include "xt/writer/SchemaVersion.h"

#include <algorithm>

#include "xt/graph/SchemaStore.h"
#include "xt/graph/XMT_Trancoder.h"
#include "xt/model/XMT_MeshBuilder.h"

std::optional<std::string> FindSchemaKey(int version, std::span<const std::string> schemaNames) {
  constexpr size_t kPrefix = 4, kShortestName = 10;
  const std::string digits = std::to_string(version);
  std::string last;
  for (const std::string& name : schemaNames) {
    // Compares the digits after the four characters of "sch_", so 310 matches "sch_31001.sch_txt".
    const bool isOfVersion =
        name.size() >= kShortestName && name.compare(kPrefix, digits.size(), digits) == 0;
    // The greatest name in text order wins: of 31000 and 31001, the latter.
    if (isOfVersion && std::ranges::count(name, '_') <= 2) last = std::max(last, name);
  }
  if (last.empty()) return std::nullopt;
  return last.substr(kPrefix, last.find('.', kPrefix) - kPrefix);
}

Dtk_Result<std::vector<std::byte>> UpgradeVersion(const DtkParasolidWriteContext& context,
                                                  std::span<const std::byte> data, bool isText) {
  constexpr int kFirstWithMeshBoundaries = 280;
  const std::optional<std::string> schema =
      FindSchemaKey(context.version, ListBuiltinSchemaNames());
  if (!schema) return {kXmtUnknownSchema};
  XMT_Trancoder graph(data);
  // Transcoding comes first; boundaries and meshes are then handled in the graph of the new
  // layout.
  if (const int status = graph.Transcode(*schema)) return {status};
  if (context.version >= kFirstWithMeshBoundaries) graph.MoveBodyBoundaries();
  if (context.meshBuilder && context.options.writesMeshes) context.meshBuilder->MergeInto(graph);
  return {kXmtRead, graph.Save({.hasHeaderSection = true, .isText = isText})};
}
