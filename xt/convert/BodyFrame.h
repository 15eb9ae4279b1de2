// The nodes that every transmit body begins with, and what is written into them once its faces have
// shown what kind of body it is.
#pragma once

#include <cstddef>

#include "xt/convert/TopologyCheck.h"

struct XtBodyFrame {
  size_t First() const { return static_cast<size_t>(body->index); }  // of its nodes
  DtkXtNodeList& Shells() const { return *region->FindAttribute(XtList::kShells); }

  DtkXtNode *body, *region;
};

// From here on no entity has a node: edges and vertices are never shared between bodies.
DtkXtNode& StartBody(DtkParasolidWriteContext& context, const Dtk_EntityPtr& body);
// A void region without shells. They will be its members, or lie across it from their own region.
DtkXtNode& CreateRegion(DtkParasolidWriteContext& context, const Dtk_EntityPtr& source,
                        XtChain shells);
XtBodyFrame StartBodyWithRegion(DtkParasolidWriteContext& context, const Dtk_EntityPtr& body,
                                const Dtk_EntityPtr& region);

bool IsWireShell(const DtkXtNode& shell);
size_t CountFaceShells(const DtkXtNodeList& shells);
void SetBoundsSolid(DtkXtNode& shell, bool boundsSolid);

// Types the body, has its face shells bound the region unless that is void, and builds its lists.
DtkXtNode& FinishBody(DtkParasolidWriteContext& context, const XtBodyFrame& frame, XtBodyType type,
                      XtRegionKind region);
// The same by what the faces are: closed ones bound a solid.
DtkXtNode& FinishBody(DtkParasolidWriteContext& context, const XtBodyFrame& frame,
                      const XtTopology& topology);

// The body was a sheet without a rim in the data that it was read from.
bool IsMarkedAsClosedSheet(const Dtk_Body& body);
