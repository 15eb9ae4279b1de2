// The small routines on points, directions and angles that the entity records share. A record's
// point or direction may have two coordinates only: `count` says how many are looked at.
#pragma once

#include <array>
#include <optional>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// Directions. One that is no longer than 1e-8 can't be normalised.

double direction_norm(const Dtk_dir& d, int count);
double dot_directions(const Dtk_dir& a, const Dtk_dir& b, int count);
inline Dtk_dir cross_directions(const Dtk_dir& a, const Dtk_dir& b) { return a.CrossProduct(b); }
// Coordinates beyond the count stay.
std::optional<Dtk_dir> normalize_direction(const Dtk_dir& d, int count);
bool normalize_direction_in_place(Dtk_dir& d, int count);
Dtk_dir orthogonal_direction(const Dtk_dir& d);  // not normalised

// Points

double point_distance_nd(const Dtk_pnt& p, const Dtk_pnt& q, int count);
Dtk_dir point_difference_ratios(const Dtk_pnt& from, const Dtk_pnt& to, int count);  // the rest: 0
double point_line_distance(const Dtk_pnt& p, const Dtk_pnt& a, const Dtk_pnt& b);
// The tolerance is for 1 - |cos| of the angle at a. Two equal points lie on a line with any other.
bool points_collinear(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c, double tolerance);
Dtk_dir plane_normal_through_points(const Dtk_pnt& a, const Dtk_pnt& b, const Dtk_pnt& c);
inline Dtk_pnt project_point_on_line(const Dtk_Axis& unitLine, const Dtk_pnt& p) {
  return p.ProjectOnLine(unitLine);
}

// Bare coordinates. The unit vector between identical points is zero.

Dtk_dir get_xyz(const double* xyz);  // zero for null
Dtk_dir cross_xyz(std::span<const double, 3> a, std::span<const double, 3> b);
inline Dtk_dir unit_vector_3d(const Dtk_pnt& from, const Dtk_pnt& to) {
  return (to - from).GetNormalized();
}
std::array<double, 2> unit_vector_2d(double x1, double y1, double x2, double y2);

// Angles and rounding

// From -pi to pi, but 3 pi / 2 straight down and for the origin.
double polar_angle(double x, double y);
// Above 0: the positive x axis is at 2 pi. The origin is at 3 pi / 2.
double angle_of_xy(double x, double y);
// From 0 to 2 pi, which only whole turns backwards reach.
double normalize_angle(double angle);
double fmod_trunc(double a, double b);
double round_to_multiple(double value, double step);  // ties away from 0; 0 for a step below 1e-8
