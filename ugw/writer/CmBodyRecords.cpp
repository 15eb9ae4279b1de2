/*
 * Builds the feature side of one solid body: a feature, references to its faces and edges, and a
 * reference to the body itself. The references reach the solid's records through links made with
 * part.recordsTail. Those records must exist by then, because the links take the pointers kept in
 * the body's items.
 */
#include "ugw/writer/CmBodyRecords.h"

#include "ugw/om/collections/Sets.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/writer/RecordAttributes.h"

namespace Dtk_Ugw {

using namespace UGS;

void BuildCMBodyRecords(NewPart& part, const Parasolid::SAnalyse::Body& body) {
  const auto linkTo = [&part](ShaPtr<OM::StorableObject> record) {
    return std::make_shared<Tail2>(part.recordsTail, std::move(record));
  };
  const auto feature = std::make_shared<FEATURE_RECORD>();
  feature->tag = body.featureId;
  SetNameFromInfo(*feature, body.info);

  std::vector<ShaPtr<OM::StorableObject>> faces, edges;
  for (const auto& face : body.faces) {
    faces.push_back(std::make_shared<FACE_REFERENCE>(linkTo(face.solidFace), feature, body.block,
                                                     face.nodeId, face.faceNumber));
  }
  for (const auto& edge : body.edges) {
    edges.push_back(std::make_shared<EDGE_REFERENCE>(linkTo(edge.solidEdge), feature, body.block,
                                                     edge.nodeId, edge.edgeNumber));
  }
  feature->faceList = CM_LIST::MakeList(faces);
  feature->edgeList = CM_LIST::MakeList(edges);

  const auto bodyLink = linkTo(body.solidBody);
  // Feature and reference need each other: the reference is made with a set that holds the
  // feature, and InitBrepFeature then gives the feature its reference.
  const auto reference =
      std::make_shared<BREF>(body.block, std::make_shared<OM::HashSet>(feature), bodyLink);
  reference->tag = body.bodyReferenceId;
  feature->InitBrepFeature(body.block, body.groupNodeId, reference);
  part.features->features.push_back(feature);

  // Only format 45 gets the two extra nodes, made from the same body link and block as the
  // reference.
  if (part.format() != 45) return;
  part.features->AddToNodeLists(std::make_shared<CM_EID_NODE>(bodyLink),
                                std::make_shared<CM_KI_NODE>(body.block));
}

}  // namespace Dtk_Ugw
