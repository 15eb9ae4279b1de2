/*
 * Provides the steps shared by wire geometry when it enters a part: listing a record with its
 * display and name, appending a feature, and linking the feature to the record.
 */
#include "ugw/writer/curves/GeometryRecords.h"

#include "ugw/om/feature/CM_part.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/part/RecordAttributes.h"
#include "ugw/writer/structure/ReferenceSet.h"

namespace Dtk_Ugw {

void ListGeometryRecord(NewPart& part, int32_t list,
                        const ShaPtr<UGS::RM_displayable_entity>& record, const Dtk_InfoPtr& info) {
  SetDisplayFromInfo(*record, info, part.colors.get());
  SetNameFromInfo(*record, info, "NXNAME");
  part.records->AddToPartTab(list, record);
  AddToReferenceSets(part, info, record);
}

// The part and the caller share this feature, so what the caller sets later also reaches the one
// in the list.
ShaPtr<UGS::FEATURE_RECORD> AppendFeature(NewPart& part, const Dtk_InfoPtr& info) {
  auto feature = MakeShared<UGS::FEATURE_RECORD>();
  SetNameFromInfo(*feature, info);
  part.features->features.push_back(feature);
  return feature;
}

ShaPtr<UGS::Tail2> LinkToRecord(const NewPart& part, ShaPtr<UGS::RM_entity> record) {
  return MakeShared<UGS::Tail2>(part.recordsTail, std::move(record));
}

}  // namespace Dtk_Ugw
