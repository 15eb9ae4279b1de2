// Parameters of closed curves and surfaces.
#pragma once

#include <cmath>

#include "numeric/ClampedAcos.h"
#include "numeric/PeriodicValue.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"

class Dtk_Curve;
class Dtk_Surface;
struct Dtk_2dVector;

// The parameter brought into the range by whole periods. One beyond 1e11 has lost its place on the
// curve: it stays, with dtkWarningDegeneratePoint.
inline Dtk_Result<double> PeriodicModulo(double parameter, const Dtk_Range& range) {
  if (!(std::abs(parameter) <= 1e11)) return {dtkWarningDegeneratePoint, parameter};
  return {dtkNoError, PeriodicValue(parameter, range.start, range.end)};
}

// On a closed curve or surface brought into the domain in this way; elsewhere as it is.
double Dtk_WrapCurveParameter(const Dtk_Curve& curve, double parameter);
Dtk_2dVector Dtk_WrapSurfaceParameters(const Dtk_Surface& surface, Dtk_2dVector place);
