// Bodies of the model with faces, on their way into a part.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// dtkErrorNotYetImplemented: their geometry can't be turned into transmit data yet.
int AddFaces(NewPart& part, const Dtk_BodyPtr& body);

}  // namespace Dtk_Ugw
