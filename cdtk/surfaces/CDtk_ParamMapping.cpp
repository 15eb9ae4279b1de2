/*
 * Carries parameters between a converted surface and its source; ToSource undoes the steps of
 * FromSource in reverse order, so neither scale may be zero.
 */
#include "cdtk/surfaces/CDtk_ParamMapping.h"

#include "cdtk/base/Coordinates.h"
#include "cdtk/base/Tolerances.h"

Dtk_2dpnt CDtk_ParamMapping::FromSource(Dtk_2dpnt uv) const {
  if (swap) uv.SwapXY();
  return cdtk::Stretched(uv + offset, scale);
}

Dtk_2dpnt CDtk_ParamMapping::ToSource(Dtk_2dpnt uv) const {
  uv = Dtk_2dpnt{uv.x / scale.x, uv.y / scale.y} - offset;
  if (swap) uv.SwapXY();
  return uv;
}

bool CDtk_ParamMapping::IsActive() const {
  return swap || offset.Norm() > cdtk::kTolerance || !scale.IsEqual({1, 1}, cdtk::kTolerance);
}

// A swap and a single negative scale each reverse the sense, so together they cancel.
bool CDtk_ParamMapping::TurnsOver() const { return swap != (scale.x * scale.y < 0); }
