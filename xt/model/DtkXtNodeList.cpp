/*
 * Keeps the ends of a list, while the links between lie in the members under the list's kind.
 * Walks skip removed members and stop at the last one, so neither a ring nor an old link behind
 * the end leads them astray. A list of kind kFirstUser has no links and can show only its first
 * node.
 */
#include "xt/model/DtkXtNodeList.h"

#include "xt/model/DtkXtNode.h"

void DtkXtNodeList::Link(DtkXtNode* before, DtkXtNode* after) const {
  if (before) before->SetNext(m_kind, after);
  if (after) after->SetPrevious(m_kind, before);
}

void DtkXtNodeList::Adopt(DtkXtNode& node) const {
  node.SetOwner(m_kind, m_owner);
  // The basis curve gets only the owner; it isn't linked into the chain.
  if (node.type == kXmtTrimmedCurve && node.partner) node.partner->SetOwner(m_kind, m_owner);
}

void DtkXtNodeList::Append(DtkXtNode* node) {
  if (!node) return;
  if (m_last) Link(m_last, node);
  m_last = node;
  if (!m_first) m_first = node;
  Adopt(*node);
}

void DtkXtNodeList::Prepend(DtkXtNode* node) {
  if (!node) return;
  if (m_first) Link(node, m_first);
  m_first = node;
  if (!m_last) m_last = node;
  Adopt(*node);
}

void DtkXtNodeList::MoveAfter(DtkXtNode& reference, DtkXtNode& node) {
  if (!m_first) return Append(&node);
  if (!HasLinks() || &reference == &node || node.GetPrevious(m_kind) == &reference) return;
  // A copy, since the next lines change these links. Moving D behind A in A B C D first joins up
  // the rest, then gives A D B C.
  const auto [after, before, owner] = node.LinksOf(m_kind);
  Link(before, after);
  if (m_first == &node) m_first = after;
  if (m_last == &node) m_last = before;
  // This reads the reference's old next, which the following line overwrites.
  Link(&node, reference.LinksOf(m_kind).next);
  Link(&reference, &node);
  if (m_last == &reference) m_last = &node;
}

void DtkXtNodeList::Close() { Link(m_last, m_first); }

DtkXtNode* DtkXtNodeList::First() const {
  return m_first && m_first->IsRemoved() ? After(*m_first) : m_first;
}

DtkXtNode* DtkXtNodeList::After(const DtkXtNode& member) const {
  if (!HasLinks()) return nullptr;
  for (const DtkXtNode* at = &member; at != m_last;) {
    DtkXtNode* const next = at->LinksOf(m_kind).next;
    if (!next || next == m_first) break;
    if (!next->IsRemoved()) return next;
    at = next;
  }
  return nullptr;
}

DtkXtNode* DtkXtNodeList::GetAt(size_t position) const {
  DtkXtNode* member = First();
  for (; member && position > 0; --position) member = After(*member);
  return member;
}

size_t DtkXtNodeList::Count(size_t atMost) const {
  size_t count = 0;
  for (const DtkXtNode* at = First(); at && count < atMost; at = After(*at)) ++count;
  return count;
}
