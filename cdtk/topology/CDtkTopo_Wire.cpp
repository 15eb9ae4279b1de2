/*
 * Keeps the coedges of a loop in stored order and reads them forwards or backwards according to
 * kReversed, so turning the loop needs no reordering. Additions pass through Insert and removals
 * through RemoveCoEdge; both keep the coedge's m_wire right, drop the cached box and mark the
 * face. The operations that reorder coedges are built from these two. The area and closure checks
 * follow the loop's direction, while plain counts and boxes use the stored order.
 */
#include "cdtk/topology/CDtkTopo_Wire.h"

#include <algorithm>

#include "cdtk/topology/CDtkTopo_Face.h"

// The face isn't told: it may be gone.
CDtkTopo_Wire::~CDtkTopo_Wire() {
  // The run is destroyed after this body, so its coedges must not point to the wire any more by
  // then.
  for (CDtkTopo_CoEdge& coedge : m_coedges) coedge.m_wire = nullptr;
}

// Walking

std::vector<CDtkTopo_CoEdge*> CDtkTopo_Wire::Loop() const {
  std::vector<CDtkTopo_CoEdge*> loop;
  for (CDtkTopo_CoEdge& coedge : m_coedges) loop.push_back(&coedge);
  if (IsReversed()) std::ranges::reverse(loop);
  return loop;
}

CDtkTopo_CoEdge& CDtkTopo_Wire::Neighbour(const CDtkTopo_CoEdge& coedge, bool storedLater) const {
  // Past either end of the storage the walk wraps round, so a lone coedge is its own neighbour.
  if (auto* inner = storedLater ? m_coedges.Next(&coedge) : m_coedges.Previous(&coedge))
    return *inner;
  return storedLater ? *m_coedges.First() : *m_coedges.Last();
}

int CDtkTopo_Wire::CountCoEdgesWithCurve() const {
  int count = 0;
  for (const CDtkTopo_CoEdge& coedge : m_coedges) count += coedge.Curve() != nullptr;
  return count;
}

bool CDtkTopo_Wire::TouchesOtherFace() const {
  for (const CDtkTopo_CoEdge& coedge : m_coedges) {
    const CDtkTopo_Face* beside = coedge.Partner().Face();
    if (coedge.Has(CoEdgeFlag::kInLoop) && coedge.PCurve() && beside && beside != m_face)
      return true;
  }
  return false;
}

int CDtkTopo_Wire::MarkEdges(uint32_t mask) {
  int count = 0;
  for (const CDtkTopo_CoEdge& coedge : m_coedges) {
    CDtkTopo_Edge* edge = coedge.Edge();
    // An edge that two coedges of the wire share is already selected at the second, and so counts
    // once.
    if (!edge || edge->Has(EdgeFlag::kSelected) || !edge->HasAll(mask)) continue;
    edge->Set(EdgeFlag::kSelected);
    ++count;
  }
  return count;
}

// Changing

void CDtkTopo_Wire::MarkFaceModified() {
  if (m_face) m_face->Set(FaceFlag::kModified);
}

CDtkTopo_CoEdge& CDtkTopo_Wire::Insert(CoEdgePtr coedge, CDtkTopo_CoEdge* position,
                                       bool storedLater) {
  if (!coedge) coedge = std::make_unique<CDtkTopo_CoEdge>();
  coedge->m_wire = this;
  m_uvBox.reset();
  MarkFaceModified();
  // The position is null when AddCoEdge is called with a place on an empty wire.
  return storedLater ? m_coedges.InsertAfter(position, std::move(coedge))
                     : m_coedges.InsertBefore(position, std::move(coedge));
}

CDtkTopo_CoEdge& CDtkTopo_Wire::AddCoEdge(CoEdgePtr coedge, StoredAt place) {
  const bool atBack = place == StoredAt::kBack;
  return Insert(std::move(coedge), atBack ? m_coedges.Last() : m_coedges.First(), atBack);
}

CDtkTopo_CoEdge& CDtkTopo_Wire::AddCoEdge(CoEdgePtr coedge, LoopSide side,
                                          CDtkTopo_CoEdge& neighbour) {
  // In a reversed wire, later in the loop means earlier in storage. Stored A, B, C runs C, B, A; X
  // after B is stored as A, X, B, C and runs C, B, X, A.
  return Insert(std::move(coedge), &neighbour, (side == LoopSide::kAfter) != IsReversed());
}

// The caller gets the ownership; dropping the result deletes the coedge. Neighbours have to be
// looked up before this call.
CDtkTopo_Wire::CoEdgePtr CDtkTopo_Wire::RemoveCoEdge(CDtkTopo_CoEdge& coedge) {
  coedge.m_wire = nullptr;
  m_uvBox.reset();
  MarkFaceModified();
  return m_coedges.Remove(coedge);
}

void CDtkTopo_Wire::TakeCoEdges(std::unique_ptr<CDtkTopo_Wire> other, StoredAt place) {
  if (!other) return;
  CDtkTopo_CoEdge* follower = place == StoredAt::kBack ? m_coedges.Last() : nullptr;
  for (CDtkTopo_CoEdge& coedge : other->CoEdges()) {
    CoEdgePtr taken = other->RemoveCoEdge(coedge);
    // Each coedge goes before the one just placed, which turns their order round. A forward wire
    // P, Q that takes a, b at the back becomes P, a, Q and then P, b, a, Q.
    follower = follower ? &AddCoEdge(std::move(taken), LoopSide::kBefore, *follower)
                        : &AddCoEdge(std::move(taken), place);
  }
}

void CDtkTopo_Wire::SetFirstCoEdge(CDtkTopo_CoEdge& coedge, bool unlessOpen) {
  // The rotation below would never end for a coedge of another wire.
  if (coedge.m_wire != this || (unlessOpen && Has(WireFlag::kOpen))) return;
  while (m_coedges.First() != &coedge) AddCoEdge(RemoveCoEdge(*m_coedges.First()));
}

void CDtkTopo_Wire::Reverse() {
  if (m_coedges.IsEmpty()) return;
  MarkFaceModified();
  Toggle(WireFlag::kReversed);
  // The walk now meets the coedges from the other side, so each has to swap its ends to stay
  // joined to its neighbours.
  for (CDtkTopo_CoEdge& coedge : m_coedges) coedge.ToggleReversed();
}

void CDtkTopo_Wire::ReverseChain(CDtkTopo_CoEdge& last, CDtkTopo_CoEdge& first) {
  if (last.m_wire != this || first.m_wire != this) return;
  MarkFaceModified();
  if (&last == &first) return;
  // The chain is the whole loop, so the flag alone turns the order. Unlike in Reverse, the coedges
  // keep their senses.
  if (&GetNextCoEdge(last) == &first) return Toggle(WireFlag::kReversed);

  CDtkTopo_CoEdge& before = GetPreviousCoEdge(first);
  const bool lastWasStoredFirst = &last == m_coedges.First();
  const bool firstWasStoredLast = &first == m_coedges.Last();
  // One end of the chain stays, and the others go round it to its far side, the nearest first.
  const bool forwards = firstWasStoredLast;
  // For a forward wire A, B, C, D, E with the chain B to D, D goes after A, then C after D, which
  // gives A, D, C, B, E. B never moves.
  CDtkTopo_CoEdge* placed = forwards ? &GetNextCoEdge(last) : &before;
  for (CDtkTopo_CoEdge* at = forwards ? &first : &last; at != (forwards ? &last : &first);) {
    // Read before the coedge is taken out, because its neighbours change with the move.
    CDtkTopo_CoEdge* next = forwards ? &GetNextCoEdge(*at) : &GetPreviousCoEdge(*at);
    placed =
        &AddCoEdge(RemoveCoEdge(*at), forwards ? LoopSide::kBefore : LoopSide::kAfter, *placed);
    at = next;
  }
  if (lastWasStoredFirst || firstWasStoredLast) SetFirstCoEdge(lastWasStoredFirst ? first : before);
}

// In (u, v)

CDtk2d_Box CDtkTopo_Wire::GetUVBox() const {
  if (m_uvBox) return *m_uvBox;
  // A wire without pcurves keeps the default box, and that is cached too.
  m_uvBox.emplace();
  for (const CDtkTopo_CoEdge& coedge : m_coedges) {
    if (coedge.PCurve()) cdtk::AddBox(*m_uvBox, coedge.PCurve()->ComputeBoundingBox());
  }
  return *m_uvBox;
}

double CDtkTopo_Wire::GetSignedArea(AreaOrigin origin, AreaAxis axis) const {
  return GetSignedAreaFrom(origin == AreaOrigin::kBoxCentre ? GetUVBox().Center() : Dtk_2dpnt(),
                           axis);
}

double CDtkTopo_Wire::GetSignedAreaFrom(const Dtk_2dpnt& origin, AreaAxis axis) const {
  std::vector<CDtkTopo_CoEdge*> loop = Loop();
  // With these gone, a chord runs from each remaining coedge to the next remaining one, and from
  // the last to the first.
  std::erase_if(loop, [](const auto* coedge) { return !coedge->Has(CoEdgeFlag::kInLoop); });

  double sum = 0;
  for (size_t i = 0; i < loop.size(); ++i) {
    const CDtkTopo_CoEdge &coedge = *loop[i], &next = *loop[(i + 1) % loop.size()];
    if (coedge.PCurve())
      sum += (coedge.IsReversed() ? -1 : 1) * coedge.PCurve()->AreaIntegral(origin, axis);
    if (!Has(WireFlag::kNotClosedInUV))
      sum += ChordAreaIntegral(coedge.GetEndPoint2d(), next.GetStartPoint2d(), origin, axis);
  }
  // The sums for the two axes have opposite signs. With kX a sum of -2 stays -2 here, and becomes
  // +2 below if the face has the same sense as its surface or the wire has no face.
  const double counterClockwise = axis == AreaAxis::kX ? sum : -sum;
  return m_face && !m_face->IsSameSense() ? counterClockwise : -counterClockwise;
}

bool CDtkTopo_Wire::IsClosedInUV(double tolerance) const {
  for (const CDtkTopo_CoEdge& coedge : m_coedges) {
    // A gap equal to the tolerance passes, and so does an empty wire. Coedges without kInLoop are
    // checked as well.
    if (cdtk::Distance(coedge.GetEndPoint2d(), GetNextCoEdge(coedge).GetStartPoint2d()) > tolerance)
      return false;
  }
  return true;
}

double CDtkTopo_Wire::GetUVDistance(const Dtk_2dpnt& p, const Dtk_2dpnt& q) const {
  constexpr double kMeasuredInSpace = 0.1;
  const CDtk3d_Surf* surface = m_face ? m_face->Surface() : nullptr;
  const double distance = cdtk::Distance(p, q);
  // Beyond 0.1, or without a surface, the result is a distance in (u, v), so callers may get
  // either measure.
  if (!surface || distance > kMeasuredInSpace) return distance;
  return cdtk::Distance(surface->PointAt(p), surface->PointAt(q));
}

void CDtkTopo_Wire::TransformPCurves(const CDtk2d_Matrix& matrix, const Dtk_2ddir& vector) {
  for (CDtkTopo_CoEdge& coedge : m_coedges) {
    if (coedge.PCurve()) coedge.EditPCurve()->TransformAndTranslate(matrix, vector);
  }
}

void CDtkTopo_Wire::TranslatePCurves(const Dtk_2ddir& vector) {
  for (CDtkTopo_CoEdge& coedge : m_coedges) {
    if (coedge.PCurve()) coedge.EditPCurve()->Translate(vector);
  }
}
