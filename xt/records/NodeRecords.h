// The nodes of a context become the records of its output.
#pragma once

#include <cstddef>

#include "xt/model/DtkParasolidWriteContext.h"

// Numbers the nodes and writes them, the root first. Answers how many there are; 0 when none of
// them is a body.
size_t WriteAllNodes(DtkParasolidWriteContext& context);

// Its own records, those of its geometric owners, those of its attributes. Nothing for a node that
// is removed or has no index.
void WriteNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
