#include "xt/records/AttributeRecords.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>
#include <utility>
#include <vector>

namespace {

// --- Definitions ---

enum FieldType : uint8_t { kInteger = 1, kReal = 2, kText = 3, kWideText = 10 };

struct Definition {
  XtAttribute kind;
  int32_t typeId;
  std::string_view actions;      // a digit for each thing that can happen to the owner
  std::string_view legalOwners;  // by class
  FieldType field;
  std::string_view name;
};

constexpr Definition OfOurOwn(XtAttribute kind, FieldType field, std::string_view name) {
  return {kind, 9000, "22223500", "TTTFTFTTFTTFFF", field, name};
}

constexpr Definition kDefinitions[] = {
    {XtAttribute::kColour, 8001, "00003500", "FFFFTFTFFFFFFF", kReal, "SDL/TYSA_COLOUR"},
    {XtAttribute::kName, 8017, "00000000", "TTTTTTTTTTTTTF", kText, "SDL/TYSA_NAME"},
    {XtAttribute::kTranslucency, 8015, "00003500", "FFFFTFFFFFFFFF", kReal,
     "SDL/TYSA_TRANSLUCENCY"},
    OfOurOwn(XtAttribute::kLayer, kInteger, "DTK_LAYER"),
    OfOurOwn(XtAttribute::kBlanked, kInteger, "DTK_BLANKED_STATUS"),
    OfOurOwn(XtAttribute::kId, kInteger, "DTK_ID"),
    OfOurOwn(XtAttribute::kPersistentName, kText, "DTK_PERSISTENTNAME"),
    OfOurOwn(XtAttribute::kChanged, kInteger, "DTK_CHANGED"),
    OfOurOwn(XtAttribute::kReferenceEntity, kInteger, "DTK_REFENTITY"),
    {XtAttribute::kPartColour, 8040, "00003500", "TTTFFFFFFFFFFF", kReal, "SDL/TYSA_COLOUR_2"},
    {XtAttribute::kPartTranslucency, 8041, "00003500", "TTTFFFFFFFFFFF", kReal,
     "SDL/TYSA_TRANSLUCENCY_2"},
    {XtAttribute::kWideName, 8038, "00000000", "TTTTTTTTTTTTTF", kWideText, "SDL/TYSA_UNAME"},
};
static_assert(std::ranges::equal(kDefinitions, kXtAttributes, {}, &Definition::kind));

// --- Values ---

// From 0 to 1. Components that are what is left of a round fraction become that again.
double FractionOf(int32_t component) {
  constexpr std::pair<int32_t, double> kRound[] = {
      {25, 0.1},       {37, 0.1451}, {51, 0.2},  {63, 0.25}, {76, 0.3},
      {85, 0.3333334}, {102, 0.4},   {127, 0.5}, {153, 0.6}, {170, 0.666667},
      {178, 0.7},      {191, 0.75},  {204, 0.8}, {229, 0.9}};
  for (const auto& [known, fraction] : kRound) {
    if (known == component) return fraction;
  }
  return std::clamp(component, 0, 255) / 255.0;
}

// Writes one record of values.
struct ValuesRecord {
  void Fractions(std::initializer_list<int32_t> components) const {
    out.WriteUncountedNodeType(kXmtRealValues, index, components.size());
    for (const int32_t component : components) out.Write(FractionOf(component));
  }
  void Colour(const Dtk_RGB& colour) const { Fractions({colour.red, colour.green, colour.blue}); }
  void Integer(int32_t value) const {
    out.WriteUncountedNodeType(kXmtIntValues, index, 1);
    out.Write(value);
  }
  void Text(std::string_view text) const {
    out.WriteUncountedNodeType(kXmtCharValues, index, text.size());
    out.WriteText(text);
  }
  void WideText(std::u16string_view text) const {
    out.WriteUncountedNodeType(kXmtUnicodeValues, index, text.size());
    out.WriteAll(text);
  }

  DtkXtOutput& out;
  int index;
};

void WriteValues(const ValuesRecord& record, const DtkXtNodeAttributes& set, XtAttribute kind) {
  switch (kind) {
    case XtAttribute::kColour:
      return record.Colour(set.colour);
    case XtAttribute::kPartColour:
      return record.Colour(set.partColour);
    case XtAttribute::kTranslucency:
      return record.Fractions({set.translucency});
    case XtAttribute::kPartTranslucency:
      return record.Fractions({set.partTranslucency});
    case XtAttribute::kName:
      return record.Text(set.name);
    case XtAttribute::kPersistentName:
      return record.Text(set.persistentName);
    case XtAttribute::kWideName:
      return record.WideText(set.wideName);
    case XtAttribute::kLayer:
      return record.Integer(set.layer);
    case XtAttribute::kBlanked:
      return record.Integer(set.blanked);
    case XtAttribute::kId:
      return record.Integer(set.id);
    case XtAttribute::kChanged:
    case XtAttribute::kReferenceEntity:
      return record.Integer(1);
  }
}

XtIndex AttributeIn(const DtkXtNodeAttributes* set, XtAttribute kind) {
  return {set ? set->GetAttributeIndex(kind) : 0};
}

}  // namespace

XtIndex FirstAttributeOf(const DtkXtNode& node) {
  const DtkXtNodeAttributes* const set = node.GetAttributesIfAny();
  return {set ? set->GetFirstAttributeIndex() : 0};
}

void WriteNodeAttributes(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  if (!node.GetAttributesIfAny()) return;
  constexpr int kStep = DtkXtNodeAttributes::kRecordsOfEach;
  DtkXtOutput& out = *context.output;
  const DtkXtNodeAttributes& set = *node.GetAttributesIfAny();
  const int first = set.baseIndex, last = first + kStep * (set.CountKinds() - 1);
  int index = first;
  for (const XtAttribute kind : kXtAttributes) {
    if (!set.Has(kind)) continue;
    out.WriteUncountedNodeType(kXmtAttribute, index, 1);
    out.Write(set.recordIds[static_cast<size_t>(kind)], context.model.GetRoot(kind), &node);
    out.Write(XtIndex{index < last ? index + kStep : 0},
              XtIndex{index > first ? index - kStep : 0});
    out.Write(AttributeIn(set.NextRecordWith(kind), kind),
              AttributeIn(set.PreviousRecordWith(kind), kind));
    out.Write(XtIndex{index + 1});
    WriteValues({out, index + 1}, set, kind);
    index += kStep;
  }
}

void WriteAttributeDefinition(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  DtkXtOutput& out = *context.output;
  const Definition& definition =
      *std::ranges::find(kDefinitions, node.definedKind, &Definition::kind);
  out.Write(nullptr, RecordOf(&node, 1), definition.typeId);
  for (const char action : definition.actions) out.Write(static_cast<uint8_t>(action - '0'));
  out.Write(nullptr);  // its field has no name
  for (const char isLegal : definition.legalOwners) out.Write(isLegal == 'T');
  out.Write(uint8_t{definition.field});

  const bool isEntityId =
      node.definedKind == XtAttribute::kId && context.options.attributeLevel == kXtEntityIds;
  const std::string_view name = isEntityId ? "XT_ENTITY_ID" : definition.name;
  out.WriteUncountedNodeType(kXmtAttributeName, node.index + 1, name.size());
  out.WriteText(name);
}

void WriteAttributeList(DtkParasolidWriteContext& context, const DtkXtNode& node) {
  constexpr uint8_t kOfPointers = 4;
  constexpr int32_t kBlockLength = 20;
  DtkXtOutput& out = *context.output;
  const DtkXtNode* const part = node.partnerOf;

  std::vector<XtIndex> firstOfEachKind;
  if (const DtkXtNodeAttributes* own = part ? part->GetAttributesIfAny() : nullptr) {
    for (const XtAttribute kind : kXtAttributes) {
      const XtIndex first = AttributeIn(own->Has(kind) ? own : own->NextRecordWith(kind), kind);
      if (first.value != 0) firstOfEachKind.push_back(first);
    }
  }
  const auto count = static_cast<int32_t>(firstOfEachKind.size());
  const XtIndex block = RecordOf(&node, 1);
  out.Write(0, kOfPointers, true, part, nullptr, nullptr, count, kBlockLength, 1, block, block);

  firstOfEachKind.resize(kBlockLength);
  out.WriteUncountedNodeType(kXmtPointerListBlock, block.value, kBlockLength);
  out.Write(count, nullptr);
  out.WriteAll(firstOfEachKind);
}
