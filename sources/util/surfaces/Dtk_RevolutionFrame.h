// The placement of every surface that turns about an axis.
#pragma once

#include <optional>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// The angle starts at x and turns towards y, so the frame may be left-handed.
struct Dtk_RevolutionFrame {
  Dtk_pnt origin{};
  Dtk_dir axis{0, 0, 1}, x{1, 0, 0}, y{0, 0, 0};  // y zero: axis x x

  // With y filled in and all directions of length 1. Nothing when the axis or x has no length, or
  // when they aren't square to each other within 1e-6.
  std::optional<Dtk_RevolutionFrame> Normalized() const;

  bool IsRightHanded() const { return Dtk_dir::TripleProduct(axis, x, y) >= 0; }
  // Of length 1: the axis, or its opposite, about which the angle turns by the right hand.
  Dtk_dir TurningAxis() const { return (IsRightHanded() ? axis : -axis).GetNormalized(); }
  Dtk_dir Radial(double angle) const { return std::cos(angle) * x + std::sin(angle) * y; }
  double DistanceFromAxis(const Dtk_pnt& point) const {
    return (point - origin).CrossProduct(axis.GetNormalized()).Norm();
  }
};
