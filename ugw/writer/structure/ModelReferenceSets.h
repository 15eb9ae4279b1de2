// The reference sets that a part has for its bodies, whatever their attributes say.
//
//   format 45   "MODEL" with the solid and sheet bodies; "FACET" with the meshes and JT bodies
//   format 60   "MODEL" with all of them
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Makes no set that would be empty. To be called once, when the bodies have their records.
void BuildModelReferenceSets(NewPart& part);

}  // namespace Dtk_Ugw
