/*
 * Measures a box given by an interval along each of three unit directions. GetFacePlanes turns the
 * intervals into planes, GetCorners joins these into corners, and the tests for distance and
 * separation work on the two. Set the basis before adding points, since SetBasis keeps intervals
 * that were measured along the old directions.
 */
#include "sources/tslib/geometry/IwPseudoBox.h"

#include "include/tslib/IwAxis2Placement.h"
#include "sources/tslib/base/DebugHooks.h"
#include "sources/tslib/geometry/IwFew.h"

using enum IwStatus;

namespace {

// For each corner and direction, whether it lies at the upper end.
constexpr std::array<std::array<bool, 3>, 8> kCornerEnds{
    {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}};

// Signed, and positive on the side the normal points to. It is a true distance for a normal of
// length 1; a longer one scales it up.
double HeightAbove(const IwPlane3d& plane, const IwVector3d& point) {
  return plane.normal.Dot(point) - plane.normal.Dot(plane.point);
}

bool HasFaceBefore(const IwPseudoBox& box, const IwPseudoBox& other) {
  const std::array<IwVector3d, 8> corners = other.GetCorners();
  return std::ranges::any_of(box.GetFacePlanes(), [&](const IwPlane3d& face) {
    return std::ranges::all_of(
        corners, [&](const IwVector3d& corner) { return HeightAbove(face, corner) >= kIwZero; });
  });
}

}  // namespace

IwStatus IwPseudoBox::SetBasis(const Basis& basis) {
  const auto& [a, b, c] = basis;
  if (std::abs(IwTripleProduct(a, b, c)) < kIwZero) return kDegenerate;
  if (!std::ranges::all_of(basis, &IwVector3d::IsUnit)) return kDegenerate;
  m_basis = basis;
  // GetCorners chooses its method by this flag, so it has to change together with the basis.
  m_isOrthogonal = IwVector3d{a.Dot(b), b.Dot(c), a.Dot(c)}.LargestCoordinate() < kIwZero;
  return kSuccess;
}

void IwPseudoBox::AddPoint(const IwVector3d& point) {
  for (size_t i = 0; i < 3; ++i) m_intervals[i].AddValue(m_basis[i].Dot(point));
}

std::array<IwPlane3d, 6> IwPseudoBox::GetFacePlanes() const {
  std::array<IwPlane3d, 6> faces;
  for (size_t i = 0; i < 3; ++i) {
    faces[2 * i] = {m_intervals[i].min * m_basis[i], -m_basis[i]};
    faces[2 * i + 1] = {m_intervals[i].max * m_basis[i], m_basis[i]};
  }
  return faces;
}

std::array<IwVector3d, 8> IwPseudoBox::GetCorners() const {
  const std::array<IwPlane3d, 6> faces = GetFacePlanes();
  std::array<IwVector3d, 8> corners;
  for (size_t k = 0; k < corners.size(); ++k) {
    const auto face = [&](size_t i) -> auto& { return faces[2 * i + kCornerEnds[k][i]]; };
    // Each face point is an interval's end times its basis vector, so with orthogonal directions
    // the three add up to the corner. Slanted ones need the planes intersected, which works
    // because SetBasis refuses dependent directions and those not of length 1. Corner 2, with ends
    // 1, 1, 0, takes faces 1, 3 and 4.
    corners[k] = m_isOrthogonal ? face(0).point + face(1).point + face(2).point
                                : *IwIntersectThreePlanes(face(0), face(1), face(2));
  }
  return corners;
}

IwResult<IwPseudoBox> IwPseudoBox::ProjectToPlane(const IwVector3d& normal) const {
  const IwPlane3d plane{{}, normal};
  std::optional<IwVector3d> longest;
  double longestShadow = 0;
  // Look for the edge with the longest shadow, to turn the flat box along it. If no edge leaves a
  // shadow, the flat box keeps the coordinate axes.
  for (size_t i = 0; i < 3; ++i) {
    const IwVector3d direction = IwProjectPointToPlane(m_basis[i], plane);
    const double shadow = m_intervals[i].GetLength() * direction.Length();
    if (shadow <= longestShadow) continue;
    longestShadow = shadow;
    longest = direction;
  }

  IwPseudoBox flat;
  if (longest) {
    const auto frame = IwMakeOrthonormalFrame(*longest, normal);
    if (!frame) return {frame.status};
    flat.m_basis = *frame;
  }
  for (const IwVector3d& corner : GetCorners()) flat.AddPoint(IwProjectPointToPlane(corner, plane));
  return {kSuccess, flat};
}

bool IwPseudoBox::Disjoint(const IwPseudoBox& other,
                           const std::optional<IwVector3d>& direction) const {
  if (!direction) return HasFaceBefore(*this, other) || HasFaceBefore(other, *this);
  const IwResult<IwPseudoBox> a = ProjectToPlane(*direction);
  const IwResult<IwPseudoBox> b = other.ProjectToPlane(*direction);
  // A projection that fails counts as not disjoint, in line with false proving nothing.
  return a && b && a->Disjoint(*b);
}

IwResult<double> IwPseudoBox::DistanceToPoint(const IwVector3d& point) const {
  IwFew<IwPlane3d, 6> facing;
  for (const IwPlane3d& face : GetFacePlanes()) {
    if (HeightAbove(face, point) > kIwZero) facing.Add(face);
  }
  // In an orthogonal box, the number of faces the point lies beyond tells whether a face, an edge
  // or a corner is nearest. For a cube from 0 to 1, the point (2, 2, 0.5) is beyond two faces and
  // gets its distance to their edge, about 1.414.
  switch (facing.size()) {
    case 0:
      return {kSuccess, 0};
    case 1:
      return {kSuccess, HeightAbove(facing[0], point)};
    case 2: {
      const IwResult<IwLine3d> edge = IwIntersectTwoPlanes(facing[0], facing[1]);
      return edge ? IwPointLineDistance(*edge, point) : IwResult<double>{edge.status};
    }
    case 3: {
      const IwResult<IwVector3d> corner = IwIntersectThreePlanes(facing[0], facing[1], facing[2]);
      return {corner.status, corner->DistanceTo(point)};
    }
    default:
      // Four faces include both of one direction, which takes an interval whose min is above its
      // max.
      return {kError};
  }
}

double IwPseudoBox::DistanceToPlane(const IwPlane3d& plane) const {
  IwExtent1d heights;
  for (const IwVector3d& corner : GetCorners()) heights.AddValue(HeightAbove(plane, corner));
  // Corners on both sides mean that the plane cuts the box. Otherwise the nearest corner decides:
  // heights from -5 to -2 give 2.
  if (heights.Contains(kIwZero)) return 0;
  return std::min(std::abs(heights.min), std::abs(heights.max));
}

void IwPseudoBox::Dump() const {
  IwDumpLine("IwPseudoBox - \n");
  for (size_t i = 0; i < 3; ++i) {
    IwDumpFormatted("    Basis[%zu] = [%f,%f,%f], Interval[i] = [%f->%f]\n", i, m_basis[i].x,
                    m_basis[i].y, m_basis[i].z, m_intervals[i].min, m_intervals[i].max);
  }
  size_t k = 0;
  for (const IwVector3d& corner : GetCorners()) {
    IwDumpFormatted("     Corner[%zu] - ", k++);
    corner.Dump();
    IwDumpLine("\n");
  }
}

void IwPseudoBox::DebugDraw() const {
  const std::array<IwVector3d, 8> corners = GetCorners();
  IwDebugTick();
  IwDebugShowValue(corners[0]);
  // Joins each corner to the next on its own rim: 3 goes back to 0, 5 on to 6, and 7 back to 4.
  for (size_t k = 0; k < 8; ++k) IwDebugShowRange(corners[k], corners[k / 4 * 4 + (k + 1) % 4]);
  for (size_t k = 0; k < 4; ++k) IwDebugShowRange(corners[k], corners[k + 4]);
  IwDebugEndGroup();
}
