/*
 * Keeps a shape's attributes in a singly linked chain that the shape owns, and passes flags, ids
 * and clones of the attributes on to a copy.
 */
#include "cdtk/topology/CDtkTopo_Shape.h"

#include <vector>

void CDtkTopo_Shape::AddAttribute(std::unique_ptr<CDtkTopo_Attribut> attribute) {
  auto* tail = &m_attributes;
  while (*tail) tail = &(*tail)->next;
  *tail = std::move(attribute);
}

CDtkTopo_Attribut* CDtkTopo_Shape::FindAttribute(const Dtk_string& name) const {
  CDtkTopo_Attribut* attribute = m_attributes.get();
  while (attribute && attribute->Name() != name) attribute = attribute->next.get();
  return attribute;
}

// Adding to the chain that is being walked would never reach its end, so all clones exist before
// the first is added.
void CDtkTopo_Shape::CopyAttributes(CDtkTopo_Shape& target) const {
  std::vector<std::unique_ptr<CDtkTopo_Attribut>> clones;  // first, as the target may be this shape
  for (auto* at = m_attributes.get(); at; at = at->next.get()) clones.push_back(at->Clone());
  for (auto& clone : clones) target.AddAttribute(std::move(clone));
  target.sourceEntityId = sourceEntityId;
  target.outputEntityId = outputEntityId;
}

void CDtkTopo_Shape::FinishCopy(CDtkTopo_Shape& copy, CopyLink link) {
  copy.flags = flags;
  copy.id = id;
  CopyAttributes(copy);
  if (link == CopyLink::kNone) return;
  // There is one link per shape: a later mutual copy takes over this one, while the earlier copy
  // still points here.
  copyLink = &copy;
  copy.copyLink = this;
}
