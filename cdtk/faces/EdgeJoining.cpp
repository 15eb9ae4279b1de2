#include "cdtk/faces/EdgeJoining.h"

#include <algorithm>
#include <optional>

#include "cdtk/faces/FaceNormals.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/Winding.h"

namespace {

using cdtk::CrossNorm;
using cdtk::Distance;
using cdtk::kCoarseTolerance;
using cdtk::kTolerance;
using enum EdgeEnd;

constexpr double kStrictBelow = 0.005;
constexpr double kShortest = 1e-6;
// Curved edges are joined when one is that short beside the other.
constexpr double kShortPart = 0.1;
constexpr double kFlatAngle = 0.01;    // between faces that don't meet in a sharp edge
constexpr double kSameWayInUV = 0.99;  // cosine
constexpr double kOnPlane = 0.001;
constexpr double kCornerSine = 0.001;

// The end of each edge at which they meet.
struct Joint {
  EdgeEnd first, second;
};

bool IsCircle(const CDtkTopo_Edge& edge) { return edge.Curve()->Kind() == CDtk3d_Kind::kCircle; }

bool IsRational(const CDtkTopo_Edge& edge) {
  const auto* nurbs = edge.Curve()->As<CDtk3d_CNurbs>();
  return nurbs && nurbs->IsRational();
}

bool HaveJoinableCurves(const CDtkTopo_Edge& first, const CDtkTopo_Edge& second) {
  if (!first.Curve() || !second.Curve() || IsRational(first) || IsRational(second)) return false;
  const CDtk3d_Kind kind = first.Curve()->Kind();
  if (kind != second.Curve()->Kind() && (IsCircle(first) || IsCircle(second))) return false;
  const auto [shorter, longer] = std::minmax(
      {first.Curve()->GetLength(kCoarseTolerance), second.Curve()->GetLength(kCoarseTolerance)});
  return shorter >= kShortest && (kind <= CDtk3d_Kind::kCircle || shorter <= kShortPart * longer);
}

bool EndsTwoEdges(const CDtkTopo_Vertex& vertex) {
  int ends = 0;
  for (const CDtkTopo_Edge* edge : vertex.Edges())
    ends += (edge->StartVertex() == &vertex) + (edge->EndVertex() == &vertex);
  return ends == 2;
}

std::optional<Joint> FindJoint(const CDtkTopo_Edge& first, const CDtkTopo_Edge& second) {
  std::vector<Joint> joints;
  for (const EdgeEnd end : {kEnd, kStart}) {
    for (const EdgeEnd other : {kStart, kEnd}) {
      if (!first.Vertex(end) || first.Vertex(end) != second.Vertex(other)) continue;
      joints.push_back({end, other});
      break;
    }
  }
  if (joints.size() == 2 && !(IsCircle(first) && IsCircle(second))) return std::nullopt;
  const auto joint = std::ranges::find_if(
      joints, [&](const Joint& candidate) { return EndsTwoEdges(*first.Vertex(candidate.first)); });
  return joint == joints.end() ? std::nullopt : std::optional(*joint);
}

Dtk_2ddir TangentInto(const CDtk2d_Curve& pcurve, EdgeEnd end) {
  const Dtk_2ddir tangent = pcurve.TangentAt(ParamAt(pcurve, end)).Normalized();
  return end == kStart ? tangent : -tangent;
}

class EdgeJoiner {
 public:
  EdgeJoiner(const EdgePair& pair, const Joint& joint, double tolerance)
      : m_pair(pair),
        m_joint(joint),
        m_sides{pair.coedges, {&pair.coedges[0]->Partner(), &pair.coedges[1]->Partner()}},
        m_tolerance(tolerance) {}

  bool CanJoin() const {
    return HaveSameNeighbours() && HaveSameClass() && GoOnInSpace() && GoOnInUV() &&
           (AreSmooth() || MeetSharply());
  }
  bool Join();

 private:
  using Side = std::array<CDtkTopo_CoEdge*, 2>;  // of the first and the second edge, on one face

  const CDtkTopo_Edge& First() const { return *m_pair.edges[0]; }
  const CDtkTopo_Edge& Second() const { return *m_pair.edges[1]; }
  bool IsStrict() const { return m_tolerance < kStrictBelow; }
  bool AreSmooth() const {
    return First().Has(EdgeFlag::kSmooth) && Second().Has(EdgeFlag::kSmooth);
  }
  bool HaveSameNeighbours() const;
  bool HaveSameClass() const;
  bool GoOnInSpace() const;
  bool GoOnInUV() const;
  bool MeetSharply() const;

  template <class Curve>
  std::unique_ptr<Curve> JoinCurves(const Curve& first, const Curve& second) const;
  bool IsWholeTurn() const;
  bool KeepsItsWay(const CDtk3d_Curve& joined) const;
  bool KeepsItsWay(const CDtk2d_Curve& joined, const Side& side) const;
  std::unique_ptr<CDtk2d_Curve> JoinPCurves(const Side& side, const CDtk3d_Curve& joined) const;

  EdgePair m_pair;
  Joint m_joint;
  std::array<Side, 2> m_sides;
  double m_tolerance;
};

bool EdgeJoiner::HaveSameNeighbours() const {
  return std::ranges::all_of(m_sides,
                             [](const Side& side) { return side[0]->Face() == side[1]->Face(); });
}

bool EdgeJoiner::HaveSameClass() const {
  if (!IsStrict()) return true;
  const uint32_t different = First().flags ^ Second().flags;
  return (different & EdgeFlag::kSmooth) == 0 &&
         (AreSmooth() || (different & EdgeFlag::kConvex) == 0);
}

bool EdgeJoiner::GoOnInSpace() const {
  const Dtk_dir arriving = -First().GetEndTangent(m_joint.first).GetNormalized();
  const Dtk_dir leaving = Second().GetEndTangent(m_joint.second).GetNormalized();
  return arriving.DotProduct(leaving) >= 0 && CrossNorm(arriving, leaving) <= m_tolerance;
}

bool EdgeJoiner::GoOnInUV() const {
  return std::ranges::all_of(m_sides, [&](const Side& side) {
    const CDtk2d_Curve *first = side[0]->PCurve(), *second = side[1]->PCurve();
    if (!first || !second || (IsStrict() && first->Kind() != second->Kind())) return false;
    return -TangentInto(*first, m_joint.first).DotProduct(TangentInto(*second, m_joint.second)) >=
           kSameWayInUV;
  });
}

bool EdgeJoiner::MeetSharply() const {
  const CDtkTopo_Face *face = m_sides[0][0]->Face(), *beyond = m_sides[1][0]->Face();
  if (face == beyond) return false;
  if (!face || !beyond || !face->Surface() || !beyond->Surface()) return true;
  const auto normalOn = [&](const Side& side) {
    const CDtk2d_Curve& pcurve = *side[1]->PCurve();
    return GetNormal(*side[1]->Face(), pcurve.PointAt(ParamAt(pcurve, m_joint.second)));
  };
  return CrossNorm(normalOn(m_sides[0]), normalOn(m_sides[1])) >= kFlatAngle;
}

// In the sense of the first one.
template <class Curve>
std::unique_ptr<Curve> EdgeJoiner::JoinCurves(const Curve& first, const Curve& second) const {
  std::unique_ptr<Curve> other = second.Clone();
  if (m_joint.first == m_joint.second) other->Reverse();
  return m_joint.first == kEnd ? first.Join(*other) : other->Join(first);
}

bool EdgeJoiner::IsWholeTurn() const {
  return First().Vertex(Opposite(m_joint.first)) == Second().Vertex(Opposite(m_joint.second));
}

// A corner where a curve closes can't be told from its knots, and transmit data don't allow it.
bool ClosesSmoothly(const CDtk3d_Curve& curve) {
  constexpr double kOnePoint = 1e-6, kSameDirection = 1e-6;
  const Dtk_dir start = curve.DerivativeAt(curve.Start()).GetNormalized();
  const Dtk_dir end = curve.DerivativeAt(curve.End()).GetNormalized();
  return Distance(curve.StartPoint(), curve.EndPoint()) < kOnePoint && start.DotProduct(end) > 0 &&
         CrossNorm(start, end) < kSameDirection;
}

// Past the old vertex and the middles of both curves, without a corner.
bool EdgeJoiner::KeepsItsWay(const CDtk3d_Curve& joined) const {
  const auto passes = [&](const Dtk_pnt& point) {
    const double t = std::clamp(joined.ParamOfPoint(point), joined.Start(), joined.End());
    return Distance(joined.PointAt(t), point) <= kCoarseTolerance;
  };
  const auto* nurbs = joined.As<CDtk3d_CNurbs>();
  return (!IsWholeTurn() || ClosesSmoothly(joined)) &&
         passes(First().Vertex(m_joint.first)->Point()) && passes(First().Curve()->GetMidPoint()) &&
         passes(Second().Curve()->GetMidPoint()) &&
         !(nurbs && !nurbs->GetCornerKnots(joined.Start(), joined.End(), kCornerSine).empty());
}

// A ring goes round once, though a hair of it may have been given a whole turn.
bool EdgeJoiner::KeepsItsWay(const CDtk2d_Curve& joined, const Side& side) const {
  constexpr double kMostTurnsOfRing = 1.5;
  const CDtk3d_Surf& surface = *side[0]->Surface();
  if (IsWholeTurn() && CDtk_WindsTooOften(surface, joined.ComputeBoundingBox(), kMostTurnsOfRing))
    return false;
  const auto passes = [&](const Dtk_2dpnt& uv) {
    const Dtk_pnt point = surface.PointAt(uv);
    const auto place = surface.ProjectPointOnPCurve(joined, point, std::nullopt, kTolerance);
    return place.found && Distance(surface.PointAt(place.uv), point) <= kCoarseTolerance;
  };
  return passes(side[0]->GetMidPoint2d()) && passes(side[1]->GetMidPoint2d()) &&
         passes(side[0]->GetPoint2d(side[0]->OnEdge(m_joint.first)));
}

std::unique_ptr<CDtk2d_Curve> EdgeJoiner::JoinPCurves(const Side& side,
                                                      const CDtk3d_Curve& joined) const {
  const CDtk3d_Surf* surface = side[0]->Surface();
  if (surface && surface->Kind() == CDtk3d_Kind::kPlan)
    return surface->ProjectCurve(joined, kOnPlane, kTolerance);
  auto pcurve = JoinCurves(*side[0]->PCurve(), *side[1]->PCurve());
  return pcurve && (!surface || KeepsItsWay(*pcurve, side)) ? std::move(pcurve) : nullptr;
}

bool EdgeJoiner::Join() {
  std::shared_ptr<CDtk3d_Curve> curve = JoinCurves(*First().Curve(), *Second().Curve());
  if (!curve || (IsStrict() && curve->Kind() != First().Curve()->Kind()) || !KeepsItsWay(*curve))
    return false;
  std::array<std::unique_ptr<CDtk2d_Curve>, 2> pcurves{JoinPCurves(m_sides[0], *curve),
                                                       JoinPCurves(m_sides[1], *curve)};
  if (!pcurves[0] || !pcurves[1]) return false;
  for (size_t i : {0, 1}) m_sides[i][0]->SetPCurve(std::move(pcurves[i]));
  m_pair.edges[0]->SetVertex(m_joint.first, Second().Vertex(Opposite(m_joint.second)));
  m_pair.edges[0]->SetCurve(std::move(curve));
  return true;
}

// Along the loops

struct Candidate {
  CDtkTopo_CoEdge* coedge = nullptr;
  const CDtkTopo_Face* beyond = nullptr;
};

// The face on the other side of an edge that is looked at for the first time.
const CDtkTopo_Face* FaceBeyond(const CDtkTopo_CoEdge& coedge) {
  CDtkTopo_Edge* edge = coedge.Edge();
  if (!edge || !coedge.Has(CoEdgeFlag::kInLoop) || edge->Has(EdgeFlag::kJoinMark)) return nullptr;
  edge->Set(EdgeFlag::kJoinMark);
  const CDtkTopo_CoEdge* partner = coedge.OnlyPartner();
  return partner && partner->Has(CoEdgeFlag::kInLoop) && partner->Face() != coedge.Face()
             ? partner->Face()
             : nullptr;
}

void Remove(CDtkTopo_CoEdge& coedge) {
  CDtkTopo_Wire& wire = *coedge.Wire();
  wire.RemoveCoEdge(coedge);
  if (wire.CoEdges().IsEmpty()) wire.Face()->RemoveWire(wire);
}

bool JoinAndRemove(CDtkTopo_Solid& solid, CDtkTopo_CoEdge& kept, CDtkTopo_CoEdge& other,
                   double tolerance) {
  CDtkTopo_Edge& edge = *other.Edge();
  CDtkTopo_Vertex* shared = JoinEdgePair({{kept.Edge(), &edge}, {&kept, &other}}, tolerance);
  if (!shared) return false;
  Remove(other.Partner());
  Remove(other);
  solid.RemoveEdge(edge);
  solid.RemoveVertex(*shared);
  return true;
}

void MergeEdgesAlong(CDtkTopo_Solid& solid, const CDtkTopo_Wire& wire, double tolerance) {
  Candidate first, waiting;
  for (CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
    const bool isFirst = &coedge == wire.CoEdges().First();
    const bool isLast = &coedge == wire.CoEdges().Last();
    const Candidate candidate{&coedge, FaceBeyond(coedge)};
    if (!candidate.beyond) continue;
    if (isFirst) first = candidate;
    if (waiting.beyond != candidate.beyond ||
        !JoinAndRemove(solid, *waiting.coedge, coedge, tolerance))
      waiting = candidate;
    if (isLast && first.beyond == waiting.beyond && first.coedge != waiting.coedge)
      JoinAndRemove(solid, *waiting.coedge, *first.coedge, tolerance);
  }
}

}  // namespace

CDtkTopo_Vertex* JoinEdgePair(const EdgePair& pair, double tolerance) {
  const CDtkTopo_Edge &first = *pair.edges[0], &second = *pair.edges[1];
  if (&first == &second || !HaveJoinableCurves(first, second)) return nullptr;
  const std::optional<Joint> joint = FindJoint(first, second);
  if (!joint) return nullptr;
  CDtkTopo_Vertex* shared = first.Vertex(joint->first);
  EdgeJoiner joiner(pair, *joint, tolerance);
  return joiner.CanJoin() && joiner.Join() ? shared : nullptr;
}

void MergeEdges(CDtkTopo_Solid& solid, double tolerance) {
  for (CDtkTopo_Edge& edge : solid.Edges()) edge.Clear(EdgeFlag::kJoinMark);
  for (const CDtkTopo_Face& face : solid.Faces()) {
    for (const CDtkTopo_Wire& wire : face.Wires()) MergeEdgesAlong(solid, wire, tolerance);
  }
  for (CDtkTopo_Edge& edge : solid.Edges()) edge.Clear(EdgeFlag::kBehindCut | EdgeFlag::kJoinMark);
}
