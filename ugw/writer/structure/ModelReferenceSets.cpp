/*
 * Gathers the body records of a part and lists them in reference sets. CollectBodyRecords sorts
 * them into solids, facet bodies and facet models, and the format decides the rest: format 45
 * makes up to two designs that borrow the orientation of a set already in the part, while other
 * formats make at most one ReferenceSet with three member lists.
 */
#include "ugw/writer/structure/ModelReferenceSets.h"

#include <cassert>

#include "ugw/om/facet/FacetRecords.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/om/part/ReferenceSets.h"

namespace Dtk_Ugw {
namespace {

using Records = std::vector<ShaPtr<UGS::RM_entity>>;

// The kinds by which NX knows these records: the first of their record fields.
constexpr int16_t kModelDesign = 5, kFacetDesign = 6, kNavigationData = 49;

struct BodyRecords {
  Records solids;
  Records facetBodies;  // those of meshes, then the JT bodies
  Records facetModels;
};

// Two meshes and one JT body give three facet bodies but two facet models, as a JT body adds no
// model.
BodyRecords CollectBodyRecords(const FileAccum& accum) {
  BodyRecords records;
  for (const auto& body : accum.bodies) records.solids.push_back(body.solidBody);
  for (const FacetBodyItem& body : accum.facetBodies) {
    records.facetBodies.push_back(body.topology);
    records.facetModels.push_back(body.model);
  }
  for (const JtBodyItem& body : accum.jtBodies) records.facetBodies.push_back(body.record);
  return records;
}

// The orientation of the set "Empty", which every part of format 45 starts with.
ShaPtr<UGS::MATRIX> GetReferenceSetMatrix(const UGS::RM_part& part) {
  const auto first = part.GetFirstInPartTab(UGS::PartList::kReferenceSets);
  assert(first && "the seed has a reference set");
  const auto link = first->FindValue<UGS::RM_one_link_record_area>(UGS::kOrientationArea);
  assert(link && "the seed's reference set has an orientation");
  return DynamicCast<UGS::MATRIX>(link->value.GetTarget());
}

template <class Design>
ShaPtr<Design> AddDesign(UGS::RM_part& part, std::string_view name, int16_t kind,
                         const Records& members) {
  const auto matrix = GetReferenceSetMatrix(part);
  // The matrix is shared and not copied, so its counter goes up by one for each design that refers
  // to it.
  ++matrix->cptLect;
  const auto design = MakeShared<Design>();
  design->SetRecordFlags(kind, 3, 0);
  UGS::FillReferenceSet(design, name, matrix, members);
  part.AddToPartTab(UGS::PartList::kReferenceSets, design);
  return design;
}

// Only the design of the solids gets navigation data, which links to it from the parameter table.
void AddNavigationData(UGS::RM_part& part, ShaPtr<UGS::ASSY_reference_design> design) {
  const auto navigation = MakeShared<UGS::MNT_navigation_data>();
  navigation->navLinks[UGS::MNT_navigation_data::kPlaceOfDesign] = std::move(design);
  navigation->SetRecordFlags(kNavigationData, 3, 0);
  part.AddToPartTab(UGS::PartList::kParameters, navigation);
}

void BuildModelReferenceDesign(UGS::RM_part& part, const BodyRecords& bodies) {
  if (bodies.solids.empty()) return;
  AddNavigationData(part, AddDesign<UGS::ASSY_reference_design_model>(part, "MODEL", kModelDesign,
                                                                      bodies.solids));
}

void BuildFacetReferenceDesign(UGS::RM_part& part, const BodyRecords& bodies) {
  if (bodies.facetBodies.empty()) return;
  // Models come first, then bodies: two meshes and one JT body make five members.
  Records members = bodies.facetModels;
  members.insert(members.end(), bodies.facetBodies.begin(), bodies.facetBodies.end());
  AddDesign<UGS::ASSY_reference_design_lw>(part, "FACET", kFacetDesign, members);
}

void BuildModelReferenceSet(UGS::RM_part& part, const BodyRecords& bodies) {
  if (bodies.solids.empty() && bodies.facetBodies.empty()) return;
  // JT bodies only stand in for members: they don't count.
  const bool hasMembers = !bodies.solids.empty() || !bodies.facetModels.empty();
  // A part with JT bodies alone still gets the set, with those bodies in its list, but the flag is
  // false.
  const auto set = MakeShared<UGS::Assy::ReferenceSet>(hasMembers);
  set->GetOptPointerValue().SetName("MODEL");
  UGS::Assy::AddMembers(set->solidBodies, bodies.solids);
  UGS::Assy::AddMembers(set->facetBodies, bodies.facetBodies);
  UGS::Assy::AddMembers(set->facetModels, bodies.facetModels);
  part.AddToPartTab(UGS::PartList::kReferenceSets, set);
}

}  // namespace

void BuildModelReferenceSets(NewPart& part) {
  const BodyRecords bodies = CollectBodyRecords(part.accum);
  // The seed's reference set is looked up only in this branch, so the asserts on it don't concern
  // other formats.
  if (part.format() == 45) {
    BuildModelReferenceDesign(*part.records, bodies);
    BuildFacetReferenceDesign(*part.records, bodies);
  } else {
    BuildModelReferenceSet(*part.records, bodies);
  }
}

}  // namespace Dtk_Ugw
