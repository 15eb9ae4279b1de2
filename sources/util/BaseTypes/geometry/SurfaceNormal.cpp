#include "sources/util/BaseTypes/geometry/SurfaceNormal.h"

Dtk_Result<NormalDerivatives> ComputeNormalDerivatives(std::span<const Dtk_dir, 9> derivatives) {
  const Dtk_dir &v = derivatives[1], &vv = derivatives[2], &u = derivatives[3];
  const Dtk_dir &uv = derivatives[4], &uu = derivatives[6];
  const Dtk_dir normal = u.CrossProduct(v);
  const double length = normal.Norm();
  if (length == 0) return {dtkWarningDegeneratePoint};

  const auto ofUnitNormal = [&](const Dtk_dir &change) {
    const double stretch = change.DotProduct(normal) / length;
    return change / length - stretch * normal / (length * length);
  };
  return {dtkNoError,
          {ofUnitNormal(Dtk_dir::CrossProductDerivative({u, uu}, {v, uv})),
           ofUnitNormal(Dtk_dir::CrossProductDerivative({u, uv}, {v, vv}))}};
}
