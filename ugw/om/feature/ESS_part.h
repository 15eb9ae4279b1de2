// The main object of the block of expressions.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"

namespace Dtk_Ugw::UGS {

struct ESS_part : Named<"UGS::ESS_part", OM::VersionedObject> {
  StrongLink<OM::StorableObject> expressionsByName, fileReferences;  // OldHashSet
  StrongLink<OM::StorableObject> expressions;                        // HashSet
  StrongLink<OM::StorableObject> groupManager;                       // format 60

  // Not stored in one piece: three stand ahead of the links to the expressions, the fourth behind
  // flag.
  FixedSizeTab<StrongLink<OM::StorableObject>, 4> spareLinks;
  int8_t flag = 0;

  void Serialize(Flux& f) override;
  // The spare links stay out, so an object that only they refer to isn't collected through this
  // record.
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(expressionsByName, fileReferences, expressions, groupManager);
  }
};

}  // namespace Dtk_Ugw::UGS
