// Reference sets: named choices of a part's content that an assembly can load.
#pragma once

#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw::UGS {

struct ES_base_reference_set : Named<"UGS::ES_base_reference_set", SO> {
  explicit ES_base_reference_set(bool hasMembers = false) : hasMembers(hasMembers) { layer = 257; }

  int8_t hasMembers;

  void Serialize(Flux& f) override;
};

// The sets of format 45 keep all they have among their record areas. This gives a new one its
// name, its orientation, the origin and its members, and links each member back to it.
void FillReferenceSet(const ShaPtr<ES_base_reference_set>& set, std::string_view name,
                      ShaPtr<RM_entity> orientation, const std::vector<ShaPtr<RM_entity>>& members);

struct ASSY_reference_set : Named<"UGS::ASSY_reference_set", ES_base_reference_set> {
  using Named::Named;
};

struct ASSY_reference_design : Named<"UGS::ASSY_reference_design", ASSY_reference_set> {
  using Named::Named;

  static constexpr int32_t kMembers = 0x8011CE1;

  // The members, unless there is but one.
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

// The set of the solid bodies, "MODEL".
struct ASSY_reference_design_model
    : Named<"UGS::ASSY_reference_design_model", ASSY_reference_design> {
  ASSY_reference_design_model() : Named(true) {}
};

// The set of the meshes, "FACET".
struct ASSY_reference_design_lw : Named<"UGS::ASSY_reference_design_lw", ASSY_reference_design> {
  ASSY_reference_design_lw() : Named(true) {}
};

namespace Assy {

struct ReferenceSetContents : Named<"UGS::Assy::ReferenceSetContents", OM::TaggedObject> {
  JLTab<StrongLink<OM::StorableObject>> members;

  template <class Records>
  void AddMembers(const Records& records) {
    members.insert(members.end(), records.begin(), records.end());
  }

  void Serialize(Flux& f) override;
};

// Adds to the contents behind a link; they are made with the first member.
void AddMembers(StrongLink<ReferenceSetContents>& contents,
                const std::vector<ShaPtr<RM_entity>>& members);

// The set of the later formats. Curves, points and datums stand with the solid bodies.
struct ReferenceSet : Named<"UGS::Assy::ReferenceSet", ES_base_reference_set> {
  explicit ReferenceSet(bool hasMembers = false) : Named(hasMembers) { SetRecordFlags(0, 3, 0); }

  StrongLink<ReferenceSetContents> solidBodies, facetBodies, facetModels;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(solidBodies, facetBodies, facetModels);
  }
};

}  // namespace Assy

// Names the set that a part is shown by.
struct MNT_navigation_data : Named<"UGS::MNT_navigation_data", ES_base_parameter> {
  static constexpr size_t kLinks = 16, kPlaceOfDesign = 7;

  JLTab<StrongLink<OM::StorableObject>> navLinks = JLTab<StrongLink<OM::StorableObject>>(kLinks);

  void Serialize(Flux& f) override;
};

// A set of components.
struct CSET : Named<"UGS::CSET", RM_entity> {
  JLTab<StrongLink<OM::StorableObject>> firstLinks, members;
  int16_t number = -1;

  void SetMember(ShaPtr<OM::StorableObject> member);  // the only one from then on

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(members); }
};

ShaPtr<CSET> MakeComponentSet(std::string_view name, ShaPtr<OM::StorableObject> memberOrNull);

}  // namespace Dtk_Ugw::UGS
