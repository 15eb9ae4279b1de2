/*
 * Adds attributes and groups to the nodes of a body and takes them out, keeping the linked lists
 * that name them in step: the owner's chain, a group's chain of members, and the part's chains by
 * definition. Calls that take an owner or member check it with FindPart before they append
 * anything, then draw an id where one is needed and link the new node. Removal unlinks a node
 * before deleting it, because its neighbours are read from its own fields. Definitions, chains by
 * part and the ends of long owner chains are remembered, so changes to these lists must go through
 * the methods here.
 */
#include "xt/graph/XMT_Modifier.h"

#include <algorithm>
#include <array>
#include <vector>

#include "xt/graph/NodeTypes.h"

namespace {

// Removal looks for attributes in the chains of this node alone, and the id 0 leads to it without
// a search.
constexpr int kPart = 1;

// Node types in the order of a definition's "legal_owners".
constexpr std::array kLegalOwners = {10, 11, 12, 13, 14, 15, 16, 18, 90};
// Types of values nodes; the first one has the field type 1.
constexpr std::array kFieldTypes = {82, 83, 84, 85, 86, 89, 87, 88, 95, 98};

// Where the number stands in the row, from 1 on; 0 when it doesn't.
int PlaceIn(std::span<const int> row, int number) {
  const auto found = std::ranges::find(row, number);
  return found == row.end() ? 0 : static_cast<int>(found - row.begin()) + 1;
}

}  // namespace

int XMT_Modifier::FindNodeByNodeId(int nodeId) const {
  if (nodeId == 0) return kPart;
  for (int node = 1; node < GetNodeCount(); ++node) {
    if (GetNodeId(node) == nodeId) return node;
  }
  return 0;
}

int XMT_Modifier::AddIntAttribute(int owner, const XMT_AttributeKind& kind,
                                  std::initializer_list<int32_t> fields) {
  // CreateAttribute checks this again, but by then the values nodes would exist and be left
  // without an attribute.
  if (FindPart(owner) == 0) return 0;
  std::vector<int> valuesNodes(fields.size());  // numbered from the last field on
  // With three fields and 50 as the next free index, the last field gets node 50 and the first one
  // node 52.
  for (size_t i = fields.size(); i-- > 0;) {
    valuesNodes[i] = CreateIntValuesNode(fields.begin()[i]);
  }
  return CreateAttribute(owner, kind, valuesNodes);
}

int XMT_Modifier::CreateAttribute(int owner, const XMT_AttributeKind& kind,
                                  std::span<const int> valuesNodes) {
  if (FindPart(owner) == 0) return 0;
  const int definition = FindOrCreateAttribDef(kind, valuesNodes);
  // Type 14 stands fifth in the row, which makes slot 4. An owner of a type not listed would give
  // -1, a huge number as size_t, and is put in slot 0 instead. Slots set for earlier owners of the
  // same definition stay set.
  const int slot = std::max(PlaceIn(kLegalOwners, GetNodeType(owner)) - 1, 0);
  SetField(definition, "legal_owners", 1, static_cast<size_t>(slot));
  return CreateAttributeForDef(definition, owner, valuesNodes);
}

int XMT_Modifier::CreateAttributeForDef(int definition, int owner,
                                        std::span<const int> valuesNodes) {
  const int part = FindPart(owner);
  if (part == 0 || GetNodeType(definition) != kXmtAttributeDefinition) return 0;
  const int attribute = AppendNode(kXmtAttribute, valuesNodes.size());
  SetField(attribute, "node_id", NextNodeId(part));
  SetField(attribute, "definition", definition);
  SetArrayField(attribute, "fields", valuesNodes);
  // The attribute now stands in two lists, the owner's chain and the part's chains;
  // RemoveAttribute has to take it out of both.
  AttachToOwner(attribute, owner);
  ChainsOf(part).Append(attribute);
  return attribute;
}

int XMT_Modifier::CreateFeature(int body) {
  constexpr int kGroup = 2;
  // Only a part is its own part, so a face is refused here. Node 0 needs its own test, as FindPart
  // answers 0 for it as well.
  if (body == 0 || FindPart(body) != body) return 0;
  const int feature = AppendNode(kXmtFeature);
  SetField(feature, "node_id", NextNodeId(body));
  SetField(feature, "type", kGroup);
  AttachToOwner(feature, body);
  return feature;
}

int XMT_Modifier::AddFeatureMember(int member, int feature) {
  if (FindPart(member) == 0 || GetNodeType(feature) != kXmtFeature) return 0;
  const int membership = AppendNode(kXmtFeatureMember);
  SetField(membership, "owning_feature", feature);
  AttachToOwner(membership, member);
  // A new member goes to the front of the group's chain, but to the end of the member's own chain:
  // after adding A and then B, the group lists B, A.
  const int next = GetNodeRefField(feature, "first_member");
  SetField(next, "previous_member", membership);
  SetField(membership, "next_member", next);
  SetField(feature, "first_member", membership);
  return membership;
}

int XMT_Modifier::CreateListBlock(std::span<const int> entries, size_t slots) {
  // The entries fit even when slots is smaller. With 3 entries and 10 slots, seven slots stay 0
  // and n_entries is 3.
  const int block = AppendNode(kXmtPointerListBlock, std::max(slots, entries.size()));
  SetField(block, "n_entries", std::ssize(entries));
  SetArrayField(block, "entries", entries);
  return block;
}

void XMT_Modifier::RemoveAttributes(std::string_view identifier) {
  const auto definition = Definitions().find(identifier);
  if (definition == Definitions().end()) return;
  // From the end on, so that the first one stays the first until it is the last.
  std::vector<int> attributes = ChainsOf(kPart).AttributesOf(definition->second);
  // RemoveAttribute can erase the definition from the map, so the iterator above must not be used
  // once this loop has begun.
  for (; !attributes.empty(); attributes.pop_back()) RemoveAttribute(attributes.back());
}

void XMT_Modifier::RemoveFeatures(std::string_view identifier) {
  const auto definition = Definitions().find(identifier);
  if (definition == Definitions().end()) return;
  for (const int attribute : ChainsOf(kPart).AttributesOf(definition->second)) {
    const int owner = GetNodeRefField(attribute, "owner");
    // Attributes of this definition on other nodes than groups are passed over and stay.
    if (GetNodeType(owner) == kXmtFeature) RemoveFeature(owner);
  }
}

XMT_Modifier::NodesByName& XMT_Modifier::Definitions() {
  // The map is filled once; CreateAttribDef and RemoveAttribute keep it up to date from then on.
  // If definitions share a name, emplace keeps the one with the lowest index.
  if (!m_definitions) {
    m_definitions.emplace();
    for (const int node : CollectNodes(kXmtAttributeDefinition)) {
      m_definitions->emplace(GetStringField(GetNodeRefField(node, "identifier"), "string"), node);
    }
  }
  return *m_definitions;
}

int XMT_Modifier::FindOrCreateAttribDef(const XMT_AttributeKind& kind,
                                        std::span<const int> valuesNodes) {
  constexpr int kTypeId = 9000;
  const auto known = Definitions().find(kind.identifier);
  // The identifier alone decides: a definition that stands is used as it is, without comparing its
  // actions or field types.
  return known != Definitions().end() ? known->second : CreateAttribDef(kind, kTypeId, valuesNodes);
}

int XMT_Modifier::CreateAttribDef(const XMT_AttributeKind& kind, int typeId,
                                  std::span<const int> valuesNodes) {
  const int name = CreateStringNode(kind.identifier);
  const int definition = AppendNode(kXmtAttributeDefinition, valuesNodes.size());
  SetField(definition, "identifier", name);
  SetField(definition, "type_id", typeId);
  for (size_t i = 0; i < kind.actions.size(); ++i) {
    SetField(definition, "actions", kind.actions[i] - '0', i);
  }
  for (size_t i = 0; i < valuesNodes.size(); ++i) {
    // The field type is the place in the row: a values node of type 84 gives 3, one of type 89
    // gives 6, and one not listed 0.
    SetField(definition, "fields", PlaceIn(kFieldTypes, GetNodeType(valuesNodes[i])), i);
  }
  // If the map is built only by this call, it has already found the new node. A name known before
  // keeps its first definition.
  Definitions().emplace(kind.identifier, definition);
  return definition;
}

AttributeDefinitionList& XMT_Modifier::ChainsOf(int part) {
  return m_chains.try_emplace(part, *this, part).first->second;
}

int XMT_Modifier::NextNodeId(int part) {
  // The counter is raised first and its new value is the id: 41 gives 42. The sum is taken in 64
  // bits so that it can't overflow.
  SetField(part, "highest_node_id", int64_t{GetIntField(part, "highest_node_id")} + 1);
  return GetIntField(part, "highest_node_id");
}

// The end of the owner's chain, or 0. Only long chains are worth remembering: a body has very many
// faces with a few attributes each.
int XMT_Modifier::FindLastOwned(int owner) {
  constexpr size_t kShortChain = 8;
  if (const auto known = m_lastOwned.find(owner); known != m_lastOwned.end()) return known->second;
  const std::vector<int> chain = CollectChain(owner, "attributes_features");
  if (chain.size() > kShortChain) m_lastOwned.emplace(owner, chain.back());
  return chain.empty() ? 0 : chain.back();
}

void XMT_Modifier::AttachToOwner(int node, int owner) {
  // The end must be found before the node is linked. The node's own "next" isn't written, so it
  // has to be 0, as in a node just appended.
  const int last = FindLastOwned(owner);
  SetField(node, "owner", owner);
  SetField(node, "previous", last);
  if (last != 0) {
    SetField(last, "next", node);
  } else {
    SetField(owner, "attributes_features", node);
  }
  if (const auto known = m_lastOwned.find(owner); known != m_lastOwned.end()) known->second = node;
}

void XMT_Modifier::DetachFromOwner(int node) {
  const int owner = GetNodeRefField(node, "owner");
  const int previous = GetNodeRefField(node, "previous"), next = GetNodeRefField(node, "next");
  if (previous != 0) {
    SetField(previous, "next", next);
  } else {
    SetField(owner, "attributes_features", next);
  }
  SetField(next, "previous", previous);
  // The remembered end may be this very node, so it is forgotten and the next FindLastOwned walks
  // the chain again.
  m_lastOwned.erase(owner);
}

void XMT_Modifier::RemoveAttribute(int attribute) {
  // RemoveFeature hands over all nodes of a chain, memberships too, so other types must be left
  // alone.
  if (GetNodeType(attribute) != kXmtAttribute) return;
  // The values go with their attribute, so no other attribute that stays may share them.
  for (const int values : GetNodeRefArrayField(attribute, "fields")) DeleteNode(values);
  DetachFromOwner(attribute);
  if (!ChainsOf(kPart).Remove(attribute)) {
    const int definition = GetNodeRefField(attribute, "definition");
    const int name = GetNodeRefField(definition, "identifier");
    // The map is keyed by the name, which must be read before its string node is deleted.
    Definitions().erase(GetStringField(name, "string"));
    DeleteNode(name);
    DeleteNode(definition);
  }
  DeleteNode(attribute);
}

void XMT_Modifier::RemoveFeature(int feature) {
  // Each round moves "first_member" on to the next membership, until the reference names none.
  while (RemoveFeatureMember(GetNodeRefField(feature, "first_member"))) {
  }
  // The chain is collected beforehand, since both calls relink it while it is walked. Each acts on
  // its own node type only.
  for (const int node : CollectChain(feature, "attributes_features")) {
    RemoveAttribute(node);
    RemoveFeatureMember(node);  // of a group that holds this one
  }
  DetachFromOwner(feature);
  DeleteNode(feature);
}

bool XMT_Modifier::RemoveFeatureMember(int membership) {
  if (GetNodeType(membership) != kXmtFeatureMember) return false;
  const int previous = GetNodeRefField(membership, "previous_member");
  const int next = GetNodeRefField(membership, "next_member");
  // When 8 leaves the members 7, 8, 9, then 7 leads on to 9 and 9 back to 7. Without a previous
  // member the group's "first_member" has to move on instead.
  if (previous != 0) {
    SetField(previous, "next_member", next);
  } else {
    SetField(GetNodeRefField(membership, "owning_feature"), "first_member", next);
  }
  SetField(next, "previous_member", previous);
  DetachFromOwner(membership);
  DeleteNode(membership);
  return true;
}
