/*
 * Turns the points in the wires of a body's open shells into bodies of their own, each with a
 * region, a shell and one vertex that has the point as its partner. The walk over shells and wires
 * files the finished bodies in the context, while the building of a single body leaves that to its
 * caller.
 */
#include "xt/convert/PointBodies.h"

#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/CurveConversion.h"
#include "xt/convert/EntityAttributes.h"

namespace {

void ConvertPointWire(DtkParasolidWriteContext& context, const Dtk_tab<Dtk_EntityPtr>& wire) {
  // The first element decides for the whole wire. A wire that starts with something else is passed
  // over without a report, but a stray element behind a first point is reported.
  if (wire.IsEmpty() || wire[0]->GetType() != DTK_TYPE_POINT) return;
  for (const Dtk_EntityPtr& element : wire) {
    if (const auto point = Dtk_PointPtr::DynamicCastFrom(element)) {
      context.body.nodes.push_back(&ConvertPointBody(context, point));
    } else {
      context.Report(XtReport::kWireNotWritten, *element);
    }
  }
}

}  // namespace

void ConvertPointBodies(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body) {
  if (!context.options.writesFacelessBodies) return;
  for (size_t i = 0; i < body->GetNumOpenShells(); ++i) {
    const Dtk_ShellPtr shell = body->GetOpenShell(i).value;
    for (size_t wire = 0; shell && wire < shell->GetNumWires(); ++wire) {
      ConvertPointWire(context, shell->GetWireCurves(wire).value);
    }
  }
}

DtkXtNode& ConvertPointBody(DtkParasolidWriteContext& context, const Dtk_PointPtr& point) {
  DtkXtModel& model = context.model;
  // The id maps and flags are reset and not restored, so this mustn't run halfway through another
  // body.
  model.ClearIdMaps(XtIdMap::kOfBody);
  model.makesKeptNodes = context.body.hasKeptData = false;
  // Taken before the body node is made, so that the range given to BuildBodyNodeLists begins with
  // it.
  const size_t first = model.NodeCount();

  DtkXtNode& body = model.CreateNode(kXmtBody, point);
  body.bodyType = XtBodyType::kWire;
  DtkXtNode& region = model.CreateNode(kXmtRegion, point);
  DtkXtNode& shell = model.CreateNode(kXmtShell, point);
  region.FindOrAddAttribute(XtChain::kMember, XtList::kShells).Append(&shell);
  DtkXtNode& vertex = model.CreateNode(kXmtVertex, point);
  vertex.vertexKind = XtVertexKind::kAlone;
  vertex.SetPartner(&CreatePointNode(context, point));
  CopyIdentity(context, vertex, point->GetInfo());
  shell.FindOrAddAttribute(XtChain::kAcross, XtList::kVertices).Append(&vertex);

  context.box.Merge(point->GetPoint());
  BuildBodyNodeLists(context, body, first);
  return body;
}
