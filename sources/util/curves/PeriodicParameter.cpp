#include "sources/util/curves/PeriodicParameter.h"

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_Surface.h"

// A NURBS curve whose ends meet goes round, whatever its flag says.
double Dtk_WrapCurveParameter(const Dtk_Curve& curve, double parameter) {
  if (!curve.IsClosed() && curve.GetType() != DTK_TYPE_NURBS_CURVE) return parameter;
  const double wrapped = PeriodicModulo(parameter, curve.GetDomain().value).value;
  if (curve.IsClosed() || wrapped == parameter) return wrapped;
  const Dtk_Result<Dtk_PointAndTangent> beyond = curve.EvaluatePointAndTangent(parameter);
  return beyond && beyond->point == curve.EvaluatePoint(wrapped).value ? wrapped : parameter;
}

Dtk_2dVector Dtk_WrapSurfaceParameters(const Dtk_Surface& surface, Dtk_2dVector place) {
  const auto wrapped = [&](Along along, double parameter) {
    if (!surface.IsClosed(along)) return parameter;
    return PeriodicModulo(parameter, RangeOf(surface.GetNaturalDomain().value, along)).value;
  };
  return {wrapped(Along::kU, place.u), wrapped(Along::kV, place.v)};
}
