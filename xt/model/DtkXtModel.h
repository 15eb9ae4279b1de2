// The nodes of one output, in the order in which they are written.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>
#include <unordered_map>
#include <vector>

#include "xt/model/DtkXtNode.h"

// Where a node can be found by the id of its entity.
enum class XtIdMap { kNone, kOfBody, kOfOutput };

class DtkXtModel {
 public:
  // A node for the entity, which may be null, at the end or at this position. Its id is that of the
  // entity's attribute set, else the next one of the model.
  DtkXtNode& CreateNode(XMT_NodeType type, Dtk_EntityPtr entity, XtIdMap map = XtIdMap::kNone,
                        std::optional<size_t> position = std::nullopt);
  void Truncate(size_t count);  // nothing that stays may be linked to what goes

  size_t NodeCount() const { return m_table.size(); }
  DtkXtNode* GetNode(size_t position) const {  // null beyond the end
    return position < m_table.size() ? m_table[position] : nullptr;
  }
  const std::vector<DtkXtNode*>& Nodes() const { return m_table; }

  void SetNodeId(DtkXtNode& node, uint32_t id, XtIdMap map);
  DtkXtNode* FindNodeByEntityId(const Dtk_Entity& entity) const;  // never a removed one
  void ClearIdMaps(std::optional<XtIdMap> which = std::nullopt);  // both, or that one

  // The definition of a kind of attributes: null until somebody asks for it to be made.
  DtkXtNode* GetRoot(XtAttribute kind) const { return m_roots[static_cast<size_t>(kind)]; }
  DtkXtNode& FindOrCreateRoot(XtAttribute kind);
  // A new list of the attributes of a body or an assembly, as its partner.
  DtkXtNode& CreateAttributeList(DtkXtNode& part);

  bool makesKeptNodes = false;  // what new nodes get as `isKept`

 private:
  // The entities of a body have ids that lie close together, so they share pages.
  class IdMap {
   public:
    DtkXtNode*& operator[](uint32_t id) { return m_pages[id / kPageSize][id % kPageSize]; }
    DtkXtNode* Find(uint32_t id) const;  // null when there is none

   private:
    static constexpr uint32_t kPageSize = 64;
    std::unordered_map<uint32_t, std::array<DtkXtNode*, kPageSize>> m_pages;
  };

  // Room for a fixed number of nodes, which never move. Each is made when it is asked for: by the
  // time that it is used, one of many made at once has left the cache.
  class Block {
   public:
    explicit Block(size_t capacity);
    Block(const Block&) = delete;
    Block& operator=(const Block&) = delete;
    ~Block();

    bool IsFull() const { return m_count == m_capacity; }
    DtkXtNode& Add();

   private:
    size_t m_capacity, m_count = 0;
    DtkXtNode* m_nodes;
  };

  DtkXtNode& NewNode();
  IdMap& Map(XtIdMap map) { return map == XtIdMap::kOfBody ? m_ofBody : m_ofOutput; }

  std::deque<Block> m_blocks;
  std::vector<DtkXtNode*> m_table;
  std::array<DtkXtNode*, kXtAttributeSlots> m_roots{};
  IdMap m_ofBody, m_ofOutput;
  int32_t m_nextId = 1;
};
