// Lines that meet lines and planes. To find nothing is no failure; a zero vector or an overflow is.
#pragma once

#include <optional>

#include "include/tslib/gw_curve.h"

struct gw_line {
  gw_vec3 origin;
  gw_vec3 vector;        // parameters count in its length
  bool bounded = false;  // only those from 0 to 1 are on it
};
using gw_plane = IwPlane3d;

struct gw_meeting {
  gw_vec3 point;
  double s = 0;  // on the line, or the first one
  double t = 0;  // on the second one
};
using gw_meeting_result = gw_result<std::optional<gw_meeting>>;

// The middle between the points where they are closest.
gw_meeting_result gw_line_line_intersect(const gw_line& first, const gw_line& second);
gw_meeting_result gw_line_plane_intersect(const gw_line& line, const gw_plane& plane);
gw_meeting_result gw_line_project_point(const gw_line& line, const gw_vec3& point);
