// The features that stand for solid and sheet bodies.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Makes the feature of a body, with references to the body, its faces and its edges. They lead to
// the records of the body, which are there already.
void BuildCMBodyRecords(NewPart& part, const Parasolid::SAnalyse::Body& body);

}  // namespace Dtk_Ugw
