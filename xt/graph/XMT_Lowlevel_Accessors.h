// Reading, changing, adding and deleting nodes of transmit data by the names of their fields.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "xt/graph/XMT_Lowlevel.h"

// A field is a row of numbers: a vector is three of them, and an array of vectors is their
// coordinates in turn. References are node indices, and numbers like the others.
class XMT_Lowlevel_Accessors : public XMT_Lowlevel {
 public:
  using XMT_Lowlevel::XMT_Lowlevel;

  // The first number of a field; 0 when the node has no such field, or one of the other kind. An
  // integer comes with its sign, whatever its width.
  int32_t GetIntField(int node, XMT_FieldName field) const;
  int GetNodeRefField(int node, XMT_FieldName field) const { return GetIntField(node, field); }
  uint8_t GetByteField(int node, XMT_FieldName field) const {
    return static_cast<uint8_t>(GetIntField(node, field));
  }
  uint16_t GetU16Field(int node, XMT_FieldName field) const {
    return static_cast<uint16_t>(GetIntField(node, field));
  }
  std::optional<bool> GetLogicalField(int node, XMT_FieldName field) const;
  double GetRealField(int node, XMT_FieldName field) const;
  std::optional<Dtk_pnt> GetVectorField(int node, XMT_FieldName field) const;
  // What a TRANSFORM node does, its lengths multiplied by a factor; the identity for node 0.
  Dtk_transfo GetTransformField(int node, double lengthFactor) const;

  // All numbers of a field; none when the node has no such field, or one of the other kind.
  std::vector<int32_t> GetIntArrayField(int node, XMT_FieldName field) const;
  std::vector<int> GetNodeRefArrayField(int node, XMT_FieldName field) const {
    return GetIntArrayField(node, field);
  }
  std::vector<double> GetRealArrayField(int node, XMT_FieldName field) const;
  std::vector<Dtk_pnt> GetVectorArrayField(int node, XMT_FieldName field) const;
  std::string GetCharArrayField(int node, XMT_FieldName field) const;
  std::string GetStringField(int node, XMT_FieldName field) const;  // up to the first NUL

  bool IsFieldMissing(int node, XMT_FieldName field) const { return !FindField(node, field); }
  size_t GetFieldWidth(int node, XMT_FieldName field) const;  // bytes of an element, or 0
  bool IsSensePositive(int node) const;                       // also without a sense
  int GetNodeId(int node) const;  // 0 for an attribute: its id names no owner
  // The handle gets a new attribute set with the id of a node. The graph itself knows no model.
  template <template <class> class Handle, class Info>
  void SetInfoId(Handle<Info>& info, int node) const {
    info = Info::Create();
    info->SetId(GetIntField(node, "node_id"));
  }

  // Change one number of a field, or all from the first on. The field keeps its type: an integer
  // loses the bytes that have no room, a real its fraction. A number without a place is dropped.
  void SetField(int node, XMT_FieldName field, int64_t value, size_t place = 0);
  void SetRealField(int node, XMT_FieldName field, double value, size_t place = 0);
  void SetArrayField(int node, XMT_FieldName field, std::span<const int32_t> values);
  void SetRealArrayField(int node, XMT_FieldName field, std::span<const double> values);

  // Change all references of a node but those to none.
  void MapNodeRefs(int node, const std::function<int(int)>& newIndexOf);
  void ShiftNodeRefs(int node, int distance) {
    MapNodeRefs(node, [distance](int index) { return index + distance; });
  }

  // Each answers the index of a new node, behind all others; 0 when the schema has no such type.
  // What isn't given is 0.
  int AppendNode(int nodeType, size_t variableCount = 0);
  // Its field of variable length takes these characters, 32-bit integers or reals.
  template <class Number>
  int CreateNodeWithArray(int nodeType, XMT_FieldName field, std::span<const Number> values) {
    const int node = AppendNode(nodeType, values.size());
    SetNumbers(node, field, values, 0);
    return node;
  }
  int CreateIntValuesNode(int32_t value) { return CreateIntArrayValuesNode({&value, 1}); }
  int CreateIntArrayValuesNode(std::span<const int32_t> values);
  int CreateRealValueNode(double value);
  int CreateCharValuesNode(std::string_view text);
  int CreateStringNode(std::string_view text);  // the name of an attribute definition
  // A node as in another graph, whose schema may be another one: fields keep their values by their
  // names, and references their numbers. Integers of other widths count as unsigned ones.
  int AppendCopy(const XMT_Lowlevel_Accessors& other, int node);

  void DeleteNode(int node);  // fields that name it stay as they are
  void DeleteNodesOfType(int nodeType);

  // The nodes from the one that the field names on, each leading to the next by its "next",
  // "forward" or "next_in_part", to the end or once round. An index without a node ends it too.
  std::vector<int> CollectChain(int node, XMT_FieldName field) const;

  std::vector<int> CollectNodes(int nodeType) const;  // all of a type, by index

  struct NodeWithId {
    int nodeId, nodeType;
  };
  // First the body, under the id 0; then the nodes that have an id, by index.
  std::vector<NodeWithId> CollectAllNodes() const;

  // The body or assembly that a node belongs to; 0 when there is none.
  int FindPart(int node) const;

 private:
  template <class Number>
  void SetNumbers(int node, XMT_FieldName field, std::span<const Number> values, size_t place);
  void CopyField(const XMT_Lowlevel_Accessors& other, int node, XMT_FieldName field, int copy);
};
