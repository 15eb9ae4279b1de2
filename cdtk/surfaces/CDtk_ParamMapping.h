// How a surface's (u, v) follow from those of the surface that it was converted from. Whoever
// converts pcurves applies it, the surface itself does not: swap, then add the offset, then scale.
#pragma once

#include "cdtk/base/Dtk_2dpnt.h"

struct CDtk_ParamMapping {
  bool swap = false;  // u and v are exchanged
  Dtk_2ddir offset{0, 0}, scale{1, 1};
  bool leftHanded = false;  // the source's frame was

  Dtk_2dpnt FromSource(Dtk_2dpnt uv) const;
  Dtk_2dpnt ToSource(Dtk_2dpnt uv) const;
  bool IsActive() const;   // it isn't the identity
  bool TurnsOver() const;  // the sense of (u, v) changes
};
