#include "xt/convert/VolumeConversion.h"

#include <algorithm>
#include <span>

#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/convert/ShellConversion.h"
#include "xt/convert/TopologyWalks.h"

namespace {

bool HasWiresToWrite(const DtkParasolidWriteContext& context, const Dtk_Shell& shell) {
  return context.options.writesFacelessBodies && shell.HasWires();
}

// Of a body that is converted as it is, only a volume without a rim is closed.
XtTopology FindTopology(DtkParasolidWriteContext& context, size_t first, bool isVolume) {
  if (!context.body.isNoSeparate) return CheckBodyTopology(context, first);
  const bool isClosed = isVolume && !HasFreeTopology(context, first);
  CompleteFins(context, first);
  return {
      .isClosed = isClosed, .isOpen = !isClosed, .isNonManifold = context.body.hasNonManifoldEdge};
}

void GiveUp(DtkParasolidWriteContext& context, const XtBodyFrame& frame) {
  context.Report(XtReport::kInvalidTopology, *frame.region->entity);
  DiscardNodesFrom(context, frame.First());
}

// The first shell of a body. Nothing, and the body is gone, when none of it is written or it would
// bound more than one solid.
std::optional<XtTopology> ConvertFirstShell(DtkParasolidWriteContext& context,
                                            const XtBodyFrame& frame, const Dtk_ShellPtr& shell) {
  if (ConvertShell(context, shell, frame.Shells()) == 0) {
    DiscardNodesFrom(context, frame.First());
    return std::nullopt;
  }
  const bool isVolume = frame.region->entity->GetType() == DTK_TYPE_VOLUME;
  const XtTopology topology = FindTopology(context, frame.First(), isVolume);
  if (!topology.isClosed || CountFaceShells(frame.Shells()) == 1) return topology;
  GiveUp(context, frame);
  return std::nullopt;
}

// Nothing when its faces aren't one closed set.
std::optional<XtTopology> ConvertInnerShell(DtkParasolidWriteContext& context,
                                            const XtBodyFrame& frame, const Dtk_ShellPtr& shell) {
  const size_t first = context.model.NodeCount();
  DtkXtNode& hollow = CreateRegion(context, shell, XtChain::kAcross);
  DtkXtNodeList& walls = *hollow.FindAttribute(XtList::kShells);
  ConvertShell(context, shell, frame.Shells());
  for (DtkXtNode* node : NodesFrom(context, first))
    if (node->type == kXmtShell && !IsWireShell(*node)) walls.Append(node);

  const XtTopology topology = CheckBodyTopology(context, first);
  if (walls.IsEmpty())
    hollow.Remove();
  else if (!topology.isClosed || walls.Count(2) > 1)
    return std::nullopt;
  return topology;
}

void FinishSolid(DtkParasolidWriteContext& context, const XtBodyFrame& frame, XtTopology topology,
                 std::span<const Dtk_ShellPtr> innerShells) {
  for (const Dtk_ShellPtr& shell : innerShells) {
    const std::optional<XtTopology> inner = ConvertInnerShell(context, frame, shell);
    if (!inner) return GiveUp(context, frame);
    topology |= *inner;
  }
  const bool isSheet = IsMarkedAsClosedSheet(static_cast<Dtk_Body&>(*frame.body->entity));
  XtBodyType type = topology.BodyType();
  if (isSheet && type == XtBodyType::kSolid) type = XtBodyType::kSheet;
  context.body.nodes.push_back(&FinishBody(
      context, frame, type, isSheet ? XtRegionKind::kClosedSheet : XtRegionKind::kSolid));
}

// A body that is converted as it is has one shell for each volume.
std::vector<Dtk_ShellPtr> ShellsToWrite(DtkParasolidWriteContext& context,
                                        const Dtk_Volume& volume) {
  if (!context.body.isNoSeparate) return ShellsFromOuter(volume);
  std::vector<Dtk_ShellPtr> shells = ShellsOf(volume);
  for (; shells.size() > 1; shells.pop_back())
    if (shells.back()->GetNumFaces() > 0)
      context.Report(XtReport::kInvalidTopology, *shells.back());
  return shells;
}

}  // namespace

void ConvertVolume(DtkParasolidWriteContext& context, const Dtk_VolumePtr& volume,
                   const Dtk_BodyPtr& body) {
  const std::vector<Dtk_ShellPtr> shells = ShellsToWrite(context, *volume);
  if (shells.empty()) return;
  const XtColourScope colour(context, *volume);
  if (context.body.isMesh) {
    for (const Dtk_ShellPtr& shell : shells) ConvertMeshShell(context, shell, volume);
    return;
  }

  const XtBodyFrame frame = StartBodyWithRegion(context, body, volume);
  const std::optional<XtTopology> topology = ConvertFirstShell(context, frame, shells[0]);
  const std::span others = std::span(shells).subspan(1);
  if (!topology) {
    const auto hasFaces = [](const Dtk_ShellPtr& shell) { return shell->GetNumFaces() > 0; };
    if (!hasFaces(shells[0]) && std::ranges::any_of(others, hasFaces))
      context.Report(XtReport::kInvalidTopology, *volume);
    return;
  }
  const bool hasLostFin = topology->isOpen && FreeEdgesOf(*shells[0]).empty();
  if (hasLostFin || topology->isTwisted) context.Report(XtReport::kInvalidTopology, *volume);
  if (topology->isClosed) return FinishSolid(context, frame, *topology, others);
  context.body.nodes.push_back(&FinishBody(context, frame, *topology));
  for (const Dtk_ShellPtr& shell : others) ConvertOpenShell(context, shell, body);
}

void ConvertOpenShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                      const Dtk_BodyPtr& body) {
  if (shell->GetNumFaces() == 0 && !HasWiresToWrite(context, *shell)) return;
  if (context.body.isMesh) return ConvertMeshShell(context, shell, shell);
  const XtBodyFrame frame = StartBodyWithRegion(context, body, shell);
  if (const std::optional<XtTopology> topology = ConvertFirstShell(context, frame, shell))
    context.body.nodes.push_back(&FinishBody(context, frame, *topology));
}

void ConvertOpenShellsAsOne(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body) {
  const std::vector<Dtk_ShellPtr> shells = OpenShellsOf(*body);
  for (const Dtk_ShellPtr& shell : shells)
    if (HasWiresToWrite(context, *shell)) ConvertOpenShell(context, shell, body);

  const XtBodyFrame frame{&StartBody(context, body),
                          &CreateRegion(context, body, XtChain::kAcross)};
  for (const Dtk_ShellPtr& shell : shells)
    if (!HasWiresToWrite(context, *shell)) ConvertShell(context, shell, frame.Shells());
  if (frame.Shells().IsEmpty()) return DiscardNodesFrom(context, frame.First());

  frame.body->isKept = frame.region->isKept = true;
  for (DtkXtNode& shell : frame.Shells()) shell.isKept = true;
  CheckBodyTopology(context, frame.First());
  context.body.nodes.push_back(
      &FinishBody(context, frame, XtBodyType::kSheet, XtRegionKind::kVoid));
}
