#include "xt/convert/BodyNodeLists.h"

#include <algorithm>
#include <array>
#include <optional>

#include "sources/util/entities/Dtk_Entity.h"
#include "xt/convert/EntityAttributes.h"

namespace {

bool IsCurve(XMT_NodeType type) {
  return (type >= kXmtLine && type <= kXmtIntersection) || type == kXmtTrimmedCurve ||
         type == kXmtBCurve || type == kXmtSpCurve || type == kXmtPolyline;
}

bool IsSurface(XMT_NodeType type) {
  return (type >= kXmtPlane && type <= kXmtSpunSurface) || type == kXmtBSurface ||
         type == kXmtMeshSurface;
}

// The list of its body in which a node stands.
std::optional<XtList> ListOf(const DtkXtNode& node, int version) {
  switch (node.type) {
    case kXmtRegion:
      return XtList::kRegions;
    case kXmtShell:
      return XtList::kShells;
    case kXmtEdge:
      return node.isWireEdge ? std::nullopt : std::optional(XtList::kEdges);
    case kXmtVertex:
      return XtList::kVertices;
    case kXmtPoint:
      return XtList::kPoints;
    case kXmtBCurve:
      return node.isInParameterSpace ? std::nullopt : std::optional(XtList::kCurves);
    case kXmtPolyline:
      return version >= kXtMeshVersion ? XtList::kPolylines : XtList::kCurves;
    case kXmtMeshSurface:
      return XtList::kMeshSurfaces;
    default:
      if (IsCurve(node.type)) return XtList::kCurves;
      return IsSurface(node.type) ? std::optional(XtList::kSurfaces) : std::nullopt;
  }
}

void CloseRingOfUsers(DtkXtNode& geometry, DtkXtNode& body) {
  if (!geometry.GetOwner(XtChain::kFirstUser)) geometry.SetOwner(XtChain::kFirstUser, &body);
  DtkXtNodeList* const users =
      geometry.FindAttribute(IsCurve(geometry.type) ? XtList::kEdges : XtList::kFaces);
  if (!users) return;
  users->Close();
  if (geometry.partnerOf->IsRemoved()) geometry.partnerOf = users->First();
}

}  // namespace

std::span<DtkXtNode* const> NodesFrom(const DtkParasolidWriteContext& context, size_t first) {
  const std::span nodes(context.model.Nodes());
  return nodes.subspan(std::min(first, nodes.size()));
}

void BuildBodyNodeLists(DtkParasolidWriteContext& context, DtkXtNode& body, size_t first) {
  body.FindOrAddAttribute(XtChain::kAcross, XtList::kReferringInstances);
  body.FindOrAddAttribute(XtChain::kMember, XtList::kRegions);
  std::array<DtkXtNodeList*, kXtLists> lists{};
  const auto listNamed = [&](XtList name) -> auto& { return lists[static_cast<size_t>(name)]; };
  listNamed(XtList::kRegions) = body.FindAttribute(XtList::kRegions);
  for (const XtList name :
       {XtList::kPoints, XtList::kCurves, XtList::kSurfaces, XtList::kMeshSurfaces,
        XtList::kPolylines, XtList::kShells, XtList::kEdges, XtList::kVertices})
    listNamed(name) = &body.FindOrAddAttribute(XtChain::kListed, name);

  for (DtkXtNode* node : NodesFrom(context, first)) {
    const std::optional<XtList> name = ListOf(*node, context.version);
    if (!name) continue;
    listNamed(*name)->Append(node);
    if (IsCurve(node->type) || IsSurface(node->type)) CloseRingOfUsers(*node, body);
  }
  LinkAttributeRecords(context, body, first, context.model.NodeCount(), true);

  if (!context.options.isValueMode) return;
  for (DtkXtNode* node : NodesFrom(context, first))
    if (node->type != kXmtPolyline && node->type != kXmtMeshSurface) node->entity = nullptr;
}

void DiscardNodesFrom(DtkParasolidWriteContext& context, size_t first) {
  for (DtkXtNode* node : NodesFrom(context, first)) node->Remove();
}

void AttachGeometry(DtkXtNode& user, DtkXtNode& geometry) {
  user.SetPartner(&geometry);
  DtkXtNode* const firstUser = geometry.GetOwner(XtChain::kFirstUser);
  if (!firstUser) return geometry.SetOwner(XtChain::kFirstUser, &user);
  const XtList name = user.type == kXmtFace ? XtList::kFaces : XtList::kEdges;
  if (!geometry.FindAttribute(name))
    geometry.FindOrAddAttribute(XtChain::kOnGeometry, name).Append(firstUser);
  geometry.FindAttribute(name)->Append(&user);
}
