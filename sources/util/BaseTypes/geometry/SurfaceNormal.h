// How the unit normal of a surface turns along its parameters.
#pragma once

#include <span>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

struct NormalDerivatives {
  Dtk_dir alongU, alongV;
};

// From the derivatives of the surface's point at one place, where entry 3 i + j holds the one of
// order i in u and j in v. dtkWarningDegeneratePoint and zero vectors where the normal vanishes; a
// normal that is merely short gives large derivatives.
Dtk_Result<NormalDerivatives> ComputeNormalDerivatives(std::span<const Dtk_dir, 9> derivatives);
