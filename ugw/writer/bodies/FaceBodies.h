// Bodies of the model with faces, on their way into a part: each solid and each sheet becomes a
// block of transmit data.
#pragma once

#include "ugw/writer/part/NewPart.h"

class Dtk_InternalXmtWriter;

namespace Dtk_Ugw {

// The body stays as it is, and its wires are left out. A piece that fails doesn't keep the others
// out; the answer is the first failure:
//   dtkErrorCannotCompute        faces or edges are missing, as the log tells; the rest is there
//   dtkWarningNoEntitiesWritten  no body could be made
//   dtkErrorVersionNotSupported  a mesh or a polyline for a part of format 45
// or what keeps the writer from opening an output.
int AddFaces(NewPart& part, const Dtk_BodyPtr& body, Dtk_InternalXmtWriter& writer);

// Whether there may be something for AddFaces: a body can also stand for data that only its writer
// knows.
bool NeedsTransmitData(const Dtk_Body& body);

}  // namespace Dtk_Ugw
