// A tree of boxes along the axes, which the global solvers walk. A node has two children or none,
// its box holds theirs, and the first child comes first along the curve.
#pragma once

#include "include/tslib/IwExtent.h"
#include "include/tslib/IwObject.h"
#include "sources/tslib/base/IwMemBlockMgr.h"

class IwTree;
struct IwCurveSpanRange;

enum class IwNodeKind : std::uint32_t {
  kBare = 0,
  kSpan = 1,
  kRange = 2,
  kBlock = 3,  // solvers split it only into other blocks
  kPoint = 8,
};

struct IwPointRecord {
  IwExtent3d box;
};

struct IwTreeNode {
  const IwTree* tree = nullptr;
  const IwTreeNode* parent = nullptr;
  const IwTreeNode* first = nullptr;
  const IwTreeNode* second = nullptr;
  IwExtent3d box{};
  IwNodeKind kind = IwNodeKind::kBare;
  const IwCurveSpanRange* range = nullptr;  // of a span or a range
  const IwPointRecord* point = nullptr;

  bool IsSplittable() const {
    return first && (kind != IwNodeKind::kBlock || first->kind == IwNodeKind::kBlock);
  }
};

class IwTree : public IwObject {
 public:
  IwTree(IwContext* context, const IwObject* owner)
      : IwObject(context), m_owner(owner), m_nodes(IwMemoryOf(context)) {}
  // One leaf, widened by the tolerance. Storage that is given stays the caller's.
  IwTree(const IwVector3d& point, double tolerance, IwTreeNode* rootStorage = nullptr,
         IwPointRecord* pointStorage = nullptr);
  IwTree(const IwTree&) = delete;
  IwTree& operator=(const IwTree&) = delete;

  IwType GetType() const override { return IwType::kTree; }
  void Dump() const override {}

  const IwObject* GetOwner() const { return m_owner; }
  const IwTreeNode* GetRoot() const { return m_root; }  // null until it is set

  // For the owner, who builds from the leaves up. Nodes last as long as the tree.
  IwTreeNode& AddLeaf(const IwExtent3d& box);
  IwTreeNode& AddParent(IwTreeNode& first, IwTreeNode& second);
  void SetRoot(const IwTreeNode& root) { m_root = &root; }

 private:
  const IwTreeNode* m_root = nullptr;
  const IwObject* m_owner;
  IwMemBlockMgr<IwTreeNode> m_nodes;
};
