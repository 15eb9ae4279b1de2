#include "geom/solid/NonManifoldVertices.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "cdtk/faces/FaceNormals.h"
#include "cdtk/loops/SeamJumps.h"
#include "cdtk/tools/CDtkTools_CurveDeviation.h"
#include "geom/solid/Purge.h"
#include "geom/solid/VertexSplit.h"

namespace {

using cdtk::Distance;
using cdtk::kPi;
using cdtk::kTwoPi;
using enum EdgeEnd;

// The edges that leave a vertex

struct Side {
  const CDtkTopo_CoEdge* coedge = nullptr;  // null: the edge is free
  const CDtkTopo_Face* face = nullptr;      // null once a fan has passed
  Dtk_2dpnt uv{};                           // of the vertex
};

struct Spoke {
  CDtkTopo_Edge* edge;
  std::array<Side, 2> sides{};
  Dtk_dir tangent;  // of length 1, away from the vertex
  bool placed = false;

  const Side& Across(const CDtkTopo_Face* face) const { return sides[sides[0].face == face]; }
  bool Borders(const CDtkTopo_Face* face) const {
    return sides[0].face == face || sides[1].face == face;
  }
};
using Spokes = std::vector<Spoke>;

std::optional<EdgeEnd> EndAt(const CDtkTopo_Edge& edge, const CDtkTopo_Vertex& vertex) {
  for (const EdgeEnd end : {kStart, kEnd}) {
    if (edge.Vertex(end) == &vertex) return end;
  }
  return std::nullopt;
}

Side SideAt(const CDtkTopo_Edge::Use& use, EdgeEnd end) {
  const CDtk2d_Curve* pcurve = use.coedge->PCurve();
  return {use.coedge, use.face, pcurve ? pcurve->PointAt(ParamAt(*pcurve, end)) : Dtk_2dpnt()};
}

// Seams, closed edges and those without a curve are none.
bool IsSpoke(const CDtkTopo_Edge* edge) {
  const auto uses = edge->GetAdjacentFaces();
  if (!edge->Curve() || edge->StartVertex() == edge->EndVertex() || !uses) return false;
  const auto& [first, second] = *uses;
  return first.face && (first.coedge == second.coedge || first.face != second.face);
}

Spokes SpokesOf(const CDtkTopo_Vertex& vertex) {
  Spokes spokes;
  for (CDtkTopo_Edge* edge : vertex.Edges()) {
    if (!IsSpoke(edge)) continue;
    const auto [first, second] = *edge->GetAdjacentFaces();
    const bool isFree = first.coedge == second.coedge || !second.face;
    const EdgeEnd end = *EndAt(*edge, vertex);
    spokes.push_back({edge,
                      {SideAt(first, end), isFree ? Side() : SideAt(second, end)},
                      edge->GetEndTangent(end).GetNormalized()});
  }
  return spokes;
}

// Two edges that lie on each other

constexpr double kOnePlace = 0.01;
constexpr int kComparedPoints = 5;

struct SpokePair {
  const Spoke &leaving, &staying;
};

bool LieOnEachOther(const Spoke& a, const Spoke& b, const CDtkTopo_Vertex& vertex) {
  for (const Side& side : a.sides) {
    if (b.Borders(side.face)) return false;  // so one of them has two faces
  }
  const auto farVertex = [&](const Spoke& spoke) {
    return spoke.edge->Vertex(Opposite(*EndAt(*spoke.edge, vertex)));
  };
  const CDtkTopo_Vertex *farA = farVertex(a), *farB = farVertex(b);
  if (!farA || !farB || (farA != farB && Distance(farA->Point(), farB->Point()) >= kOnePlace))
    return false;
  return CDtkTools_MaxCurveDeviation(*a.edge->Curve(), *b.edge->Curve(), kComparedPoints) <
         kOnePlace;
}

std::optional<SpokePair> FindCoincidentEdges(const Spokes& spokes, const CDtkTopo_Vertex& vertex) {
  for (auto first = spokes.begin(); first != spokes.end(); ++first) {
    for (auto second = first + 1; second != spokes.end(); ++second) {
      if (LieOnEachOther(*first, *second, vertex)) return SpokePair{*first, *second};
    }
  }
  return std::nullopt;
}

// From one face to the next around the vertex, while these hang together, and away from the pair.
class FaceFollower {
 public:
  FaceFollower(VertexSplit& split, const SpokePair& pair, CDtkTopo_Vertex& copy)
      : m_split(split), m_pair(pair), m_copy(copy) {}

  void Follow(const CDtkTopo_CoEdge& neighbour, const CDtkTopo_Face* face) {
    CDtkTopo_Edge* edge = LeadsOn(neighbour) ? neighbour.Edge() : nullptr;
    while (edge) {
      const Dtk_dir tangent = TangentOf(*edge);
      m_split.Move(*edge, m_copy);
      const auto uses = edge->GetAdjacentFaces();
      if (!uses || (*uses)[0].face == (*uses)[1].face) return;
      const bool cameFromFirst = (*uses)[0].face == face;
      if (!cameFromFirst && (*uses)[1].face != face) return;
      const CDtkTopo_Edge::Use& beyond = (*uses)[cameFromFirst];
      if (!beyond.face) return;
      face = beyond.face;
      edge = NextEdge(*beyond.coedge, tangent);
    }
  }

 private:
  Dtk_dir TangentOf(const CDtkTopo_Edge& edge) const {
    return edge.GetEndTangent(*EndAt(edge, m_split.Vertex())).GetNormalized();
  }
  bool LeadsOn(const CDtkTopo_CoEdge& coedge) const {
    const CDtkTopo_Edge* edge = coedge.Edge();
    return edge && edge != m_pair.leaving.edge && edge != m_pair.staying.edge &&
           EndAt(*edge, m_split.Vertex());
  }
  CDtkTopo_Edge* NextEdge(const CDtkTopo_CoEdge& coedge, const Dtk_dir& tangent) const {
    CDtkTopo_Edge* next = nullptr;
    double best = -kUnbounded;
    const CDtkTopo_Wire& wire = *coedge.Wire();
    for (const CDtkTopo_CoEdge* neighbour :
         {&wire.GetPreviousCoEdge(coedge), &wire.GetNextCoEdge(coedge)}) {
      if (!LeadsOn(*neighbour)) continue;
      const double agreement = TangentOf(*neighbour->Edge()).DotProduct(tangent);
      if (agreement > best) next = neighbour->Edge();
      best = std::max(best, agreement);
    }
    return next;
  }

  VertexSplit& m_split;
  const SpokePair& m_pair;
  CDtkTopo_Vertex& m_copy;
};

void PartCoincidentEdges(VertexSplit& split, const SpokePair& pair) {
  CDtkTopo_Vertex& copy = split.AddCopy();
  split.Move(*pair.leaving.edge, copy);
  FaceFollower follower(split, pair, copy);
  const Side& side = pair.leaving.sides[0];
  follower.Follow(side.coedge->Wire()->GetPreviousCoEdge(*side.coedge), side.face);
  follower.Follow(side.coedge->Wire()->GetNextCoEdge(*side.coedge), side.face);
}

// Fans of faces

class FanSplitter {
 public:
  FanSplitter(VertexSplit& split, Spokes spokes)
      : m_split(split), m_spokes(std::move(spokes)), m_left(m_spokes.size()) {}

  // The first fan keeps the vertex.
  void Run() {
    for (bool needsCopy = false; m_left > 0;) {
      if (needsCopy) m_copy = &m_split.AddCopy();
      needsCopy = PlaceFan(FindStart());
    }
  }

 private:
  // Where a fan has got to: the face that it enters, and the edge over which it came.
  struct Front {
    const Spoke& start;
    const CDtkTopo_Face* face;
    Dtk_dir tangent, normal;

    // Whether a fan that started at a free edge, or at this one, ends beyond that face.
    bool EndsAt(const CDtkTopo_Face* beyond) const {
      return !beyond || beyond == start.sides[1].face;
    }
  };
  struct Extreme {
    Spoke* spoke;
    double angle;
  };

  Spoke& FindStart();
  bool PlaceFan(Spoke& start);
  Spoke& FindNext(Spoke& start, const Front& front);
  void Place(Spoke& spoke);
  void MoveDegenerateNeighbours(const CDtkTopo_CoEdge& coedge);
  bool IsPassedElsewhere(const Side& side) const;

  static Dtk_dir NormalAt(const Side& side) {
    return side.face->Surface() ? GetNormal(*side.face, side.uv) : Dtk_dir();
  }

  VertexSplit& m_split;
  Spokes m_spokes;
  size_t m_left;
  CDtkTopo_Vertex* m_copy = nullptr;  // for the present fan
};

Spoke& FanSplitter::FindStart() {
  const auto isLeft = [](const Spoke& spoke) { return !spoke.placed; };
  const auto free = std::ranges::find_if(
      m_spokes, [&](const Spoke& spoke) { return isLeft(spoke) && !spoke.sides[1].face; });
  return free != m_spokes.end() ? *free : *std::ranges::find_if(m_spokes, isLeft);
}

// Whether the next fan is another one: not when the last face passes the vertex a second time.
bool FanSplitter::PlaceFan(Spoke& start) {
  Front front{start, start.sides[0].face, start.tangent, NormalAt(start.sides[0])};
  start.sides[0].face = nullptr;
  Place(start);
  while (true) {
    Spoke& next = FindNext(start, front);
    if (&next == &start) return true;
    Place(next);
    const bool enteredFromFirst = next.sides[0].face == front.face;
    const Side& beyond = next.sides[enteredFromFirst];
    if (!beyond.face) {
      const bool isElsewhere = IsPassedElsewhere(next.sides[0]);
      next.sides[0].face = nullptr;
      return !isElsewhere;
    }
    next.sides[!enteredFromFirst].face = nullptr;
    if (m_left == 0 || beyond.face == start.sides[1].face) return true;
    front.face = beyond.face;
    front.tangent = next.tangent;
    front.normal = NormalAt(beyond);
  }
}

// The edge of that face next to the front, or the farthest if only that one ends the fan. The start
// when there is none.
Spoke& FanSplitter::FindNext(Spoke& start, const Front& front) {
  constexpr double kNoAngle = 1e-8, kSameAngle = 0.01;
  Extreme nearest{&start, kTwoPi}, farthest{&start, 0};
  bool endIsPreferred = false;
  for (Spoke& spoke : m_spokes) {
    if (spoke.placed || !spoke.Borders(front.face)) continue;
    const double turn = AngleAroundAxis({spoke.tangent, front.tangent, front.normal}, kNoAngle);
    const double angle = turn > kPi ? kTwoPi - turn : turn;
    const bool ends = front.EndsAt(spoke.Across(front.face).face);
    const auto offer = [&](Extreme& best, double gain) {
      const bool isTie = std::abs(gain) <= kSameAngle;
      if (isTie && ends) endIsPreferred = true;
      if (gain > kSameAngle || (isTie && (ends || !endIsPreferred))) best = {&spoke, angle};
    };
    offer(nearest, nearest.angle - angle);
    offer(farthest, angle - farthest.angle);
  }
  if (nearest.spoke == &start || farthest.spoke == &start || nearest.spoke == farthest.spoke)
    return *nearest.spoke;
  const auto ends = [&](const Extreme& extreme) {
    return front.EndsAt(extreme.spoke->Across(front.face).face);
  };
  return !ends(nearest) && ends(farthest) ? *farthest.spoke : *nearest.spoke;
}

void FanSplitter::Place(Spoke& spoke) {
  spoke.placed = true;
  --m_left;
  if (!m_copy) return;
  m_split.Move(*spoke.edge, *m_copy);
  for (const Side& side : spoke.sides) {
    if (side.coedge) MoveDegenerateNeighbours(*side.coedge);
  }
}

// Closed edges and those without a curve. One that lies between two faces can't be parted.
void FanSplitter::MoveDegenerateNeighbours(const CDtkTopo_CoEdge& coedge) {
  const CDtkTopo_Wire& wire = *coedge.Wire();
  for (const CDtkTopo_CoEdge* neighbour :
       {&wire.GetPreviousCoEdge(coedge), &wire.GetNextCoEdge(coedge)}) {
    CDtkTopo_Edge* edge = neighbour->Edge();
    if (!edge || !EndAt(*edge, m_split.Vertex())) continue;
    if (edge->Curve() && edge->StartVertex() != edge->EndVertex()) continue;
    if (edge->CountCoEdges() > 1) m_split.Refuse();
    m_split.Move(*edge, *m_copy);
  }
}

bool FanSplitter::IsPassedElsewhere(const Side& last) const {
  constexpr double kOtherPlaceInUV = 0.1;
  return std::ranges::any_of(m_spokes, [&](const Spoke& spoke) {
    return std::ranges::any_of(spoke.sides, [&](const Side& side) {
      return side.face == last.face && Distance(side.uv, last.uv) > kOtherPlaceInUV;
    });
  });
}

// Coincident edges part one after the other, and each time the rest is looked at again.
void SeparateFans(CDtkTopo_Solid& solid, CDtkTopo_Vertex& vertex) {
  constexpr size_t kFewestForTwoFans = 3;
  for (bool goesOn = true; goesOn;) {
    Spokes spokes = SpokesOf(vertex);
    if (spokes.size() < kFewestForTwoFans) return;
    VertexSplit split(solid, vertex);
    const auto pair = FindCoincidentEdges(spokes, vertex);
    if (pair) {
      PartCoincidentEdges(split, *pair);
    } else {
      FanSplitter(split, std::move(spokes)).Run();
    }
    goesOn = split.Settle() && pair;
  }
}

// A cone's tip has no spokes, and a fan may cross the gap between two parts of one face. But rims
// that meet in a pole are held together by the face between them.
void SeparateLoops(CDtkTopo_Solid& solid, CDtkTopo_Vertex& vertex) {
  constexpr size_t kFewestForTwoLoops = 4;  // each has two spokes or more
  const std::vector<CDtkTopo_Edge*> edges = vertex.Edges();
  if (edges.size() < kFewestForTwoLoops && std::ranges::all_of(edges, IsSpoke)) return;
  const auto isRim = [](const CDtkTopo_Edge* edge) {
    return edge->Curve() && edge->StartVertex() == edge->EndVertex();
  };
  if (std::ranges::none_of(edges, isRim)) VertexSplit(solid, vertex).SplitByLoops();
}

// Corners between two free edges

bool IsFree(const CDtkTopo_CoEdge& coedge) { return coedge.Curve() && coedge.IsAlone(); }

// Gives the corner a vertex of its own if other faces touch it.
void DetachFreeCorner(CDtkTopo_Solid& solid, const CDtkTopo_CoEdge& before,
                      const CDtkTopo_CoEdge& after) {
  CDtkTopo_Vertex* vertex = after.GetStartVertex();
  if (!IsFree(before) || !IsFree(after) || !vertex ||
      vertex->CountEdgesNotInsideFace(after.Face()) == 0)
    return;
  VertexSplit split(solid, *vertex);
  CDtkTopo_Vertex& copy = split.AddCopy();
  split.Move(*after.Edge(), copy);
  before.Edge()->SetVertex(before.OnEdge(kEnd), &copy);
  split.Settle();
}

void DetachFreeCorners(CDtkTopo_Solid& solid, const CDtkTopo_Wire& wire) {
  const CDtkTopo_CoEdge* coedge = wire.CoEdges().First();
  for (int i = wire.CountCoEdges(); i > 0; --i) {
    const CDtkTopo_CoEdge& before = wire.GetPreviousCoEdge(*coedge);
    DetachFreeCorner(solid, before, *coedge);
    coedge = &before;
  }
}

// Vertices that a loop passes twice

struct Pass {
  CDtkTopo_CoEdge* coedge;
  const CDtkTopo_Vertex* vertex;  // where it ended at first
  int meetings = 1;
};
using PassesOfVertex = std::unordered_map<const CDtkTopo_Vertex*, std::vector<Pass*>>;

// False when no vertex is passed twice at one place in (u, v).
bool CountMeetings(std::vector<Pass>& passes, PassesOfVertex& atVertex) {
  constexpr double kOnePlaceInUV = 0.05;
  bool any = false;
  for (Pass& pass : passes) {
    const CDtkTopo_CoEdge& coedge = *pass.coedge;
    std::vector<Pass*>& earlier = atVertex[pass.vertex];
    for (Pass* other : earlier) {
      if (coedge.GetStartVertex() == coedge.GetEndVertex() ||
          Distance(other->coedge->GetEndPoint2d(), coedge.GetEndPoint2d()) >= kOnePlaceInUV)
        continue;
      ++other->meetings;
      ++pass.meetings;
      any = true;
    }
    earlier.push_back(&pass);
  }
  return any;
}

bool IsJump(const CDtk3d_Surf& surface, const Dtk_2ddir& step) {
  constexpr double kNoJump = 1e-4, kMostOfSeam = 0.5, kMost = 1.5;  // parts of the extent
  return std::ranges::any_of(std::array{kU, kV}, [&](Along along) {
    const CDtk3d_ParamRange& range = surface.Range(along);
    const double extent = range.IsPeriodic() ? range.period : range.Length();
    const double part = std::abs(cdtk::Coordinate(step, along)) / extent;
    return kNoJump < part && part < (range.HasSeam() ? kMostOfSeam : kMost);
  });
}

void SplitPass(CDtkTopo_Solid& solid, const CDtkTopo_Wire& wire,
               std::array<CDtkTopo_CoEdge*, 2> choices) {
  const auto isInsideSmoothFaces = [](const CDtkTopo_CoEdge& coedge) {
    return coedge.CountRing() == 2 && coedge.Edge()->Has(EdgeFlag::kSmooth);
  };
  for (CDtkTopo_CoEdge* coedge : choices) {
    CDtkTopo_CoEdge& next = wire.GetNextCoEdge(*coedge);
    if (!next.Edge() || !isInsideSmoothFaces(*coedge) || !isInsideSmoothFaces(next)) continue;
    VertexSplit split(solid, *coedge->GetEndVertex());
    CDtkTopo_Vertex& copy = split.AddCopy();
    coedge->SetVertex(kEnd, &copy);
    next.SetVertex(kStart, &copy);
    split.Settle();
    return;
  }
}

template <class Run>
auto PointersTo(const Run& run) {
  std::vector<decltype(run.First())> pointers;
  for (auto& element : run) pointers.push_back(&element);
  return pointers;
}

}  // namespace

void SplitNonManifoldVertices(CDtkTopo_Solid& solid) {
  for (CDtkTopo_Face& face : solid.Faces()) {
    MergeLoopsAtSharedVertices(face);
    for (CDtkTopo_Wire& wire : face.Wires()) SplitPinchedVertices(wire);
  }
  RebuildVertexEdgeLinks(solid, EdgeSenses::kLeave);
  for (const CDtkTopo_Face& face : solid.Faces()) {
    for (const CDtkTopo_Wire& wire : face.Wires()) DetachFreeCorners(solid, wire);
  }
  for (CDtkTopo_Vertex* vertex : PointersTo(solid.Vertices())) {
    SeparateFans(solid, *vertex);
    SeparateLoops(solid, *vertex);
  }
}

void SplitPinchedVertices(CDtkTopo_Wire& wire) {
  const CDtkTopo_Face* face = wire.Face();
  CDtkTopo_Solid* solid = face ? face->GetSolid() : nullptr;
  if (!solid || !face->Surface()) return;
  std::vector<Pass> passes;
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    if (coedge.GetEndVertex()) passes.push_back({&coedge, coedge.GetEndVertex()});
  }
  PassesOfVertex atVertex;
  if (!CountMeetings(passes, atVertex)) return;
  for (Pass& pass : passes) {
    if (pass.meetings != 2) continue;
    const std::vector<Pass*>& all = atVertex[pass.vertex];
    const auto next = std::ranges::upper_bound(all, &pass);
    if (next == all.end()) continue;
    const Dtk_2dpnt goesOn = wire.GetNextCoEdge(*(*next)->coedge).GetStartPoint2d();
    if (IsJump(*face->Surface(), goesOn - pass.coedge->GetEndPoint2d()))
      SplitPass(*solid, wire, {pass.coedge, (*next)->coedge});
    pass.meetings = (*next)->meetings = 1;
  }
}
