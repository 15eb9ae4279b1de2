#include "xt/model/DtkXtNode.h"

#include <algorithm>
#include <utility>

#include "xt/model/GeometryValues.h"

DtkXtNode::DtkXtNode() = default;
DtkXtNode::~DtkXtNode() = default;

void DtkXtNode::Remove() {
  type = kXmtNoNode;
  entity = nullptr;
}

// --- Chains ---

DtkXtNode* DtkXtNode::NearestLive(Links DtkXtNode::*links, XtChain kind) const {
  const auto slot = static_cast<size_t>(kind);
  if (slot >= kLinkedChains) return nullptr;
  DtkXtNode* node = (this->*links)[slot];
  while (node && node->IsRemoved()) node = node == this ? nullptr : (node->*links)[slot];
  return node;
}

DtkXtNode* DtkXtNode::GetNext(XtChain kind) const { return NearestLive(&DtkXtNode::m_next, kind); }

DtkXtNode* DtkXtNode::GetPrevious(XtChain kind) const {
  return NearestLive(&DtkXtNode::m_previous, kind);
}

void DtkXtNode::SetNext(XtChain kind, DtkXtNode* node) {
  if (kind != XtChain::kFirstUser) m_next[static_cast<size_t>(kind)] = node;
}

void DtkXtNode::SetPrevious(XtChain kind, DtkXtNode* node) {
  if (kind != XtChain::kFirstUser) m_previous[static_cast<size_t>(kind)] = node;
}

// --- Lists ---

const DtkXtNodeList* DtkXtNode::FindAttribute(XtList name) const {
  const auto found = std::ranges::find(m_lists, name, &DtkXtNodeList::Name);
  return found == m_lists.end() ? nullptr : &*found;
}

DtkXtNodeList* DtkXtNode::FindAttribute(XtList name) {
  return const_cast<DtkXtNodeList*>(std::as_const(*this).FindAttribute(name));
}

DtkXtNodeList& DtkXtNode::FindOrAddAttribute(XtChain kind, XtList name) {
  DtkXtNodeList* const list = FindAttribute(name);
  return list ? *list : m_lists.emplace_front(kind, name, *this);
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

DtkXtNodeAttributes& DtkXtNode::GetAttributes() {
  if (!attributes) attributes = std::make_unique<DtkXtNodeAttributes>();
  return *attributes;
}

const DtkXtNodeAttributes* DtkXtNode::GetAttributesIfHas(XtAttribute kind) const {
  return attributes && attributes->Has(kind) ? attributes.get() : nullptr;
}

int DtkXtNode::GetRecordCount(Records which) const {
  int count = ownRecordCount;
  if (which != Records::kOwn) ForEachGeometricOwner([&](const DtkXtNode&) { ++count; });
  if (which == Records::kWithAttributes && attributes) {
    count += DtkXtNodeAttributes::kRecordsOfEach * attributes->CountKinds();
  }
  return count;
}
