#include "xt/convert/EntityAttributes.h"

#include <bitset>

#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/entities/Dtk_Info.h"
#include "xt/convert/BodyNodeLists.h"

namespace {

constexpr int32_t kOpaque = 255;

bool IsPart(const DtkXtNode& node) { return node.type >= kXmtAssembly && node.type <= kXmtBody; }

void CopyLayerAndBlanking(const DtkParasolidWriteContext& context, DtkXtNode& node,
                          const Dtk_InfoPtr& info) {
  if (!info || context.options.attributeLevel != kXtAllAttributes) return;
  if (info->GetBlankedStatus() > 0) node.GetAttributes().blanked = 1;
  if (info->GetLayer() >= 0) node.GetAttributes().layer = info->GetLayer();
}

// One of the eight corners of the colour cube, with greys for black and white.
Dtk_RGB TestColour(size_t position) {
  const std::bitset<3> bits(position);
  if (bits.none()) return {51, 51, 51};
  if (bits.all()) return {204, 204, 204};
  return {bits[2] ? 255 : 0, bits[1] ? 255 : 0, bits[0] ? 255 : 0};
}

}  // namespace

// --- Colours ---

void SetNodeColour(DtkXtNode& node, const Dtk_RGB& colour) {
  if (colour.red < 0 || colour.green < 0 || colour.blue < 0) return;
  DtkXtNodeAttributes& attributes = node.GetAttributes();
  (IsPart(node) ? attributes.partColour : attributes.colour) = colour;
}

bool TakeEntityColour(DtkParasolidWriteContext& context, const Dtk_InfoPtr& info) {
  if (context.options.colourTransfer != XtColourTransfer::kFromEntities || !info) return false;
  if (const Dtk_RGB colour = info->GetColor(); colour.red >= 0) context.body.colour = colour;
  return true;
}

XtColourScope::XtColourScope(DtkParasolidWriteContext& context, const Dtk_Entity& entity)
    : m_inherited(context.body.colour), m_before(context.body.colour) {
  TakeEntityColour(context, entity.GetInfo());
}

int32_t GetTranslucency(const DtkParasolidWriteContext& context, const Dtk_InfoPtr& info) {
  if (context.options.colourTransfer != XtColourTransfer::kFromEntities || !info) return -1;
  const int32_t alpha = info->GetColor().alpha;
  return alpha >= 0 && alpha < kOpaque ? kOpaque - alpha : -1;
}

// --- From entities to nodes ---

void CopyIdentity(const DtkParasolidWriteContext& context, DtkXtNode& node,
                  const Dtk_InfoPtr& info) {
  const int level = context.options.attributeLevel;
  if (!info || level < kXtIds) return;
  if (info->GetId() >= 0) node.GetAttributes().id = info->GetId();
  if (level != kXtAllAttributes) return;
  if (const Dtk_string name = info->GetPN(); !name.IsEmpty())
    node.GetAttributes().SetPersistentName(name);
}

void CopyEntityAttributes(DtkParasolidWriteContext& context, DtkXtNode& node,
                          const Dtk_InfoPtr& info) {
  if (!info || context.options.attributeLevel == kXtNoAttributes) return;
  DtkXtNodeAttributes& attributes = node.GetAttributes();
  attributes.SetName(info->GetName());
  if (IsPart(node) && info->GetColor().red >= 0) {
    SetNodeColour(node, info->GetColor());
    attributes.partTranslucency = GetTranslucency(context, info);
  }
  CopyLayerAndBlanking(context, node, info);
  CopyIdentity(context, node, info);
  if (context.options.attributeLevel >= kXtIds && info->GetAttributePtr("Dtk_RefEntityFlag"))
    attributes.isReferenceEntity = true;

  if (!IsPart(node) || !attributes.HasAny()) return;
  for (const XtAttribute kind : kXtAttributes)
    if (attributes.Has(kind)) context.model.FindOrCreateRoot(kind);
  if (!node.partner) context.model.CreateAttributeList(node);
}

void CopyFaceAttributes(const DtkParasolidWriteContext& context, DtkXtNode& face, size_t position) {
  const XtOptions& options = context.options;
  if (options.attributeLevel == kXtNoAttributes) return;
  const Dtk_InfoPtr& info = face.entity->GetInfo();
  if (options.colourTransfer == XtColourTransfer::kTestColours) {
    SetNodeColour(face, TestColour(position));
  } else if (options.colourTransfer == XtColourTransfer::kFromEntities) {
    const Dtk_RGB own = info ? info->GetColor() : Dtk_RGB();
    SetNodeColour(face, own.red >= 0 ? own : context.body.colour);
    if (const int32_t translucency = GetTranslucency(context, info); translucency >= 0)
      face.GetAttributes().translucency = translucency;
  }
  CopyLayerAndBlanking(context, face, info);
  CopyIdentity(context, face, info);
}

void LinkAttributeRecords(DtkParasolidWriteContext& context, DtkXtNode& part, size_t first,
                          size_t end, bool renewsList) {
  std::bitset<kXtAttributeSlots> kinds;
  DtkXtNodeAttributes* last = &part.GetAttributes();
  for (DtkXtNode* node : NodesFrom(context, first).first(end - first)) {
    DtkXtNodeAttributes* const attributes = node->GetAttributesIfAny();
    if (node->IsRemoved() || !attributes || !attributes->HasAny()) continue;
    for (const XtAttribute kind : kXtAttributes)
      if (attributes->Has(kind)) kinds.set(static_cast<size_t>(kind));
    if (node == &part) continue;
    attributes->previous = last;
    last = last->next = attributes;
  }
  for (const XtAttribute kind : kXtAttributes)
    if (kinds[static_cast<size_t>(kind)]) context.model.FindOrCreateRoot(kind);
  const bool takesList = part.type == kXmtBody || part.type == kXmtAssembly;
  if (takesList && kinds.any() && (renewsList || !part.partner))
    context.model.CreateAttributeList(part);
}
