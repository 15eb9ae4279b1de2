#include "xt/convert/FacesAsBodies.h"

#include "sources/util/curves/Dtk_Curve.h"
#include "xt/convert/BodyFrame.h"
#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/convert/FaceConversion.h"
#include "xt/convert/TopologyWalks.h"
#include "xt/convert/WireShell.h"

namespace {

constexpr double kClosedCurve = 1e-8;  // millimetres between ends that share a vertex

XtBodyFrame StartBodyOf(DtkParasolidWriteContext& context, const Dtk_Shell& shell) {
  return StartBodyWithRegion(context, shell.GetBody(), shell.GetBody());
}

void ConvertFaceAsBody(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                       const Dtk_OrientedFace& face) {
  const XtBodyFrame frame = StartBodyOf(context, *shell);
  DtkXtNode& shellNode = context.model.CreateNode(kXmtShell, shell);
  DtkXtNode* const node = ConvertFace(context, face);
  if (!node) {
    DiscardNodesFrom(context, frame.First());
    return context.Report(XtReport::kFaceNotWritten, *face.face);
  }
  shellNode.FindOrAddAttribute(XtChain::kMember, XtList::kFaces).Append(node);
  frame.Shells().Append(&shellNode);
  CopyFaceAttributes(context, *node, context.body.nodes.size());
  context.body.nodes.push_back(
      &FinishBody(context, frame, CheckBodyTopology(context, frame.First())));
}

// --- Wires ---

// With vertices of its own. Null when the curve can't be written.
DtkXtNode* ConvertCurveAsShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                               const Dtk_CurvePtr& curve) {
  const XtCurveEnds ends{curve->GetStartPoint(), curve->GetEndPoint()};
  const bool isClosed = (ends.end - ends.start).Norm() <= kClosedCurve;
  const Dtk_VertexPtr end = MakeWireVertex(ends.end);
  const XtWirePiece piece{curve, curve, ends, isClosed ? end : MakeWireVertex(ends.start), end};
  return ConvertWireChain(context, shell, {&piece, 1});
}

void ConvertWiresAsBody(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell) {
  const XtBodyFrame frame = StartBodyOf(context, *shell);
  for (size_t wire = 0; wire < shell->GetNumWires(); ++wire) {
    const Dtk_tab<Dtk_EntityPtr> elements = shell->GetWireCurves(wire).value;
    if (elements.IsEmpty() || !elements[0] || elements[0]->GetType() == DTK_TYPE_POINT) continue;
    for (const Dtk_EntityPtr& element : elements)
      if (const auto curve = Dtk_CurvePtr::DynamicCastFrom(element))
        frame.Shells().Append(ConvertCurveAsShell(context, shell, Clamped(curve)));
  }
  if (frame.Shells().IsEmpty()) return DiscardNodesFrom(context, frame.First());
  context.body.nodes.push_back(&FinishBody(context, frame, XtBodyType::kWire, XtRegionKind::kVoid));
}

}  // namespace

void ConvertFacesAsBodies(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body,
                          bool canAttach) {
  const XtColourScope colour(context, *body);
  for (const Dtk_VolumePtr& volume : VolumesOf(*body)) {
    for (const Dtk_ShellPtr& shell : ShellsOf(*volume)) ConvertShellFacesAsBodies(context, shell);
    if (!canAttach) return;
  }
  for (const Dtk_ShellPtr& shell : OpenShellsOf(*body)) {
    ConvertShellFacesAsBodies(context, shell);
    if (!canAttach) return;
  }
}

void ConvertShellFacesAsBodies(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell) {
  const XtColourScope colour(context, *shell);
  for (const Dtk_OrientedFace& face : CollectShellFaces(*shell))
    ConvertFaceAsBody(context, shell, face);
  if (context.options.writesFacelessBodies && shell->HasWires()) ConvertWiresAsBody(context, shell);
}
