#include "xt/convert/KeptBodies.h"

#include <span>

#include "xt/convert/BodyNodeLists.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/convert/ShellConversion.h"
#include "xt/convert/TopologyWalks.h"

namespace {

struct KeptBody {
  bool MayBeSolid() const {
    return recorded == XtBodyType::kSolid || recorded == XtBodyType::kGeneral;
  }

  DtkParasolidWriteContext& context;
  XtBodyType recorded;
  bool isClosedSheet;
  DtkXtNodeList& outside;  // the shells of the space around everything
  bool hasSolids = false, hasSheets = false, hasWires = false;
};

XtBodyType RecordedType(const Dtk_Body& body) {
  const std::optional<int32_t> type = IntegerMarkOf(body, "_dtk_parasolid_body_type");
  for (const XtBodyType known : {XtBodyType::kSolid, XtBodyType::kWire, XtBodyType::kGeneral})
    if (type == static_cast<int32_t>(known)) return known;
  return XtBodyType::kSheet;
}

XtRegionKind RecordedKind(const KeptBody& body, const Dtk_Volume& volume) {
  if (body.isClosedSheet) return XtRegionKind::kClosedSheet;
  const Dtk_Val* const type = MarkOf(volume, "_dtk_parasolid_type");
  return body.MayBeSolid() && type && type->GetChar() == 'S' ? XtRegionKind::kSolid
                                                             : XtRegionKind::kVoid;
}

DtkXtNodeList& ShellsOfNewRegion(DtkParasolidWriteContext& context, const Dtk_EntityPtr& source,
                                 XtRegionKind kind) {
  const XtChain chain = kind == XtRegionKind::kVoid ? XtChain::kAcross : XtChain::kMember;
  DtkXtNode& region = CreateRegion(context, source, chain);
  region.regionKind = kind;
  return *region.FindAttribute(XtList::kShells);
}

// A single closed shell has a region inside it, and an open one has none, whatever was recorded.
// Answers the shells of that region.
DtkXtNodeList* FitRegionToShell(KeptBody& body, const Dtk_VolumePtr& volume, DtkXtNodeList* inside,
                                size_t first) {
  const bool isOpen = HasFreeTopology(body.context, first);
  if (inside && isOpen) {
    for (DtkXtNode& shell : *inside) SetBoundsSolid(shell, false);
    inside->Owner().Remove();
    return nullptr;
  }
  if (inside || isOpen || volume->GetNumShells() > 1) return inside;
  body.isClosedSheet = true;
  DtkXtNode& shell = *body.context.model.GetNode(first);
  inside = &ShellsOfNewRegion(body.context, volume, XtRegionKind::kClosedSheet);
  SetBoundsSolid(shell, true);
  inside->Append(&shell);
  return inside;
}

// False when nothing of its outer shell is written.
bool AddVolume(KeptBody& body, const Dtk_VolumePtr& volume) {
  DtkParasolidWriteContext& context = body.context;
  const std::vector<Dtk_ShellPtr> shells = ShellsFromOuter(*volume);
  if (shells.empty()) return true;
  const XtColourScope colour(context, *volume);
  const XtRegionKind kind = RecordedKind(body, *volume);
  DtkXtNodeList* inside =
      kind == XtRegionKind::kVoid ? nullptr : &ShellsOfNewRegion(context, volume, kind);
  const size_t first = context.model.NodeCount();
  if (ConvertKeptShell(context, shells[0], inside, body.outside) == 0) return false;
  inside = FitRegionToShell(body, volume, inside, first);

  for (const Dtk_ShellPtr& shell : std::span(shells).subspan(1)) {
    const size_t firstOfShell = context.model.NodeCount();
    DtkXtNodeList& before =
        inside ? ShellsOfNewRegion(context, shell, XtRegionKind::kVoid) : body.outside;
    if (ConvertKeptShell(context, shell, inside, before) == 0)
      DiscardNodesFrom(context, firstOfShell);
  }
  (inside ? body.hasSolids : body.hasSheets) = true;
  return true;
}

void AddOpenShell(KeptBody& body, const Dtk_ShellPtr& shell) {
  const size_t first = body.context.model.NodeCount();
  if (ConvertKeptShell(body.context, shell, nullptr, body.outside) == 0)
    return DiscardNodesFrom(body.context, first);
  for (const DtkXtNode* node : NodesFrom(body.context, first))
    if (node->type == kXmtShell) (IsWireShell(*node) ? body.hasWires : body.hasSheets) = true;
}

XtBodyType FinalType(const KeptBody& body) {
  if (!body.hasSolids && !body.hasSheets) return XtBodyType::kWire;
  if (!body.hasSheets && !body.hasWires) {
    if (body.isClosedSheet) return XtBodyType::kSheet;
    return body.MayBeSolid() ? body.recorded : XtBodyType::kSolid;
  }
  if (body.recorded == XtBodyType::kGeneral || body.hasWires) return XtBodyType::kGeneral;
  return !body.hasSolids || body.isClosedSheet ? XtBodyType::kSheet : XtBodyType::kGeneral;
}

}  // namespace

DtkXtNode* ConvertKeptBody(DtkParasolidWriteContext& context, const Dtk_BodyPtr& source) {
  const size_t first = context.model.NodeCount();
  DtkXtNode& node = StartBody(context, source);
  const XtColourScope colour(context, *source);
  KeptBody body{context, RecordedType(*source), IsMarkedAsClosedSheet(*source),
                ShellsOfNewRegion(context, source, XtRegionKind::kVoid)};
  const auto isAdded = [&](const Dtk_VolumePtr& volume) { return AddVolume(body, volume); };
  const bool hasAllVolumes = std::ranges::all_of(VolumesOf(*source), isAdded);
  if (hasAllVolumes)
    for (const Dtk_ShellPtr& shell : OpenShellsOf(*source)) AddOpenShell(body, shell);
  if (!hasAllVolumes || body.outside.IsEmpty()) {
    DiscardNodesFrom(context, first);
    return nullptr;
  }
  node.bodyType = FinalType(body);
  CompleteFins(context, first);
  BuildBodyNodeLists(context, node, first);
  return &node;
}
