// Each face becomes a transmit body of its own, and the wires of each shell become one together.
// The finished bodies are appended to `context.body.nodes`.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"

// An output that can't attach several bodies gets only the first volume or open shell.
void ConvertFacesAsBodies(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body,
                          bool canAttach);

void ConvertShellFacesAsBodies(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell);
