// Wires whose edges have vertices. Each function answers the SHELL node, or null when no edge could
// be made; edges without a curve are passed over. The model isn't changed.
#pragma once

#include <span>

#include "xt/model/DtkParasolidWriteContext.h"

struct XtChainedEdge {
  Dtk_EdgePtr edge;
  bool isAlong = true;  // the chain runs from its start to its end
};

DtkXtNode* ConvertEdgeWire(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                           std::span<const XtChainedEdge> chain);

// The edges as they come, each in its own direction.
DtkXtNode* ConvertKeptEdgeWire(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                               std::span<const Dtk_EdgePtr> edges);
