#include "xt/convert/BodyFrame.h"

#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/TopologyWalks.h"

DtkXtNode& StartBody(DtkParasolidWriteContext& context, const Dtk_EntityPtr& body) {
  context.model.ClearIdMaps(XtIdMap::kOfBody);
  context.body.faceCount = 0;
  context.body.hasNonManifoldEdge = false;
  return context.model.CreateNode(kXmtBody, body, XtIdMap::kOfBody);
}

DtkXtNode& CreateRegion(DtkParasolidWriteContext& context, const Dtk_EntityPtr& source,
                        XtChain shells) {
  DtkXtNode& region = context.model.CreateNode(kXmtRegion, source);
  region.FindOrAddAttribute(shells, XtList::kShells);
  return region;
}

XtBodyFrame StartBodyWithRegion(DtkParasolidWriteContext& context, const Dtk_EntityPtr& body,
                                const Dtk_EntityPtr& region) {
  return {&StartBody(context, body), &CreateRegion(context, region, XtChain::kMember)};
}

bool IsWireShell(const DtkXtNode& shell) { return shell.FindAttribute(XtList::kEdges) != nullptr; }

size_t CountFaceShells(const DtkXtNodeList& shells) {
  size_t count = 0;
  for (const DtkXtNode& shell : shells) count += !IsWireShell(shell);
  return count;
}

void SetBoundsSolid(DtkXtNode& shell, bool boundsSolid) {
  shell.boundsSolid = boundsSolid;
  shell.ownRecordCount = boundsSolid ? 2 : 1;  // one for each side
}

DtkXtNode& FinishBody(DtkParasolidWriteContext& context, const XtBodyFrame& frame, XtBodyType type,
                      XtRegionKind region) {
  frame.body->bodyType = type;
  frame.region->regionKind = region;
  if (region != XtRegionKind::kVoid) {
    frame.region->ownRecordCount = 2;  // with the space around it
    for (DtkXtNode& shell : frame.Shells()) SetBoundsSolid(shell, !IsWireShell(shell));
  }
  BuildBodyNodeLists(context, *frame.body, frame.First());
  return *frame.body;
}

DtkXtNode& FinishBody(DtkParasolidWriteContext& context, const XtBodyFrame& frame,
                      const XtTopology& topology) {
  return FinishBody(context, frame, topology.BodyType(),
                    topology.isClosed ? XtRegionKind::kSolid : XtRegionKind::kVoid);
}

bool IsMarkedAsClosedSheet(const Dtk_Body& body) {
  return IntegerMarkOf(body, "_dtk_sheet_but_no_free_edge").value_or(0) != 0;
}
