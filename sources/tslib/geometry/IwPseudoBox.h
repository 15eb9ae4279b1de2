// A box along three directions of its own: the points whose dot product with each basis vector lies
// in that one's interval. It hugs a slanted span far better than a box along the axes.
#pragma once

#include <array>
#include <optional>

#include "include/tslib/IwExtent.h"

class IwPseudoBox {
 public:
  using Basis = std::array<IwVector3d, 3>;
  using Intervals = std::array<IwExtent1d, 3>;

  // Degenerate, and no change, unless they are independent and of length 1. The intervals stay.
  IwStatus SetBasis(const Basis& basis);
  void SetIntervals(const Intervals& intervals) { m_intervals = intervals; }
  void AddPoint(const IwVector3d& point);

  const Basis& GetBasis() const { return m_basis; }
  const Intervals& GetIntervals() const { return m_intervals; }
  bool IsOrthogonal() const { return m_isOrthogonal; }
  // Round the lower face of the third direction, first along the first; then round the upper one.
  std::array<IwVector3d, 8> GetCorners() const;
  // Lower and upper face of each direction, with outward normals.
  std::array<IwPlane3d, 6> GetFacePlanes() const;

  // A flat box round its shadow on the plane through the origin.
  IwResult<IwPseudoBox> ProjectToPlane(const IwVector3d& normal) const;
  // True when a face separates them, or their shadows along the direction. False proves nothing.
  bool Disjoint(const IwPseudoBox& other,
                const std::optional<IwVector3d>& direction = std::nullopt) const;
  IwResult<double> DistanceToPoint(const IwVector3d& point) const;  // fails for an empty box
  double DistanceToPlane(const IwPlane3d& plane) const;

  void Dump() const;
  void DebugDraw() const;

 private:
  bool m_isOrthogonal = true;
  Basis m_basis{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  Intervals m_intervals;
};
