#include "ugw/writer/bodies/NxAttributes.h"

#include <algorithm>

namespace Dtk_Ugw::Parasolid {
namespace {

constexpr XMT_AttributeKind kBlockNumber{"body_id", "00003500"};
constexpr XMT_AttributeKind kPartContext{"UG2/PART_CONTEXT_ATTRIBUTE", "00003500"};
constexpr XMT_AttributeKind kNesting{"UG2/CMOD_NEST_ATTRIBUTE", "00003500"};

void RemoveNxAttributes(XMT_Modifier& graph) {
  graph.RemoveFeatures(kFeature.identifier);
  for (const std::string_view identifier :
       {kBlockNumber.identifier, kBodyReference.identifier, kPartContext.identifier,
        kNesting.identifier, kFeature.identifier, kFaceNumber.identifier, kEdgeNumber}) {
    graph.RemoveAttributes(identifier);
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
  body.groupNodeId = graph.GetNodeId(group);

  int32_t number = 0;
  return std::ranges::all_of(topology.faces, [&](int face) {
    return graph.AddFeatureMember(face, group) &&
           graph.AddIntAttribute(face, kFaceNumber, {body.featureId, ++number});
  });
}

}  // namespace Dtk_Ugw::Parasolid
