// The records of solid and sheet bodies, with those of their faces and edges.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Lists them in the part and leaves them in the body, for its feature. To be called once for each
// body of the part.
void BuildSolidBodyRecords(NewPart& part, Parasolid::SAnalyse::Body& body);

}  // namespace Dtk_Ugw
