#include "host/common/Placements.h"

#include <cmath>

#include "host/common/StorableNumbers.h"

namespace ZEK {

Dtk_transfo NXDTKMakePlacement(const Matrix3d& matrix) {
  const auto column = [&](size_t i) { return Dtk_dir(matrix(0, i), matrix(1, i), matrix(2, i)); };
  return {column(0), column(1), column(2), column(3), matrix(3, 3)};
}

bool NXDTKIsRigid(const Dtk_transfo& placement) {
  constexpr double kTolerance = 3e-4;  // lets sines and cosines of four decimals pass
  const Dtk_dir &x = placement.GetXdir(), &y = placement.GetYdir(), &z = placement.GetZdir();
  for (const double deviation : {x.Norm() - 1, y.Norm() - 1, x.DotProduct(y),
                                 (x.CrossProduct(y) - z).Norm(), placement.GetScale() - 1}) {
    if (!(std::abs(deviation) <= kTolerance)) return false;
  }
  const Dtk_pnt& origin = placement.GetOrigin();
  return IsStorable(Position{origin.x, origin.y, origin.z});
}

}  // namespace ZEK
