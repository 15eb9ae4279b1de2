#include "xt/records/NodeNumbering.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

namespace {

// Above this an entity's id would leave too little room for those that readers give out.
constexpr int32_t kLargestId = 1 << 30;

bool HasOwnId(XMT_NodeType type) {
  return type != kXmtNoNode && type != kXmtAssembly && type != kXmtBody && type != kXmtHalfedge &&
         type != kXmtPointerListBlock;
}

bool HasFirstRight(XMT_NodeType type) {
  return type == kXmtFace || type == kXmtEdge || type == kXmtVertex;
}

bool HasSecondId(const DtkXtNode& node) {
  return node.type == kXmtInstance || (node.type == kXmtShell && node.boundsSolid) ||
         (node.type == kXmtRegion && node.regionKind != XtRegionKind::kVoid);
}

// Its size follows the number of nodes, however large an id is.
class IdSet {
 public:
  explicit IdSet(size_t nodeCount) : m_small(2 * nodeCount) {}

  bool Has(int32_t id) const { return IsSmall(id) ? m_small[Slot(id)] : m_large.contains(id); }
  bool Add(int32_t id) {  // false when it was there
    if (!IsSmall(id)) return m_large.insert(id).second;
    const bool isNew = !m_small[Slot(id)];
    m_small[Slot(id)] = true;
    return isNew;
  }

 private:
  static size_t Slot(int32_t id) { return static_cast<size_t>(id); }
  bool IsSmall(int32_t id) const { return Slot(id) < m_small.size(); }

  std::vector<bool> m_small;
  std::unordered_set<int32_t> m_large;
};

class Ids {
 public:
  explicit Ids(size_t nodeCount) : m_wanted(nodeCount), m_taken(nodeCount) {}

  // Before any is given out.
  void NoteWish(const DtkXtNode& node) {
    if (HasOwnId(node.type) && IsUsable(node.sourceId)) m_wanted.Add(node.sourceId);
  }

  // The lowest one that no entity has.
  int32_t Fresh() {
    while (m_wanted.Has(m_next)) ++m_next;
    return m_next++;
  }
  int32_t OwnOrFresh(const DtkXtNode& node) {
    return IsUsable(node.sourceId) && m_taken.Add(node.sourceId) ? node.sourceId : Fresh();
  }

 private:
  static bool IsUsable(int32_t id) { return id > 0 && id <= kLargestId; }

  IdSet m_wanted, m_taken;
  int32_t m_next = 2;
};

// Answers the highest of them.
int32_t GiveIds(DtkXtNode& node, Ids& ids) {
  if (HasOwnId(node.type) && node.outputId == 0) node.outputId = ids.OwnOrFresh(node);
  int32_t lastFresh = 0;
  if (HasSecondId(node)) lastFresh = node.secondId = ids.Fresh();
  DtkXtNodeAttributes* const attributes = node.GetAttributesIfAny();
  if (attributes && !node.IsRemoved()) {
    for (const XtAttribute kind : kXtAttributes) {
      if (!attributes->Has(kind)) continue;
      lastFresh = attributes->recordIds[static_cast<size_t>(kind)] = ids.Fresh();
    }
  }
  return std::max(node.outputId, lastFresh);
}

// Answers whether there is a body.
bool GiveIds(const DtkXtModel& model, Ids& ids) {
  for (DtkXtNode* node : model.Nodes()) {
    node->outputId = HasFirstRight(node->type) && node->sourceId > 0 ? ids.OwnOrFresh(*node) : 0;
  }
  int32_t highest = 0;
  DtkXtNode* body = nullptr;
  std::vector<DtkXtNode*> assemblies;
  for (DtkXtNode* node : model.Nodes()) {
    if (node->type == kXmtAssembly) assemblies.push_back(node);
    if (node->index == 0) continue;
    if (node->type == kXmtBody) body = node;
    highest = std::max(highest, GiveIds(*node, ids));
    if (body) body->outputId = highest;
  }
  for (DtkXtNode* assembly : assemblies) assembly->outputId = highest;
  return body != nullptr;
}

// The attributes of the root lie where its place among the nodes is.
void GiveIndices(const DtkXtModel& model, const DtkXtNode* root, Ids& ids) {
  using Records = DtkXtNode::Records;
  int next = root && root->GetRecordCount(Records::kWithOwners) > 0 ? 2 : 1;
  for (DtkXtNode* node : model.Nodes()) {
    ids.NoteWish(*node);
    const int records = node->GetRecordCount(Records::kWithOwners);
    node->index = records == 0 ? 0 : node == root ? 1 : next;
    if (records == 0) continue;
    DtkXtNodeAttributes* const attributes = node->GetAttributesIfAny();
    if (attributes) attributes->SetBaseIndex(next + records);
    next += attributes ? node->GetRecordCount(Records::kWithAttributes) : records;
  }
}

}  // namespace

bool NumberNodes(const DtkXtModel& model, DtkXtNode* root) {
  Ids ids(model.NodeCount());
  GiveIndices(model, root, ids);
  return GiveIds(model, ids);
}
