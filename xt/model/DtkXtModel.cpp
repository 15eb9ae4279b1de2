/*
 * Creates the nodes of one output, keeps them in writing order and finds them again by entity id.
 * Storage and order are separate: blocks hold the nodes until the model goes, while the table
 * holds pointers and can take a new one in its middle. Removal only marks a node, so its storage
 * and its entries in the id maps stay behind, and lookups must check for it.
 */
#include "xt/model/DtkXtModel.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "sources/util/BaseTypes/LargePages.h"
#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/entities/Dtk_Info.h"

DtkXtNode* DtkXtModel::IdMap::Find(uint32_t id) const {
  // Id 130 is slot 2 of page 2. A page is zeroed when it is made, so a slot that was never set
  // reads as null.
  const auto page = m_pages.find(id / kPageSize);
  return page == m_pages.end() ? nullptr : page->second[id % kPageSize];
}

DtkXtModel::Block::Block(size_t capacity)
    : m_capacity(capacity), m_nodes(Dtk_LargePageAllocator<DtkXtNode>().allocate(capacity)) {}

DtkXtModel::Block::~Block() {
  // Only the first m_count places hold constructed nodes, but deallocate needs the full capacity
  // that was allocated.
  std::destroy_n(m_nodes, m_count);
  Dtk_LargePageAllocator<DtkXtNode>().deallocate(m_nodes, m_capacity);
}

DtkXtNode& DtkXtModel::Block::Add() { return *std::construct_at(m_nodes + m_count++); }

// Blocks grow with the model: a small body asks for little, and a large one seldom.
DtkXtNode& DtkXtModel::NewNode() {
  constexpr size_t kSmallestBlock = 32, kLargestBlock = (8 << 20) / sizeof(DtkXtNode);
  // Half the table's size: 32 at first, 48 once 96 nodes are there. The deque leaves older blocks
  // in place when it grows, so references to nodes stay valid.
  if (m_blocks.empty() || m_blocks.back().IsFull())
    m_blocks.emplace_back(std::clamp(m_table.size() / 2, kSmallestBlock, kLargestBlock));
  return m_blocks.back().Add();
}

DtkXtNode& DtkXtModel::CreateNode(XMT_NodeType type, Dtk_EntityPtr entity, XtIdMap map,
                                  std::optional<size_t> position) {
  DtkXtNode& node = NewNode();
  node.type = type;
  node.isKept = makesKeptNodes;
  node.index = static_cast<int>(m_table.size());
  if (entity) {
    const Dtk_InfoPtr& info = entity->GetInfo();
    node.outputId = node.sourceId = info && info->GetId() >= 0 ? info->GetId() : m_nextId++;
    // The key is the entity's own id, not that of its attribute set. This must come before the
    // entity is moved into the node.
    if (map != XtIdMap::kNone) Map(map)[entity->GetId()] = &node;
    node.entity = std::move(entity);
  }
  const size_t place = std::min(position.value_or(m_table.size()), m_table.size());
  m_table.insert(m_table.begin() + static_cast<std::ptrdiff_t>(place), &node);
  return node;
}

void DtkXtModel::Truncate(size_t count) {
  for (; m_table.size() > count; m_table.pop_back()) m_table.back()->Remove();
  // GetRoot returns these pointers unchecked, so one that leads to a removed node has to become
  // null here.
  for (DtkXtNode*& root : m_roots) {
    if (root && root->IsRemoved()) root = nullptr;
  }
}

void DtkXtModel::SetNodeId(DtkXtNode& node, uint32_t id, XtIdMap map) {
  if (map != XtIdMap::kNone) Map(map)[id] = &node;
  node.outputId = static_cast<int32_t>(id);
}

DtkXtNode* DtkXtModel::FindNodeByEntityId(const Dtk_Entity& entity) const {
  for (const IdMap* map : {&m_ofBody, &m_ofOutput}) {
    if (DtkXtNode* node = map->Find(entity.GetId())) return node->IsRemoved() ? nullptr : node;
  }
  return nullptr;
}

// A new map: clearing would go through all buckets that a large body left, for each small one.
void DtkXtModel::ClearIdMaps(std::optional<XtIdMap> which) {
  for (const XtIdMap map : {XtIdMap::kOfBody, XtIdMap::kOfOutput}) {
    // Without an argument, value_or yields the map at hand, so both match.
    if (which.value_or(map) == map) Map(map) = IdMap();
  }
}

DtkXtNode& DtkXtModel::FindOrCreateRoot(XtAttribute kind) {
  DtkXtNode*& root = m_roots[static_cast<size_t>(kind)];
  if (root && !root->IsRemoved()) return *root;
  root = &CreateNode(kXmtAttributeDefinition, nullptr);
  root->ownRecordCount = 2;  // with its name
  root->definedKind = kind;
  return *root;
}

DtkXtNode& DtkXtModel::CreateAttributeList(DtkXtNode& part) {
  if (part.partner) part.partner->Remove();
  DtkXtNode& list = CreateNode(kXmtList, nullptr);
  list.ownRecordCount = 2;  // with its block of entries
  part.SetPartner(&list);
  return list;
}
