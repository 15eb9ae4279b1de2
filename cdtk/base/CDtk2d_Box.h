// A box in the plane. CDtk_Box has most of its operations, and says what holds for one that isn't
// valid.
#pragma once

#include <array>
#include <optional>

#include "cdtk/base/CDtk_Box.h"

struct CDtk2d_Box : CDtk_Box<Dtk_2dpnt> {
  void Scale(double factor) { ScaleAboutCenter(factor); }
  void Scale(double fx, double fy) { ScaleAboutCenter(Dtk_2ddir(fx, fy)); }

  // Counter-clockwise from min. All are the origin when the box isn't valid.
  std::array<Dtk_2dpnt, 4> GetCorners() const;

  // These three look at the bounds only, valid or not.
  bool IsEqual(const CDtk2d_Box& other, double tolerance) const;
  unsigned GetOutcode(const Dtk_2dpnt& point) const;  // the BoxSide bits that the point lies beyond
  // The part of the segment inside the box, in the same sense.
  std::optional<std::array<Dtk_2dpnt, 2>> ClipSegment(Dtk_2dpnt from, Dtk_2dpnt to) const;

  bool IntersectsLine(const Dtk_2dAxis& line) const;

  // The argument is first moved by whole periods, its middle to within half a period of this one's.
  bool ContainsPointPeriodic(const Dtk_2dpnt& point, const Dtk_2ddir& periods,
                             double tolerance) const;
  bool ContainsPeriodic(const CDtk2d_Box& other, const Dtk_2ddir& periods, double tolerance) const;
  bool IntersectsPeriodic(const CDtk2d_Box& other, const Dtk_2ddir& periods,
                          double tolerance) const;
};
