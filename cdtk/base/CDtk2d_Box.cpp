/*
 * Answers questions about a plane box that need its corners, its sides or periods. Clipping sorts
 * the ends of a segment by the sides they lie beyond and cuts at one side at a time, while the
 * line test compares the corners' signed distances. The periodic tests shift one box next to the
 * other and then use the plain test.
 */
#include "cdtk/base/CDtk2d_Box.h"

using cdtk::Coordinate;

namespace {

// Where the line through two points meets the first of these sides of the box.
Dtk_2dpnt OnFirstSide(const CDtk2d_Box& box, unsigned sides, const Dtk_2dpnt& from,
                      const Dtk_2dpnt& to) {
  const int axis = sides & (kXMinSide | kXMaxSide) ? 0 : 1;
  // Shifting by two bits turns the x side's bit into that of the matching y side, so this relies
  // on the order of the BoxSide bits.
  const double bound = Coordinate(sides & (kXMinSide << 2 * axis) ? box.min : box.max, axis);
  const Dtk_2ddir along = to - from;
  // The divisor isn't zero, because ClipSegment has ruled out that both ends lie beyond this side.
  // With x from 0 to 10, the segment from (-5, 0) to (5, 10) is cut at 5/10 of its length, at (0,
  // 5).
  Dtk_2dpnt crossing = from + (bound - Coordinate(from, axis)) / Coordinate(along, axis) * along;
  // Set exactly, so that rounding can't leave the point beyond the side it was just cut at.
  Coordinate(crossing, axis) = bound;
  return crossing;
}

CDtk2d_Box MovedNextTo(CDtk2d_Box moved, const CDtk2d_Box& fixed, const Dtk_2ddir& periods) {
  const Dtk_2ddir apart = moved.Center() - fixed.Center();
  // The difference is a whole number of periods. With period 10 and middles at 12 and 1, 11 apart
  // becomes 1 and the box moves by -10.
  moved.Translate(apart.PeriodicShortest(periods) - apart);
  return moved;
}

}  // namespace

std::array<Dtk_2dpnt, 4> CDtk2d_Box::GetCorners() const {
  if (!valid) return {};
  return {{min, {max.x, min.y}, max, {min.x, max.y}}};
}

bool CDtk2d_Box::IsEqual(const CDtk2d_Box& other, double tolerance) const {
  return cdtk::InSpace(min).IsEqual(cdtk::InSpace(other.min), tolerance) &&
         cdtk::InSpace(max).IsEqual(cdtk::InSpace(other.max), tolerance);
}

unsigned CDtk2d_Box::GetOutcode(const Dtk_2dpnt& point) const {
  unsigned sides = 0;
  if (!ContainsX(point.x, 0)) sides |= point.x < min.x ? kXMinSide : kXMaxSide;
  if (!ContainsY(point.y, 0)) sides |= point.y < min.y ? kYMinSide : kYMaxSide;
  return sides;
}

// By Cohen and Sutherland. Each end crosses two sides at most; when it is outside even then,
// rounding is passing it to and fro at a corner that the segment only grazes.
std::optional<std::array<Dtk_2dpnt, 2>> CDtk2d_Box::ClipSegment(Dtk_2dpnt from,
                                                                Dtk_2dpnt to) const {
  constexpr int kMostCuts = 4;
  for (int cuts = 0; cuts <= kMostCuts; ++cuts) {
    const unsigned fromSides = GetOutcode(from), toSides = GetOutcode(to);
    // A shared bit means that both ends lie beyond the same side, so nothing of the segment can be
    // inside.
    if (fromSides & toSides) break;
    if (fromSides != 0) {
      from = OnFirstSide(*this, fromSides, from, to);
    } else if (toSides != 0) {
      to = OnFirstSide(*this, toSides, to, from);
    } else {
      return std::array{from, to};
    }
  }
  return std::nullopt;
}

bool CDtk2d_Box::IntersectsLine(const Dtk_2dAxis& line) const {
  // The corners of an invalid box are all the origin and would say nothing about it, so it counts
  // as met.
  if (!valid) return true;
  bool onLeft = false, onRight = false;
  for (const Dtk_2dpnt& corner : GetCorners()) {
    const double side = corner.SignedDistanceToLine(line);
    // A distance of 0 counts for both sides, so a line that only touches a corner meets the box.
    onLeft |= side >= 0;
    onRight |= side <= 0;
  }
  return onLeft && onRight;
}

bool CDtk2d_Box::ContainsPointPeriodic(const Dtk_2dpnt& point, const Dtk_2ddir& periods,
                                       double tolerance) const {
  // The point becomes a valid box of no size.
  return ContainsPeriodic({{point, point, true}}, periods, tolerance);
}

bool CDtk2d_Box::ContainsPeriodic(const CDtk2d_Box& other, const Dtk_2ddir& periods,
                                  double tolerance) const {
  return Contains(MovedNextTo(other, *this, periods), tolerance);
}

bool CDtk2d_Box::IntersectsPeriodic(const CDtk2d_Box& other, const Dtk_2ddir& periods,
                                    double tolerance) const {
  return Intersects(MovedNextTo(other, *this, periods), tolerance);
}
