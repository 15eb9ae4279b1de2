/*
 * Marks a body's Parasolid graph with its block, reference and feature numbers. Marks that came
 * with the data are removed first, then the body, a newly created group and the faces get new
 * ones. The group's node id goes back into the body, from where BuildCMBodyRecords hands it to the
 * feature.
 */
#include "ugw/writer/NxAttributes.h"

namespace Dtk_Ugw::Parasolid {
namespace {

constexpr XMT_AttributeKind kBlockNumber{"body_id", "00003500"};
constexpr XMT_AttributeKind kBodyReference{"UG2/CMOD_BREF_ATTRIBUTE", "00003600"};
constexpr XMT_AttributeKind kPartContext{"UG2/PART_CONTEXT_ATTRIBUTE", "00003500"};
constexpr XMT_AttributeKind kNesting{"UG2/CMOD_NEST_ATTRIBUTE", "00003500"};
constexpr XMT_AttributeKind kFeature{"UG2/CMOD_FEAT_ATTRIBUTE", "00003500"};
// The identifier alone is enough, since edge marks are removed here but not added.
constexpr std::string_view kEdgeNumber = "UG2/CMOD_EDGR_ATTRIBUTE";

void RemoveNxAttributes(XMT_Modifier& graph) {
  graph.RemoveFeatures(kFeature.identifier);
  for (const std::string_view identifier :
       {kBlockNumber.identifier, kBodyReference.identifier, kPartContext.identifier,
        kNesting.identifier, kFeature.identifier, kFaceNumber.identifier, kEdgeNumber}) {
    graph.RemoveAttributes(identifier);
  }
}

}  // namespace

bool AddNxAttributes(XMT_Modifier& graph, const SAnalyse::Topology& topology,
                     SAnalyse::Body& body) {
  RemoveNxAttributes(graph);
  bool areAllMarked = true;
  const auto mark = [&](int owner, const XMT_AttributeKind& kind,
                        std::initializer_list<int32_t> fields) {
    // The &= doesn't short-circuit: after a failure the remaining marks are still added, and a
    // single 0 makes the final answer false.
    areAllMarked &= graph.AddIntAttribute(owner, kind, fields) != 0;
  };

  mark(topology.kBody, kBlockNumber, {static_cast<int32_t>(body.block.ugid)});
  mark(topology.kBody, kBodyReference, {body.bodyReferenceId, 1, 0});
  mark(topology.kBody, kPartContext, {23});
  const int group = graph.CreateFeature(topology.kBody);
  mark(group, kNesting, {0});
  mark(group, kFeature, {body.featureId});
  body.groupNodeId = graph.GetNodeId(group);

  // Faces are numbered from 1 in the order of the topology: for feature 40 the first two get {40,
  // 1} and {40, 2}.
  int32_t number = 0;
  for (const int face : topology.faces) {
    areAllMarked &= graph.AddFeatureMember(face, group) != 0;
    mark(face, kFaceNumber, {body.featureId, ++number});
  }
  return areAllMarked;
}

}  // namespace Dtk_Ugw::Parasolid
