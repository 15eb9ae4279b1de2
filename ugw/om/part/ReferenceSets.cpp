/*
 * Fills and stores reference sets, navigation data and component sets. FillReferenceSet puts name,
 * orientation, origin and members into record areas and links, while Assy::ReferenceSet links to
 * separate contents objects for solid bodies, facet bodies and facet models.
 */
#include "ugw/om/part/ReferenceSets.h"

#include "ugw/om/geometry/Datums.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void ES_base_reference_set::Serialize(Flux& f) {
  SO::Serialize(f);
  f(constant<int16_t>(-1), hasMembers);
}

void FillReferenceSet(const ShaPtr<ES_base_reference_set>& set, std::string_view name,
                      ShaPtr<RM_entity> orientation,
                      const std::vector<ShaPtr<RM_entity>>& members) {
  constexpr int32_t kOrigin = 0xC0C1D20, kSetOfMember = 0x28011CE1;
  constexpr auto kJoin = OM::OptPointerValue::kJoin;

  OM::OptPointerValue& values = set->GetOptPointerValue();
  values.AddLinkRecord(kOrientationArea, std::move(orientation));
  values.SetName(name);
  values.AddDoubleRecordArea(kOrigin, JLTab<double>(3));
  // The link goes both ways, so this changes the members as well as the set. None of them may be
  // null, as each is dereferenced.
  for (const ShaPtr<RM_entity>& member : members) {
    values.AddLinkRecord(ASSY_reference_design::kMembers, member, kJoin);
    member->GetOptPointerValue().AddLinkRecord(kSetOfMember, set, kJoin);
  }
}

void ASSY_reference_design::CollectReferencedObjects(ReferencedObjects& objects) const {
  const auto area = FindValue<RM_link_record_area>(kMembers);
  // Without an area under this code, no members are named.
  if (area) objects.Add(area->value);
}

void Assy::ReferenceSetContents::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(members);
}

void Assy::AddMembers(StrongLink<ReferenceSetContents>& contents,
                      const std::vector<ShaPtr<RM_entity>>& members) {
  // Returns before the contents are made, so a set without such members keeps a null link. Two
  // members and later one more end up in the same contents, three in all.
  if (members.empty()) return;
  if (!contents) contents = MakeShared<ReferenceSetContents>();
  contents.GetTarget()->AddMembers(members);
}

void Assy::ReferenceSet::Serialize(Flux& f) {
  ES_base_reference_set::Serialize(f);
  f(solidBodies, facetBodies, facetModels);
}

void MNT_navigation_data::Serialize(Flux& f) {
  ES_base_parameter::Serialize(f);
  f(navLinks);
}

void CSET::SetMember(ShaPtr<OM::StorableObject> member) {
  constexpr size_t kPlaces = 16, kPlaceOfMember = 9;
  // Replaces the whole table by 16 empty places, which drops an earlier member, and then fills
  // place 9.
  members.assign(kPlaces, {});
  members[kPlaceOfMember] = std::move(member);
}

ShaPtr<CSET> MakeComponentSet(std::string_view name, ShaPtr<OM::StorableObject> memberOrNull) {
  const auto set = MakeShared<CSET>();
  set->SetRecordFlags(0, 3, 0);
  set->GetOptPointerValue().SetName(name);
  // Without a member the table stays empty instead of getting 16 empty places.
  if (memberOrNull) set->SetMember(std::move(memberOrNull));
  return set;
}

void CSET::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(firstLinks, members, number);
}

}  // namespace Dtk_Ugw::UGS
