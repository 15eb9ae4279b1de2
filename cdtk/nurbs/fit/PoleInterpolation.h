// The poles of a B-spline that passes through points: first a parameter for each point and the
// knots, then the system of equations. There are as many poles as points.
//
// An end tangent takes the place of the point next to that end, which the curve then doesn't pass:
// whoever gives tangents reserves these places.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// In the direction of travel, of any length.
template <class Dir>
struct CDtk_EndTangents {
  std::optional<Dir> start{}, end{};

  bool Any() const { return start || end; }
};

// Where the curve is to meet the points.
struct CDtk_Collocation {
  int order = 0;
  bool periodic = false;
  std::vector<double> knots{};   // points + order of them
  std::vector<double> params{};  // one a point
  bool uniform = false;          // the knots lie at equal steps
};

struct CDtk_WeightedPoints {
  std::vector<Dtk_pnt> points;
  std::vector<double> weights{};  // fewer than points: a polynomial curve
};

// --- Parameters and knots ---

// From 0 to 1, spaced like the roots of the chords. Those of a closed list are spaced like the
// chords, and the way back to its first point takes the rest up to 1. Nothing for fewer than two
// points, and when two neighbours are one.
std::optional<std::vector<double>> CDtkTools_ParametrizePoints(std::span<const Dtk_pnt> points,
                                                               bool closed);

// Each knot is the mean of order - 1 successive parameters, which rise. Those of a periodic curve
// lie in [0, 1); they are turned round with the knots, whose range is [0, 1].
CDtk_Collocation CDtk_AveragedKnots(std::vector<double> params, int order, bool periodic);

// Over [0, 1]; an order above the number of points is lowered to it. Up to 50 points of order 3 or
// 4 get uniform knots, and the parameters of their feet on the curve that has them as poles; other
// lists get the two above. Nothing when two neighbours are one.
std::optional<CDtk_Collocation> CDtkTools_InterpolationParameters(const CDtk_WeightedPoints& given,
                                                                  int order, bool periodic);
// The parameters for knots that are given, over their range.
std::optional<CDtk_Collocation> CDtkTools_InterpolationParameters(const CDtk_WeightedPoints& given,
                                                                  int order, bool periodic,
                                                                  std::vector<double> knots);

// --- Poles ---
// Nothing when the tables don't fit each other or the system is singular.

// The weights are those of the poles. More than 70 points become the poles as they are.
std::optional<std::vector<Dtk_pnt>> CDtk_InterpolatePoints3dNoTangent(
    CDtk_WeightedPoints given, const CDtk_Collocation& where);

// The weights are those of the points, and are interpolated with them. A tangent that is more than
// 45 degrees off the chord at its end gives way to that chord. With the shortcut, more than 150
// points without weights become the poles as they are.
enum class CDtk_Shortcut : bool { kNo, kYes };
std::optional<CDtk_WeightedPoints> CDtk_InterpolatePoints3d(
    CDtk_WeightedPoints given, const CDtk_Collocation& where,
    const CDtk_EndTangents<Dtk_dir>& tangents, CDtk_Shortcut shortcut);

// The foot of `point` on the line through `end` along a unit tangent. Where that is the end itself,
// the place on the line that is as far from it as the point.
Dtk_pnt CDtk_OntoTangent(const Dtk_pnt& point, const Dtk_pnt& end, const Dtk_dir& tangent);
