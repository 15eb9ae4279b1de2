// The last look at the nodes of a body, from the first index to the end of the model. It gives the
// rim of a sheet the fins without a loop that transmit data want there, brings fins into their
// order, reports what a receiver may not like, and tells what kind of body it is.
#pragma once

#include <cstddef>

#include "xt/model/DtkParasolidWriteContext.h"

struct XtTopology {
  bool isClosed = false;  // there are faces, and they have no rim
  bool isOpen = false;
  bool hasWires = false;
  bool isNonManifold = false;
  bool isTwisted = false;  // two faces that meet don't look to the same side

  XtBodyType BodyType() const;  // general unless just one of the first three holds
  XtTopology& operator|=(const XtTopology& other);
};

XtTopology CheckBodyTopology(DtkParasolidWriteContext& context, size_t first);

// Only completes the fins and orders those of edges, for a body whose type is known.
void CompleteFins(DtkParasolidWriteContext& context, size_t first);

// Whether the nodes are anything but closed faces. To be asked before the fins are completed.
bool HasFreeTopology(const DtkParasolidWriteContext& context, size_t first);
