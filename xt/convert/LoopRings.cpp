/*
 * Merges the loops of one face that share a vertex by swapping links in circular chains of fins. A
 * union-find over the ring indices tells whether two fins at a vertex still lie in different
 * cycles, so that a swap joins two cycles and doesn't split one. Joining has to come before
 * AppendRing, which hangs a surviving loop and its fins into the face.
 */
#include "xt/convert/LoopRings.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

#include "xt/convert/FinLinks.h"

namespace {

// Which ring each has become a part of: the earliest of those that were joined.
class JoinedRings {
 public:
  explicit JoinedRings(size_t count) : m_partOf(count) {
    std::iota(m_partOf.begin(), m_partOf.end(), size_t{0});
  }

  size_t Whole(size_t ring) {
    while (m_partOf[ring] != ring) ring = m_partOf[ring] = m_partOf[m_partOf[ring]];
    return ring;
  }

  bool Join(size_t a, size_t b) {  // false when they are one already
    a = Whole(a), b = Whole(b);
    // The smaller index stays the root, so the earliest ring of a group is the one that keeps its
    // loop node.
    m_partOf[std::max(a, b)] = std::min(a, b);
    return a != b;
  }

 private:
  std::vector<size_t> m_partOf;
};

bool IsOfOneVertex(const XtLoopRing& ring) { return ring.fins[0]->finSense == XtFinSense::kNone; }

void LinkFins(const XtLoopRing& ring) {
  for (size_t i = 0; i < ring.fins.size(); ++i)
    ring.fins[i]->SetNext(XtChain::kMember, ring.fins[(i + 1) % ring.fins.size()]);
}

// With the cycles a, b and c, d, an exchange at a and c gives the one cycle a, d, c, b. Within a
// single cycle it would cut that in two.
void ExchangeSuccessors(DtkXtNode& a, DtkXtNode& b) {
  DtkXtNode* const afterA = a.GetNext(XtChain::kMember);
  a.SetNext(XtChain::kMember, b.GetNext(XtChain::kMember));
  b.SetNext(XtChain::kMember, afterA);
}

void ReadFins(XtLoopRing& ring) {
  ring.fins.resize(1);
  for (DtkXtNode* fin = ring.fins[0]; (fin = fin->GetNext(XtChain::kMember)) != ring.fins[0];)
    ring.fins.push_back(fin);
}

bool DoSomeMeet(const std::vector<XtLoopRing>& rings) {
  std::vector<const DtkXtNode*> vertices;
  vertices.reserve(rings.size());
  for (const XtLoopRing& ring : rings)
    for (const DtkXtNode* fin : ring.fins) vertices.push_back(VertexOf(*fin));
  std::ranges::sort(vertices);
  return std::ranges::adjacent_find(vertices) != vertices.end();
}

}  // namespace

void JoinRingsThatMeet(std::vector<XtLoopRing>& rings) {
  if (rings.size() < 2 || !DoSomeMeet(rings)) return;
  struct Arrival {
    size_t ring;
    DtkXtNode* fin;
  };
  std::unordered_map<const DtkXtNode*, Arrival> firstAt;  // by vertex
  JoinedRings joined(rings.size());
  for (size_t i = 0; i < rings.size(); ++i) {
    LinkFins(rings[i]);
    if (IsOfOneVertex(rings[i])) continue;
    for (DtkXtNode* fin : rings[i].fins) {
      // The first fin at a vertex meets itself here, so Join answers false and no link changes.
      // The same goes for a ring that comes back to its own vertex.
      const Arrival first = firstAt.try_emplace(VertexOf(*fin), Arrival{i, fin}).first->second;
      if (joined.Join(first.ring, i)) ExchangeSuccessors(*first.fin, *fin);
    }
  }

  for (size_t i = 0; i < rings.size(); ++i) {
    DtkXtNode& fin = *rings[i].fins[0];
    // By now the vertices of all longer rings are entered, so the place of a one-vertex ring among
    // them doesn't matter. Of two such rings at one vertex the earlier stays.
    if (IsOfOneVertex(rings[i]) && !firstAt.try_emplace(VertexOf(fin)).second) fin.Remove();
    if (fin.IsRemoved() || joined.Whole(i) != i)
      rings[i].loop->Remove();
    else
      ReadFins(rings[i]);
  }
  std::erase_if(rings, [](const XtLoopRing& ring) { return ring.loop->IsRemoved(); });
}

void AppendRing(DtkXtNode& face, const XtLoopRing& ring) {
  DtkXtNodeList& fins = ring.loop->FindOrAddAttribute(XtChain::kMember, XtList::kFins);
  for (DtkXtNode* fin : ring.fins) fins.Append(fin);
  fins.Close();
  face.FindOrAddAttribute(XtChain::kMember, XtList::kLoops).Append(ring.loop);
}
