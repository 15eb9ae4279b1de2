// What templates need in order to serve points of space and of the plane alike.
#pragma once

#include <type_traits>

#include "cdtk/base/Dtk_2dpnt.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// Dtk_dir for Dtk_pnt, Dtk_2ddir for Dtk_2dpnt.
template <class Pnt>
using CDtk_Vector = decltype(Pnt{} - Pnt{});

namespace cdtk {

template <class Pnt>
inline constexpr int kDimension = std::is_base_of_v<Dtk_pnt, Pnt> ? 3 : 2;

inline double Coordinate(const Dtk_pnt& p, int i) { return i == 0 ? p.x : i == 1 ? p.y : p.z; }
inline double& Coordinate(Dtk_pnt& p, int i) { return i == 0 ? p.x : i == 1 ? p.y : p.z; }
inline double Coordinate(const Dtk_2dpnt& p, int i) { return i == 0 ? p.x : p.y; }
inline double& Coordinate(Dtk_2dpnt& p, int i) { return i == 0 ? p.x : p.y; }

inline double Distance(const Dtk_pnt& a, const Dtk_pnt& b) { return (b - a).Norm(); }
inline double Distance(const Dtk_2dpnt& a, const Dtk_2dpnt& b) { return (b - a).Norm(); }

// |a x b|: for unit vectors the sine of their angle.
inline double CrossNorm(const Dtk_dir& a, const Dtk_dir& b) { return a.CrossProduct(b).Norm(); }
inline double CrossNorm(const Dtk_2ddir& a, const Dtk_2ddir& b) {
  return std::abs(a.CrossProduct(b));
}

// Between the plane and z = 0.
inline Dtk_pnt InSpace(const Dtk_2dpnt& p) { return {p.x, p.y, 0}; }
inline Dtk_dir InSpace(const Dtk_2ddir& v) { return {v.x, v.y, 0}; }
inline Dtk_2dpnt InPlane(const Dtk_pnt& p) { return {p.x, p.y}; }
inline Dtk_2ddir InPlane(const Dtk_dir& v) { return {v.x, v.y}; }

// Coordinate by coordinate.
inline Dtk_pnt Stretched(const Dtk_pnt& p, const Dtk_dir& factors) {
  return {p.x * factors.x, p.y * factors.y, p.z * factors.z};
}
inline Dtk_2dpnt Stretched(const Dtk_2dpnt& p, const Dtk_2ddir& factors) {
  return {p.x * factors.x, p.y * factors.y};
}

}  // namespace cdtk
