// The side wall that stands on a profile and leans from a direction of pull by a draft angle.
#pragma once

#include <memory>
#include <span>

#include "cdtk/base/Tolerances.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"

// Directions have length 1.
struct CDtkTools_Draft {
  Dtk_dir pull;
  double angle = 0;  // right-handed about the part of the profile's tangent that is square to pull
  // The wall's edges at the two ends. What they differ from the draft fades along the profile. A
  // smoothly closed profile takes their mean.
  Dtk_dir startSide, endSide;
  double length = 0;                          // of the rulings
  std::span<const Dtk_Plane> limits{};        // a ruling ends at the first of these that it meets
  double tolerance = cdtk::kCoarseTolerance;  // of the profile's samples
};

// The first rail passes through samples of the profile; u runs from 0 to 1. Null when the profile
// starts or ends along the pull.
CDtk3d_SRuled::Ptr CDtkTools_MakeDraftRuledSurface(const CDtk3d_Curve& profile,
                                                   CDtkTools_Draft draft);
