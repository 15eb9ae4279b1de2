#include "numeric/BoxPairs.h"

#include "numeric/BoxTree.h"

std::vector<BoxPair> BoxPairs(std::span<const AxisBox> boxes) {
  std::vector<BoxPair> pairs = BoxPairs(boxes, boxes);
  std::erase_if(pairs, [](const BoxPair& pair) { return pair.first >= pair.second; });
  return pairs;
}

std::vector<BoxPair> BoxPairs(std::span<const AxisBox> first, std::span<const AxisBox> second) {
  const BoxTree tree(second);
  std::vector<BoxPair> pairs;
  for (size_t i = 0; i < first.size(); ++i) {
    for (const size_t j : tree.Meeting(first[i])) pairs.push_back({i, j});
  }
  return pairs;
}
