// A turned surface whose profile passes the axis has sides: a cone two, and a tube that reaches
// over its axis an outer and an inner one.
#pragma once

#include <optional>

#include "sources/util/surfaces/Dtk_TurnedSurface.h"

// Whether a tube is meant to touch its axis, where rounding has left a gap. Below 0 it is how far
// the tube passes the axis. A face that ends before it gets there, as on a spindle, needs no touch.
struct TubeAtAxis {
  double gap, majorRadius;
  double touch;      // the angle round the tube where it is nearest to the axis
  Dtk_Range angles;  // what the face has of the tube
};
bool TouchesAxis(const TubeAtAxis& tube);

class AxisSides {
 public:
  // Nothing unless the profile is a line or a circle that passes the axis. The halves of a circle
  // about a point on the axis are no sides: both make the same sphere.
  static std::optional<AxisSides> Of(const Dtk_TurnedSurface& surface);

  // By the profile's parameter.
  Dtk_Range SideAt(double t) const;  // from crossing to crossing; a line goes on to kUnbounded
  double Crossing() const { return m_centre + m_reach; }
  double RadiusAt(double t) const;
  // Whether a tube with a face over these angles is meant to touch its axis: then it has one side.
  bool OnlyTouches(const Dtk_Range& angles) const;
  // Where the point passes the profile as it turns, at that distance from it. Nothing on a plane,
  // where that is on both sides.
  std::optional<double> FootOf(const Dtk_pnt& point, double beside) const;

 private:
  AxisSides(const Dtk_TurnedSurface& surface, const Dtk_dir& spoke)
      : m_profile(surface.GetRevolvedCurve()),
        m_axis{surface.GetAxisOrigin(), surface.UnitAxis()},
        m_spoke(spoke) {}

  static std::optional<AxisSides> OfLine(const Dtk_TurnedSurface& surface);
  static std::optional<AxisSides> OfCircle(const Dtk_TurnedSurface& surface);

  Dtk_CurvePtr m_profile;
  Dtk_Axis m_axis;
  Dtk_dir m_spoke;      // of length 1, in the plane of profile and axis
  double m_centre = 0;  // of one side: for a line the crossing, on a circle its outermost point
  double m_reach = 0;   // on a circle, from there to either crossing
  double m_radius = 0;  // of the circle
};
