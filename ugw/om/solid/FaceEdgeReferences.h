// Lasting names of faces and edges: the feature that made them, and a number in that feature.
#pragma once

#include "ugw/om/solid/BodyReferences.h"
#include "ugw/serial/SubBloc.h"

namespace Dtk_Ugw::UGS {

struct FEATURE_RECORD;

// What it names may also lie outside of all bodies, like the planes of an axis system: then it has
// no entity.
struct CM_reference : Named<"UGS::CM_reference", CM_object> {
  StrongLink<FEATURE_RECORD> feature;
  ParasolidIdentity entity;
  int32_t otherID = 0;
  StrongLink<OM::StorableObject> owner;  // extern link node of the record of the face or edge

  StrongLink<OM::StorableObject> spareLink;  // format 45
  SubBloc<OM::SubObject> spareObject;        // format 45

  ShaPtr<OM::StorableObject> GetReferencedObject() const { return owner.GetTarget(); }

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(owner); }

 protected:
  CM_reference() = default;
  CM_reference(int16_t version, ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature,
               ParasolidIdentity entity, int32_t otherID);
};

struct FACE_REFERENCE : Named<"UGS::FACE_REFERENCE", CM_reference> {
  FACE_REFERENCE();
  // A face of a body, and a face without one.
  FACE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature, UGBLOCID block,
                 ParasolidNID nodeId, int32_t otherID);
  FACE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature, int32_t otherID);

  void Serialize(Flux& f) override;
};

struct EDGE_REFERENCE : Named<"UGS::EDGE_REFERENCE", CM_reference> {
  EDGE_REFERENCE();
  // An edge of a body, and an edge without one.
  EDGE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature, UGBLOCID block,
                 ParasolidNID nodeId, int32_t otherID);
  EDGE_REFERENCE(ShaPtr<OM::StorableObject> owner, ShaPtr<FEATURE_RECORD> feature, int32_t value);

  StrongLink<FEATURE_RECORD> secondFeature;
  int32_t edgeValue = 1;  // in NX's files, this and otherID number the faces beside the edge

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
