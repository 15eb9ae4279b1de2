#include "ugw/writer/bodies/CmBodyRecords.h"

#include "ugw/om/collections/Sets.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/writer/part/RecordAttributes.h"

namespace Dtk_Ugw {

using namespace UGS;

void BuildCMBodyRecords(NewPart& part, const Parasolid::SAnalyse::Body& body) {
  const auto linkTo = [&part](ShaPtr<OM::StorableObject> record) {
    return MakeShared<Tail2>(part.recordsTail, std::move(record));
  };
  const auto feature = MakeShared<FEATURE_RECORD>();
  feature->tag = body.featureId;
  SetNameFromInfo(*feature, body.info);

  OM::StorableObjects faces, edges;
  faces.reserve(body.faces.size());
  edges.reserve(body.edges.size());
  for (const auto& face : body.faces) {
    faces.push_back(MakeShared<FACE_REFERENCE>(linkTo(ShaPtr(face.solidFace)), feature, body.block,
                                               face.nodeId, face.faceNumber));
  }
  for (const auto& edge : body.edges) {
    edges.push_back(MakeShared<EDGE_REFERENCE>(linkTo(ShaPtr(edge.solidEdge)), feature, body.block,
                                               edge.nodeId, edge.edgeNumber));
  }
  feature->faceList = CM_LIST::MakeList(std::move(faces));
  feature->edgeList = CM_LIST::MakeList(std::move(edges));

  const auto bodyLink = linkTo(body.solidBody);
  const auto reference = MakeShared<BREF>(body.block, MakeShared<OM::HashSet>(feature), bodyLink);
  reference->tag = body.bodyReferenceId;
  feature->InitBrepFeature(body.block, body.groupNodeId, reference);
  part.features->features.push_back(feature);

  if (part.format() != 45) return;
  part.features->AddToNodeLists(MakeShared<CM_EID_NODE>(bodyLink),
                                MakeShared<CM_KI_NODE>(body.block));
}

}  // namespace Dtk_Ugw
