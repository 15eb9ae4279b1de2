// Takes transmit data into a new block of a part, and attribute sets to what lies in them.
#pragma once

#include <cstddef>
#include <span>

#include "sources/util/Handles.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Both mark the body in the data, store them in a block of their own and add its analysis to the
// part, as the last one. dtkErrorNullPointer, and nothing gets into the part, unless the data are
// one body with faces or edges.
int AddNXAttributesToTransmitBuffer(NewPart& part, std::span<const std::byte> transmitData);
int AddNXAttributesToTransmitFile(NewPart& part, const Dtk_string& path);

// Bodies, faces and edges take the attribute sets of those that they were made from: the id of the
// set is the "DTK_ID" in the transmit data.
void AttachZovuvizAttributes(Parasolid::SAnalyse::Body& body, const Dtk_Body& source);

// Each face takes an attribute set with the colour that the transmit data give it, and nothing
// else. Faces of one colour share it.
void ApplyFaceColours(Parasolid::SAnalyse::Body& body);

}  // namespace Dtk_Ugw
