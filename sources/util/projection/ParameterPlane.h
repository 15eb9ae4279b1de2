// Places in a surface's parameter plane and the sides of its box, addressed by direction, so that
// one function serves u and v.
#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "sources/util/surfaces/Dtk_Surface.h"

// A point or vector of the plane has u as x and v as y.
inline double& Coordinate(Dtk_pnt& p, Along along) { return along == Along::kU ? p.x : p.y; }
inline double Coordinate(const Dtk_pnt& p, Along along) { return along == Along::kU ? p.x : p.y; }
inline double& Coordinate(Dtk_2dVector& p, Along along) { return along == Along::kU ? p.u : p.v; }
inline double Coordinate(const Dtk_2dVector& p, Along along) {
  return along == Along::kU ? p.u : p.v;
}

inline Dtk_pnt AsPoint(const Dtk_2dVector& place) { return {place.u, place.v, 0}; }
inline Dtk_2dVector AsPlace(const Dtk_pnt& point) { return {point.x, point.y}; }

// The place with `own` in this direction and `other` across it.
inline Dtk_2dVector PlaceAt(Along along, double own, double other) {
  return along == Along::kU ? Dtk_2dVector{own, other} : Dtk_2dVector{other, own};
}

inline double ValueAt(const Dtk_Range& range, double fraction) {
  return range.start + range.Length() * fraction;
}
inline Dtk_2dVector MiddleOf(const Dtk_Domain& box) {
  return {RangeOf(box, Along::kU).Middle(), RangeOf(box, Along::kV).Middle()};
}

inline bool Contains(const Dtk_Domain& box, const Dtk_2dVector& p) {
  return box.uMin <= p.u && p.u <= box.uMax && box.vMin <= p.v && p.v <= box.vMax;
}

inline Dtk_2dVector Clamped(const Dtk_Domain& box, const Dtk_2dVector& p) {
  return {std::min(std::max(p.u, box.uMin), box.uMax), std::min(std::max(p.v, box.vMin), box.vMax)};
}

// With a margin on all sides, as a part of the box's own width and height.
inline Dtk_Domain Widened(const Dtk_Domain& box, double part) {
  const double du = part * (box.uMax - box.uMin), dv = part * (box.vMax - box.vMin);
  return {box.uMin - du, box.uMax + du, box.vMin - dv, box.vMax + dv};
}

// So many values at equal distances, the ends included.
inline std::vector<double> EvenValues(const Dtk_Range& range, size_t count) {
  std::vector<double> values(count, range.end);
  for (size_t i = 0; i + 1 < count; ++i)
    values[i] = ValueAt(range, static_cast<double>(i) / static_cast<double>(count - 1));
  return values;
}

enum class DomainSide { kUMin, kUMax, kVMin, kVMax };
inline constexpr std::array kDomainSides{DomainSide::kUMin, DomainSide::kUMax, DomainSide::kVMin,
                                         DomainSide::kVMax};

// The parameter that is constant on the side.
constexpr Along FixedOn(DomainSide side) {
  return side == DomainSide::kUMin || side == DomainSide::kUMax ? Along::kU : Along::kV;
}
constexpr DomainSide LowerSide(Along fixed) {
  return fixed == Along::kU ? DomainSide::kUMin : DomainSide::kVMin;
}
constexpr DomainSide UpperSide(Along fixed) {
  return fixed == Along::kU ? DomainSide::kUMax : DomainSide::kVMax;
}
// 1 where the parameter grows into the box, -1 where it falls.
constexpr double Inwards(DomainSide side) { return side == LowerSide(FixedOn(side)) ? 1 : -1; }
constexpr double ValueOn(const Dtk_Domain& box, DomainSide side) {
  const Dtk_Range range = RangeOf(box, FixedOn(side));
  return Inwards(side) > 0 ? range.start : range.end;
}
// A place on the side, so far along it.
inline Dtk_2dVector PlaceOn(const Dtk_Domain& box, DomainSide side, double fraction) {
  const Along fixed = FixedOn(side);
  return PlaceAt(fixed, ValueOn(box, side), ValueAt(RangeOf(box, Across(fixed)), fraction));
}
