// The parts that an assembly is made of.
#pragma once

#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw::UGS {

// A part, however often it is a component. One more stands for the assembly itself.
struct OCC_part_reference : Named<"UGS::OCC_part_reference", ES_part_attribute> {
  // Extern link node of the part's main object, or the main object of the assembly.
  StrongLink<OM::StorableObject> target;

  // To be called for a new one.
  void SetTarget(ShaPtr<OM::StorableObject> part);

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

}  // namespace Dtk_Ugw::UGS
