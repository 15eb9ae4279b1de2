// The records and features of free curves and points.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Lists a record for each curve and point of the part's wires, and leaves it in the item.
void BuildWireRecords(NewPart& part);
void BuildWireFeatures(NewPart& part);  // for the records, which are there already

}  // namespace Dtk_Ugw
