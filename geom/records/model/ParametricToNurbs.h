// Records of polynomial pieces as NURBS of the Zovuviz model: one Bezier span for each piece, on
// the piece's own interval. Joints are not compared.
#pragma once

#include "geom/records/SurfaceRecords.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

namespace records {

// Without pieces, for constant ones, and for intervals that don't rise.
inline constexpr int kNoPolynomialPieces = -33;

// With `keep_segment_parameters` each piece's polynomials run from 0 to 1, whatever its interval
// is.
Dtk_Result<Dtk_NurbsCurvePtr> parametric_curve_to_nurbs(const parametric_curve& curve,
                                                        bool keep_segment_parameters);
Dtk_Result<Dtk_NurbsSurfacePtr> parametric_surface_to_nurbs(const parametric_surface& surface,
                                                            bool keep_segment_parameters);

}  // namespace records
