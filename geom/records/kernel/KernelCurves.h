// B-spline curves into the kernel and back. Knots and shape stay; weights that the kernel wouldn't
// take are all scaled alike. Null for what the other side refuses, and without a session.
#pragma once

#include "geom/records/CurveRecords.h"
#include "include/tslib/IwBSplineCurve.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace records {

IwBSplinePtr b_spline_curve_to_iw(const rational_b_spline_curve_with_knots& curve);
std::shared_ptr<rational_b_spline_curve_with_knots> iw_to_b_spline_curve(
    const IwBSplineCurve& curve);

// A curve of a single span with hardly any parameter range gets a wider one.
IwBSplinePtr dtk_nurbs_curve_to_iw(const Dtk_NurbsCurvePtr& curve);
Dtk_NurbsCurvePtr iw_to_dtk_nurbs_curve(const IwBSplineCurve* curve);

}  // namespace records
