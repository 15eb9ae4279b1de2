// The attributes of a body or assembly in chains, one for each attribute definition.
#pragma once

#include <map>
#include <span>
#include <vector>

#include "xt/graph/XMT_Lowlevel_Accessors.h"

// The part's "attribute_chains" name a list (node type 70) whose entries are the first attributes
// of the chains. The entries lie in one block or in several (node type 74), all full but the last.
// The list is made with the first attribute; a definition enters it with its first attribute and
// leaves it with its last one. The graph must outlive this object, and only this object may change
// the chains.
class AttributeDefinitionList {
 public:
  AttributeDefinitionList(XMT_Lowlevel_Accessors& graph, int part) : m_graph(graph), m_part(part) {}

  std::vector<int> AttributesOf(int definition) const;
  void Append(int attribute);  // behind the others of its definition
  // Answers whether others of its definition are left.
  bool Remove(int attribute);

 private:
  int List() const { return m_graph.GetNodeRefField(m_part, "attribute_chains"); }
  int MakeList();
  std::vector<int> Blocks() const;
  std::vector<int> FirstAttributes() const;
  void StoreFirstAttributes(const std::vector<int>& attributes);
  void FillBlocks(const std::vector<int>& blocks, std::span<const int> attributes);

  XMT_Lowlevel_Accessors& m_graph;
  const int m_part;
  std::map<int, int> m_last;       // definition to the last attribute of its chain, once known
  std::vector<int> m_spareBlocks;  // emptied ones, out of the list until they are needed again
};
