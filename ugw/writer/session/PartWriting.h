// What a part takes in while it is open. Transmit and JT data get into the file at once; of
// everything else the part only makes a note, for the records that are made when it is closed.
#pragma once

#include <cstddef>
#include <span>

#include "sources/util/Handles.h"
#include "ugw/writer/bodies/TransmitAttributes.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Each answers 0 or a status code; what is refused doesn't get into the part. Attribute sets may be
// null, any other null handle is refused with dtkErrorNullPointer.

// --- Solids, as transmit data: one body. dtkErrorNullPointer for anything else ---

int AddParasolidBuffer(NewPart& part, std::span<const std::byte> transmitData,
                       const Dtk_InfoPtr& attributes);

// --- Bodies of the model ---

// Free curves and points, and the faces through FaceBodies.h: what can't be taken in is answered,
// the rest is there.
int WriteDtkBody(NewPart& part, const Dtk_BodyPtr& body);
// Free curves and points alone; dtkErrorCannotCompute when a curve had to be left out (Wire.h).
int AddWire(NewPart& part, const Dtk_BodyPtr& body);

// A work plane, axis or point: one plane face, one line or one point in one open shell.
int AddWorkGeometry(NewPart& part, const Dtk_BodyPtr& body);

// --- The rest ---

int AddAxisSystem(NewPart& part, const Dtk_SmartPtr<Dtk_AxisSystem>& axisSystem);
int AddJtBody(NewPart& part, std::span<const std::byte> jtData, const Dtk_InfoPtr& attributes);
int AddMetaData(NewPart& part, const Dtk_MetaDataPtr& entry);  // a user attribute of the part

}  // namespace Dtk_Ugw
