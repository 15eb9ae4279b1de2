/*
 * Replaces the marks in the graph of one body's transmit data by those of the body's place in a
 * part. The old marks go first, then the body node, a new group, the edges and the faces get
 * theirs in that order. The block id and both tags must stand in the body beforehand, since they
 * are written into the graph; only the group's node id comes back. A failure stops the work midway
 * and leaves the graph partly marked.
 */
#include "ugw/writer/bodies/NxAttributes.h"

#include <algorithm>
#include <set>

namespace Dtk_Ugw::Parasolid {
namespace {

constexpr XMT_AttributeKind kBlockNumber{"body_id", "00003500"};
constexpr XMT_AttributeKind kPartContext{"UG2/PART_CONTEXT_ATTRIBUTE", "00003500"};
constexpr XMT_AttributeKind kNesting{"UG2/CMOD_NEST_ATTRIBUTE", "00003500"};

// Edge marks are not in this list, because TakeOverEdges still has to read their numbers.
void RemoveNxAttributes(XMT_Modifier& graph) {
  graph.RemoveFeatures(kFeature.identifier);
  for (const std::string_view identifier :
       {kBlockNumber.identifier, kBodyReference.identifier, kPartContext.identifier,
        kNesting.identifier, kFeature.identifier, kFaceNumber.identifier}) {
    graph.RemoveAttributes(identifier);
  }
}

// The fields of all marks that edges have.
std::vector<std::vector<int>> FindEdgeMarks(const XMT_Modifier& graph,
                                            const std::vector<int>& edges) {
  std::vector<std::vector<int>> marks;
  for (const int edge : edges) {
    for (const int attribute : graph.CollectChain(edge, "attributes_features")) {
      const int definition = graph.GetNodeRefField(attribute, "definition");
      const int name = graph.GetNodeRefField(definition, "identifier");
      if (graph.GetStringField(name, "string") == kEdgeNumber)
        marks.push_back(graph.GetNodeRefArrayField(attribute, "fields"));
    }
  }
  return marks;
}

// The edges become those of the feature and keep their numbers, if each has one of its own. Several
// features may have given the same ones.
void TakeOverEdges(XMT_Modifier& graph, const std::vector<int>& edges, int32_t featureId) {
  const std::vector<std::vector<int>> marks = FindEdgeMarks(graph, edges);
  std::set<int32_t> numbers;
  for (const std::vector<int>& fields : marks) {
    // Such a mark adds no number, so the counts below differ and the marks of all edges go.
    if (fields.size() != 4) continue;
    const std::vector<int32_t> number = graph.GetIntArrayField(fields[3], "values");
    if (number.size() == 1) numbers.insert(number[0]);
  }
  // Three edges with the numbers 1, 2 and 2 give three marks but two distinct numbers, so all edge
  // marks are removed.
  if (marks.size() != edges.size() || numbers.size() != edges.size())
    return graph.RemoveAttributes(kEdgeNumber);
  // Equal counts mean that each mark has added a number, so each has four fields and the first two
  // can be set unchecked.
  for (const std::vector<int>& fields : marks) {
    for (const size_t feature : {0u, 1u}) graph.SetField(fields[feature], "values", featureId);
  }
}

bool MarkBody(XMT_Modifier& graph, const SAnalyse::Body& body) {
  constexpr int kBody = SAnalyse::Topology::kBody;
  constexpr int32_t kContextOfNewBody = 23;
  return graph.AddIntAttribute(kBody, kBlockNumber, {static_cast<int32_t>(body.block.ugid)}) &&
         graph.AddIntAttribute(kBody, kBodyReference, {body.bodyReferenceId, 1, 0}) &&
         graph.AddIntAttribute(kBody, kPartContext, {kContextOfNewBody});
}

// The group that stands for the feature; 0 when it can't be made.
int AddGroup(XMT_Modifier& graph, int32_t featureId) {
  const int group = graph.CreateFeature(SAnalyse::Topology::kBody);
  const bool isMarked = graph.AddIntAttribute(group, kNesting, {0}) &&
                        graph.AddIntAttribute(group, kFeature, {featureId});
  return isMarked ? group : 0;
}

}  // namespace

bool AddNxAttributes(XMT_Modifier& graph, const SAnalyse::Topology& topology,
                     SAnalyse::Body& body) {
  RemoveNxAttributes(graph);
  if (!MarkBody(graph, body)) return false;
  const int group = AddGroup(graph, body.featureId);
  if (group == 0) return false;
  // The group is known here by its index in the graph, but the body keeps the id of the node.
  body.groupNodeId = graph.GetNodeId(group);
  TakeOverEdges(graph, topology.edges, body.featureId);

  int32_t number = 0;
  // Stops at the first face that can't be marked. The number rises before use, so the first face
  // gets 1.
  return std::ranges::all_of(topology.faces, [&](int face) {
    return graph.AddFeatureMember(face, group) &&
           graph.AddIntAttribute(face, kFaceNumber, {body.featureId, ++number});
  });
}

}  // namespace Dtk_Ugw::Parasolid
