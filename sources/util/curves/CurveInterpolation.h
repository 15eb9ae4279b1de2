// NURBS curves that pass through given points at given parameters.
#pragma once

#include "numeric/CubicSpline.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

struct Dtk_CurveSamples {
  Dtk_tab<Dtk_pnt> points{};
  Dtk_tab<Dtk_dir> tangents{};   // derivatives: one a point, the first and the last, or none
  Dtk_tab<double> parameters{};  // strictly rising, one a point
  bool closed = false;           // the last point repeats the first, and the seam is to be smooth
  Dtk_TypeId kind = DTK_TYPE_NURBS_CURVE;  // of the curve that has been sampled
};

// What all functions here answer in place of a curve.
inline constexpr int kTooFewSamples = -1;    // fewer than two points, or not one parameter for each
inline constexpr int kUnfitSamples = 13000;  // parameters, numbers or count of tangents don't do

// The cubic spline, with the parameters as its knots: periodic for closed samples, whose tangents
// then don't count; else C1 with a tangent at each point, and C2 with two or none. Null tangents
// and those that would make a loop are repaired, which may leave a corner. Despite its name it
// interpolates.
Dtk_Result<Dtk_NurbsCurvePtr> approximate_curve_points(const Dtk_CurveSamples& samples);

// The same with triple inner knots, and without the kind. Where the range reaches beyond the
// parameters, the outer pieces go on to its ends and no tangent is repaired.
Dtk_Result<Dtk_NurbsCurvePtr> interpolate_curve_points_on_range(const Dtk_CurveSamples& samples,
                                                                const Dtk_Range& range);

// With as many control points as there are conditions: a line for two, a parabola for three, else a
// cubic. Closed samples with tangents get the mean of the first and the last at both ends. A system
// that is too near to singular is left to approximate_curve_points; only then the kind is stored.
Dtk_Result<Dtk_NurbsCurvePtr> interpolate_nurbs_curve(const Dtk_CurveSamples& samples);

// Degree 5 and C2, with both derivatives at each point; without all of them it is
// interpolate_nurbs_curve. dtkErrorCannotCompute when they make no curve.
Dtk_Result<Dtk_NurbsCurvePtr> interpolate_quintic_hermite_curve(
    const Dtk_CurveSamples& samples, const Dtk_tab<Dtk_dir>& secondDerivatives);

// Segments in space as a curve; null when they make none. Inner knots are double, and triple at
// corners; with _c0 all are triple.
Dtk_NurbsCurvePtr cubic_segments_to_nurbs(const CubicSegments& segments, Dtk_TypeId kind);
Dtk_NurbsCurvePtr cubic_segments_to_nurbs_c0(const CubicSegments& segments);
