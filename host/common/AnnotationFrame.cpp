#include "host/common/AnnotationFrame.h"

#include "framework/Maths.h"

namespace ZEK {
namespace {

using MathUtil::kLINEARTOLERANCE;

// A vector in the plane that isn't parallel to x, of any length.
Dtk_dir SecondDirection(const Dtk_dir& x, std::span<const Dtk_pnt> points) {
  for (const Dtk_pnt& point : points) {
    const Dtk_dir direction = points[0] - point;
    const double length = direction.Norm();
    const double distanceFromX = x.CrossProduct(direction).Norm();
    if (length > kLINEARTOLERANCE && distanceFromX > length * kLINEARTOLERANCE) return direction;
  }
  const bool isUpright = std::abs(x.x) <= kLINEARTOLERANCE && std::abs(x.y) <= kLINEARTOLERANCE;
  return isUpright ? Dtk_dir(0, -x.z, x.y) : Dtk_dir(x.y, -x.x, 0);
}

}  // namespace

Dtk_transfo NXDTKAnnotationFrame(std::span<const Dtk_pnt> leaderPoints) {
  for (const Dtk_pnt& point : leaderPoints) {
    Dtk_dir x = leaderPoints[0] - point;
    if (!x.TryNormalize()) continue;
    const Dtk_dir normal = x.CrossProduct(SecondDirection(x, leaderPoints)).GetNormalized();
    const Dtk_dir y = normal.CrossProduct(x).GetNormalized();
    return {x, y, x.CrossProduct(y), {}};  // not the normal, which rounding may have tilted
  }
  return {};
}

}  // namespace ZEK
