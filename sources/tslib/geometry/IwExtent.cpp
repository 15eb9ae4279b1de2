/*
 * Does the box arithmetic for ranges in one, two and three dimensions: growing, joining,
 * intersecting, measuring gaps, and cutting lines and steps at the sides of a flat box. The work
 * is done axis by axis, mostly through member pointers in 2D and indices in 3D. Setters that can
 * fail check the order of the limits first and leave the old range in place, while the 3D
 * constructor repairs its limits silently.
 */
#include "include/tslib/IwExtent.h"

#include <array>

#include "sources/tslib/base/DebugHooks.h"

namespace {

constexpr double kCrossingMargin = 1e-9;  // a crossing with a side may lie so far beside the box
constexpr double kStepMargin = 1e-10;     // and a step may end so far outside

constexpr std::array kAxes2d{&IwVector2d::x, &IwVector2d::y};

IwVector2d Along(const IwVector2d& point, const IwVector2d& direction, double t) {
  return {point.x + t * direction.x, point.y + t * direction.y};
}

bool Holds(const IwExtent2d& box, const IwVector2d& point, double margin) {
  return std::ranges::all_of(kAxes2d, [&](auto axis) {
    return point.*axis >= box.min.*axis - margin && point.*axis <= box.max.*axis + margin;
  });
}

bool IsOrdered(const IwVector3d& low, const IwVector3d& high) {
  return low.x <= high.x && low.y <= high.y && low.z <= high.z;
}

}  // namespace

IwStatus IwExtent1d::Set(double start, double end) {
  // Written as a negation so that a NaN is refused too.
  if (!(start <= end)) return IwReportStatus(IwStatus::kDegenerate);
  *this = {start, end};
  return IwStatus::kSuccess;
}

void IwExtent1d::Dump() const { IwDumpFormatted(" [%16.16f -> %16.16f] ", min, max); }

void IwExtent2d::AddPoint(const IwVector2d& point) {
  min = {std::min(min.x, point.x), std::min(min.y, point.y)};
  max = {std::max(max.x, point.x), std::max(max.y, point.y)};
}

// In both axes a side of one box must meet the opposite side of the other. The boxes from (0, 0)
// to (1, 1) and from (1, -1) to (2, 0) touch so at (1, 0). The tolerance shrinks with the smaller
// diagonal.
bool IwExtent2d::TouchesAtCorner(const IwExtent2d& other) const {
  const double tolerance = kIwZero * std::min(GetSize().Length(), other.GetSize().Length());
  return std::ranges::all_of(kAxes2d, [&](auto axis) {
    return std::abs(min.*axis - other.max.*axis) <= tolerance ||
           std::abs(max.*axis - other.min.*axis) <= tolerance;
  });
}

std::optional<IwExtent1d> IwExtent2d::IntersectLine(const IwVector2d& point,
                                                    const IwVector2d& direction) const {
  IwExtent1d inside;
  for (const auto axis : kAxes2d) {
    // A line parallel to these two sides has no usable crossing with them, and the division below
    // would blow up.
    if (std::abs(direction.*axis) <= kIwZero) continue;
    for (const double side : {min.*axis, max.*axis}) {
      const double t = (side - point.*axis) / direction.*axis;
      // The sides are treated as endless lines, so a crossing counts only if it lies on the box
      // itself. From (-1, 0.5) along (1, 0), the unit box gives 1 and 2.
      if (Holds(*this, Along(point, direction, t), kCrossingMargin)) inside.AddValue(t);
    }
  }
  // A line that only touches a corner yields a single parameter and counts as a miss.
  if (inside.max > inside.min) return inside;
  return std::nullopt;
}

double IwExtent2d::ClipStep(const IwVector2d& point, const IwVector2d& direction,
                            double step) const {
  for (const auto axis : kAxes2d) {
    const double heading = step < 0 ? -(direction.*axis) : direction.*axis;
    // A point already on a side and heading outwards can't move at all. Without this the step
    // would be cut for one axis instead of refused at once.
    if (IwAreEqual(min.*axis, point.*axis) && heading < -kStepMargin) return 0;
    if (IwAreEqual(max.*axis, point.*axis) && heading > kStepMargin) return 0;
  }
  for (const auto axis : kAxes2d) {
    // The end is computed anew for each axis, with the step as already shortened. In the unit box,
    // from (0.5, 0.5) along (1, 2), a step of 2 is cut to 0.5 by x and then to 0.25 by y. The
    // point must start inside, or the ratio may change the sign of the step.
    const double end = Along(point, direction, step).*axis;
    const double side = IwExtent1d{min.*axis, max.*axis}.Clamp(end);
    if (std::abs(end - side) > kStepMargin)
      step = (side - point.*axis) * step / (end - point.*axis);
  }
  return step;
}

void IwExtent2d::Dump() const {
  IwDumpFormatted("IwExtent2d Min = [%f, %f],  Max = [%f, %f] \n", min.x, min.y, max.x, max.y);
}

void IwExtent2d::DebugDraw() const {
  const std::array<IwVector3d, 4> corners{
      {{min.x, min.y}, {max.x, min.y}, {max.x, max.y}, {min.x, max.y}}};
  IwDebugTick();
  IwDebugShowValue(corners[0]);
  for (size_t i = 0; i < 4; ++i) IwDebugShowRange(corners[i], corners[(i + 1) % 4]);
  IwDebugEndGroup();
}

IwExtent3d::IwExtent3d(const IwVector3d& minimum, const IwVector3d& maximum)
    : min(minimum), max(maximum) {
  if (IsOrdered(min, max)) return;
  for (size_t axis = 0; axis < 3; ++axis) {
    // Pulls a lower limit that is above the upper one down to it, so 5 and 3 become 3 and 3. Init
    // refuses such limits instead.
    if (min[axis] > max[axis] - kIwZero) min[axis] = max[axis];
  }
}

IwStatus IwExtent3d::Init(const IwVector3d& minimum, const IwVector3d& maximum) {
  if (!IsOrdered(minimum, maximum)) return IwReportStatus(IwStatus::kDegenerate);
  *this = {minimum, maximum};
  return IwStatus::kSuccess;
}

IwExtent3d IwExtent3d::Union(const IwExtent3d& other) const {
  IwExtent3d both;
  for (size_t axis = 0; axis < 3; ++axis) {
    both.min[axis] = std::min(min[axis], other.min[axis]);
    both.max[axis] = std::max(max[axis], other.max[axis]);
  }
  return both;
}

// A negative margin narrows the box and can turn its limits round, as nothing is checked here.
IwExtent3d IwExtent3d::Widened(double margin) const {
  IwExtent3d wide = *this;
  wide.min -= {margin, margin, margin};
  wide.max += {margin, margin, margin};
  return wide;
}

// The arguments are fractions of the size: 0 gives the minimum, 1 the maximum, and values beyond
// them lie outside the box.
IwVector3d IwExtent3d::Evaluate(double x, double y, double z) const {
  const IwVector3d size = GetSize();
  return min + IwVector3d{size.x * x, size.y * y, size.z * z};
}

double IwExtent3d::SquaredDistance(const IwExtent3d& other) const {
  IwVector3d gap;
  for (size_t axis = 0; axis < 3; ++axis) {
    // At most one of the differences is positive for ordered boxes, and both are negative where
    // they overlap. Gaps of 3 and 4 in two axes give 25.
    gap[axis] = std::max({0.0, min[axis] - other.max[axis], other.min[axis] - max[axis]});
  }
  return gap.LengthSquared();
}

IwResult<IwExtent3d> IwExtent3d::Intersect(const IwExtent3d& other) const {
  if (IsDisjoint(other)) return {IwReportStatus(IwStatus::kDegenerate)};
  IwExtent3d common;
  for (size_t axis = 0; axis < 3; ++axis) {
    common.min[axis] = std::max(min[axis], other.min[axis]);
    common.max[axis] = std::min(max[axis], other.max[axis]);
  }
  return {.value = common};
}
