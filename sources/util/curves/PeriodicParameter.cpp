#include "sources/util/curves/PeriodicParameter.h"

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_Surface.h"

double Dtk_WrapCurveParameter(const Dtk_Curve& curve, double parameter) {
  return curve.IsClosed() ? PeriodicModulo(parameter, curve.GetDomain().value).value : parameter;
}

Dtk_2dVector Dtk_WrapSurfaceParameters(const Dtk_Surface& surface, Dtk_2dVector place) {
  const auto wrapped = [&](Along along, double parameter) {
    if (!surface.IsClosed(along)) return parameter;
    return PeriodicModulo(parameter, RangeOf(surface.GetNaturalDomain().value, along)).value;
  };
  return {wrapped(Along::kU, place.u), wrapped(Along::kV, place.v)};
}
