// The pieces from which a surface of revolution gets its NURBS form: circles through its profile,
// and polynomial curves through points of those circles and of the profile.
#pragma once

#include <span>
#include <vector>

#include "numeric/Interpolation.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/Handles.h"
#include "sources/util/surfaces/Dtk_RevolutionFrame.h"

// The arc that the profile's point at t sweeps over the angles; the point lies at the angle 0.
Dtk_Result<Dtk_EllipsePtr> Dtk_MakeRevolutionCircle(const Dtk_RevolutionFrame& frame,
                                                    const Dtk_Curve& profile,
                                                    const Dtk_Range& angles, double t);
Dtk_Result<Dtk_tab<Dtk_EllipsePtr>> Dtk_MakeRevolutionCircles(const Dtk_RevolutionFrame& frame,
                                                              const Dtk_Curve& profile,
                                                              const Dtk_Range& angles,
                                                              std::span<const double> parameters);

// Where a curve is sampled, and the full knots of the curve through the samples.
struct Dtk_InterpolationPlaces {
  int degree = 0;
  std::vector<double> parameters, knots;
};

// Degree 5 or the curve's higher one, with each span in so many parts; a single segment stays one.
Dtk_InterpolationPlaces Dtk_PrepareCurveInterpolation(const Dtk_NurbsCurve& curve, int partsOfSpan);
// Degree 5, in so many segments. With none given, the radius and the angles decide.
Dtk_InterpolationPlaces Dtk_PrepareArcInterpolation(const Dtk_Ellipse& circle,
                                                    const Dtk_Range& angles, int segments = 0);

// The system for these places, factored. Nothing when they don't determine a curve.
std::optional<Interpolation> Dtk_BuildCollocationInverse(const Dtk_InterpolationPlaces& places);
// The polynomial curve through one point for each place. Ends that meet do so smoothly.
Dtk_NurbsCurvePtr Dtk_InterpolateNurbsCurve(const Interpolation& system,
                                            std::span<const Dtk_pnt> points);
