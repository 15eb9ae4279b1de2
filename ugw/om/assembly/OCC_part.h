// The main object of the assembly block. All its links are empty in a part without components.
#pragma once

#include "ugw/om/base/StorableObject.h"

namespace Dtk_Ugw::UGS {

struct CONFG_manager;
struct OCC_instance;
struct OCC_part_occurrence;
namespace Assy::Core {
struct OrderManager;
}
namespace OM {
struct OldHashSet;
}

struct OCC_part : Named<"UGS::OCC_part", OM::VersionedObject> {
  StrongLink<OCC_instance> firstInstance;
  StrongLink<OCC_part_occurrence> rootOccurrence;
  StrongLink<OM::OldHashSet> partReferences;
  StrongLink<CONFG_manager> configurationManager;
  StrongLink<Assy::Core::OrderManager> orderManager;  // format 60

  void Init(ShaPtr<OCC_instance> instance, ShaPtr<OCC_part_occurrence> root,
            ShaPtr<OM::OldHashSet> references, ShaPtr<CONFG_manager> configurations,
            ShaPtr<Assy::Core::OrderManager> orders);

  // The occurrences get into the file as a chain, the root first. This makes it.
  static void ChainOccurrences(const std::vector<ShaPtr<OCC_part_occurrence>>& occurrences);

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

}  // namespace Dtk_Ugw::UGS
