// The components of an assembly at all depths.
#pragma once

#include <unordered_map>
#include <vector>

#include "ugw/writer/part/PartEntry.h"

namespace Dtk_Ugw {

class ComponentTree {
 public:
  struct Node {
    const PartInstance* component = nullptr;  // null for the assembly itself, which is node 0
    size_t parent = 0;                        // a node
    size_t ordinal = 0;                       // among the components of the parent
    size_t part = 0;                          // a place in GetParts
    Dtk_transfo placement;                    // in the assembly

    bool IsDirect() const { return component && parent == 0; }
  };

  explicit ComponentTree(const PartEntry& assembly);

  // The assembly, then each component with all below it before the next one.
  const std::vector<Node>& GetNodes() const { return m_nodes; }
  // The parts of the components, each once, in the order of the nodes.
  const std::vector<const PartEntry*>& GetParts() const { return m_parts; }

 private:
  void AddComponents(size_t parent, const PartEntry& part);
  size_t FindOrAddPart(const PartEntry& part);

  std::vector<Node> m_nodes;
  std::vector<const PartEntry*> m_parts;
  std::unordered_map<const PartEntry*, size_t> m_placeOfPart;
};

}  // namespace Dtk_Ugw
