#include "sources/util/PolarAngle.h"

#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace {

// Points nearer to the centre have nothing but rounding for a direction.
constexpr double kAtCentre = 1e-10;

}  // namespace

double Dtk_PolarAngle2d(const Dtk_dir& vector) {
  return Dtk_dir(vector.x, vector.y, 0).GetNormalized().PolarAngle();
}

double Dtk_PolarAngleInFrame(const Dtk_PlaneFrame& frame, const Dtk_pnt& point) {
  const auto& [centre, x, y] = frame;
  Dtk_transfo toFrame(x, y, x.CrossProduct(y), centre);
  if (toFrame.Invert() != 0) return 0;
  const Dtk_dir local(toFrame.TransformPoint(point));
  const bool isAtCentre = std::abs(local.x) < kAtCentre && std::abs(local.y) < kAtCentre;
  return isAtCentre ? 0 : Dtk_PolarAngle2d(local);
}

double Dtk_PolarAngleAroundZ(const Dtk_Axis& xAxis, const Dtk_pnt& point) {
  const auto& [centre, x] = xAxis;
  return Dtk_PolarAngleInFrame({centre, x, Dtk_dir(0, 0, 1).CrossProduct(x)}, point);
}
