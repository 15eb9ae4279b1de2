// A face becomes a FACE node with its surface and all that bounds it.
#pragma once

#include "sources/util/topology/Dtk_Shell.h"
#include "xt/model/DtkParasolidWriteContext.h"

// The node has its sense, and is in no shell yet; a face that has one already gets no second. Null
// leaves no node behind, and the caller reports the face as lost. The face is numbered within its
// transmit body by the attribute "#CF".
DtkXtNode* ConvertFace(DtkParasolidWriteContext& context, const Dtk_OrientedFace& face);
