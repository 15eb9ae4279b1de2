// One node for each edge and each vertex, made by whoever asks first. Null is reported, unless an
// edge that starts where it ends has no usable curve.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"

// The edge carries its curve, or leaves it to its fins. Its own curve isn't changed, outside bodies
// with kept data.
DtkXtNode* ConvertEdge(DtkParasolidWriteContext& context, const Dtk_EdgePtr& edge, bool withCurve);

// A copy of the edge's curve, from its start vertex to its end vertex. Null when it has none.
Dtk_CurvePtr CurveBetweenVertices(const Dtk_Edge& edge);

// As DtkXt_CountMeshFaceCoedges, but looks at the faces only where a body has meshes.
size_t CountCoedgesOnMeshes(const DtkParasolidWriteContext& context, const Dtk_Edge& edge);

DtkXtNode* ConvertVertex(DtkParasolidWriteContext& context, const Dtk_VertexPtr& vertex);

enum class XtStraightness {
  kCurved,
  kStraightSpline,  // all its control points lie on the chord
  kLine,            // or a spline of two points
};
XtStraightness IsStraightNurbs(const DtkParasolidWriteContext& context, const Dtk_Curve& curve);

Dtk_NurbsCurvePtr MakeLineNurbs(const Dtk_pnt& start, const Dtk_pnt& end);
