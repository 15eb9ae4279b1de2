/*
 * Places, evaluates, compares and derives flat surfaces held as a frame, an offset along its Z and
 * a range for each parameter. Work that needs the plane where it lies in space goes through
 * GetPlacement or AsPlane, which add the offset to the origin; m_position alone leaves it out.
 * HasBoundedRange switches the box, the offset test and the outline between measuring the patch
 * and treating the plane as endless. Comparisons first cast the other shape to a plane and give a
 * negative answer when that fails.
 */
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"

#include <algorithm>
#include <cmath>

#include "cdtk/curves/CDtk3d_Line.h"

using namespace cdtk;

namespace {

// How far the ends of the plane's ranges lie along the direction from its origin.
double LargestRise(const CDtk3d_Plan& plane, const Dtk_dir& direction) {
  const auto rise = [&](Along along, const Dtk_dir& axis) {
    return std::max(std::abs(plane.Range(along).min), std::abs(plane.Range(along).max)) *
           std::abs(axis.DotProduct(direction));
  };
  return std::max(rise(kU, plane.Position().X), rise(kV, plane.Position().Y));
}

CDtk3d_Box SlabAround(const Dtk_Plane& plane) {
  constexpr double kAlongAxis = 0.9999999;
  CDtk3d_Box slab;
  // A unit normal can pass the limit on one axis at most, so the box is flattened once: endless
  // along two axes, without thickness on the third. When no axis passes, it stays as constructed.
  for (int axis = 0; axis < kDimension<Dtk_pnt>; ++axis) {
    if (std::abs(Coordinate(plane.normal, axis)) <= kAlongAxis) continue;
    slab.Set({-kUnbounded, -kUnbounded, -kUnbounded}, {kUnbounded, kUnbounded, kUnbounded});
    Coordinate(slab.min, axis) = Coordinate(slab.max, axis) = Coordinate(plane.point, axis);
  }
  return slab;
}

}  // namespace

std::unique_ptr<CDtk3d_Plan> CDtk3d_Plan::Through(const Dtk_pnt& p0, const Dtk_pnt& p1,
                                                  const Dtk_pnt& p2) {
  const std::optional<CDtk3d_Axis3> frame = CDtk3d_Axis3::Through(p0, p1, p2);
  if (!frame) return nullptr;
  auto plane = std::make_unique<CDtk3d_Plan>(*frame);
  const Dtk_2dpnt first = plane->ParamOfPoint(p1), second = plane->ParamOfPoint(p2);
  // Either point may have the larger parameter, so each pair is sorted first. With p0 = (0,0,0),
  // p1 = (4,0,0) and p2 = (1,3,0), u is 4 and then 1, giving 1 to 4.
  for (const Along along : kBothDirections) {
    const Dtk_Range range = Dtk_Range{Coordinate(first, along), Coordinate(second, along)}.Rising();
    plane->SetRange(along, range.start, range.end);
  }
  return plane;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Plan::Clone() const {
  return std::make_unique<CDtk3d_Plan>(*this);
}

std::optional<CDtk3d_Analytic> CDtk3d_Plan::AsAnalytic() const {
  return CDtk3d_Analytic{.frame = m_position, .offset = m_offset};
}

CDtk3d_Plan::Placement CDtk3d_Plan::GetPlacement() const {
  return {m_position.origin + m_offset * m_position.Z, {m_position.X, m_position.Y, m_position.Z}};
}

void CDtk3d_Plan::ScaleShape(double factor) {
  for (const Along along : kBothDirections) ScaleRange(along, factor);
}

void CDtk3d_Plan::TurnOver() {
  m_position.Y.Reverse();
  // With Y reversed, the point at v = 3 is found at v = -3, so a range of 1 to 4 has to become -4
  // to -1.
  ReverseRange(kV);
}

// Points

bool CDtk3d_Plan::Evaluate(CDtk3d_SurfPoint& at, Dtk_2dpnt uv, int order,
                           double extraOffset) const {
  at.uv = uv;
  at.P = m_position.FromLocal({uv.x, uv.y, m_offset + extraOffset});
  if (order < 1) return true;
  at.Du = m_position.X;
  at.Dv = m_position.Y;
  if (order >= 2) at.Duu = at.Dvv = at.Duv = at.Duuu = at.Dvvv = at.Duuv = at.Duvv = {};
  return true;
}

CDtk3d_Inversion CDtk3d_Plan::InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt>, double,
                                          int order) const {
  // Dropping local z gives the foot of the normal, so the offset has no influence and no start is
  // needed.
  return Accepted(Dtk_2dpnt(InPlane(m_position.ToLocal(point))), order);
}

// Boxes

CDtk2d_Box CDtk3d_Plan::GetParamBox(bool extended) const {
  CDtk2d_Box box = BoxOfRanges();
  if (extended) box.Scale(2);
  return box;
}

CDtk3d_Box CDtk3d_Plan::ComputeBoundingBox() const {
  if (!HasBoundedRange()) return SlabAround(AsPlane());
  CDtk3d_Box box;
  for (const Dtk_2dpnt& corner : BoxOfRanges().GetCorners()) box.AddPoint(PointAt(corner));
  return box;
}

// Other planes

bool CDtk3d_Plan::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  constexpr double kSameNormal = 0.01;
  const auto* plane = other.As<CDtk3d_Plan>();
  // The sine of the angle is as small for opposed normals as for equal ones. The ranges aren't
  // compared.
  return plane && CrossNorm(m_position.Z, plane->m_position.Z) <= kSameNormal &&
         std::abs(plane->AsPlane().point.ProjectOnPlane(AsPlane()).distance) < tolerance;
}

std::optional<double> CDtk3d_Plan::IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const {
  constexpr double kLargestTilt = 1e-4;
  const auto* plane = other.As<CDtk3d_Plan>();
  if (!plane) return std::nullopt;
  const double tilt = CrossNorm(m_position.Z, plane->m_position.Z);
  if (tilt > kLargestTilt) return std::nullopt;
  // A slight tilt matters by how far it lifts the ends of a patch: 5e-5 over a reach of 100 is
  // 0.005. This plane's ranges are used first, then the other's; with neither bounded, the tilt
  // limit alone decides.
  const double rise = HasBoundedRange()          ? LargestRise(*this, plane->m_position.Z)
                      : plane->HasBoundedRange() ? LargestRise(*plane, m_position.Z)
                                                 : 0;
  if (tilt >= kTolerance && rise > tolerance) return std::nullopt;
  const Dtk_pnt point = AsPlane().point;
  // Positive when this plane lies ahead of the other on its own Z: 3 for z = 5 against z = 2 with
  // Z upwards.
  return (point - point.ProjectOnPlane(plane->AsPlane()).point).DotProduct(m_position.Z);
}

CDtk3d_ParamMap CDtk3d_Plan::GetParamMapTo(const CDtk3d_Surf& other) const {
  const auto* plane = other.As<CDtk3d_Plan>();
  if (!plane) return CDtk3d_ParamMap::None();
  const auto inFrame = [this](const Dtk_dir& v) {
    return Dtk_2ddir(v.DotProduct(m_position.X), v.DotProduct(m_position.Y));
  };
  const CDtk3d_Axis3& frame = plane->m_position;
  return {{inFrame(frame.X), inFrame(frame.Y)}, inFrame(frame.origin - m_position.origin)};
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Plan::OffsetExact(double distance) const {
  auto moved = std::make_unique<CDtk3d_Plan>(*this);
  // The old offset goes into the origin, so it must be cleared or it would count twice: offset 2
  // and distance 3 move the origin by 5.
  moved->Translate((m_offset + distance) * m_position.Z);
  moved->SetOffset(0);
  return moved;
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_Plan::MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                           double angle) const {
  Dtk_dir hinge = m_position.Z.CrossProduct(pull.direction);
  // The cross product vanishes when the pull runs along the normal. The negated test refuses NaN
  // as well.
  if (!(hinge.Normalize() >= kTolerance)) return nullptr;
  const Dtk_pnt point = AsPlane().point;
  // The step has no part along the hinge or the normal, so it stays in this plane, and it ends at
  // the height of the pull's origin. For a plane x = 5 with point (5,0,7) and a pull along z from
  // height 0, it is (0,0,-7).
  const std::optional<Dtk_dir> toHinge =
      dtk_Solve3x3({hinge, m_position.Z, pull.direction},
                   {0, 0, pull.direction.DotProduct(pull.origin - point)});
  if (!toHinge) return nullptr;
  return std::make_unique<CDtk3d_Plan>(Rotated({point + *toHinge, hinge}, angle));
}

CDtk3d_Plan::Curves CDtk3d_Plan::Outline(const Dtk_Plane& plane, bool keepRange,
                                         double tolerance) const {
  const double facing = std::abs(plane.normal.DotProduct(m_position.Z));
  const bool isBounded = HasBoundedRange();
  const CDtk3d_ParamRange &u = Range(kU), &v = Range(kV);
  const double half = isBounded ? std::max(u.Length(), v.Length()) / 2 : kUnbounded;
  Curves outline;
  // Seen nearly edge-on, a patch still passes if its half width looks thin enough: 10 long with a
  // facing of 0.001 shows 0.01.
  if (facing > kTolerance && half * facing > tolerance) return outline;
  const Dtk_dir along = m_position.Z.CrossProduct(plane.normal);
  const Dtk_pnt middle = isBounded ? PointAt({u.Middle(), v.Middle()}) : AsPlane().point;
  outline.push_back(std::make_unique<CDtk3d_Line>(middle.ProjectOnPlane(plane).point, along));
  if (keepRange && isBounded) {
    // Half the rectangle's extent along the line, to either side of its middle. Sides 4 and 2 give
    // 2 along X and about 2.12 at 45 degrees.
    const double reach = (u.Length() * std::abs(along.DotProduct(m_position.X)) +
                          v.Length() * std::abs(along.DotProduct(m_position.Y))) /
                         2;
    outline.back()->SetRange(-reach, reach);
  }
  return outline;
}
