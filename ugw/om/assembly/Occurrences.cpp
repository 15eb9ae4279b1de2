/*
 * Fills and stores the two records behind each component: the occurrence in the tree and the
 * instance that it links to. A placement becomes a matrix of sixteen numbers in both. An
 * occurrence gets its version, flags and list code on construction, but an instance gets them only
 * from Init, which has to run before a new one is written.
 */
#include "ugw/om/assembly/Occurrences.h"

#include "ugw/om/assembly/ExternLinks.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

// The records bear these codes though the assembly block has no part table.
constexpr uint16_t kListOfOccurrences = 63, kListOfInstances = 68;

}  // namespace

OCCMatrix::OCCMatrix(const Dtk_transfo& placement) {
  const Dtk_dir &x = placement.GetXdir(), &y = placement.GetYdir(), &z = placement.GetZdir();
  const Dtk_pnt& origin = placement.GetOrigin();
  // Row by row, with the axes in the columns and the origin in the last one. A pure shift by 10,
  // 20, 30 gives 1 0 0 10, 0 1 0 20, 0 0 1 30 and 0 0 0 1.
  values = {x.x, y.x, z.x, origin.x,  //
            x.y, y.y, z.y, origin.y,  //
            x.z, y.z, z.z, origin.z,  //
            0,   0,   0,   1};
}

OCC_part_occurrence::OCC_part_occurrence() {
  versionMin = versionMax = 1;
  SetRecordFlags(1, 3, 0);
  indexInRMPartTab = kListOfOccurrences;
}

void OCC_part_occurrence::Serialize(Flux& f) {
  const auto none = constant<int32_t>(-1);
  RM_displayable_entity::Serialize(f);
  f(matrix, child, right, constant<int8_t>(0), none, pred, name, none, componentData);
  // Format 60 has one more text here. It is written empty, and what is read goes into a temporary
  // and is dropped.
  if (f.format() == 60) f(UgString<4>());
  f(instance, none, partReference, date, none, flags, constant<int16_t>(0));
}

void OCC_part_occurrence::CollectReferencedObjects(ReferencedObjects& objects) const {
  AddExternLink(objects, instance);
  AddExternLink(objects, componentData);
}

// Leaves the matrix and the next and previous links alone, so the caller has to set them.
void OCC_instance::Init(std::string_view partIdentity, ShaPtr<OM::StorableObject> part,
                        int32_t partNumber) {
  versionMin = versionMax = 1;
  SetRecordFlags(0, 3, 0);
  indexInRMPartTab = kListOfInstances;
  partLink = std::move(part);
  // The leading blank is part of the stored text.
  inherited = " inherited";
  identity = partIdentity;
  name = "None";
  numInstance = partNumber;
}

void OCC_instance::Serialize(Flux& f) {
  const auto partObject = constant<int32_t>(1);  // its number in every block
  const auto none = constant<int32_t>(-1);
  RM_entity::Serialize(f);
  f(matrix, partObject, partLink, next, previous, inherited, identity, name);
  f(none, constant<int8_t>(0), none, none, numInstance, none);
  // The closing zero takes four bytes in format 45 and two in the later ones, so a wrong branch
  // would shift whatever follows.
  if (f.format() == 45)
    f(constant<int32_t>(0));
  else
    f(constant<int16_t>(0));
}

}  // namespace Dtk_Ugw::UGS
