// Closing a part. Its blocks are filled in this order, each by a BlocContent that holds the part.
// Records come first, since features and components link them.
//   RmContent        application name, axis systems, bodies and their sets, user attributes,
//   layers,
//                    curves and points, datums, named sets, groups
//   CmContent        features: axis systems, bodies, curves and points, datums
//   AssemblyContent  components, from the part's entry in the registry
// The records get their numbers and tags only when the file is written: a step above links a
// record, and never reads its tag.
#pragma once

#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Makes the records of all that the part took in, and lets go of the model. 0 or a status code.
// What is left to do, `file.WriteStreams()`, may run on any thread.
int FinalizeForSave(NewPart& part);

}  // namespace Dtk_Ugw
