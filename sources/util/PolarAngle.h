// The direction of a point as an angle from the x axis, from 0 to below 2 pi. The centre has angle
// 0, and so has every point when the axes span no plane.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// The axes may have any length and need not be at right angles.
struct Dtk_PlaneFrame {
  Dtk_pnt centre;
  Dtk_dir x, y;
};

double Dtk_PolarAngle2d(const Dtk_dir& vector);
double Dtk_PolarAngleInFrame(const Dtk_PlaneFrame& frame, const Dtk_pnt& point);
double Dtk_PolarAngleAroundZ(const Dtk_Axis& xAxis, const Dtk_pnt& point);
