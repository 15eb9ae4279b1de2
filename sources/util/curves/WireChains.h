// The edges or curves of a wire, put into chains that run head to tail. Ends meet when they are
// nearer than the tolerance. Closed items come first, each a chain of its own. Every chain is made
// in one pass over what is left, so items should come roughly in order.
#pragma once

#include <cstddef>
#include <vector>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/Handles.h"

struct Dtk_EdgeChains {
  Dtk_tab<Dtk_EdgePtr> edges;  // chain after chain
  std::vector<bool> senses;    // for each edge: the chain runs along its direction
  Dtk_tab<size_t> lengths;     // for each chain
};

// Edges that meet get to share their vertex; their curves stay. A chain ends at the first edge that
// doesn't join it.
Dtk_EdgeChains Dtk_ChainEdges(const Dtk_tab<Dtk_EdgePtr>& edges, double tolerance);

struct Dtk_CurveChains {
  Dtk_tab<Dtk_CurvePtr> curves;  // chain after chain
  Dtk_tab<size_t> lengths;       // for each chain
};

// Curves that run against their chain are reversed in place. Among several curves, one that lies
// wholly within the tolerance of its start is left out, unless it is closed.
Dtk_CurveChains Dtk_ChainCurves(const Dtk_tab<Dtk_CurvePtr>& curves, double tolerance);
