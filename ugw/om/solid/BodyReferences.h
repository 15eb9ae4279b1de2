// How the modelling block refers to the bodies of the part.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/om/solid/ParasolidIdentity.h"

namespace Dtk_Ugw::UGS {

// The block chains its references, each class by itself.
struct CM_object : Named<"UGS::CM_object", OM::VersionedObject> {
  StrongLink<OM::StorableObject> previous, next;

  void Serialize(Flux& f) override;
};

struct BREF : Named<"UGS::BREF", CM_object> {
  BREF() = default;
  // The set holds the features of the body; the tail is the extern link node of its record.
  BREF(UGBLOCID block, ShaPtr<OM::StorableObject> features, ShaPtr<OM::StorableObject> tail);

  double density = 7830.64;
  StrongLink<OM::StorableObject> features, tail;
  ParasolidIdentity body{{}, 0, ParasolidType::kBody};

  void Serialize(Flux& f) override;
  // The features come in through the feature record.
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(tail); }
};

// Links a body that a feature has made or changed.
struct CM_BREF_DATA : Named<"UGS::CM_BREF_DATA", OM::SubObject> {
  explicit CM_BREF_DATA(ShaPtr<BREF> bodyReference = nullptr)
      : bodyReference(std::move(bodyReference)) {}

  StrongLink<BREF> bodyReference;

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
