#include "ugw/writer/bodies/FaceBodies.h"

namespace Dtk_Ugw {

int AddFaces(NewPart&, const Dtk_BodyPtr&) { return dtkErrorNotYetImplemented; }

}  // namespace Dtk_Ugw
