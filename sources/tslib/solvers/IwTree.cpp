/*
 * Builds trees of boxes from the leaves up, or a tree of a single leaf around a point.
 */
#include "sources/tslib/solvers/IwTree.h"

IwTree::IwTree(const IwVector3d& point, double tolerance, IwTreeNode* rootStorage,
               IwPointRecord* pointStorage)
    : IwTree(nullptr, nullptr) {
  const IwExtent3d box(point, point);
  IwTreeNode& root = rootStorage ? *rootStorage : m_nodes.emplace_back();
  // Only the node's box is widened by the tolerance; the point record below keeps the bare box of
  // the point.
  root = {.tree = this, .box = box.Widened(tolerance)};
  m_root = &root;
  if (!pointStorage) return;
  *pointStorage = {box};
  root.kind = IwNodeKind::kPoint;
  root.point = pointStorage;
}

IwTreeNode& IwTree::AddLeaf(const IwExtent3d& box) {
  return m_nodes.emplace_back(IwTreeNode{.tree = this, .box = box});
}

IwTreeNode& IwTree::AddParent(IwTreeNode& first, IwTreeNode& second) {
  // The union keeps the rule that a parent's box holds those of its children.
  IwTreeNode& parent = AddLeaf(first.box.Union(second.box));
  parent.first = &first;
  parent.second = &second;
  first.parent = second.parent = &parent;
  return parent;
}
