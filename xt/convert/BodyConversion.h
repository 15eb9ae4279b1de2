// A body of the model becomes the nodes of as many transmit bodies as its content calls for: one
// for each volume, each open shell and each free point, unless the options say otherwise.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"

// The finished BODY nodes are appended to `context.body.nodes`; what is lost on the way is
// reported. The body is changed, and the preparation may put another one, or none, into the handle.
// An output that can't attach several bodies gets only the first volume or open shell.
void ConvertBodyToNodes(DtkParasolidWriteContext& context, Dtk_BodyPtr& body, bool canAttach);
