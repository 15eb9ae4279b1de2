/*
 * Stores what the record classes share and manages their sub-objects. The record areas of an
 * entity are looked for in the front sub-object alone, so GetOptPointerValue has to bring a new
 * holder there.
 */
#include "ugw/om/base/RM_entity.h"

namespace Dtk_Ugw::UGS {

void RM_entity::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(owner, subObjects);
  if (f.format() == 45)
    f(rmeS1, rmeFlags, cptLect, indexInRMPartTab);
  else
    f(indexInRMPartTab, rmeS1, rmeFlags, cptLect);
}

void RM_entity::SetRecordFlags(int16_t s1, int16_t flags, int16_t counter) {
  rmeS1 = s1;
  rmeFlags = flags;
  cptLect = counter;
}

void RM_entity::SetOwner(const ShaPtr<RM_entity>& entity) {
  owner.SetTarget(entity);
  if (!entity) return;
  // Index 12 with an owner at 5 makes both 12; without an index of its own, the entity takes the
  // 5.
  if (indexInRMPartTab == kInNoList) {
    indexInRMPartTab = entity->indexInRMPartTab;
  } else {
    entity->indexInRMPartTab = indexInRMPartTab;
  }
}

OM::OptPointerValue* RM_entity::FirstAsOptPointerValue() const {
  if (subObjects.items.empty()) return nullptr;
  auto* values = dynamic_cast<OM::OptPointerValue*>(subObjects.items.front().get());
  return values && values->attributeName == "first_record_area" ? values : nullptr;
}

OM::OptPointerValue& RM_entity::GetOptPointerValue() {
  if (!FirstAsOptPointerValue()) {
    AddSubObject(MakeShared<OM::OptPointerValue>());
    // The former first sub-object goes to the end; when the new one is alone, it is swapped with
    // itself.
    std::swap(subObjects.items.front(), subObjects.items.back());
  }
  return *FirstAsOptPointerValue();
}

// Given "first_record_area", this drops the entity's own areas too, so references got from
// GetOptPointerValue must not be used afterwards.
void RM_entity::RemoveOptPointerValues(std::string_view attributeName) {
  std::erase_if(subObjects.items, [&](const ShaPtr<Serializable>& item) {
    const auto* values = dynamic_cast<const OM::OptPointerValue*>(item.get());
    return values && values->attributeName == attributeName;
  });
}

}  // namespace Dtk_Ugw::UGS
