/*
 * Points a part reference at the object it stands for, stores that link behind the base class's
 * data and reports it, through AddExternLink, among the referenced objects.
 */
#include "ugw/om/assembly/PartReferences.h"

#include "ugw/om/assembly/ExternLinks.h"
#include "ugw/om/part/PartLists.h"

namespace Dtk_Ugw::UGS {

void OCC_part_reference::SetTarget(ShaPtr<OM::StorableObject> part) {
  target = std::move(part);
  versionMin = versionMax = 1;
  SetRecordFlags(1, 3, 0);
  indexInRMPartTab = PartList::kPartAttributes;
}

void OCC_part_reference::Serialize(Flux& f) {
  ES_part_attribute::Serialize(f);
  f(target);
}

void OCC_part_reference::CollectReferencedObjects(ReferencedObjects& objects) const {
  AddExternLink(objects, target);
}

}  // namespace Dtk_Ugw::UGS
