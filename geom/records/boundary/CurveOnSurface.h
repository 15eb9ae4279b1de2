// Points and curves that lie on a surface record, seen in the parameters of its B-spline form.
// dtkTypeNotSupported for a surface or curve that has no such form.
#pragma once

#include "geom/records/curves/CurvePoint.h"
#include "numeric/NearestPoint.h"

namespace records {

Dtk_Result<SurfaceLocation> surface_point_parameters(const surface_entity& surface,
                                                     const Dtk_pnt& p);

// Parameters of the curve, such that the surface in the middle of each (u, v) chord is within the
// tolerance of it. A step is halved ten times at most. A circle goes in the steps that its first
// one allows, of 45 degrees at most.
Dtk_Result<std::vector<double>> arc_parameter_subdivision(const surface_entity& surface,
                                                          const circle& curve, double tolerance);
Dtk_Result<std::vector<double>> b_spline_parameter_subdivision(const surface_entity& surface,
                                                               const nurbs_curve& curve,
                                                               double tolerance);
// How many those are; 2 for a line.
Dtk_Result<int> curve_on_surface_sample_count(const surface_entity& surface,
                                              const curve_entity& curve, double tolerance);

}  // namespace records
