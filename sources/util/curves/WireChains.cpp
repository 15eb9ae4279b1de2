/*
 * Sorts the edges or curves of a wire into chains by comparing their ends. For edges, a first pass
 * makes each closed one a chain of its own; a second takes the open ones in order and either joins
 * each to the last chain, sharing the vertex, or starts a new chain. For curves, the open ones go
 * into a pool, from which TakeChain removes the first and what joins it at either end, until the
 * pool is empty. Curves are turned round where needed, whereas edges only get a sense.
 */
#include "sources/util/curves/WireChains.h"

#include <algorithm>
#include <deque>
#include <list>
#include <optional>
#include <utility>

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/TopologyCopy.h"

namespace {

// Strictly nearer, so at tolerance 0 even equal points count as apart.
bool AreNear(const Dtk_pnt& a, const Dtk_pnt& b, double tolerance) {
  return (a - b).SquareNorm() < tolerance * tolerance;
}

// The control points enclose the curve.
bool IsSpeck(const Dtk_Curve& curve, double tolerance) {
  // A curve without a NURBS form is never tested by the loop and counts as a speck.
  const Dtk_NurbsCurvePtr form = curve.ToNurbs();
  for (size_t i = 0; form && i < form->GetNumPoints(); ++i)
    if (!AreNear(form->GetPoint(i), curve.StartPoint(), tolerance)) return false;
  return true;
}

// Whether the curve goes all the way round, where its ends are nearer than the tolerance. Those of
// a little arc are so too.
bool GoesRound(const Dtk_Curve& curve, double tolerance) {
  constexpr double kRounding = 1e-5;  // between ends that are meant to be one point
  // With tolerance 0.01 and ends 0.001 apart, a curve that IsClosed accepts must also have a
  // control point 0.01 or more from its start.
  return curve.IsClosed() &&
         (AreNear(curve.StartPoint(), curve.EndPoint(), kRounding) || !IsSpeck(curve, tolerance));
}

// --- Edges ---

// An end without a vertex meets nothing.
bool Meet(const Dtk_VertexPtr& a, const Dtk_VertexPtr& b, double tolerance) {
  if (!a || !b) return false;
  if (a == b) return true;
  const Dtk_PointPtr first = a->GetPoint();
  const Dtk_PointPtr second = b->GetPoint();
  return first && second && AreNear(first->GetPoint(), second->GetPoint(), tolerance);
}

struct EdgeEnds {
  Dtk_EdgePtr edge;
  Dtk_VertexPtr start, end;
};

class EdgeChainer {
 public:
  explicit EdgeChainer(double tolerance) : m_tolerance(tolerance) {}

  Dtk_EdgeChains Run(const Dtk_tab<Dtk_EdgePtr>& edges) {
    std::vector<EdgeEnds> open;
    for (const Dtk_EdgePtr& edge : edges) {
      const EdgeEnds ends{edge, edge->GetStartVertex().value, edge->GetEndVertex().value};
      if (Meet(ends.start, ends.end, m_tolerance))
        TakeClosed(ends);
      else
        open.push_back(ends);
    }
    // The first open edge has nothing to join: m_tail is still null or belongs to a closed edge.
    for (size_t i = 0; i < open.size(); ++i)
      if (i == 0 || !(JoinAtTail(open[i]) || JoinAtHead(open[i]))) StartChain(open[i]);
    return std::move(m_chains);
  }

 private:
  size_t& Length() { return m_chains.lengths[m_chains.lengths.Count() - 1]; }

  void TakeClosed(const EdgeEnds& ends) {
    const Dtk_CurvePtr curve = Dtk_CloneCurve(ends.edge->GetCurve(Dtk_Edge::Trim::kAsStored));
    // Meet accepts two different vertices only when both have points, so the points can be read
    // here. Trimming works on the clone, which leaves the edge's own curve as it is.
    if (ends.start != ends.end && curve) {
      Dtk_TopologyTools::TrimBetween(*curve, ends.start->GetPoint()->GetPoint(),
                                     ends.end->GetPoint()->GetPoint());
      if (GoesRound(*curve, m_tolerance)) ends.edge->SetEndVertex(ends.start);
    }
    StartChain(ends);
  }

  void StartChain(const EdgeEnds& first) {
    m_chains.lengths.PushBack(0);
    m_head = first.start;
    Append(first, true);
  }

  void Append(const EdgeEnds& next, bool forwards) {
    m_chains.edges.PushBack(next.edge);
    m_chains.senses.push_back(forwards);
    m_tail = forwards ? next.end : next.start;
    ++Length();
  }

  // With whichever of its ends meets the joint, which becomes that end's vertex.
  bool JoinAt(Dtk_VertexPtr joint, const EdgeEnds& next) {
    const bool forwards = Meet(joint, next.start, m_tolerance);
    if (!forwards && !Meet(joint, next.end, m_tolerance)) return false;
    if (forwards && next.start != joint) next.edge->SetStartVertex(joint);
    if (!forwards && next.end != joint) next.edge->SetEndVertex(joint);
    Append(next, forwards);
    return true;
  }

  bool JoinAtTail(const EdgeEnds& next) { return JoinAt(m_tail, next); }

  // A single edge can be taken the other way round.
  bool JoinAtHead(const EdgeEnds& next) {
    // Only a chain of one can be turned, since just one sense then has to change. With A to B
    // first and C to A next, the chain becomes B, A, C. After that m_head is out of date, but a
    // chain of two no longer reads it.
    if (Length() != 1 || !JoinAt(m_head, next)) return false;
    m_chains.senses[m_chains.senses.size() - 2] = false;
    return true;
  }

  double m_tolerance;
  Dtk_EdgeChains m_chains;
  Dtk_VertexPtr m_head, m_tail;  // of the last chain
};

// --- Curves ---

struct CurveEnds {
  Dtk_CurvePtr curve;
  Dtk_pnt start, end;

  // A parametric curve can't turn round, so its NURBS form takes its place.
  void Reverse() {
    if (curve->GetType() == DTK_TYPE_PARAMETRIC_CURVE)
      if (const Dtk_NurbsCurvePtr form = curve->ToNurbs()) {
        // The form shares the attribute set of the curve it replaces. Only this link learns of the
        // replacement, so results must take the curve from the link and not from the input table.
        form->SetInfo(curve->GetInfo());
        curve = form;
      }
    curve->Reverse();
    std::swap(start, end);
  }
};

bool Join(std::deque<CurveEnds>& chain, CurveEnds next, double tolerance) {
  const Dtk_pnt head = chain.front().start;
  const Dtk_pnt tail = chain.back().end;
  if (AreNear(next.start, tail, tolerance) || AreNear(next.end, tail, tolerance)) {
    // Although next is a copy, Reverse turns the shared curve itself, so it may run only once the
    // join is certain.
    if (!AreNear(next.start, tail, tolerance)) next.Reverse();
    chain.push_back(std::move(next));
    return true;
  }
  if (AreNear(next.start, head, tolerance))
    next.Reverse();
  else if (!AreNear(next.end, head, tolerance))
    return false;
  chain.push_front(std::move(next));
  return true;
}

// Takes the chain of the first curve out of the pool.
std::deque<CurveEnds> TakeChain(std::list<CurveEnds>& pool, double tolerance) {
  std::deque<CurveEnds> chain{pool.front()};
  pool.pop_front();
  const auto isClosed = [&] {
    return (chain.front().start - chain.back().end).SquareNorm() <= tolerance * tolerance;
  };
  // A curve passed over isn't tried again for this chain, even if a later one brings an end near
  // it; it stays in the pool for a following chain.
  for (auto next = pool.begin(); next != pool.end() && !isClosed();)
    next = Join(chain, *next, tolerance) ? pool.erase(next) : std::next(next);
  return chain;
}

}  // namespace

Dtk_EdgeChains Dtk_ChainEdges(const Dtk_tab<Dtk_EdgePtr>& edges, double tolerance) {
  // A single edge isn't examined, so its ends keep separate vertices even where they meet.
  if (edges.Count() == 1) return {edges, {true}, {size_t{1}}};
  return EdgeChainer(tolerance).Run(edges);
}

Dtk_CurveChains Dtk_ChainCurves(const Dtk_tab<Dtk_CurvePtr>& curves, double tolerance) {
  if (curves.Count() == 1) return {curves, {size_t{1}}};
  Dtk_CurveChains chains;
  std::list<CurveEnds> pool;
  for (const Dtk_CurvePtr& curve : curves) {
    const CurveEnds ends{curve, curve->GetStartPoint(), curve->GetEndPoint()};
    if (!AreNear(ends.start, ends.end, tolerance)) {
      pool.push_back(ends);
    } else if (GoesRound(*curve, tolerance) || !IsSpeck(*curve, tolerance)) {
      chains.curves.PushBack(curve);
      chains.lengths.PushBack(1);
    }
  }
  while (!pool.empty()) {
    const std::deque<CurveEnds> chain = TakeChain(pool, tolerance);
    for (const CurveEnds& link : chain) chains.curves.PushBack(link.curve);
    chains.lengths.PushBack(chain.size());
  }
  return chains;
}
