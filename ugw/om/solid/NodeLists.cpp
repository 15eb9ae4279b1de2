#include "ugw/om/solid/NodeLists.h"

namespace Dtk_Ugw::UGS {

void CM_NODE::Serialize(Flux& f) {
  CM_GENERIC_NODE::Serialize(f);
  f(object);
}

void CM_KI_NODE::Serialize(Flux& f) {
  CM_GENERIC_NODE::Serialize(f);
  f(body);
}

void CM_EID_NODE::Serialize(Flux& f) {
  CM_GENERIC_NODE::Serialize(f);
  f(object);
}

ShaPtr<CM_LIST> CM_LIST::MakeList(const std::vector<ShaPtr<OM::StorableObject>>& objects) {
  if (objects.empty()) return nullptr;
  const auto list = std::make_shared<CM_LIST>();
  for (const auto& object : objects) list->Append(std::make_shared<CM_NODE>(object));
  return list;
}

void CM_LIST::Append(ShaPtr<CM_GENERIC_NODE> node) {
  if (const auto previous = last.GetTarget()) {
    previous->next = node;
    node->previous = previous;
  } else {
    first = node;
  }
  last = std::move(node);
  ++count;
}

// A circle ends at the first node, or at one whose link to the previous node names another one.
CM_LIST::Nodes CM_LIST::GetNodes() const {
  Nodes nodes;
  const auto head = first.GetTarget();
  for (auto node = head; node; node = node->next.GetTarget()) {
    if (!nodes.empty() && (node == head || node->previous.GetTarget() != nodes.back())) break;
    nodes.push_back(node);
  }
  return nodes;
}

}  // namespace Dtk_Ugw::UGS
