// What the records and features of curves, points and datums have in common.
#pragma once

#include "ugw/om/base/RM_displayable_entity.h"
#include "ugw/om/feature/FEATURE_RECORD.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Puts the record of an entity into a list of the part table and into the entity's reference sets.
// It gets the entity's display attributes, and the name that the host chose for NX.
void ListGeometryRecord(NewPart& part, int32_t list,
                        const ShaPtr<UGS::RM_displayable_entity>& record, const Dtk_InfoPtr& info);

// A feature behind those that the part has, with the entity's own name. The caller gives it a kind.
ShaPtr<UGS::FEATURE_RECORD> AppendFeature(NewPart& part, const Dtk_InfoPtr& info);

// The extern link node by which a feature reaches a record.
ShaPtr<UGS::Tail2> LinkToRecord(const NewPart& part, ShaPtr<UGS::RM_entity> record);

}  // namespace Dtk_Ugw
