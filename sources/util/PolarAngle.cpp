#include "sources/util/PolarAngle.h"

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

double Dtk_PolarAngle2d(const Dtk_dir& vector) { return vector.PolarAngle(); }

double Dtk_PolarAngleInFrame(const Dtk_PlaneFrame& frame, const Dtk_pnt& point) {
  const auto& [centre, x, y] = frame;
  Dtk_transfo toFrame(x, y, x.CrossProduct(y), centre);
  toFrame.Invert();
  return Dtk_PolarAngle2d(Dtk_dir(toFrame.TransformPoint(point)));
}

double Dtk_PolarAngleAroundZ(const Dtk_Axis& xAxis, const Dtk_pnt& point) {
  const auto& [centre, x] = xAxis;
  return Dtk_PolarAngleInFrame({centre, x, Dtk_dir(0, 0, 1).CrossProduct(x)}, point);
}
