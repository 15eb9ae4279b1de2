// The two directions of a surface, so that one function serves u and v.
#pragma once

#include <array>
#include <numbers>

#include "numeric/BSplineSurface.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"

constexpr Dtk_Range RangeOf(const Dtk_Domain& box, Along along) {
  return along == Along::kU ? Dtk_Range{box.uMin, box.uMax} : Dtk_Range{box.vMin, box.vMax};
}

// The box with another range in one direction.
constexpr Dtk_Domain WithRange(const Dtk_Domain& box, Along along, const Dtk_Range& range) {
  return along == Along::kU ? Dtk_Domain{range.start, range.end, box.vMin, box.vMax}
                            : Dtk_Domain{box.uMin, box.uMax, range.start, range.end};
}

constexpr Dtk_Domain Transposed(const Dtk_Domain& box) {
  return {box.vMin, box.vMax, box.uMin, box.uMax};
}

// False for kUnbounded and for what is no number.
inline bool IsEnd(double parameter) {
  constexpr double kEndless = 1e40;  // kUnbounded stays above it under any scale of a model
  return std::abs(parameter) < kEndless;
}

inline bool HasEnds(const Dtk_Domain& box) {
  return IsEnd(box.uMin) && IsEnd(box.uMax) && IsEnd(box.vMin) && IsEnd(box.vMax);
}

inline constexpr double kSixDigits = 1e-5;  // so much of a range or size their rounding may take

// Whether a side of a box covers the surface's whole range, if only in six digits.
inline bool CoversAll(const Dtk_Range& side, const Dtk_Range& whole) {
  return side.Length() >= (1 - kSixDigits) * whole.Length();
}

// Of an angle, which may have come with six digits. The middle of such a range tells nothing.
inline bool IsWholeTurn(const Dtk_Range& range) {
  constexpr double kRounding = 5e-6;
  return range.Length() > 2 * std::numbers::pi - kRounding;
}

// The box after both parameters have grown by a factor. A side without end stays where it is.
inline Dtk_Domain Stretched(const Dtk_Domain& box, double uFactor, double vFactor) {
  const auto grown = [](double t, double by) { return std::abs(t) < kUnbounded ? t * by : t; };
  return {grown(box.uMin, uFactor), grown(box.uMax, uFactor), grown(box.vMin, vFactor),
          grown(box.vMax, vFactor)};
}
