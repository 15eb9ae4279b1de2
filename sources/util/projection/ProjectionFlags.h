// What is asked of an evaluation or a projection, on curves and surfaces alike, and what it reports
// back. The values are fixed: callers pass whole words of them.
#pragma once

#include <cstdint>

using ProjectionFlags = uint32_t;

namespace ProjectionFlag {

// --- What to evaluate ---
inline constexpr ProjectionFlags kPoint = 0x01;
inline constexpr ProjectionFlags kDerivativeU = 0x02;  // a curve's only one
inline constexpr ProjectionFlags kDerivativeV = 0x04;
inline constexpr ProjectionFlags kNormal = 0x08;
inline constexpr ProjectionFlags kParameterU = 0x10;  // a curve's only one
inline constexpr ProjectionFlags kParameterV = 0x20;
inline constexpr ProjectionFlags kNormalDerivatives = 0x40;

// --- How to search ---
inline constexpr ProjectionFlags kWholeCurve = 0x80;    // not only the part that the trim leaves
inline constexpr ProjectionFlags kAcceptEarly = 0x100;  // once the gap lies along the normal
// The target lies on the surface, or at the expected distance from the curve.
inline constexpr ProjectionFlags kCheckDistance = 0x200;
inline constexpr ProjectionFlags kCheckSurfaceDistance = 0x400;
inline constexpr ProjectionFlags kSeedU = 0x800;  // a curve's only one
inline constexpr ProjectionFlags kSeedV = 0x1000;

// --- Reported: the target lies on the axis of a turned curve, so any v would do ---
inline constexpr ProjectionFlags kArbitraryV = 0x4000;

// --- Words ---
inline constexpr ProjectionFlags kDerivatives = kDerivativeU | kDerivativeV;            // 0x06
inline constexpr ProjectionFlags kParameters = kParameterU | kParameterV;               // 0x30
inline constexpr ProjectionFlags kAll = kPoint | kDerivatives | kNormal | kParameters;  // 0x3F
inline constexpr ProjectionFlags kOnSurface = kCheckDistance | kCheckSurfaceDistance;   // 0x600
inline constexpr ProjectionFlags kSeed = kSeedU | kSeedV;
inline constexpr ProjectionFlags kCurveFoot = kPoint | kDerivativeU | kParameterU;  // 0x13

constexpr bool HasAny(ProjectionFlags flags, ProjectionFlags bits) { return (flags & bits) != 0; }
constexpr bool HasAll(ProjectionFlags flags, ProjectionFlags bits) {
  return (flags & bits) == bits;
}

}  // namespace ProjectionFlag
