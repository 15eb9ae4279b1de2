#include "xt/graph/AttributeDefinitionList.h"

#include <algorithm>
#include <set>

#include "xt/graph/NodeTypes.h"

namespace {

size_t SlotsOf(const XMT_Lowlevel& graph, int block) {
  return static_cast<size_t>(graph.GetVariableCount(block));
}

}  // namespace

std::vector<int> AttributeDefinitionList::AttributesOf(int definition) const {
  const std::vector<int> firsts = FirstAttributes();
  const auto first = std::ranges::find_if(firsts, [&](int attribute) {
    return m_graph.GetNodeRefField(attribute, "definition") == definition;
  });
  std::vector<int> chain;
  for (int link = first == firsts.end() ? 0 : *first; m_graph.HasNode(link);
       link = m_graph.GetNodeRefField(link, "next_of_type")) {
    if (std::ssize(chain) == m_graph.GetNodeCount()) break;  // it runs into itself
    chain.push_back(link);
  }
  return chain;
}

void AttributeDefinitionList::Append(int attribute) {
  const int definition = m_graph.GetNodeRefField(attribute, "definition");
  const auto [known, isNew] = m_last.try_emplace(definition, 0);
  int& last = known->second;
  if (isNew) {
    const std::vector<int> chain = AttributesOf(definition);
    if (!chain.empty()) last = chain.back();
  }
  if (last != 0) {
    m_graph.SetField(last, "next_of_type", attribute);
    m_graph.SetField(attribute, "previous_of_type", last);
  } else {
    std::vector<int> firsts = FirstAttributes();
    firsts.push_back(attribute);
    StoreFirstAttributes(firsts);
  }
  last = attribute;
}

bool AttributeDefinitionList::Remove(int attribute) {
  const int previous = m_graph.GetNodeRefField(attribute, "previous_of_type");
  const int next = m_graph.GetNodeRefField(attribute, "next_of_type");
  m_graph.SetField(previous, "next_of_type", next);
  m_graph.SetField(next, "previous_of_type", previous);
  if (next == 0) m_last.erase(m_graph.GetNodeRefField(attribute, "definition"));
  std::vector<int> firsts = previous == 0 ? FirstAttributes() : std::vector<int>();
  const auto first = std::ranges::find(firsts, attribute);
  if (first != firsts.end()) {
    *first = next;
    std::erase(firsts, 0);
    StoreFirstAttributes(firsts);
  }
  return previous != 0 || next != 0;
}

int AttributeDefinitionList::MakeList() {
  constexpr int kAttributeChains = 4;
  const int list = m_graph.AppendNode(kXmtList);
  const int block = m_graph.AppendNode(kXmtPointerListBlock, 1);
  m_graph.SetField(list, "list_type", kAttributeChains);
  m_graph.SetField(list, "notransmit", 1);
  m_graph.SetField(list, "owner", m_part);
  m_graph.SetField(list, "block_length", 1);
  m_graph.SetField(list, "list_block", block);
  m_graph.SetField(m_part, "attribute_chains", list);
  return list;
}

std::vector<int> AttributeDefinitionList::Blocks() const {
  std::vector<int> blocks;
  std::set<int> seen;
  for (int block = m_graph.GetNodeRefField(List(), "list_block"); m_graph.HasNode(block);
       block = m_graph.GetNodeRefField(block, "next_block")) {
    if (!seen.insert(block).second) break;
    blocks.push_back(block);
  }
  return blocks;
}

std::vector<int> AttributeDefinitionList::FirstAttributes() const {
  std::vector<int> firsts;
  for (const int block : Blocks()) {
    const std::vector<int> slots = m_graph.GetNodeRefArrayField(block, "entries");
    const auto used =
        std::clamp<std::ptrdiff_t>(m_graph.GetIntField(block, "n_entries"), 0, std::ssize(slots));
    firsts.insert(firsts.end(), slots.begin(), slots.begin() + used);
  }
  return firsts;
}

// Fills the blocks in turn. When all are full, one new block with twice as many slots takes all
// entries; the old ones stay in the data, as do blocks that are no longer needed.
void AttributeDefinitionList::StoreFirstAttributes(const std::vector<int>& attributes) {
  const int list = m_graph.HasNode(List()) ? List() : MakeList();
  std::vector<int> blocks = Blocks();
  blocks.insert(blocks.end(), m_spareBlocks.begin(), m_spareBlocks.end());
  m_spareBlocks.clear();
  size_t slots = 0;
  for (const int block : blocks) slots += SlotsOf(m_graph, block);
  if (attributes.size() > slots) {
    slots = std::max(2 * slots, attributes.size());
    blocks = {m_graph.AppendNode(kXmtPointerListBlock, slots)};
    m_graph.SetField(list, "block_length", static_cast<int64_t>(slots));
  }
  m_graph.SetField(list, "list_length", std::ssize(attributes));
  m_graph.SetField(list, "list_block", blocks.front());
  m_graph.SetField(list, "finger_block", blocks.front());
  m_graph.SetField(list, "finger_index", 1);
  FillBlocks(blocks, attributes);
}

void AttributeDefinitionList::FillBlocks(const std::vector<int>& blocks,
                                         std::span<const int> attributes) {
  int previous = 0;
  for (const int block : blocks) {
    const size_t count = std::min(attributes.size(), SlotsOf(m_graph, block));
    std::vector<int> entries(SlotsOf(m_graph, block));
    std::ranges::copy(attributes.first(count), entries.begin());
    m_graph.SetArrayField(block, "entries", entries);
    m_graph.SetField(block, "n_entries", static_cast<int64_t>(count));
    m_graph.SetField(block, "next_block", 0);
    if (count > 0) {
      m_graph.SetField(previous, "next_block", block);
    } else if (previous != 0) {
      m_spareBlocks.push_back(block);
    }
    attributes = attributes.subspan(count);
    previous = block;
  }
}
