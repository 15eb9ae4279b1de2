// Takes transmit data into a new block of a part, and attribute sets to what lies in them.
#pragma once

#include "sources/util/Handles.h"
#include "ugw/writer/NewPart.h"
#include "xt/graph/XMT_Modifier.h"

namespace Dtk_Ugw {

// Marks the body in the data, stores them in a block of their own and adds its analysis to the
// part, as the last one. dtkErrorNullPointer, and nothing gets into the part, unless the data are
// one body with faces or edges.
int AddTransmitData(NewPart& part, XMT_Modifier& graph);

// Bodies, faces and edges take the attribute sets of those that they were made from: the id of the
// set is the "DTK_ID" in the transmit data.
void AttachZovuvizAttributes(Parasolid::SAnalyse::Body& body, const Dtk_Body& source);

// Each face takes a new attribute set, with the colour that the transmit data give it.
void ApplyFaceColours(Parasolid::SAnalyse::Body& body);

}  // namespace Dtk_Ugw
