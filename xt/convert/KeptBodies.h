// A body that was read from transmit data goes back as one body, with the types that it and its
// regions had there, as far as its content still allows them.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"

// The finished BODY node. Null, and no node is left, when nothing of it can be written, or nothing
// of the outer shell of a volume.
DtkXtNode* ConvertKeptBody(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body);
