// The reference sets that entities name in their attributes.
#pragma once

#include "ugw/writer/NewPart.h"

namespace Dtk_Ugw {

// Notes a record for every set that the attributes of its entity name. To be called for each new
// record of a body, curve, point, datum or axis system.
void AddToReferenceSets(NewPart& part, const Dtk_InfoPtr& info, ShaPtr<UGS::RM_entity> record);

// Makes the sets. To be called once, when all records are noted.
void WriteReferenceSets(NewPart& part);

}  // namespace Dtk_Ugw
