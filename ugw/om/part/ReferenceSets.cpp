#include "ugw/om/part/ReferenceSets.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void ES_base_reference_set::Serialize(Flux& f) {
  SO::Serialize(f);
  f(constant<int16_t>(-1), hasMembers);
}

void ASSY_reference_design::CollectReferencedObjects(ReferencedObjects& objects) const {
  const auto area = FindValue<RM_link_record_area>(kMembers);
  if (area) objects.Add(area->value);
}

void Assy::ReferenceSetContents::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(members);
}

void Assy::ReferenceSet::Serialize(Flux& f) {
  ES_base_reference_set::Serialize(f);
  f(solidBodies, facetBodies, facetModels);
}

void MNT_navigation_data::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  f(navLinks);
}

void CSET::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(firstLinks, members, number);
}

}  // namespace Dtk_Ugw::UGS
