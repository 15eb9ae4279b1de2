// The reference sets that entities name in their attributes. The sets that every part has for its
// bodies are in ModelReferenceSets.h.
//
// Two attributes name sets. "NXREFERENCESET" is a list of names, each ended by a backslash.
// "#DtkReferenceSet" has fields such as "6@pre_AB": a length, a separator, and a token whose part
// behind the first underscore is the name.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Notes a record for every set that the attributes of its entity name. To be called for each new
// record of a body, curve, point, datum or axis system.
void AddToReferenceSets(NewPart& part, const Dtk_InfoPtr& info, ShaPtr<UGS::RM_entity> record);

// The same for one set. A null record makes the set and is no member of it.
void AddToReferenceSet(NewPart& part, const Dtk_string& name, ShaPtr<UGS::RM_entity> record);

// Makes the sets, in the order of their names. To be called once, when all records are noted.
void WriteReferenceSets(NewPart& part);

}  // namespace Dtk_Ugw
