/*
 * Links nodes into chains, finds their lists and attributes, and counts their records. The common
 * links and the first list sit in the node itself; the rest goes to the extras, which edits create
 * on demand and queries do without. Removal leaves the links intact, so that a walk can step over
 * the node to its live neighbours.
 */
#include "xt/model/DtkXtNode.h"

#include <algorithm>
#include <utility>

#include "xt/model/GeometryValues.h"

// Constructor and destructor are defined here because the extras hold a unique_ptr to
// XtGeometryValues, which must be a complete type where it is deleted.
DtkXtNode::DtkXtNode() = default;
DtkXtNode::~DtkXtNode() = default;

void DtkXtNode::Remove() {
  type = kXmtNoNode;
  entity = nullptr;
}

// --- Chains ---

DtkXtNode::Links& DtkXtNode::EditLinks(XtChain kind) {
  // kFirstUser must not get here: its number lies beyond the three entries of m_links. The setters
  // sort it out first.
  return kind == XtChain::kOnGeometry ? EditExtras().onGeometry
                                      : m_links[static_cast<size_t>(kind)];
}

DtkXtNode* DtkXtNode::NearestLive(DtkXtNode* Links::*direction, XtChain kind) const {
  // In a ring whose other nodes are all removed, the walk comes back to this node: a live one gets
  // itself, a removed one null, which also ends the loop.
  DtkXtNode* node = LinksOf(kind).*direction;
  while (node && node->IsRemoved()) node = node == this ? nullptr : node->LinksOf(kind).*direction;
  return node;
}

DtkXtNode* DtkXtNode::GetNext(XtChain kind) const { return NearestLive(&Links::next, kind); }

DtkXtNode* DtkXtNode::GetPrevious(XtChain kind) const {
  return NearestLive(&Links::previous, kind);
}

void DtkXtNode::SetNext(XtChain kind, DtkXtNode* node) {
  if (kind != XtChain::kFirstUser) EditLinks(kind).next = node;
}

void DtkXtNode::SetPrevious(XtChain kind, DtkXtNode* node) {
  if (kind != XtChain::kFirstUser) EditLinks(kind).previous = node;
}

// --- Lists ---

const DtkXtNodeList* DtkXtNode::FindAttribute(XtList name) const {
  // An unused place has the name with the value 0, kSubInstances, so the name alone would give a
  // false match.
  if (m_list.Name() == name && !m_list.IsPlace()) return &m_list;
  if (!extras) return nullptr;
  const auto found = std::ranges::find(extras->lists, name, &DtkXtNodeList::Name);
  return found == extras->lists.end() ? nullptr : &*found;
}

DtkXtNodeList* DtkXtNode::FindAttribute(XtList name) {
  return const_cast<DtkXtNodeList*>(std::as_const(*this).FindAttribute(name));
}

DtkXtNodeList& DtkXtNode::FindOrAddAttribute(XtChain kind, XtList name) {
  if (DtkXtNodeList* const list = FindAttribute(name)) return *list;
  // The kind counts only when the list is new. Later lists go into a forward_list, whose elements
  // don't move, so references to them stay valid.
  if (m_list.IsPlace()) return m_list = DtkXtNodeList(kind, name, *this);
  return EditExtras().lists.emplace_front(kind, name, *this);
}

DtkXtNode* DtkXtNode::FirstOf(XtList name) const {
  const DtkXtNodeList* const list = FindAttribute(name);
  return list ? list->First() : nullptr;
}

// --- Partner, attributes, records ---

void DtkXtNode::SetPartner(DtkXtNode* node) {
  partner = node;
  if (node) node->partnerOf = this;
}

void DtkXtNode::AddReferencingNode(DtkXtNode& user) { EditExtras().users.push_back(&user); }

DtkXtNodeAttributes& DtkXtNode::GetAttributes() {
  std::unique_ptr<DtkXtNodeAttributes>& attributes = EditExtras().attributes;
  if (!attributes) attributes = std::make_unique<DtkXtNodeAttributes>();
  return *attributes;
}

DtkXtNodeAttributes* DtkXtNode::GetAttributesIfAny() const {
  return extras ? extras->attributes.get() : nullptr;
}

const DtkXtNodeAttributes* DtkXtNode::GetAttributesIfHas(XtAttribute kind) const {
  const DtkXtNodeAttributes* const attributes = GetAttributesIfAny();
  return attributes && attributes->Has(kind) ? attributes : nullptr;
}

const DtkXtNode::Extras& DtkXtNode::GetExtras() const {
  static const Extras kNone;
  return extras ? *extras : kNone;
}

DtkXtNode::Extras& DtkXtNode::EditExtras() {
  if (!extras) extras = std::make_unique<Extras>();
  return *extras;
}

int DtkXtNode::GetRecordCount(Records which) const {
  int count = ownRecordCount;
  // Geometry with one record of its own, a geometric partnerOf, two live users and three kinds of
  // attributes has 1, then 1 + 3 = 4, then 4 + 2 * 3 = 10 records.
  if (which != Records::kOwn) ForEachGeometricOwner([&](const DtkXtNode&) { ++count; });
  const auto* const attributes = which == Records::kWithAttributes ? GetAttributesIfAny() : nullptr;
  if (attributes) count += DtkXtNodeAttributes::kRecordsOfEach * attributes->CountKinds();
  return count;
}
