// Where the profile of a turned surface meets its axis.
#pragma once

#include <vector>

#include "cdtk/intersect/CDtkIntCv_CurveCurve.h"

// Of the whole carriers. Rounded data leave the axis a little beside the plane of a circle or an
// ellipse, so it is laid into that: the points may lie up to 0.005 from it.
std::vector<CDtkIntCv_Result> CrossingsOfAxis(const CDtk3d_Curve& profile, const Dtk_Axis& axis);
