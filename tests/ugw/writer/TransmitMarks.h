// What the writer has marked in transmit data, read by the tests' own reader.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "tests/framework/TransmitNodes.h"

namespace TransmitMarks {

constexpr int kFace = 14, kEdge = 16, kAttribute = 81;  // types of nodes

// The integers of each attribute with this name, by the "node_id" of its owner; 1 is the body.
inline std::multimap<int, std::vector<int>> Marks(const TransmitNodes& nodes,
                                                  const std::string& identifier) {
  std::multimap<int, std::vector<int>> marks;
  for (const int node : nodes.OfType(kAttribute)) {
    const TransmitNodes::Node& attribute = nodes[node];
    const int name = nodes[attribute.Ref("definition")].Ref("identifier");
    if (nodes[name].Text("string") != identifier) continue;
    const int owner = attribute.Ref("owner");
    std::vector<int> values;
    for (const double field : attribute.fields.at("fields")) {
      values.push_back(nodes[static_cast<int>(field)].Ref("values"));
    }
    marks.emplace(owner == 1 ? 1 : nodes[owner].Ref("node_id"), values);
  }
  return marks;
}

inline std::set<int> NodeIdsOfType(const TransmitNodes& nodes, int type) {
  std::set<int> ids;
  for (const int node : nodes.OfType(type)) ids.insert(nodes[node].Ref("node_id"));
  return ids;
}

}  // namespace TransmitMarks
