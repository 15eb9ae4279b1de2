// Adding attributes and groups to the nodes of transmit data, and taking them out.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "xt/graph/AttributeDefinitionList.h"
#include "xt/graph/XMT_Resaver.h"

// The identifier of an attribute definition, and eight digits: what becomes of its attributes when
// their owner is split, merged, moved and so on.
struct XMT_AttributeKind {
  std::string_view identifier;
  std::string_view actions;
};

// For data whose node 1 is a body (node type 12): ask for that before you change anything.
class XMT_Modifier : public XMT_Resaver {
 public:
  using XMT_Resaver::XMT_Resaver;
  XMT_Modifier(const XMT_Modifier&) = delete;
  XMT_Modifier& operator=(const XMT_Modifier&) = delete;

  // The first node with this id, by a search through all; 0 when there is none. The body has id 0.
  int FindNodeByNodeId(int nodeId) const;

  // Owners, members and groups are indices of nodes. Each call answers the index of the new node;
  // or 0, with nothing changed, when a node belongs to no body or isn't what it should be.

  // An attribute with one integer in each of its fields.
  int AddIntAttribute(int owner, const XMT_AttributeKind& kind,
                      std::initializer_list<int32_t> fields);
  // An attribute whose fields are nodes of values.
  int CreateAttribute(int owner, const XMT_AttributeKind& kind, std::span<const int> valuesNodes);
  // The same with a definition that stands, whatever owners it allows.
  int CreateAttributeForDef(int definition, int owner, std::span<const int> valuesNodes);
  // A definition whose fields are of the types of these nodes.
  int CreateAttribDef(const XMT_AttributeKind& kind, int typeId, std::span<const int> valuesNodes);

  int CreateFeature(int body);  // a group, without members yet
  int AddFeatureMember(int member, int feature);

  // A block of a list of nodes, with these in its first slots.
  int CreateListBlock(std::span<const int> entries, size_t slots);

  // Takes out all attributes of a definition, with their values, and the definition.
  void RemoveAttributes(std::string_view identifier);
  // Takes out every group that has an attribute of this definition, with all attributes of the
  // group. Its members stay.
  void RemoveFeatures(std::string_view identifier);

 private:
  using NodesByName = std::map<std::string, int, std::less<>>;

  NodesByName& Definitions();
  int FindOrCreateAttribDef(const XMT_AttributeKind& kind, std::span<const int> valuesNodes);
  AttributeDefinitionList& ChainsOf(int part);
  int NextNodeId(int part);
  int FindLastOwned(int owner);
  void AttachToOwner(int node, int owner);
  void DetachFromOwner(int node);
  void RemoveAttribute(int attribute);
  void RemoveFeature(int feature);
  bool RemoveFeatureMember(int membership);  // false when it is none

  std::optional<NodesByName> m_definitions;
  std::map<int, AttributeDefinitionList> m_chains;  // by part
  std::unordered_map<int, int> m_lastOwned;  // owner to the end of its chain, if that is long
};
