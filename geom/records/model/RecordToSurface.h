// B-spline surfaces between records and the Zovuviz model.
#pragma once

#include "geom/records/SurfaceRecords.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

// With the header's attributes. Null when the counts don't fit the knots.
Dtk_NurbsSurfacePtr dtk_NurbsSurfaceFromRecord(
    const records::rational_b_spline_surface_with_knots& surface);
// The record always has weights.
std::shared_ptr<records::rational_b_spline_surface_with_knots> dtk_NurbsSurfaceToRecord(
    const Dtk_NurbsSurface& surface);
