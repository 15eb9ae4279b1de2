/*
 * Streams the nodes and builds and walks the doubly linked lists that they form.
 */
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

ShaPtr<CM_LIST> CM_LIST::MakeList(OM::StorableObjects objects) {
  if (objects.empty()) return nullptr;
  const auto list = MakeShared<CM_LIST>();
  for (auto& object : objects) list->Append(MakeShared<CM_NODE>(std::move(object)));
  return list;
}

void CM_LIST::Append(ShaPtr<CM_GENERIC_NODE> node) {
  CM_GENERIC_NODE* const previous = last.PeekTarget();
  (previous ? previous->next : first) = node;
  // The old last node is handed on as the new node's previous one, so this must come before last
  // is replaced.
  if (previous) node->previous = std::move(last);
  last = std::move(node);
  ++count;
}

// A circle ends at the first node, or at one whose link to the previous node names another one.
CM_LIST::Nodes CM_LIST::GetNodes() const {
  Nodes nodes;
  CM_GENERIC_NODE* const head = first.PeekTarget();
  for (CM_GENERIC_NODE* node = head; node; node = node->next.PeekTarget()) {
    // If the nodes A, B and C are followed by B again, B's previous node is A and not C, so the
    // result is A, B, C.
    if (!nodes.empty() && (node == head || node->previous.Target().get() != nodes.back())) break;
    nodes.push_back(node);
  }
  return nodes;
}

}  // namespace Dtk_Ugw::UGS
