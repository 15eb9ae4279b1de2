/*
 * Links, unlinks and moves elements by joining two neighbours at a time with Connect, where a null
 * side stands for the list's own end.
 */
#include "cdtk/topology/CDtkTopo_List.h"

CDtkTopo_Link::~CDtkTopo_Link() {
  if (m_list) m_list->Unlink(this);
}

// Each delete unlinks its element through ~CDtkTopo_Link and so moves m_last, which is read anew
// each time because a destructor may delete further elements.
void CDtkTopo_LinkList::Clear() {
  while (m_last) delete m_last;
}

std::optional<size_t> CDtkTopo_LinkList::IndexOf(const CDtkTopo_Link* element) const {
  if (!element || element->m_list != this) return std::nullopt;
  size_t index = 0;
  while ((element = element->m_previous)) ++index;
  return index;
}

CDtkTopo_Link* CDtkTopo_LinkList::LinkAt(size_t index) const {
  CDtkTopo_Link* element = m_first;
  for (; element && index > 0; --index) element = element->m_next;
  return element;
}

void CDtkTopo_LinkList::Connect(CDtkTopo_Link* left, CDtkTopo_Link* right) {
  (left ? left->m_next : m_first) = right;
  (right ? right->m_previous : m_last) = left;
}

void CDtkTopo_LinkList::Link(CDtkTopo_Link* position, CDtkTopo_Link* element) {
  // The far side goes first, as the second Connect overwrites the m_next that is read here.
  Connect(element, position ? position->m_next : m_first);
  Connect(position, element);
  element->m_list = this;
  ++m_count;
}

bool CDtkTopo_LinkList::Unlink(CDtkTopo_Link* element) {
  if (!element || element->m_list != this) return false;
  Connect(element->m_previous, element->m_next);
  element->m_previous = element->m_next = nullptr;
  element->m_list = nullptr;
  --m_count;
  return true;
}

void CDtkTopo_LinkList::MoveAfter(CDtkTopo_Link* position, CDtkTopo_Link* first,
                                  CDtkTopo_Link* last) {
  // Closing the gap first keeps position->m_next right when the run already stands behind
  // `position`: moving a b behind p in p a b c gives p a b c again.
  Connect(first->m_previous, last->m_next);
  Connect(last, position->m_next);
  Connect(position, first);
}
