// Curves of the Zovuviz model made from records. Colour, layer, id, line type and thickness of the
// record's header go into the curve's attributes. Null when the record doesn't describe a curve.
#pragma once

#include "geom/records/CurveRecords.h"
#include "sources/util/curves/Dtk_Curve.h"

// Kinds without a function of their own come as NURBS curves. The select's header has the last
// word.
Dtk_CurvePtr dtk_CurveFromRecord(const records::curve_entity& curve);

Dtk_CurvePtr dtk_LineFromRecord(const records::line& source);  // a polyline of two points
Dtk_CurvePtr dtk_PolylineFromRecord(const records::polyline& source);
Dtk_CurvePtr dtk_CircleFromRecord(const records::circle& source);
Dtk_CurvePtr dtk_EllipseFromRecord(const records::ellipse& source);
// With a clear sense flag the curve runs against its basis.
Dtk_CurvePtr dtk_TrimmedCurveFromRecord(const records::trimmed_curve& trimmed);
Dtk_CurvePtr dtk_ParametricCurveFromRecord(const records::parametric_curve& curve);
Dtk_CurvePtr dtk_NurbsCurveFromRecord(const records::rational_b_spline_curve_with_knots& curve);

void dtk_ApplyRecordHeader(Dtk_Entity& target, const records::entity_header& header);
// A thickness in millimetres, where the tag of the header's style gives one.
inline constexpr std::string_view kMillimetreThicknessTag = "WV5";  // the number follows
void dtk_ApplyRecordStyleThickness(Dtk_Info& attributes, const records::entity_header& header);
