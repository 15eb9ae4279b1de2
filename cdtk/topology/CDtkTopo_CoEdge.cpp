/*
 * Ties one use of an edge to the edge's ring of coedges, to its wire and to a pcurve. Detaching
 * hands the edge's first place to another member before the coedge leaves the ring. Questions
 * about an end are turned into the edge's direction by OnEdge, then answered from the pcurve, with
 * signs set by the coedge's sense. Both ways to change a pcurve also drop the box that the wire
 * has measured.
 */
#include "cdtk/topology/CDtkTopo_CoEdge.h"

#include <algorithm>
#include <tuple>

#include "cdtk/topology/CDtkTopo_Face.h"

namespace {

using cdtk::Distance;
using cdtk::kTolerance;

constexpr double kNearInUV = 0.001;  // larger distances are also measured in space
constexpr double kOffTheCoEdge = 0.1;
constexpr double kExactPart = 0.01;  // of the tolerance: such a point has to hit an end as exactly
constexpr double kSamePCurve = 1e-5;

}  // namespace

CDtkTopo_CoEdge::CDtkTopo_CoEdge(CDtkTopo_Edge* edge, std::shared_ptr<CDtk2d_Curve> pcurve,
                                 uint32_t initialFlags)
    : CDtkTopo_Shape(CDtkTopo_ShapeKind::kCoEdge, initialFlags), m_pcurve(std::move(pcurve)) {
  SetEdge(edge);
}

CDtkTopo_CoEdge::~CDtkTopo_CoEdge() {
  DetachFromEdge();
  // The wire hands back ownership of this very object, which is already being destroyed; release()
  // keeps it from being deleted a second time.
  if (m_wire) std::ignore = m_wire->RemoveCoEdge(*this).release();
}

CDtkTopo_Face* CDtkTopo_CoEdge::Face() const { return m_wire ? m_wire->Face() : nullptr; }

const CDtk3d_Surf* CDtkTopo_CoEdge::Surface() const { return Face() ? Face()->Surface() : nullptr; }

// Ring and edge

void CDtkTopo_CoEdge::SetEdge(CDtkTopo_Edge* edge) {
  m_edge = edge;
  if (!edge) return;
  if (!edge->m_firstCoEdge) edge->m_firstCoEdge = this;
  // Only this coedge's edge pointer is set. When others come along in its ring, SetEdgeOnRing has
  // to follow, as in CDtkTopo_Edge::TakeCoEdges.
  edge->m_firstCoEdge->MergeRing(*this);
}

void CDtkTopo_CoEdge::DetachFromEdge() {
  if (m_edge && m_edge->m_firstCoEdge == this)
    m_edge->m_firstCoEdge = m_partner == this ? nullptr : &Ring::Previous(*this);
  Ring::Leave(*this);
}

void CDtkTopo_CoEdge::SetRingPartner(CDtkTopo_CoEdge& partner) {
  // Detached first, since this coedge may already be the one before the partner and would then be
  // joined to itself. The edge pointer stays as it was.
  DetachFromEdge();
  Ring::Previous(partner).MergeRing(*this);
}

void CDtkTopo_CoEdge::MoveToEdge(CDtkTopo_Edge& edge) {
  const CDtkTopo_Edge* old = m_edge;
  // Compared before the move, because Curve() reads the current edge. If either curve is missing,
  // the senses count as equal.
  const bool sameSense = !Curve() || !edge.Curve() || edge.Curve()->IsSameSense(*Curve());
  DetachFromEdge();
  if (!sameSense) TurnAgainstEdge();
  SetEdge(&edge);
  if (old) edge.LinkVertices(*old, sameSense);
}

void CDtkTopo_CoEdge::SetEdgeOnRing(CDtkTopo_Edge* edge) {
  m_edge = edge;
  for (CDtkTopo_CoEdge* at = m_partner; at != this; at = at->m_partner) at->m_edge = edge;
}

// Both changes cancel out for the wire: a pcurve from (0, 0) to (1, 0) then runs from (1, 0) to
// (0, 0), but the reversed coedge still starts at (0, 0).
void CDtkTopo_CoEdge::TurnAgainstEdge() {
  ToggleReversed();
  if (m_pcurve) EditPCurve()->Reverse();
}

// In (u, v)

CDtk2d_Curve* CDtkTopo_CoEdge::EditPCurve() {
  if (m_wire) m_wire->m_uvBox.reset();
  return Unshared(m_pcurve);
}

void CDtkTopo_CoEdge::SetPCurve(std::shared_ptr<CDtk2d_Curve> pcurve) {
  if (m_wire) m_wire->m_uvBox.reset();
  m_pcurve = std::move(pcurve);
}

Dtk_2dpnt CDtkTopo_CoEdge::GetPoint2d(EdgeEnd end) const {
  return m_pcurve ? m_pcurve->PointAt(ParamAt(*m_pcurve, OnEdge(end))) : Dtk_2dpnt();
}

Dtk_2dpnt CDtkTopo_CoEdge::GetMidPoint2d() const {
  return m_pcurve ? m_pcurve->PointAt(m_pcurve->Range().Middle()) : Dtk_2dpnt();
}

Dtk_2ddir CDtkTopo_CoEdge::GetTangent2d(EdgeEnd end) const {
  if (!m_pcurve) return {};
  const Dtk_2ddir tangent = m_pcurve->TangentAt(ParamAt(*m_pcurve, OnEdge(end))).Normalized();
  // A forward coedge on a pcurve towards +u gives (-1, 0) at either end, a reversed one (1, 0).
  return IsReversed() ? tangent : -tangent;
}

double CDtkTopo_CoEdge::GetCurvature(EdgeEnd end) const {
  if (!m_pcurve) return 0;
  const double curvature = m_pcurve->NormalAt(ParamAt(*m_pcurve, OnEdge(end))).curvature;
  return IsReversed() ? curvature : -curvature;
}

double CDtkTopo_CoEdge::GetPointDistance(const Dtk_2dpnt& p, const Dtk_2dpnt& q) const {
  const CDtk3d_Surf* surface = Surface();
  return std::max(Distance(p, q), surface ? Distance(surface->PointAt(p), surface->PointAt(q)) : 0);
}

std::optional<CDtkTopo_CoEdge::Location> CDtkTopo_CoEdge::LocatePoint2d(const Dtk_2dpnt& uv,
                                                                        double tolerance) const {
  if (!m_pcurve) return std::nullopt;
  const CDtk2d_Foot foot = m_pcurve->ProjectPoint(uv, std::nullopt);
  if (!foot.found || foot.t < m_pcurve->Start() - kTolerance ||
      foot.t > m_pcurve->End() + kTolerance)
    return std::nullopt;

  // Measured across the period, so that a point on the other side of the seam still counts as
  // near.
  double distance = (foot.P - uv).PeriodicNorm(m_pcurve->Periods());
  if (distance > kNearInUV) {
    distance = GetPointDistance(uv, foot.P);
    if (distance > kOffTheCoEdge) return std::nullopt;
  } else if (distance < kExactPart * tolerance || distance < kTolerance) {
    // A point that lies almost exactly on the pcurve must hit an end just as exactly. With a
    // tolerance of 0.01 and a distance of 0.00002, an end counts only within 0.00004; otherwise a
    // point close to the end would be pulled onto it.
    tolerance = distance > 0 ? 2 * distance : kTolerance;
  }
  for (const EdgeEnd end : {EdgeEnd::kStart, EdgeEnd::kEnd}) {
    const double t = ParamAt(*m_pcurve, end);
    // An unbounded end has no point to measure. The start is tried first and wins when both ends
    // are near.
    if (distance >= tolerance || std::abs(t) >= kUnbounded) continue;
    const double fromEnd = GetPointDistance(m_pcurve->PointAt(t), uv);
    if (fromEnd < tolerance) return Location{t, fromEnd, end};
  }
  return Location{foot.t, distance};
}

bool CDtkTopo_CoEdge::IsOppositeOnSamePCurve(const CDtkTopo_CoEdge& other) const {
  if (!m_pcurve || !other.m_pcurve) return false;
  const CDtk_Coincidence match = m_pcurve->IsCoincident(*other.m_pcurve, kSamePCurve);
  // Opposite travel means pcurves of the same sense with one coedge reversed, or pcurves of
  // opposite sense with both or neither reversed.
  return match && match.sameSense == (IsReversed() != other.IsReversed());
}

int CDtkTopo_CoEdge::CompareForChaining(const CDtkTopo_CoEdge& a, const CDtkTopo_CoEdge& b) {
  const auto rank = [](const CDtkTopo_CoEdge& coedge) {
    if (!coedge.m_edge || !coedge.m_edge->Has(EdgeFlag::kLoose)) return 2;
    return coedge.Has(CoEdgeFlag::kActive) ? 0 : 1;
  };
  // Ranks differ by up to 2; the clamp makes 0 against 2 a plain -1.
  return std::clamp(rank(a) - rank(b), -1, 1);
}
