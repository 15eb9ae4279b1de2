/*
 * Builds and streams the references to faces and edges. The constructors set the version and the
 * entity together: 2 with a block and node, 1 for a face or edge without a body. On streaming, the
 * base writes the chain links and filler, then each derived class adds the shared fields itself,
 * because their order differs between formats 45, 49 and the others.
 */
#include "ugw/om/solid/FaceEdgeReferences.h"

#include "ugw/om/feature/FEATURE_RECORD.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

CM_reference::CM_reference(int16_t version, ShaPtr<OM::StorableObject> owner,
                           ShaPtr<FEATURE_RECORD> feature, ParasolidIdentity entity,
                           int32_t otherID)
    : feature(std::move(feature)), entity(entity), otherID(otherID), owner(std::move(owner)) {
  versionMin = versionMax = version;
}

void CM_reference::Serialize(Flux& f) {
  CM_object::Serialize(f);
  // The filler is four bytes wide in format 45 and two in the others; a wrong width would shift
  // all that follows.
  if (f.format() == 45)
    f(constant<int32_t>(-1));
  else
    f(constant<int16_t>(-1));
  f(constant<int32_t>(0));
}

FACE_REFERENCE::FACE_REFERENCE() {
  entity.type = ParasolidType::kFace;
  otherID = 1;
}

FACE_REFERENCE::FACE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature,
                               UGBLOCID block, ParasolidNID nodeId, int32_t otherID)
    : Named(2, std::move(owner), std::move(feature), {block, nodeId, ParasolidType::kFace},
            otherID) {}

FACE_REFERENCE::FACE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature,
                               int32_t otherID)
    : Named(1, std::move(owner), std::move(feature), {}, otherID) {}

void FACE_REFERENCE::Serialize(Flux& f) {
  CM_reference::Serialize(f);
  // The two spare members are streamed in format 45 alone.
  if (f.format() == 45)
    f(feature, spareLink, spareObject, entity, otherID, owner);
  else if (f.format() == 49)
    f(entity.block, otherID, owner, feature, entity.nodeId, entity.type);
  else
    f(feature, otherID, owner, entity);
}

EDGE_REFERENCE::EDGE_REFERENCE() { entity.type = ParasolidType::kEdge; }

// The feature is copied into the base and moved afterwards, which works because bases are
// initialized before members.
EDGE_REFERENCE::EDGE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature,
                               UGBLOCID block, ParasolidNID nodeId, int32_t otherID)
    : Named(2, std::move(owner), feature, {block, nodeId, ParasolidType::kEdge}, otherID),
      secondFeature(std::move(feature)) {}

// One value fills both numbers: 3 gives an otherID and an edgeValue of 3.
EDGE_REFERENCE::EDGE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature,
                               int32_t value)
    : Named(1, std::move(owner), feature, {}, value),
      secondFeature(std::move(feature)),
      edgeValue(value) {}

void EDGE_REFERENCE::Serialize(Flux& f) {
  CM_reference::Serialize(f);
  if (f.format() == 45) {
    f(feature, secondFeature, spareLink, spareObject, entity, edgeValue, otherID, owner);
  } else if (f.format() == 49) {
    // Neither secondFeature nor edgeValue has a place in format 49, so a new object read from it
    // keeps an empty link and the value 1.
    f(entity.block, otherID, constant<int32_t>(1), owner, feature, constant<int32_t>(7));
    f(entity.nodeId, entity.type);
  } else {
    f(feature, secondFeature, edgeValue, otherID, owner, entity);
  }
}

}  // namespace Dtk_Ugw::UGS
