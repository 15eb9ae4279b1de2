// A list of nodes that another node owns. The members carry the links.
#pragma once

#include <cstddef>
#include <cstdint>

struct DtkXtNode;

// A node can be in one list of each kind at a time, and has an owner of each kind.
enum class XtChain : uint8_t {
  // The regions of a body, shells of a region, faces of a shell, loops of a face, fins of a loop,
  // instances of an assembly. Owner of an intersection or a blend: its first surface.
  kMember,
  // The fins of an edge, shells of a void region, instances of a part, the lone vertex of a shell.
  // Owner of an SP-curve: its surface.
  kAcross,
  // What a body lists by kind, the wire edges of a shell, the fins that end in a vertex.
  kListed,
  // The faces on one surface, the edges on one curve. Owner of an intersection or a blend: its
  // second surface.
  kOnGeometry,
  kFirstUser,  // of geometry. An owner only: there are no links of this kind
};

enum class XtList : uint8_t {
  kSubInstances,  // also the parts of a file
  kReferringInstances,
  kRegions,
  kShells,
  kFaces,
  kLoops,
  kFins,
  kEdges,
  kVertices,
  kPoints,
  kCurves,
  kPolylines,
  kSurfaces,
  kMeshSurfaces,
};
inline constexpr size_t kXtLists = 14;  // for tables by name

// Removed nodes keep their place, but no query answers or counts them.
class DtkXtNodeList {
 public:
  DtkXtNodeList() = default;  // a place for one
  DtkXtNodeList(XtChain kind, XtList name, DtkXtNode& owner)
      : m_owner(&owner), m_kind(kind), m_name(name) {}

  XtList Name() const { return m_name; }
  DtkXtNode& Owner() const { return *m_owner; }
  bool IsPlace() const { return m_owner == nullptr; }

  // The node, and the basis of a trimmed curve, get the list's owner. Null is ignored.
  void Append(DtkXtNode* node);
  void Prepend(DtkXtNode* node);
  void MoveAfter(DtkXtNode& reference, DtkXtNode& node);  // both are members
  void Close();                                           // into a ring

  DtkXtNode* First() const;                         // null when there is none
  DtkXtNode* After(const DtkXtNode& member) const;  // null behind the last, in a ring too
  DtkXtNode* GetAt(size_t position) const;          // by a walk; null beyond the end
  size_t Count(size_t atMost = SIZE_MAX) const;     // by a walk that ends there
  bool IsEmpty() const { return First() == nullptr; }

  // `for (DtkXtNode& member : list)`
  struct Iterator {
    const DtkXtNodeList* list;
    DtkXtNode* node;

    DtkXtNode& operator*() const { return *node; }
    Iterator& operator++() { return node = list->After(*node), *this; }
    bool operator==(const Iterator&) const = default;
  };
  Iterator begin() const { return {this, First()}; }
  Iterator end() const { return {this, nullptr}; }

 private:
  bool HasLinks() const { return m_kind != XtChain::kFirstUser; }
  void Link(DtkXtNode* before, DtkXtNode* after) const;
  void Adopt(DtkXtNode& node) const;

  DtkXtNode *m_first = nullptr, *m_last = nullptr;
  DtkXtNode* m_owner = nullptr;
  XtChain m_kind{};
  XtList m_name{};
};
