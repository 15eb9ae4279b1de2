// A ring of nodes that carry their own links, `T* next` and `T* previous`. The list owns no node,
// and a node is in one list at most.
#pragma once

#include "include/tslib/IwTA.h"

template <class T>
class IwTList : public IwObject {
 public:
  using IwObject::IwObject;

  T* GetFirst() const { return m_head; }
  T* GetLast() const { return m_head ? m_head->previous : nullptr; }
  // Behind the last node comes the first. A null node is reported.
  T* GetNext(const T* node) const { return IsGiven(node) ? node->next : nullptr; }
  T* GetPrevious(const T* node) const { return IsGiven(node) ? node->previous : nullptr; }

  IwTA<T*> GetArray() const {
    IwTA<T*> nodes;
    for (T* node = m_head; node; node = node->next == m_head ? nullptr : node->next)
      nodes.Add(node);
    return nodes;
  }

  void Append(T& node) {
    if (m_head) return InsertAfter(node, *GetLast());
    m_head = node.next = node.previous = &node;
  }
  void AddFirst(T& node) {
    Append(node);
    m_head = &node;
  }
  void InsertAfter(T& node, T& position) {
    node.next = position.next;
    node.previous = &position;
    position.next->previous = &node;
    position.next = &node;
  }

  void Remove(T& node) {
    if (&node == m_head) m_head = node.next == &node ? nullptr : node.next;
    node.next->previous = node.previous;
    node.previous->next = node.next;
    node.next = node.previous = nullptr;
  }
  void RemoveLast() { Remove(*GetLast()); }
  void RemoveAll() { m_head = nullptr; }  // the nodes keep their links

 private:
  static bool IsGiven(const T* node) {
    if (!node) IwReportStatus(IwStatus::kError);
    return node != nullptr;
  }

  T* m_head = nullptr;
};
