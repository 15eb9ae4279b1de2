// The middle of a curve, by its parameter, as it is trimmed.
#pragma once

#include "sources/util/curves/Dtk_Curve.h"

inline double MiddleParameterOf(const Dtk_Curve& curve) {
  return (curve.GetParamMin() + curve.GetParamMax()) / 2;
}

inline Dtk_pnt MiddlePointOf(const Dtk_Curve& curve) {
  return curve.EvaluatePoint(MiddleParameterOf(curve)).value;
}
