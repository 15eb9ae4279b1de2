// A pcurve that is made anew can't tell in which period of its surface it belongs: both sides of a
// seam are one curve in space. The pcurve that it replaces can.
#pragma once

#include "cdtk/curves2d/CDtk2d_Curve.h"

inline Dtk_2dpnt MiddleOf(const CDtk2d_Curve& pcurve) {
  return pcurve.PointAt(pcurve.Range().Middle());
}

// By whole periods of the pcurve, so that its middle comes next to that of the old one.
inline void MoveIntoPeriod(CDtk2d_Curve& pcurve, const Dtk_2dpnt& oldMiddle) {
  const Dtk_2dpnt middle = MiddleOf(pcurve);
  pcurve.Translate(middle.FoldNearPoint(oldMiddle, pcurve.Periods(), 0.5) - middle);
}
