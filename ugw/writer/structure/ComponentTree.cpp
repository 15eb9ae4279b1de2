/*
 * Flattens an assembly into a list of nodes by recursion, depth first, and numbers each distinct
 * part once.
 */
#include "ugw/writer/structure/ComponentTree.h"

namespace Dtk_Ugw {

ComponentTree::ComponentTree(const PartEntry& assembly) {
  m_nodes.emplace_back();
  AddComponents(0, assembly);
}

void ComponentTree::AddComponents(size_t parent, const PartEntry& part) {
  for (size_t i = 0; i < part.instances.size(); ++i) {
    const PartInstance& component = part.instances[i];
    const size_t node = m_nodes.size();
    // Nodes are named by index because the vector moves them as it grows; the parent's placement
    // is read before this insertion.
    m_nodes.push_back({&component, parent, i, FindOrAddPart(*component.part),
                       m_nodes[parent].placement * component.placement});
    AddComponents(node, *component.part);
  }
}

size_t ComponentTree::FindOrAddPart(const PartEntry& part) {
  const auto [found, isNew] = m_placeOfPart.try_emplace(&part, m_parts.size());
  if (isNew) m_parts.push_back(&part);
  return found->second;
}

}  // namespace Dtk_Ugw
