// The records and features of axis systems and of work planes, axes and points.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Each lists the records of the part's items and leaves them in the items.
void BuildAxisSystemRecords(NewPart& part);
void BuildDatumRecords(NewPart& part);  // planes, axes, points

// For the records, which are there already.
void BuildAxisSystemFeatures(NewPart& part);
void BuildDatumFeatures(NewPart& part);

}  // namespace Dtk_Ugw
