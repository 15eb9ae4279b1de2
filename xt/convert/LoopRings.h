// The loops of a face before they are linked, while they can still be joined.
#pragma once

#include <vector>

#include "xt/model/DtkXtNode.h"

struct XtLoopRing {
  DtkXtNode* loop;
  std::vector<DtkXtNode*> fins;  // each begins at the vertex of the one before it
};

// Two rings that meet in a vertex exchange what follows there, and are one. A ring of one vertex
// goes when another one has that vertex. The nodes that are left over are removed.
void JoinRingsThatMeet(std::vector<XtLoopRing>& rings);

void AppendRing(DtkXtNode& face, const XtLoopRing& ring);
