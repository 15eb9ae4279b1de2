// One node of the transmit data that are being made: it stands for one record, or for a few that
// follow each other.
#pragma once

#include <array>
#include <cstdint>
#include <forward_list>
#include <memory>
#include <vector>

#include "sources/util/Handles.h"
#include "xt/graph/NodeTypes.h"
#include "xt/model/DtkXtNodeAttributes.h"
#include "xt/model/DtkXtNodeList.h"

struct XtGeometryValues;

enum class XtBodyType : uint8_t { kSolid = 1, kWire = 2, kSheet = 3, kGeneral = 6 };
// A closed sheet is laid out as a solid, but is void inside.
enum class XtRegionKind : uint8_t { kVoid = 0, kSolid = 1, kClosedSheet = 2 };
enum class XtVertexKind : uint8_t { kOfFaces, kAlone, kOfWire };
enum class XtFinSense : uint8_t {
  kAgainst = 0,  // its edge
  kAlong = 1,
  kNone = 2,  // the fin of a vertex loop
  kWireAlong = 3,
  kWireAgainst = 4,
};
inline bool RunsAlong(XtFinSense sense) {
  return sense == XtFinSense::kAlong || sense == XtFinSense::kWireAlong;
}

inline bool DtkXt_IsTopologyNodeType(int type) {
  return type >= kXmtAssembly && type <= kXmtRegion;
}

// The model owns the nodes, and they never move. All pointers lead to nodes of the same model.
// A large body has millions of them, and most of the time goes into fetching them from memory. So
// what passes over all nodes lies together in front, and what few of them have lies elsewhere.
struct DtkXtNode {
  DtkXtNode();
  DtkXtNode(const DtkXtNode&) = delete;
  DtkXtNode& operator=(const DtkXtNode&) = delete;
  ~DtkXtNode();

  // A removed node stays in the model. It isn't written, and nothing that is written refers to it.
  bool IsRemoved() const { return type == kXmtNoNode; }
  void Remove();

  // --- Chains. Next and previous pass over removed nodes ---
  DtkXtNode* GetNext(XtChain kind) const;
  DtkXtNode* GetPrevious(XtChain kind) const;
  void SetNext(XtChain kind, DtkXtNode* node);
  void SetPrevious(XtChain kind, DtkXtNode* node);
  DtkXtNode* GetOwner(XtChain kind) const {
    return kind == XtChain::kFirstUser ? m_firstUser : LinksOf(kind).owner;
  }
  void SetOwner(XtChain kind, DtkXtNode* node) {
    (kind == XtChain::kFirstUser ? m_firstUser : EditLinks(kind).owner) = node;
  }

  // --- The lists that it owns; they stay where they are ---
  DtkXtNodeList* FindAttribute(XtList name);  // null when there is none
  const DtkXtNodeList* FindAttribute(XtList name) const;
  DtkXtNodeList& FindOrAddAttribute(XtChain kind, XtList name);
  DtkXtNode* FirstOf(XtList name) const;  // null also without the list

  // The geometry of a face, edge, fin or vertex; what geometry is built on; the attribute list of a
  // part. This node becomes the `partnerOf` of it.
  void SetPartner(DtkXtNode* node);

  // Geometry that is built on this: offsets and the curves of fins on a surface. A `partnerOf` that
  // is geometry counts by itself. Each has a record behind the node's own.
  void AddReferencingNode(DtkXtNode& user);
  template <class Visit>
  void ForEachGeometricOwner(Visit visit) const;

  DtkXtNodeAttributes& GetAttributes();             // made on first use
  DtkXtNodeAttributes* GetAttributesIfAny() const;  // null until then
  const DtkXtNodeAttributes* GetAttributesIfHas(XtAttribute kind) const;

  enum class Records { kOwn, kWithOwners, kWithAttributes };  // each includes those before
  int GetRecordCount(Records which) const;

  Dtk_EntityPtr entity;  // what it was made from; may be null
  DtkXtNode *partner = nullptr, *partnerOf = nullptr;
  struct Extras;                    // what few nodes have
  std::unique_ptr<Extras> extras;   // may be null
  const Extras& GetExtras() const;  // empty ones when it has none
  Extras& EditExtras();

  XMT_NodeType type = kXmtNoNode;
  int ownRecordCount = 1;  // 0: not written
  int index = 0;           // its position in the model; once numbered, that of its first record
  int32_t sourceId = 0;    // that of the entity's attribute set, or one of the model's
  int32_t outputId = 0;
  bool isKept = false;  // made from kept transmit data, and linked as it is to be written

  // --- Each of these counts for the types that it names ---
  XtBodyType bodyType = XtBodyType::kSolid;
  XtRegionKind regionKind = XtRegionKind::kVoid;  // two records unless it is void or kept
  XtFinSense finSense = XtFinSense::kAgainst;
  XtVertexKind vertexKind = XtVertexKind::kOfFaces;
  XtAttribute definedKind = XtAttribute::kColour;  // attribute definition
  bool boundsSolid = false;                        // shell; then it has two records
  bool isForwardInShell = true;                    // face: it looks the way of its entity's surface
  bool isWireEdge = false;                         // edge
  bool isPositive = true;                          // the sense of a face, a curve or a surface
  bool isInParameterSpace = false;                 // the B-curve and the trimmed curve of a fin
  bool isAtCurveEnd = false;                       // point whose entity is a curve; else its start
  int32_t secondId = 0;         // of the second record of a region, a shell or an instance
  uint32_t transformIndex = 0;  // of an instance, among those of the context
  double tolerance = 0;         // of an edge or a vertex, in millimetres

 private:
  friend class DtkXtNodeList;

  // Its place in the chain of one kind.
  struct Links {
    DtkXtNode *next = nullptr, *previous = nullptr, *owner = nullptr;
  };
  const Links& LinksOf(XtChain kind) const;
  Links& EditLinks(XtChain kind);  // not of kFirstUser
  DtkXtNode* NearestLive(DtkXtNode* Links::*direction, XtChain kind) const;

  DtkXtNodeList m_list;  // the first that it got
  DtkXtNode* m_firstUser = nullptr;
  std::array<Links, 3> m_links;  // of the kinds before kOnGeometry
};

struct DtkXtNode::Extras {
  std::unique_ptr<DtkXtNodeAttributes> attributes;  // may be null
  std::unique_ptr<const XtGeometryValues> values;   // of geometry, in value mode

  Links onGeometry;
  std::vector<DtkXtNode*> users;
  std::forward_list<DtkXtNodeList> lists;  // but for the first
};

inline const DtkXtNode::Links& DtkXtNode::LinksOf(XtChain kind) const {
  static constexpr Links kNone;
  if (kind < XtChain::kOnGeometry) return m_links[static_cast<size_t>(kind)];
  return kind == XtChain::kOnGeometry && extras ? extras->onGeometry : kNone;
}

template <class Visit>
void DtkXtNode::ForEachGeometricOwner(Visit visit) const {
  const bool isShareable = type > kXmtPoint && !isInParameterSpace;
  if (isShareable && partnerOf && partnerOf->type > kXmtPoint) visit(*partnerOf);
  if (!extras) return;
  for (const DtkXtNode* user : extras->users) {
    // The trimmed curve of a fin stands for the SP-curve under it.
    const bool isWrapper = user->type == kXmtTrimmedCurve && user->partner && user->partner != this;
    if (!user->IsRemoved()) visit(isWrapper ? *user->partner : *user);
  }
}
