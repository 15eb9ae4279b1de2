// The wires of a shell become shells of edges.
#pragma once

#include <cstddef>

#include "xt/model/DtkParasolidWriteContext.h"

enum class XtWireForm {
  kChains,  // a shell for each run of edges that follow each other
  kAsKept,  // one for all edges of a wire, with the vertices that they have
};

// Answers how many SHELL nodes were made, and appends them to the list if there is one. None while
// the output takes no faceless bodies. Wires of points are left to PointBodies.h.
size_t ConvertShellWires(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                         DtkXtNodeList* shells, XtWireForm form);
