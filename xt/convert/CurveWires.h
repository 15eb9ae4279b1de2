// Wires that are nothing but curves.
#pragma once

#include <span>

#include "xt/model/DtkParasolidWriteContext.h"

// For curves that follow each other. Answers the SHELL node, or null when no edge could be made.
// Polylines stay such, and splines of degree 1 become polylines: the data then need release 31. An
// endless line reaches from -10 to 10.
DtkXtNode* ConvertCurveWire(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                            std::span<const Dtk_CurvePtr> chain);
